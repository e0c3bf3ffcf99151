#include "netclient/session/request.h"

using namespace Qt::StringLiterals;

Answer<XmlElement> readAnswer(const QByteArray& body)
{
    auto document = parseXml(body);
    setUnknown(!document);
    if (!document)
        return KestriloResult::UnreadableAnswer;
    return std::move(*document);
}

KestriloResult verdict(const XmlElement& answer)
{
    const XmlElement* result = answer.find(u"result");
    setUnknown(!result);
    if (!result)
        return KestriloResult::UnreadableAnswer;
    const QString code = result->attribute(u"code");
    if (code == "0"_L1)
        return KestriloResult::Ok;
    if (code == "4"_L1)
        return KestriloResult::Refused;
    if (code == "5"_L1)
        return KestriloResult::NoGatewayRoute;
    return KestriloResult::Failed;
}

namespace {
Answer<XmlElement> judge(const Answer<QByteArray>& body, KestriloResult refusal)
{
    if (!body)
        return body.result;
    Answer<XmlElement> answer = readAnswer(*body);
    if (answer)
        answer.result = verdict(*answer);
    if (answer.result == KestriloResult::Failed)
        answer.result = refusal;
    return answer;
}
} // namespace

SessionRequest::SessionRequest(LibInstance& instance, QByteArrayView command, QueryText::Use use)
    : library(libraryOf(instance)),
      session(library.session()),
      command(command.toByteArray()),
      use(use),
      values(use),
      timeOut(library.timeOut)
{
}

SessionRequest& SessionRequest::addUser()
{
    return add("User", info().user);
}

SessionRequest& SessionRequest::add(QByteArrayView name, const QString& value)
{
    values.add(name, value);
    return *this;
}

SessionRequest& SessionRequest::add(QByteArrayView name, qint64 value)
{
    values.add(name, value);
    return *this;
}

SessionRequest& SessionRequest::addPairs(const QString& pairs)
{
    values.addPairs(pairs);
    return *this;
}

SessionRequest& SessionRequest::within(std::chrono::milliseconds time)
{
    timeOut = time;
    return *this;
}

SessionRequest& SessionRequest::onBehalfOf(Calls* ofOwner)
{
    owner = ofOwner;
    return *this;
}

SessionRequest& SessionRequest::answeredAs(QByteArrayView name)
{
    answerName = name.toByteArray();
    return *this;
}

SessionRequest& SessionRequest::until(std::function<bool(const QByteArray&)> answerIsMeant)
{
    isMeant = std::move(answerIsMeant);
    return *this;
}

Answer<QByteArray> SessionRequest::send(QByteArrayView method, QByteArrayView query, QByteArrayView body)
{
    if (!session || !values.isValid())
        return KestriloResult::Failed;
    std::vector<Calls*> owners{&library.calls};
    if (owner)
        owners.push_back(owner);
    const Call call(std::move(owners));
    CCmuSession::Reply reply =
        session->request({method, command, query, body, answerName, isMeant}, timeOut, call.end());
    setUnknown(reply.result == KestriloResult::NoAnswer && reply.isSent);
    if (reply.result != KestriloResult::Ok)
        return reply.result;
    return std::move(reply.body);
}

Answer<QByteArray> SessionRequest::fetch()
{
    return use == QueryText::Use::Form ? send("POST", {}, values.text()) : send("GET", values.text(), {});
}

Answer<XmlElement> SessionRequest::ask(KestriloResult refusal)
{
    return judge(fetch(), refusal);
}

Answer<XmlElement> SessionRequest::post(const XmlElement& document)
{
    return judge(send("POST", {}, writeXmlMessage(document)), KestriloResult::Failed);
}

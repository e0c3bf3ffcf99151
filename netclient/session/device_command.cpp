#include "netclient/session/device_command.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using std::chrono::milliseconds;

namespace {
/// Device commands go to the port after that of the session.
Endpoint commandEndpoint(const SessionInfo& info)
{
    return {info.server.address, quint16(info.server.port + 1)};
}

/// The connection's one answer.
Answer<DeviceAnswer> readOne(CTcpClient& client, milliseconds deadline, const WakeEvent& end)
{
    TextMessageReader reader;
    DeviceAnswer answer;
    pollfd entries[] = {client.entry(), end.entry()};
    while (!reader.failed() && waitFor(entries, deadline) && !end.isSet()) {
        const auto bytes = client.receive();
        if (!bytes)
            break;
        answer.message.append(*bytes);
        reader.add(*bytes);
        if (auto message = reader.next()) {
            answer.body = std::move(message->body);
            return answer;
        }
    }
    return KestriloResult::NoAnswer;
}

Answer<DeviceAnswer> exchange(LibInstance& instance, const SessionInfo& info, const QByteArray& message,
                              const std::function<bool()>& maySend = {})
{
    Library& library = libraryOf(instance);
    const milliseconds timeOut = library.timeOut;
    const Call call({&library.calls});
    setUnknown(false);
    auto client = CTcpClient::connect(commandEndpoint(info), Clock::steady() + timeOut, call.end());
    if (!client || call.end().isSet())
        return KestriloResult::NotConnected;
    if (maySend && !maySend())
        return KestriloResult::SendFailed;
    const bool isSent = client->send(message, Clock::steady() + timeOut, call.end());
    Answer<DeviceAnswer> answer = KestriloResult::SendFailed;
    if (isSent)
        answer = readOne(*client, Clock::steady() + timeOut, call.end());
    if (!answer)
        client->abandon(); // what is told as failed must not be done later
    setUnknown(isSent && !answer);
    return answer;
}

/// The query of a command: user, gateway (or what stands for none), the command's own values, domain, and
/// what comes last.
Answer<QByteArray> deviceQuery(LibInstance& instance, const SessionInfo& info, const VideoRequest& request,
                               const QueryText& values, const QString& noGateway,
                               const QueryText& last = QueryText())
{
    QString address = noGateway;
    int port = 0;
    if (request.DomainType == 1) {
        const Answer<CsgRoute> route = QueryCsgRoute(instance, request);
        if (!route)
            return KestriloResult::NoGatewayRoute;
        address = route->CSGIP;
        port = route->CSGPORT + 1;
    }
    QueryText query;
    query.add("CUID", info.user).add("CSGIP", address).add("CSGPORT", port);
    query.addPairs(QString::fromUtf8(values.text())).add("DomainID", request.DomainID);
    if (!last.text().isEmpty())
        query.addPairs(QString::fromUtf8(last.text()));
    if (!query.isValid() || !values.isValid())
        return KestriloResult::Failed;
    return query.text();
}
} // namespace

Answer<CsgRoute> QueryCsgRoute(LibInstance& instance, const VideoRequest& request)
{
    const Answer<XmlElement> answer = SessionRequest(instance, "QueryCSGRoute")
                                          .addUser()
                                          .add("PUID", request.PUID)
                                          .add("DomainID", request.DomainID)
                                          .ask();
    setUnknown(false); // a question changes nothing
    if (!answer)
        return answer.result;
    Library& library = libraryOf(instance);
    const Call call({&library.calls});
    const auto address =
        resolveHost(answer->childText(u"CSGIP"), Clock::steady() + library.timeOut.load(), call.end());
    if (!address)
        return KestriloResult::UnknownAddress;
    return CsgRoute{*address, answer->childText(u"CSGPORT").toInt()};
}

Answer<DeviceAnswer> exchangeWithDevice(LibInstance& instance, QByteArrayView method, QByteArrayView command,
                                        const QueryText& query)
{
    const auto session = libraryOf(instance).session();
    if (!session || !query.isValid())
        return KestriloResult::Failed;
    return exchange(instance, session->info(),
                    http_makeHttp(method, MakeSequenceNumber(), command, query.text()));
}

Answer<XmlElement> readDeviceAnswer(const Answer<DeviceAnswer>& sent)
{
    if (sent.result == KestriloResult::NoAnswer)
        return KestriloResult::NoDeviceAnswer;
    if (sent.result == KestriloResult::NotConnected || sent.result == KestriloResult::NoGatewayRoute)
        return sent.result;
    const Answer<XmlElement> answer = sent ? readAnswer(sent->body) : KestriloResult::Failed;
    return answer ? answer : KestriloResult::Failed;
}

Answer<DeviceAnswer> queryDevice(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                                 const QueryText& values, const QueryText& last)
{
    const auto session = libraryOf(instance).session();
    if (!session)
        return KestriloResult::Failed;
    const SessionInfo info = session->info();
    const QString noGateway = request.DomainType == 0 ? u"NULL"_s : QString();
    const Answer<QByteArray> query = deviceQuery(instance, info, request, values, noGateway, last);
    if (!query)
        return query.result;
    return exchange(instance, info, http_makeHttp("GET", MakeSequenceNumber(), command, *query));
}

Answer<XmlElement> AskDevice(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                             const QueryText& values, const QueryText& last)
{
    return readDeviceAnswer(queryDevice(instance, request, command, values, last));
}

Answer<XmlElement> SendDeviceCommand(LibInstance& instance, const VideoRequest& request,
                                     QByteArrayView command, const QueryText& values)
{
    const Answer<XmlElement> answer = AskDevice(instance, request, command, values);
    return answer.result == KestriloResult::NoDeviceAnswer ? KestriloResult::Failed : answer;
}

Answer<XmlElement> PostToDevice(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                                const XmlElement& document, const std::function<bool()>& maySend)
{
    const auto session = libraryOf(instance).session();
    if (!session)
        return KestriloResult::Failed;
    if (request.DomainType == 1 && !QueryCsgRoute(instance, request))
        return KestriloResult::NoGatewayRoute;
    return readDeviceAnswer(exchange(
        instance, session->info(),
        http_makeHttp("POST", MakeSequenceNumber(), command, {}, writeXmlMessage(document)), maySend));
}

KestriloResult PostDeviceCommand(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                                 const XmlElement& document, const std::function<bool()>& maySend)
{
    const Answer<XmlElement> answer = PostToDevice(instance, request, command, document, maySend);
    if (!answer)
        return answer.result;
    const XmlElement* result = answer->find(u"result");
    setUnknown(!result);
    return result && result->text == "OK"_L1 ? KestriloResult::Ok : KestriloResult::Failed;
}

XmlElement deviceDocument(LibInstance& instance, const VideoRequest& request, QByteArrayView command)
{
    const auto session = libraryOf(instance).session();
    XmlElement document{u"POST"_s, {}, {}, {}};
    document.setAttribute(u"command"_s, QString::fromUtf8(command));
    document.add(u"CUID"_s, session ? session->info().user : QString());
    document.add(u"PUID"_s, request.PUID.text());
    return document;
}

KestriloResult sendToDevice(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                            const QueryText& values)
{
    constexpr milliseconds longest = 1s;
    Library& library = libraryOf(instance);
    const auto session = library.session();
    if (!session)
        return KestriloResult::Failed;
    const SessionInfo info = session->info();
    const Answer<QByteArray> query = deviceQuery(instance, info, request, values, u"NULL"_s);
    if (!query)
        return query.result;
    const Call call({&library.calls});
    const milliseconds deadline = Clock::steady() + longest;
    auto client = CTcpClient::connect(commandEndpoint(info), deadline, call.end());
    // The next command has a connection of its own, and would overtake one that is held up on its way.
    const bool sent =
        client &&
        client->send(http_makeHttp("GET", MakeSequenceNumber(), command, *query), deadline, call.end()) &&
        client->waitUntilConfirmed(Clock::steady() + longest, call.end());
    if (client && !sent)
        client->abandon(); // it must not come later
    // The platform ignores those who are not signed in, as we are not while the connection is lost.
    return sent && session->isConnected() ? KestriloResult::Ok : KestriloResult::Failed;
}

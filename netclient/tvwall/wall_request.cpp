#include "netclient/tvwall/wall_request.h"

using namespace Qt::StringLiterals;

std::optional<int> leadingNumber(const QString& text)
{
    const QString begun = text.trimmed();
    qsizetype end = begun.startsWith(u'-') || begun.startsWith(u'+') ? 1 : 0;
    while (end < begun.size() && begun[end] >= u'0' && begun[end] <= u'9')
        ++end;
    bool isNumber = false;
    const int number = begun.first(end).toInt(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

QString FieldReader::textOf(const XmlElement* found)
{
    failed = failed || !found;
    return found ? found->text : QString();
}

QString FieldReader::attribute(QStringView name)
{
    const auto found = std::ranges::find(element.attributes, name, &std::pair<QString, QString>::first);
    failed = failed || found == element.attributes.end();
    return failed ? QString() : found->second;
}

std::vector<const XmlElement*> FieldReader::list(QStringView name, QStringView itemName, int announced)
{
    std::vector<const XmlElement*> items;
    const XmlElement* found = element.find(name);
    if (found) {
        for (const XmlElement& item : found->children) {
            if (itemName.isEmpty() || item.name == itemName)
                items.push_back(&item);
        }
    }
    failed = failed || !found || int(items.size()) < announced;
    return items;
}

std::optional<QString> verdictCode(const XmlElement& answer)
{
    const XmlElement* result = answer.find(u"result");
    if (!result)
        return {};
    FieldReader fields(*result);
    const QString code = fields.attribute(u"code");
    return fields.ok() ? std::optional(code) : std::nullopt;
}

KestriloResult resultCode(const XmlElement& answer)
{
    const auto code = verdictCode(answer);
    if (!code)
        return KestriloResult::UnreadableAnswer;
    const auto number = leadingNumber(*code);
    return number ? KestriloResult(*number) : KestriloResult::Failed;
}

Answer<XmlElement> askWall(SessionRequest& request)
{
    const Answer<QByteArray> body = request.fetch();
    if (!body)
        return body.result;
    Answer<XmlElement> answer = readAnswer(*body);
    if (answer)
        answer.result = resultCode(*answer);
    if (answer.result != KestriloResult::Ok && answer.result != KestriloResult::UnreadableAnswer)
        return KestriloResult::Failed;
    return answer;
}

KestriloResult tellWall(SessionRequest& request)
{
    return askWall(request).result;
}

QueryText deviceQuery(LibInstance& instance, const QString& CSGIP)
{
    const auto session = libraryOf(instance).session();
    QueryText query;
    query.add("CUID", session ? session->info().user : QString()).add("CSGIP", CSGIP);
    return query;
}

QString deviceOf(const QString& GUID)
{
    return GUID.left(28);
}

QString domainOf(const QString& id)
{
    return id.left(6);
}

KestriloResult commandDevice(LibInstance& instance, QByteArrayView command, const QueryText& query,
                             KestriloResult unsent)
{
    const Answer<DeviceAnswer> sent = exchangeWithDevice(instance, "GET", command, query);
    if (!sent)
        return sent.result == KestriloResult::SendFailed ? unsent : sent.result;
    const Answer<XmlElement> answer = readAnswer(sent->body);
    return answer && verdictCode(*answer) == u"0"_s ? KestriloResult::Ok : KestriloResult::Failed;
}

/*
 * Carries one request to a media server and reads the answer, then the frames behind it. open asks
 * for the address, writes the message, connects and waits for the answer, and hands out the
 * connection together with the verdict. After that the owner calls receive when the socket has
 * something and next until no whole frame is left. Only a jump sends anything more.
 */
#include "support/vod/vod_connection.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using std::chrono::milliseconds;

namespace {
constexpr milliseconds sendTime = 5s;

int nextSequenceNumber()
{
    // Atomic, as sessions on different threads draw from the same counter.
    static std::atomic<int> number = 0;
    return (++number & 0x7FFFFFFF) + 1;
}

/// Nothing when a value holds what no message can carry.
std::optional<QByteArray> write(const VodConnection::Request& request, const VodServerAddress& address,
                                const VodSource& source)
{
    std::vector<std::pair<QString, QString>> values{{u"SessionID"_s, address.SessionID},
                                                    {u"DomainID"_s, address.DomainID},
                                                    {u"SourceKind"_s, QString::number(source.kind)},
                                                    {u"Source"_s, source.id},
                                                    {u"VodDomainID"_s, source.VodDomainID},
                                                    {u"GUID"_s, request.GUID.text()}};
    values.insert(values.end(), request.values.begin(), request.values.end());
    // The same values travel in one of two ways: as elements of an XML body with POST, or as a
    // query with GET.
    if (request.isDocument) {
        XmlElement root{.name = u"POST"_s, .text = {}, .attributes = {}, .children = {}};
        root.setAttribute(u"command"_s, QString::fromLatin1(request.command));
        for (const auto& [name, value] : values)
            root.add(name, value);
        return http_makeHttp("POST", nextSequenceNumber(), request.command, {}, writeXml(root));
    }
    QueryText query;
    for (const auto& [name, value] : values)
        query.add(name.toLatin1(), value);
    if (!query.isValid())
        return {};
    return http_makeHttp("GET", nextSequenceNumber(), request.command, query.text());
}

VodResult verdict(const XmlElement& answer)
{
    enum Code
    {
        Done = 0,
        NoSession = 2,
        NoRight = 4,
        SourceUnreachable = 6
    };
    const XmlElement* const result = answer.child(u"result");
    bool isNumber = false;
    // Text that is no number also turns into 0, the code for success, so isNumber must confirm it.
    // An answer without a result counts as refused.
    switch (result ? result->attribute(u"code").toInt(&isNumber) : -1) {
    case Done:
        return isNumber ? VodResult::Ok : VodResult::Refused;
    case NoRight:
        return VodResult::NoRight;
    // Both may pass: a session that has run before tries again, and the finder is then asked for a
    // new address.
    case NoSession:
    case SourceUnreachable:
        return VodResult::NotReached;
    default:
        return VodResult::Refused;
    }
}
} // namespace

QString writeVodTime(const QDateTime& time)
{
    return PlatformTime::fromUtc(time).toString(u"yyyy-MM-dd:HH-mm-ss"_s);
}

VodConnection::Opened VodConnection::open(const VodServer& server, const Request& request,
                                          milliseconds deadline, const WakeEvent& end)
{
    // The deadline is a moment, not a span, so what the finder spends is missing from the time
    // left to connect and to wait.
    const auto address = server.address(end);
    if (!address)
        return {VodResult::NoRoute, {}, {}};
    // Written before connecting, so that a request which can't be sent costs no connection.
    const auto message = write(request, *address, server.source);
    if (!message)
        return {VodResult::Refused, {}, {}};
    auto client = CTcpClient::connect(address->server, deadline, end);
    if (!client || !client->send(*message, deadline, end))
        return {};

    // The constructor is private, which rules out std::make_unique.
    std::unique_ptr<VodConnection> connection(new VodConnection(std::move(*client)));
    TextMessageReader reader;
    pollfd entries[] = {connection->entry(), end.entry()};
    // The wait also wakes when end is set, hence the second look at it.
    while (!reader.failed() && waitFor(entries, deadline) && !end.isSet()) {
        const auto bytes = connection->client.receive();
        if (!bytes)
            break;
        reader.add(*bytes);
        const auto answer = reader.next();
        // An answer may arrive in pieces; the reader keeps them until it is whole.
        if (!answer)
            continue;
        auto document = parseXml(answer->body);
        if (!document)
            return {VodResult::Refused, {}, {}};
        // Frames may have come in the same bytes as the answer. Without this the stream would lose
        // its beginning, and the reader would start in the middle of a frame.
        connection->frames.add(reader.rest());
        return {verdict(*document), std::move(connection), std::move(*document)};
    }
    // Closed, too late, ended or unreadable: all give the default result, NotReached.
    return {};
}

bool VodConnection::jump(const QDateTime& position, const WakeEvent& end)
{
    QueryText query;
    query.add("Position", writeVodTime(position));
    // True says only that the request went out. That the jump was made shows later, among the
    // frames.
    return client.send(http_makeHttp("GET", nextSequenceNumber(), "VodPlayReq", query.text()),
                       Clock::steady() + sendTime, end);
}

bool VodConnection::receive()
{
    const auto bytes = client.receive();
    if (!bytes)
        return false;
    frames.add(*bytes);
    // A reader that has failed can't find the next frame any more, so this ends the connection
    // just as a closed socket does.
    return !frames.failed();
}

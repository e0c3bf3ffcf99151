#include "netclient/session/media_channel.h"

#include <QRandomGenerator>

#include "support/base/bytes.h"
#include "support/base/xml.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using std::chrono::milliseconds;

namespace {
constexpr milliseconds keepAlive = 15s;
constexpr milliseconds longestSilence = 45s;
constexpr qsizetype mostUnsent = 1 << 20;

QByteArray randomText()
{
    return QByteArray::number(QRandomGenerator::system()->generate64(), 16);
}

KestriloResult refusal(int status)
{
    switch (status) {
    case 403:
        return KestriloResult::Refused;
    case 404:
        return KestriloResult::NoMediaRoute;
    case 480:
        return KestriloResult::NoDeviceAnswer;
    case 486:
    case 503:
        return KestriloResult::NoFreeStream;
    default:
        return KestriloResult::Failed;
    }
}

QByteArray orderDocument(const MediaOrder& order)
{
    XmlElement document{u"POST"_s, {}, {{u"command"_s, order.command}}, {}};
    document.add(u"SessionID"_s, order.SessionID);
    document.add(u"DomainID"_s, order.channel.DomainID);
    document.add(u"PUID"_s, order.channel.PUID.text());
    document.add(u"GUID"_s, order.channel.GUID.text());
    document.add(u"IPprotoType"_s, QString::number(int(order.transport)));
    return writeXmlMessage(document);
}
} // namespace

MediaChannel::MediaChannel(const MediaOrder& order, CTcpClient connection)
    : transport(order.transport), signalling(std::move(connection))
{
    const QByteArray own = signalling.localAddress().toLatin1();
    dialog.uri = "sip:" + order.channel.GUID.text().toLatin1() + '@' + order.serverId.toUtf8();
    dialog.via = "SIP/2.0/TCP " + own;
    dialog.from = "<sip:client@" + own + ">;tag=" + randomText();
    dialog.to = '<' + dialog.uri + '>';
    dialog.callId = randomText() + '@' + own;
}

MediaChannel::~MediaChannel()
{
    hangUp();
}

void MediaChannel::hangUp()
{
    if (std::exchange(accepted, false)) {
        toSignal += request("BYE").bytes();
        signalling.sendSome(toSignal);
    }
    signalling.close();
    media.close();
}

Answer<std::unique_ptr<MediaChannel>> MediaChannel::open(const MediaOrder& order, milliseconds deadline,
                                                         const WakeEvent& end)
{
    auto signalling = CTcpClient::connect(order.server, deadline, end);
    if (!signalling)
        return end.isSet() ? KestriloResult::NoAnswer : KestriloResult::SendFailed;
    std::unique_ptr<MediaChannel> channel(new MediaChannel(order, std::move(*signalling)));
    if (const KestriloResult result = channel->invite(order, deadline, end); result != KestriloResult::Ok)
        return result;
    return channel;
}

SipMessage MediaChannel::request(QByteArrayView method)
{
    if (method != "ACK")
        ++dialog.cseq;
    SipMessage message = dialog;
    message.method = method.toByteArray();
    message.via += ";branch=z9hG4bK" + randomText();
    return message;
}

KestriloResult MediaChannel::invite(const MediaOrder& order, milliseconds deadline, const WakeEvent& end)
{
    SipMessage invitation = request("INVITE");
    invitation.body = orderDocument(order);
    if (!signalling.send(invitation.bytes(), deadline, end))
        return KestriloResult::SendFailed;
    const Answer<SipMessage> answer = awaitAnswer(deadline, end);
    if (!answer)
        return answer.result;
    dialog.to = answer->to;
    toSignal = request("ACK").bytes();
    signalling.sendSome(toSignal);
    if (answer->status >= 300)
        return refusal(answer->status);
    accepted = true;
    const auto document = parseXml(answer->body);
    if (!document)
        return KestriloResult::UnreadableAnswer;
    bool isNumber = false;
    stream = document->childText(u"StreamID").toULongLong(&isNumber, 16);
    const quint16 port = document->childText(u"MediaPort").toUShort();
    if (!isNumber || port == 0)
        return KestriloResult::UnreadableAnswer;

    const Endpoint server{order.server.address, port};
    auto connection = transport == MediaTransport::Tcp ? CTcpClient::connect(server, deadline, end)
                                                       : CTcpClient::openUdp(server);
    if (!connection)
        return KestriloResult::SendFailed;
    media = std::move(*connection);
    greet();
    return KestriloResult::Ok;
}

Answer<SipMessage> MediaChannel::awaitAnswer(milliseconds deadline, const WakeEvent& end)
{
    pollfd entries[] = {signalling.entry(), end.entry()};
    while (waitFor(entries, deadline) && !end.isSet()) {
        const auto bytes = signalling.receive();
        if (!bytes)
            break;
        messages.add(*bytes);
        while (auto text = messages.next()) {
            auto message = SipMessage::read(std::move(*text));
            const bool isFinal = message && !message->isRequest() && message->status >= 200;
            if (isFinal && message->callId == dialog.callId)
                return std::move(*message);
        }
        if (messages.failed())
            return KestriloResult::UnreadableAnswer;
    }
    return KestriloResult::NoAnswer;
}

void MediaChannel::greet()
{
    ByteWriter greeting;
    greeting.write("VxSt");
    greeting.write(stream);
    if (transport == MediaTransport::Udp) {
        QByteArray packet = greeting.bytes(); // if it gets lost, there will be another
        media.sendSome(packet);
        return;
    }
    std::lock_guard lock(mutex);
    toSend.append(greeting.bytes());
}

void MediaChannel::send(const QByteArray& frame)
{
    constexpr qsizetype mostWaiting = 64 << 10;
    {
        std::lock_guard lock(mutex);
        if (toSend.size() > mostWaiting)
            return;
        toSend.append(frame);
    }
    somethingToSend.set();
}

void MediaChannel::run(const std::function<void(const QByteArray& frame)>& take, const WakeEvent& end)
{
    receive(take, end);
    hangUp(); // also when the server or the media connection failed
}

void MediaChannel::receive(const std::function<void(const QByteArray& frame)>& take, const WakeEvent& end)
{
    const bool isUdp = transport == MediaTransport::Udp;
    packets = MediaPacketReader(stream);
    milliseconds heard = Clock::steady();
    milliseconds asked = heard;
    milliseconds greeted = heard;
    while (!end.isSet()) {
        const milliseconds now = Clock::steady();
        if (now - heard >= longestSilence)
            return;
        if (now - asked >= keepAlive) {
            asked = now;
            toSignal += request("OPTIONS").bytes();
        }
        const milliseconds greetAgain = greeted + (hasMedia ? keepAlive : milliseconds(1s));
        if (isUdp && now >= greetAgain) {
            greeted = now;
            greet();
        }
        bool moreToSend = false;
        {
            std::lock_guard lock(mutex);
            // A server that asks but never listens must not fill the memory with answers.
            if (!signalling.sendSome(toSignal) || toSignal.size() > mostUnsent || !media.sendSome(toSend))
                return;
            moreToSend = !toSend.isEmpty();
        }
        pollfd entries[] = {signalling.entry(toSignal.isEmpty() ? POLLIN : POLLIN | POLLOUT),
                            media.entry(moreToSend ? POLLIN | POLLOUT : POLLIN), end.entry(),
                            somethingToSend.entry()};
        waitFor(entries, std::min({heard + longestSilence, asked + keepAlive,
                                   isUdp ? greetAgain : heard + longestSilence}));
        somethingToSend.clear();
        if (entries[0].revents & ~POLLOUT) {
            heard = Clock::steady();
            if (!receiveSignalling())
                return;
        }
        if (entries[1].revents & ~POLLOUT) {
            if (!receiveMedia(take))
                return;
        }
    }
}

bool MediaChannel::receiveSignalling()
{
    const auto bytes = signalling.receive();
    if (!bytes)
        return false;
    messages.add(*bytes);
    while (auto text = messages.next()) {
        const auto message = SipMessage::read(std::move(*text));
        if (!message || !message->isRequest())
            continue;
        toSignal += message->answer(200).bytes();
        if (message->method == "BYE") {
            signalling.sendSome(toSignal);
            return false;
        }
    }
    return !messages.failed();
}

bool MediaChannel::receiveMedia(const std::function<void(const QByteArray& frame)>& take)
{
    if (transport == MediaTransport::Udp) {
        // All that wait at once: a key picture comes as a hundred packets. An error is a port not open yet.
        for (auto packet = media.receive(); packet && !packet->isEmpty(); packet = media.receive()) {
            hasMedia = true;
            packets.add(*packet);
            while (const auto frame = packets.next())
                take(*frame);
        }
        lost = packets.lostPackets();
        return true;
    }
    const auto bytes = media.receive();
    if (!bytes)
        return false;
    frames.add(*bytes);
    while (const auto frame = frames.next())
        take(*frame);
    return !frames.failed();
}

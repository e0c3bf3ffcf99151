#include "demo/media/media_server.h"

#include <QRandomGenerator>
#include <QtEndian>

#include "demo/media/sound.h"
#include "support/records/media_frame.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

constexpr auto longestSilence = 45s;
constexpr auto pictureTime = 1000ms / picturesPerSecond;
constexpr qsizetype greetingSize = 12;

/// "VxSt" and the number of a stream: how a client opens its media connection.
quint64 streamOf(const QByteArray& greeting)
{
    return greeting.size() >= greetingSize && greeting.startsWith("VxSt")
               ? qFromLittleEndian<quint64>(greeting.data() + 4)
               : 0;
}

/// The status line's words and the headers that an answer repeats.
QByteArray sipAnswer(const Message& request, int status, const QByteArray& body)
{
    QByteArray to = request.headers.value("to");
    if (!to.contains(";tag="))
        to += ";tag=demo";
    return "SIP/2.0 " + QByteArray::number(status) + (status == 200 ? " OK" : " Refused") +
           "\r\nVia: " + request.headers.value("via") + "\r\nFrom: " + request.headers.value("from") +
           "\r\nTo: " + to + "\r\nCall-ID: " + request.headers.value("call-id") +
           "\r\nCSeq: " + request.headers.value("cseq") +
           "\r\nContent-Type: text/xml\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" +
           body;
}

} // namespace

MediaServer::MediaServer(const Fleet& fleet, const Central& central, LiveCameras& cameras, Script& script,
                         const Ports& ports)
    : fleet(fleet), central(central), cameras(cameras), script(script), ports(ports)
{
    connect(&mediaServer, &QTcpServer::newConnection, this, &MediaServer::acceptMedia);
    connect(&datagrams, &QUdpSocket::readyRead, this, &MediaServer::readDatagrams);
    pace.setTimerType(Qt::PreciseTimer);
    connect(&pace, &QTimer::timeout, this, &MediaServer::sendDuePictures);
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &MediaServer::lookAfterStreams);
    timer->start(1s);
}

MediaServer::~MediaServer()
{
    close();
}

bool MediaServer::listen()
{
    return MessageServer::listen(ports.signalling()) &&
           mediaServer.listen(QHostAddress::LocalHost, ports.media()) &&
           datagrams.bind(QHostAddress::LocalHost, ports.media());
}

void MediaServer::close()
{
    MessageServer::close();
    mediaServer.close();
    datagrams.close();
    while (!mediaInput.empty())
        mediaInput.begin()->first->abort();
}

void MediaServer::received(QTcpSocket* socket, const Message& message)
{
    const QByteArray callId = message.headers.value("call-id");
    const auto stream = std::find_if(streams.begin(), streams.end(),
                                     [&](const auto& entry) { return entry.second.callId == callId; });
    if (stream != streams.end())
        stream->second.lastHeard = Clock::now();

    const QByteArray method = message.firstLine.first();
    if (message.isAnswer() || method == "ACK")
        return;
    QByteArray command = method;
    if (method == "INVITE")
        command = message.body.contains("\"StartTalkReq\"") ? "StartTalkReq" : "StartMediaReq";
    const DemoReply reply = script.next(command, message.bytes);
    if (reply.silent)
        return;

    int status = 200;
    QByteArray content;
    if (reply.code != 0)
        status = reply.code;
    else if (reply.document)
        content = *reply.document;
    else if (method == "INVITE")
        status = invite(socket, message, content);
    else if (stream == streams.end())
        status = 481;
    else if (method == "BYE")
        remove(stream->first);

    QByteArray body;
    if (status == 200 && method == "INVITE")
        body = XmlText::document("<response command=\"" + command + "\"><result code=\"0\">OK</result>" +
                                 content + "</response>");
    Script::send(socket, sipAnswer(message, status, body), reply);
}

int MediaServer::invite(QTcpSocket* socket, const Message& message, QByteArray& content)
{
    constexpr int mostStreams = 1000;
    const Values values = message.values();
    const int device = fleet.find(values["PUID"]);
    Stream stream;
    stream.isTalk = message.body.contains("\"StartTalkReq\"");
    stream.channel = fleet.findChannel(values["GUID"]);
    const Account* account = central.accountOf(values["SessionID"]);
    if (!account || (stream.isTalk && account->level == 3))
        return 403;
    if (device < 0 || (!stream.isTalk && (!stream.channel || !stream.channel->isVideo())))
        return 404;
    if (!fleet.state(device).onLine)
        return 480;
    if (streams.size() >= mostStreams)
        return 486;

    stream.signalling = socket;
    stream.callId = message.headers.value("call-id");
    stream.from = message.headers.value("from");
    stream.to = message.headers.value("to");
    stream.device = device;
    if (!stream.isTalk)
        stream.video = &cameras.sharedVideo(device, *stream.channel);
    const quint64 id = QRandomGenerator::global()->generate64() | 1;
    streams[id] = stream;
    content = XmlText()
                  .element("MediaPort", ports.media())
                  .element("StreamID", u"%1"_s.arg(id, 16, 16, QLatin1Char('0')))
                  .text();
    return 200;
}

void MediaServer::acceptMedia()
{
    while (QTcpSocket* socket = mediaServer.nextPendingConnection()) {
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        mediaInput[socket];
        connect(socket, &QTcpSocket::readyRead, this, [this, socket] { readMedia(socket); });
        connect(socket, &QTcpSocket::disconnected, this, [this, socket] {
            mediaInput.erase(socket);
            for (auto& [id, stream] : streams) {
                if (stream.media == socket)
                    stream.media = nullptr;
            }
            socket->deleteLater();
        });
    }
}

void MediaServer::readMedia(QTcpSocket* socket)
{
    QByteArray& input = mediaInput[socket];
    input += socket->readAll();
    auto stream = std::find_if(streams.begin(), streams.end(),
                               [&](const auto& entry) { return entry.second.media == socket; });
    if (stream == streams.end()) {
        if (input.size() < greetingSize)
            return;
        stream = streams.find(streamOf(input));
        if (stream == streams.end())
            return socket->abort();
        stream->second.media = socket;
        stream->second.nextPicture = Clock::now();
        input.remove(0, greetingSize);
        pace.start(10ms);
    }

    // What the operator says comes back.
    while (input.size() >= VxFrameHeader::Size) {
        const auto length = qFromLittleEndian<quint32>(input.data() + 12);
        if (!input.startsWith("VxFm") || length > VxFrameHeader::MaxPayload)
            return socket->abort();
        if (input.size() < VxFrameHeader::Size + qsizetype(length))
            return;
        if (stream->second.isTalk)
            sendFrame(stream->second, 'A', input.sliced(VxFrameHeader::Size, length));
        input.remove(0, VxFrameHeader::Size + qsizetype(length));
    }
}

void MediaServer::readDatagrams()
{
    while (datagrams.hasPendingDatagrams()) {
        QByteArray greeting(greetingSize, '\0');
        QHostAddress address;
        quint16 port = 0;
        datagrams.readDatagram(greeting.data(), greeting.size(), &address, &port);
        const auto stream = streams.find(streamOf(greeting));
        if (stream == streams.end())
            continue;
        if (stream->second.port == 0)
            stream->second.nextPicture = Clock::now();
        stream->second.address = address;
        stream->second.port = port;
        pace.start(10ms);
    }
}

void MediaServer::sendDuePictures()
{
    constexpr int mostLate = 5;
    const auto now = Clock::now();
    bool some = false;
    for (auto& [id, stream] : streams) {
        if (stream.isTalk || (!stream.media && stream.port == 0))
            continue;
        some = true;
        if (script.hanging || stalled) {
            stream.nextPicture = now;
            continue;
        }
        if (stream.changesSeen != cameras.changes() || now >= stream.nextLook)
            lookAnew(stream);
        if (sendOwnPictures(stream))
            continue;
        // The first second of a scene may still be in the making.
        if (stream.video->seconds() == 0) {
            stream.nextPicture = now;
            continue;
        }
        // A busy machine must not spend ever more time on pictures that are late.
        stream.nextPicture = std::max(stream.nextPicture, now - mostLate * pictureTime);
        for (; stream.nextPicture <= now; stream.nextPicture += pictureTime)
            sendSharedPicture(stream);
    }
    if (!some)
        pace.stop();
}

void MediaServer::lookAnew(Stream& stream)
{
    stream.changesSeen = cameras.changes();
    stream.nextLook = Clock::now() + 1s;
    const bool hadOwn = stream.nextOwn > 0;
    stream.own = cameras.ownVideo(stream.device, *stream.channel);
    if (!stream.own && hadOwn) {
        // Back to the scene, whose pictures begin with the next key picture.
        stream.nextOwn = 0;
        stream.pictures += picturesPerSecond - stream.pictures % picturesPerSecond;
        stream.nextPicture = Clock::now();
    }
}

bool MediaServer::sendOwnPictures(Stream& stream)
{
    if (!stream.own)
        return false;
    for (const CameraVideo::Picture& picture : stream.own->picturesFrom(stream.nextOwn)) {
        stream.nextOwn = picture.number + 1;
        ++stream.pictures;
        sendPicture(stream, picture.isKey, picture.bytes);
    }
    return stream.nextOwn > 0; // until then the scene is shown
}

void MediaServer::sendSharedPicture(Stream& stream)
{
    const int number = stream.pictures % picturesPerSecond;
    if (number == 0) {
        // What the entrance camera sees may have changed.
        stream.video = &cameras.sharedVideo(stream.device, *stream.channel);
        if (stream.video->seconds() == 0)
            return; // not drawn yet: the last picture stays for a moment
    }
    const int second = stream.pictures / picturesPerSecond % stream.video->seconds();
    ++stream.pictures;
    sendPicture(stream, number == 0,
                number == 0 ? cameras.keyPicture(*stream.video, stream.device, *stream.channel, second)
                            : stream.video->picture(second, number));
}

void MediaServer::sendPicture(Stream& stream, bool isKey, const QByteArray& bytes)
{
    constexpr qint64 mostWaiting = 2 << 20;
    if (isKey)
        stream.skipping = stream.media && stream.media->bytesToWrite() > mostWaiting;
    if (stream.skipping)
        return;
    sendFrame(stream, isKey ? 'I' : 'P', bytes);
    const QString& id = fleet.devices()[size_t(stream.device)].PUID;
    sendFrame(stream, 'A', engineSound(id.right(6).toInt(), stream.pictures));
}

void MediaServer::sendFrame(Stream& stream, char type, const QByteArray& payload)
{
    const bool isSound = type == 'A';
    const QSize size = cameras.pictureSize();
    VxFrameHeader header;
    header.type = VxFrameType(type);
    header.codec = isSound ? VxCodec::G711ALaw : VxCodec::H264;
    header.number = stream.frames++;
    header.payloadLength = quint32(payload.size());
    header.time = QDateTime::currentMSecsSinceEpoch() * 1000;
    header.width = isSound ? 0 : quint16(size.width());
    header.height = isSound ? 0 : quint16(size.height());
    header.rate = isSound ? 8000 : picturesPerSecond;
    const QByteArray frame = header.bytes() + payload;
    if (stream.media) {
        stream.media->write(frame);
        return;
    }

    constexpr qsizetype largestPiece = 1400;
    const auto pieces = quint16((frame.size() + largestPiece - 1) / largestPiece);
    const quint64 id = std::find_if(streams.begin(), streams.end(), [&](const auto& entry) {
                           return &entry.second == &stream;
                       })->first;
    for (quint16 i = 0; i < pieces; ++i) {
        ByteWriter packet;
        packet.write("VxPk");
        packet.write(id);
        packet.write(header.number);
        packet.write(i);
        packet.write(pieces);
        packet.write(frame.mid(i * largestPiece, largestPiece));
        datagrams.writeDatagram(packet.bytes(), stream.address, stream.port);
    }
}

void MediaServer::endStreams()
{
    while (!streams.empty())
        end(streams.begin()->first);
}

void MediaServer::end(quint64 id)
{
    const Stream& stream = streams[id];
    stream.signalling->write("BYE sip:client SIP/2.0\r\nVia: SIP/2.0/TCP demo;branch=z9hG4bKdemo\r\nFrom: " +
                             stream.to + "\r\nTo: " + stream.from + "\r\nCall-ID: " + stream.callId +
                             "\r\nCSeq: 1 BYE\r\nContent-Length: 0\r\n\r\n");
    remove(id);
}

void MediaServer::cutStreams()
{
    for (const auto& [socket, input] : std::map(mediaInput)) {
        VxFrameHeader header;
        header.payloadLength = 1000;
        socket->write(header.bytes() + QByteArray(500, '\0'));
        socket->disconnectFromHost();
    }
}

void MediaServer::sendRaw(const QByteArray& bytes)
{
    for (const auto& [socket, input] : mediaInput)
        socket->write(bytes);
}

void MediaServer::closed(QTcpSocket* socket)
{
    std::vector<quint64> ended;
    for (const auto& [id, stream] : streams) {
        if (stream.signalling == socket)
            ended.push_back(id);
    }
    for (const quint64 id : ended)
        remove(id);
}

void MediaServer::lookAfterStreams()
{
    std::vector<quint64> silent, offLine;
    for (const auto& [id, stream] : streams) {
        if (Clock::now() - stream.lastHeard > longestSilence)
            silent.push_back(id);
        else if (!fleet.state(stream.device).onLine)
            offLine.push_back(id);
    }
    for (const quint64 id : silent)
        remove(id);
    for (const quint64 id : offLine)
        end(id);
}

void MediaServer::remove(quint64 id)
{
    QTcpSocket* media = streams[id].media;
    streams.erase(id);
    if (media)
        media->disconnectFromHost();
}

} // namespace demo

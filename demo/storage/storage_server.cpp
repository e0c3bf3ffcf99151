/*
 * Answers requests for lists of recordings and turns a connection into a stream of recorded frames
 * or stored pictures. A request is first offered to the script, then checked by subjectOf(), then
 * handled by fileList(), open() or openPictures(); the last two enter a stream in the map under
 * its socket. From then on send() pushes frames whenever the timer ticks, the socket has written
 * bytes or a request arrives, and sendNext() picks the next frame. The map is the shared state: a
 * socket without an entry gets no frames, and closed() removes the entry.
 */
#include "demo/storage/storage_server.h"

#include "demo/past/file_list.h"
#include "support/records/media_frame.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

// The value 112 is 16 + 32 + 64, so one of these three bits is enough to ask for pictures.
constexpr int onlyDays = 256, pictures = 112; ///< in the types of a request
constexpr qint64 million = 1'000'000;
constexpr int mostListed = 6000;
constexpr int sourceMissing = 6, sessionEnded = 2, noRight = 4;

// The length is only announced here, and the caller adds the payload. Width and height are set for
// I, P and J alone; codec and rate stay 0 for frames that are neither video nor sound.
QByteArray header(char letter, quint32 number, qint64 time, qsizetype length, QSize size)
{
    VxFrameHeader header;
    const bool isPicture = letter == 'I' || letter == 'P', isSound = letter == 'A';
    header.type = VxFrameType(letter);
    header.codec = isPicture ? VxCodec::H264 : isSound ? VxCodec::G711ALaw : VxCodec(0);
    header.number = number;
    header.payloadLength = quint32(length);
    header.time = time;
    if (isPicture || letter == 'J') {
        header.width = quint16(size.width());
        header.height = quint16(size.height());
    }
    header.rate = isPicture ? picturesPerSecond : isSound ? 8000 : 0;
    return header.bytes();
}

} // namespace

StorageServer::StorageServer(const Fleet& fleet, Past& past, const Central& central, Cameras& cameras,
                             Script& script)
    : fleet(fleet), past(past), central(central), cameras(cameras), script(script)
{
    // The pace timer is not started here: it runs only while there are streams. The timer for
    // sessions runs all the time.
    pace.setTimerType(Qt::PreciseTimer);
    connect(&pace, &QTimer::timeout, this, &StorageServer::sendAll);
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &StorageServer::endOldSessions);
    timer->start(1s);
}

void StorageServer::received(QTcpSocket* socket, const Message& message)
{
    const QByteArray command = message.command();
    const Values values = message.values();
    const DemoReply reply = script.next(command, message.bytes);
    if (reply.silent)
        return;
    const auto stream = streams.find(socket);
    // A jump gets no reply message. It is queued, and the stream answers it with an R frame, after
    // which the frames of the new position follow. On a connection without a recording there is
    // nothing to jump in, so the connection is dropped.
    if (command == "VodPlayReq") {
        // The stream itself answers.
        if (stream == streams.end() || !stream->second.recording)
            return socket->abort();
        stream->second.jumps.push_back(fromRequestTime(values["Position"]) * million);
        return send(socket);
    }

    Answer answer;
    // A code from the script comes before a document from it, and both come before the real
    // answer, so a scripted reply opens no stream.
    if (reply.code != 0) {
        answer.code = reply.code;
    } else if (reply.document) {
        answer.content = *reply.document;
    } else {
        const Subject subject = subjectOf(values);
        // A connection carries one stream at most, so further requests on it are refused even when
        // the subject is fine: verdict 0 becomes code 1, while verdict 2 stays 2.
        if (subject.verdict != 0 || stream != streams.end())
            answer.code = std::max(1, subject.verdict);
        else if (command == "VodFileListReq")
            answer = fileList(subject, values);
        else if (command == "VodOpenReq")
            answer = open(socket, subject, values);
        else if (command == "VodPictureReq")
            answer = openPictures(socket, subject, values);
        else
            answer.code = 1;
    }
    // The answer goes out before the first frame. When the script delays it, the frames are held
    // back for the same delay and 20 ms more, so that they do not overtake it.
    Script::send(socket, answer.message(command, message.headers.value("seq").toInt()), reply);
    if (reply.delay.count() > 0 && streams.contains(socket))
        streams[socket].nextFrame = Clock::now() + reply.delay + 20ms;
    if (streams.contains(socket))
        send(socket);
}

// The checks go from the session to the name to the source, and the first that fails gives the
// verdict. The channel stays null when the GUID is that of the device itself; callers that need a
// single camera must test for this.
StorageServer::Subject StorageServer::subjectOf(const Values& values) const
{
    const auto refusal = [](int verdict) {
        Subject subject;
        subject.verdict = verdict;
        return subject;
    };
    const Account* account = central.accountOf(values["SessionID"]);
    if (!account)
        return refusal(sessionEnded);
    Subject subject;
    subject.GUID = values["GUID"];
    subject.rights = rightsOf(*account);
    subject.keeper = values.number("SourceKind") == 0 ? Keeper::Recorder : Keeper::Storage;
    const int device = fleet.find(subject.GUID);
    if (device < 0)
        return refusal(1);
    subject.channel = fleet.findChannel(subject.GUID);
    const bool isOfDevice = subject.GUID == fleet.devices()[size_t(device)].PUID;
    if (!subject.channel && !isOfDevice)
        return refusal(1);
    const QString source = values["Source"];
    // A storage server only has to be named rightly. A recorder must be the one in the device
    // asked about, and that device must be on line with its recorder working.
    const bool isReached = subject.keeper == Keeper::Storage
                               ? source == storageServerId
                               : source == fleet.devices()[size_t(device)].PUID &&
                                     fleet.state(device).onLine && !Past::isRecorderBroken(device);
    return isReached ? subject : refusal(sourceMissing);
}

Answer StorageServer::fileList(const Subject& subject, const Values& values)
{
    const int type = values.number("Type");
    const qint64 from = fromRequestTime(values["StartTime"]), to = fromRequestTime(values["EndTime"]);
    const bool ofPictures = type & pictures;
    if (!(subject.rights & (ofPictures ? Right::Pictures : Right::Playback)))
        return Answer::refusal(noRight);

    std::vector<Recording> pieces;
    if (!ofPictures) {
        // The mask strips other bits, such as onlyDays, before the type is used to choose
        // recordings.
        pieces = past.recordings(subject.keeper, subject.GUID, from, to, type & AllRecords);
    } else if (subject.keeper == Keeper::Storage) {
        // Pictures are listed from storage only; for a recorder the list stays empty, without a
        // refusal. A null channel takes in all cameras of the device, otherwise the others are
        // skipped.
        for (const Channel& camera : fleet.devices()[size_t(fleet.find(subject.GUID))].channels) {
            if (subject.channel && subject.channel != &camera)
                continue;
            // A picture has no duration, so it is listed as a piece whose start and end are the
            // same.
            for (const Snapshot& snapshot : past.snapshots(camera.GUID, from, to))
                pieces.push_back({snapshot.time, snapshot.time, snapshot.number});
        }
        // The lists of several cameras are merged by time. Pictures of the same second keep the
        // order of the cameras.
        std::stable_sort(pieces.begin(), pieces.end(),
                         [](const Recording& a, const Recording& b) { return a.start < b.start; });
    }

    // The namespace is needed because the method of the same name hides the free function.
    return demo::fileList(pieces, type & onlyDays, mostListed);
}

Answer StorageServer::open(QTcpSocket* socket, const Subject& subject, const Values& values)
{
    if (!(subject.rights & Right::Playback))
        return Answer::refusal(noRight);
    if (!subject.channel)
        return Answer::refusal(1);
    const qint64 from = fromRequestTime(values["StartTime"]), to = fromRequestTime(values["EndTime"]);
    Stream stream;
    stream.session = values["SessionID"];
    stream.GUID = subject.GUID;
    stream.recording = std::make_unique<RecordedStream>(
        RecordedStream::Source{past, fleet, cameras}, *subject.channel,
        past.recordings(subject.keeper, subject.GUID, from, to, values.number("Type") & AllRecords), from, to,
        subject.rights & Right::Sound);
    // The value is a time in microseconds with a letter at its end: "5000000G" resumes after G at
    // 5 s. It wins over Position and sends no R frame, whereas Position goes through the queue of
    // jumps and does.
    const QString after = values["After"];
    if (!after.isEmpty())
        stream.recording->continueAfter(after.chopped(1).toLongLong(), after.back().toLatin1());
    else if (!values["Position"].isEmpty())
        stream.jumps.push_back(fromRequestTime(values["Position"]) * million);
    // The stream is entered only after all refusals, so a refused connection can still ask again.
    streams[socket] = std::move(stream);

    // A jump must not wait for much that is on its way.
    constexpr int sendBuffer = 64 << 10;
    socket->setSocketOption(QAbstractSocket::SendBufferSizeSocketOption, sendBuffer);
    connect(socket, &QTcpSocket::bytesWritten, this, [this, socket] { send(socket); });
    pace.start(10ms);
    return {};
}

Answer StorageServer::openPictures(QTcpSocket* socket, const Subject& subject, const Values& values)
{
    if (!(subject.rights & Right::Pictures))
        return Answer::refusal(noRight);
    if (!subject.channel || subject.keeper != Keeper::Storage)
        return Answer::refusal(1);
    // A name is a time and a number with a dot between them, so "T.3" means picture 3 of time T.
    const auto named = [](const QString& name) {
        return Snapshot{fromRequestTime(name.section(u'.', 0, 0)), name.section(u'.', 1).toInt()};
    };
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    Stream stream;
    stream.session = values["SessionID"];
    stream.GUID = subject.GUID;
    const QStringList wanted = values.all("Picture");
    for (const QString& name : wanted) {
        const Snapshot snapshot = named(name);
        const std::vector<Snapshot> there = past.snapshots(subject.GUID, snapshot.time, snapshot.time);
        // Names that are not in storage are left out silently. If none is left, the stream
        // consists of the end frame alone.
        if (std::find(there.begin(), there.end(), snapshot) != there.end())
            stream.pictures.push_back({subject.channel, snapshot});
    }
    // Without names the client gets one picture: the newest, or the first one after the picture
    // named in After.
    if (wanted.isEmpty()) {
        const QString after = values["After"];
        const Snapshot last = named(after);
        const std::vector<Snapshot> all =
            past.snapshots(subject.GUID, after.isEmpty() ? past.beginning() : last.time, now);
        // Subtracting the bool steps back by one only if there are pictures, so an empty list
        // gives end() and nothing is queued.
        const auto next =
            after.isEmpty() ? all.end() - !all.empty() : std::upper_bound(all.begin(), all.end(), last);
        if (next != all.end())
            stream.pictures.push_back({subject.channel, *next});
    }
    streams[socket] = std::move(stream);
    connect(socket, &QTcpSocket::bytesWritten, this, [this, socket] { send(socket); });
    pace.start(10ms);
    return {};
}

void StorageServer::sendAll()
{
    // The sockets are copied so that the loop does not depend on the map staying unchanged while
    // frames are sent; send() looks each one up again.
    std::vector<QTcpSocket*> sockets;
    for (const auto& [socket, stream] : streams)
        sockets.push_back(socket);
    for (QTcpSocket* socket : sockets)
        send(socket);
    if (streams.empty())
        pace.stop();
}

void StorageServer::send(QTcpSocket* socket)
{
    constexpr qint64 mostWaiting = 256 << 10;
    constexpr auto longestTurn = 5ms; ///< others want to be served, too
    const auto found = streams.find(socket);
    if (found == streams.end() || script.hanging)
        return;
    Stream& stream = found->second;
    if (stalled.contains(QString()) || stalled.contains(stream.GUID))
        return;
    const auto start = Clock::now();
    // The order matters: sendNext() takes a frame off the stream, so it may be called only when
    // the limits on waiting bytes, turn and pace allow a frame to go.
    while (socket->bytesToWrite() < mostWaiting && Clock::now() - start < longestTurn &&
           stream.nextFrame <= Clock::now() && sendNext(socket, stream)) {
    }
}

bool StorageServer::sendNext(QTcpSocket* socket, Stream& stream)
{
    RecordedFrame frame;
    quint32 number = stream.number;
    // Jumps come before everything else and also wake a stream that had reached its end. Only
    // received() and open() queue them, both for streams with a recording, so the pointer is set
    // here.
    if (!stream.jumps.empty()) {
        frame = {'R', stream.jumps.front(), {}};
        stream.jumps.pop_front();
        stream.recording->jump(frame.time);
        stream.isAtEnd = false;
    } else if (stream.isAtEnd) {
        return false;
    } else if (stream.recording) {
        std::optional<RecordedFrame> next = stream.recording->next();
        // The picture is still being made. Nothing was counted or sent, and a later tick tries
        // again.
        if (!next)
            return false;
        frame = std::move(*next);
    } else if (!stream.pictures.empty()) {
        const Picture picture = stream.pictures.front();
        stream.pictures.pop_front();
        // A stored picture carries its own number in the header instead of the count of frames.
        number = quint32(picture.snapshot.number);
        const Device& device = fleet.devices()[size_t(fleet.find(stream.GUID))];
        frame = {'J', picture.snapshot.time * million,
                 cameras.photograph(device, *picture.camera, picture.snapshot.time)};
    }
    // When the pictures have run out, the frame is still the default one with the letter E, so it
    // ends the stream. The flag keeps that frame from being sent twice.
    stream.isAtEnd = frame.letter == 'E';
    ++stream.number;
    const QByteArray bytes =
        header(frame.letter, number, frame.time, frame.payload.size(), cameras.pictureSize()) + frame.payload;
    // Each frame pushes the next one back by the time its bytes take: 5,000 bytes at 100,000 a
    // second are 50 ms. A stream that fell behind may catch up by 20 ms at most, which avoids a
    // burst after a pause.
    if (bytesPerSecond > 0)
        stream.nextFrame =
            std::max(stream.nextFrame, Clock::now() - 20ms) + 1000'000us * bytes.size() / bytesPerSecond;
    socket->write(bytes);
    return true;
}

void StorageServer::cut()
{
    // The map is moved out first, so a closed() that comes while disconnecting erases from the
    // member and not from the map being walked. The header announces 1000 bytes but only 500
    // follow, which leaves the frame incomplete.
    for (const auto& [socket, stream] : std::map(std::move(streams))) {
        socket->write(header('P', stream.number, 0, 1000, cameras.pictureSize()) + QByteArray(500, '\0'));
        socket->disconnectFromHost();
    }
    streams.clear();
}

void StorageServer::stall(const QString& GUID, bool isStalled)
{
    // Names are independent: removing the empty name does not release a channel that was stalled
    // by its own.
    if (isStalled)
        stalled.insert(GUID);
    else
        stalled.remove(GUID);
}

void StorageServer::endOldSessions()
{
    // Aborting can lead to closed(), which erases from the map, so the sockets are collected
    // before any is aborted.
    std::vector<QTcpSocket*> old;
    for (const auto& [socket, stream] : streams) {
        if (!central.accountOf(stream.session))
            old.push_back(socket);
    }
    for (QTcpSocket* socket : old)
        socket->abort();
}

} // namespace demo

/*
 * Fetches a span of recordings as a stream of frames and writes them to one or more files. start()
 * opens the stream and shares a Progress between this object and the callbacks: take() writes each
 * frame on the stream's thread, and when the stream is finished the last file is closed and the
 * outcome goes to the GUI thread. There, work for a download is done only while its Progress is
 * still the current one, so a late message cannot touch a newer download. A timer reads the time
 * reached and reports the percentage.
 */
#include "program/state/record_download.h"

#include "support/records/media_frame.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QPointer>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

/// Writes the files, on the stream's thread: a slow disk makes the stream wait.
struct RecordDownload::Progress
{
    explicit Progress(const Order& order) : order(order) {}

    /// False when the download is over.
    bool take(const QByteArray& frame);
    void finishFile();
    QString nextPath(qint64 time) const;

    const Order order;
    // Atomic because the stream's thread sets it while percent() reads it on the GUI thread.
    std::atomic<qint64> reached = 0; ///< time of the latest frame
    std::unique_ptr<VxPlayFile> file;
    qint64 size = 0; ///< of the file, so far
    // Set at the first frame that take() refuses, so that later frames are ignored and the end of
    // the session is asked for only once.
    bool isOver = false;
    bool isComplete = false;
    bool hasAny = false;
    QString error;
};

bool RecordDownload::Progress::take(const QByteArray& frame)
{
    const auto header = VxFrameHeader::read(frame);
    if (header->type == VxFrameType::End)
        isComplete = true;
    if (isComplete || !error.isEmpty())
        return false;
    const bool isSound = header->type == VxFrameType::Audio;
    // Sound without the right to it is left out, but the download goes on.
    if (isSound && !order.channel.may(DeviceRight::Sound))
        return true;
    // Every file can be played alone, so it begins with a key picture.
    const bool isFull = size > qint64(order.limit) << 20;
    // A limit of 50 means 50 << 20 = 52,428,800 bytes. A file that has passed it still grows until
    // the next key picture, so files end up somewhat larger than the limit.
    if (header->type == VxFrameType::KeyPicture && (!file || isFull)) {
        finishFile();
        if (error.isEmpty())
            file = std::make_unique<VxPlayFile>(nextPath(header->time), order.type);
    }
    // Either no key picture has come yet, and the frame is skipped, or the file before could not
    // be finished, and the download ends.
    if (!file)
        return error.isEmpty();
    file->write(frame);
    size += frame.size();
    reached = header->time;
    if (error.isEmpty())
        error = file->error();
    hasAny = hasAny || error.isEmpty();
    return error.isEmpty();
}

// Does no harm without a file. The first error is kept, as it tells why the writing ended.
void RecordDownload::Progress::finishFile()
{
    if (file && !file->finish() && error.isEmpty())
        error = file->error();
    file.reset();
    size = 0;
}

QString RecordDownload::Progress::nextPath(qint64 time) const
{
    // Rounds to the nearest second, as the format cuts off the rest: 10:15:07.600 becomes
    // 10:15:08.100 and is named 101508.
    const QDateTime rounded = PlatformTime::fromMicroseconds(time).addMSecs(500);
    const QString begin = order.path + u'(' + PlatformTime::fromUtc(rounded).toString(u"yyyyMMddHHmmss"_s);
    const QString end = u")."_s + order.extension;
    QString path = begin + end;
    // A name also counts as taken when its ".part" exists. The second file of one second gets
    // "-001" before the bracket closes, the third "-002".
    for (int n = 1; QFile::exists(path) || QFile::exists(path + u".part"_s); ++n)
        path = begin + u"-%1"_s.arg(n, 3, 10, QLatin1Char('0')) + end; // names may hold "%1"
    return path;
}

RecordDownload::RecordDownload(LibInstance& library) : library(library)
{
    looking.setInterval(100ms);
    connect(&looking, &QTimer::timeout, this, &RecordDownload::look);
}

RecordDownload::~RecordDownload()
{
    stop();
}

bool RecordDownload::start(const Order& order)
{
    // from < to also keeps percent() from dividing by zero.
    if (order.limit < 1 || order.from >= order.to || order.channel.GUID.isEmpty())
        return false;
    stop();
    QDir().mkpath(QFileInfo(order.path).path());
    const auto started = std::make_shared<Progress>(order);
    progress = started;
    told = 0;

    VodCallbacks callbacks;
    callbacks.frame = [self = QPointer(this), started](const QByteArray& frame) {
        // The session is ended from the GUI thread, where stream and self may be used.
        if (!started->isOver && !started->take(frame)) {
            started->isOver = true;
            callOnGuiThread([self, started] {
                if (self && self->progress == started)
                    vod_destroySession(self->stream);
            });
        }
        return true;
    };
    callbacks.finished = [self = QPointer(this), started](VodResult result) {
        // Closes the last file before anyone hears of the end. A write error then outweighs the
        // stream's result, since ending the session after such an error says nothing about the
        // cause.
        started->finishFile();
        End how = started->isComplete ? End::Complete : End::Stopped;
        if (!started->error.isEmpty())
            how = End::NotWritten;
        else if (result != VodResult::Ok)
            how = End::Failed;
        else if (started->isComplete && !started->hasAny)
            how = End::Nothing;
        callOnGuiThread([self, started, how, result] {
            if (!self || self->progress != started)
                return;
            self->looking.stop();
            // Cleared before the signal, so that a slot sees isRunning() false and can start the
            // next download.
            self->progress.reset();
            self->stream.reset();
            emit self->ended(how, result, started->error);
        });
    };
    const VodSpan span{order.channel.GUID, VodType::Recordings, order.from, order.to};
    stream = vod_openVideo(MakeVodServer(library, order.channel, order.place), span, order.from,
                           std::move(callbacks));
    looking.start();
    return true;
}

void RecordDownload::stop()
{
    if (stream)
        vod_destroySession(stream);
}

int RecordDownload::percent() const
{
    if (!progress)
        return 0;
    const qint64 from = PlatformTime::toMicroseconds(progress->order.from);
    const qint64 to = PlatformTime::toMicroseconds(progress->order.to);
    // With a span from 10:00 to 11:00 and a latest frame of 10:15 this gives 25. Before the first
    // frame reached is 0, which is clamped to the start and gives 0.
    return int((std::clamp<qint64>(progress->reached, from, to) - from) * 100 / (to - from));
}

void RecordDownload::look()
{
    if (const int now = percent(); std::exchange(told, now) != now)
        emit progressed(now);
}

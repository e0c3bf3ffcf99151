#include "program/state/track_reader.h"

#include <mutex>

#include "support/records/media_frame.h"

using namespace std::chrono_literals;

VideoRequest PositionChannel(VideoRequest vehicle)
{
    vehicle.GUID = vehicle.PUID.channel(DeviceId::Position);
    vehicle.GUType = ChannelType::Position;
    return vehicle;
}

quint32 positionFailureText(VodResult result, const CManageList& devices, const VideoRequest& vehicle)
{
    constexpr quint32 recordsNone = 2721;
    const bool hasChannel = devices.FindNodeById(PositionChannel(vehicle).GUID).has_value();
    return result == VodResult::Refused && !hasChannel ? recordsNone : failureText(result);
}

/// What has arrived on the stream's thread.
struct TrackReader::Waiting
{
    std::mutex mutex;
    std::vector<QByteArray> records;
    bool isComplete = false;
};

TrackReader::TrackReader(LibInstance& library) : library(library), search(library)
{
    looking.setInterval(20ms);
    connect(&looking, &QTimer::timeout, this, &TrackReader::handOver);
}

void TrackReader::start(const VideoRequest& vehicle, const RecordPlace& place, const QDateTime& from,
                        const QDateTime& to)
{
    stop();
    alive = std::make_shared<bool>(true);
    const VideoRequest channel = PositionChannel(vehicle);
    const auto answer = [this, channel, place, from, to](const std::vector<RecordSearch::Recordings>& lists) {
        const RecordSearch::Recordings& list = lists.front();
        if (list.result != VodResult::Ok)
            return end(End::Failed, list.result);
        if (list.files.empty())
            return end(End::NothingRecorded, VodResult::Ok);
        open(channel, place, from, to);
        emit found(list.files);
    };
    search.findFiles({channel}, place, from, to, answer);
}

void TrackReader::open(const VideoRequest& channel, const RecordPlace& place, const QDateTime& from,
                       const QDateTime& to)
{
    waiting = std::make_shared<Waiting>();
    VodCallbacks callbacks;
    callbacks.frame = [waiting = waiting](const QByteArray& frame) {
        constexpr size_t most = 50'000; // while the GUI thread is busy
        constexpr qsizetype letter = 4;
        const std::lock_guard lock(waiting->mutex);
        if (waiting->records.size() >= most)
            return false;
        if (frame[letter] == char(VxFrameType::End))
            waiting->isComplete = true;
        else
            waiting->records.push_back(frame.sliced(VxFrameHeader::Size));
        return true;
    };
    callbacks.finished = [this, wanted = std::weak_ptr(alive)](VodResult result) {
        callOnGuiThread([this, wanted, result] {
            if (!wanted.expired())
                end(End::Failed, result);
        });
    };
    stream = vod_openVideo(MakeVodServer(library, channel, place),
                           {channel.GUID, VodType::Recordings, from, to}, std::nullopt, std::move(callbacks));
    heard = Clock::steady();
    looking.start();
}

void TrackReader::handOver()
{
    constexpr auto patience = 1min; // a connection that is lost for long may never come again
    std::vector<QByteArray> records;
    bool isComplete = false;
    {
        const std::lock_guard lock(waiting->mutex);
        records.swap(waiting->records);
        isComplete = waiting->isComplete;
    }
    if (!records.empty()) {
        heard = Clock::steady();
        const std::weak_ptr wanted = alive;
        emit arrived(records);
        if (wanted.expired())
            return;
    }
    if (isComplete)
        end(End::Complete, VodResult::Ok);
    else if (Clock::steady() - heard > patience)
        end(End::Failed, VodResult::NotReached);
}

void TrackReader::end(End how, VodResult reason)
{
    stop();
    emit ended(how, reason);
}

void TrackReader::stop()
{
    search.cancel();
    looking.stop();
    if (stream)
        vod_destroySession(stream);
    stream.reset();
    waiting.reset();
    alive.reset();
}

/*
 * Asks recorders, devices and storage servers what they hold, away from the GUI thread, and hands
 * the answers to callbacks. Questions for days and files go through listFiles(), which asks all
 * channels at once; findDays() merges the answers into a set of days, while findFiles() keeps them
 * apart by channel, cut to the span and sorted. Each of these two kinds has a stop event, which a
 * newer question or cancel() sets to end the one before.
 */
#include "program/state/record_search.h"

#include <future>

using namespace Qt::StringLiterals;

namespace {
// The choice comes as bits of an unsigned, and shifting its 32 bits by 32 or more would be
// undefined.
constexpr size_t mostCameras = 32;

// Every failure other than a missing route counts as not reached.
VodResult resultOf(KestriloResult result)
{
    if (result == KestriloResult::Ok)
        return VodResult::Ok;
    return result == KestriloResult::NoGatewayRoute ? VodResult::NoRoute : VodResult::NotReached;
}

/// What one channel has in a span. Days: only as much as tells on which days there is something.
VodFileList listFiles(LibInstance& library, const VideoRequest& channel, const RecordPlace& place, int types,
                      const QDateTime& from, const QDateTime& to, const WakeEvent& stop)
{
    // Devices know their cameras by numbers, but their positions only by the channel's id.
    if (place || channel.GUType == ChannelType::Position)
        return vod_getFileList(MakeVodServer(library, channel, place), channel.GUID, types, from, to, stop);
    const FileListKind kind = types & VodType::Days ? FileListKind::Days : FileListKind::Files;
    const auto answer = QueryGuFileLists(library, channel, kind, types & VodType::Recordings, from, to);
    return {resultOf(answer.result), answer.value};
}

/// The same of several, which are asked at once: one that does not answer makes the others wait only once.
std::vector<VodFileList> listFiles(LibInstance& library, const std::vector<VideoRequest>& channels,
                                   const RecordPlace& place, int types, const QDateTime& from,
                                   const QDateTime& to, const WakeEvent& stop)
{
    std::vector<std::future<VodFileList>> answers;
    // Each channel gets a thread of its own. Capturing by reference is sound because all answers
    // are awaited before this returns; only the loop's channel is captured as a pointer of its
    // own.
    for (const VideoRequest& channel : channels)
        answers.push_back(std::async(std::launch::async, [&, asked = &channel] {
            return listFiles(library, *asked, place, types, from, to, stop);
        }));
    std::vector<VodFileList> lists;
    // Collected in the order of asking, so that lists[i] belongs to channels[i]; findFiles()
    // relies on it.
    for (std::future<VodFileList>& answer : answers)
        lists.push_back(answer.get());
    return lists;
}
} // namespace

std::vector<VideoRequest> ChooseCameras(const std::vector<DEVICE_NODE>& nodes, int streamType,
                                        unsigned wanted)
{
    const ChannelType preferred = streamType ? ChannelType::SubStream : ChannelType::Video;
    std::vector<VideoRequest> cameras; // both streams of one bear its number
    for (const DEVICE_NODE& node : nodes) {
        if (!node.device.isVideo())
            continue;
        const auto known =
            std::ranges::find(cameras, node.device.GUID.channelNumber(),
                              [](const VideoRequest& camera) { return camera.GUID.channelNumber(); });
        // A preferred stream takes the place of the other one instead of being added, so each
        // camera keeps its position. With sub-streams preferred, main 0, sub 0, main 1 become sub
        // 0, main 1.
        if (known == cameras.end())
            cameras.push_back(node.device);
        else if (node.device.GUType == preferred)
            *known = node.device;
    }
    std::vector<VideoRequest> channels;
    for (size_t i = 0; i < std::min(cameras.size(), mostCameras); ++i) {
        // Bit i stands for the camera at position i in the list, not for its channel number: 5
        // takes the first and the third.
        if (wanted >> i & 1)
            channels.push_back(cameras[i]);
    }
    return channels;
}

quint32 failureText(VodResult result, bool pictures)
{
    switch (result) {
    case VodResult::Ok:
        return 0;
    case VodResult::NoRoute:
        return pictures ? 1224 : 275;
    case VodResult::NoRight:
        return pictures ? 2722 : 1223;
    case VodResult::NotReached:
    case VodResult::Refused:
        break;
    }
    // Shared by both results that break out of the switch, whether pictures were asked for or not.
    return 277;
}

std::shared_ptr<WakeEvent> RecordSearch::restart(std::shared_ptr<WakeEvent>& stop)
{
    if (stop)
        stop->set();
    // A new event instead of clearing the old one, which must stay set for the question that still
    // holds it.
    return stop = std::make_shared<WakeEvent>();
}

void RecordSearch::cancel()
{
    for (const std::shared_ptr<WakeEvent>& stop : {stopDays, stopFiles}) {
        if (stop)
            stop->set();
    }
    servers.cancel();
    days.cancel();
    files.cancel();
}

void RecordSearch::findServers(const VideoRequest& channel, std::function<void(const Servers&)> found)
{
    // The channel is copied, as the query runs on after this returns; the library is only referred
    // to and must outlive it.
    servers.start([&library = library, channel] { return VodServerQuery(library, channel); },
                  std::move(found));
}

void RecordSearch::findDays(const std::vector<VideoRequest>& channels, const RecordPlace& place, int types,
                            QDate month, std::function<void(const Days&)> found)
{
    // Any day of the month will do: 15 February 2024 gives 1 to 29 February.
    const QDate first(month.year(), month.month(), 1), last = first.addMonths(1).addDays(-1);
    const QDateTime from = PlatformTime::parse(first.toString(Qt::ISODate) + " 00:00:00"_L1);
    const QDateTime to = PlatformTime::parse(last.toString(Qt::ISODate) + " 23:59:59"_L1);
    // Building this already ends the question before, through restart(). The copies, the event
    // among them, live as long as the question does.
    const auto ask = [&library = library, channels, place, types, from, to, stop = restart(stopDays)] {
        Days answer;
        for (const VodFileList& list :
             listFiles(library, channels, place, types | VodType::Days, from, to, *stop)) {
            // One failing channel does not hide the others' days: the answer then bears a failure
            // and days together. Of several failures the last one stays.
            if (list.result != VodResult::Ok)
                answer.result = list.result;
            for (const RecordFileInfo& file : list.files) {
                // One that ends at midnight has nothing of the day that begins then.
                const QDate end = std::max(std::min(file.end, to).addMSecs(-1), file.start).date();
                // A file from 3 March 23:50 to 5 March 00:00 ends, less a millisecond, on 4 March
                // and marks the 3rd and 4th. One that began before the month counts from its first
                // day.
                for (QDate day = std::max(file.start, from).date(); day <= end; day = day.addDays(1))
                    answer.days.insert(day);
            }
        }
        return answer;
    };
    days.start(ask, std::move(found));
}

void RecordSearch::findFiles(const std::vector<VideoRequest>& channels, const RecordPlace& place,
                             const QDateTime& from, const QDateTime& to,
                             std::function<void(const std::vector<Recordings>&)> found)
{
    const auto ask = [&library = library, channels, place, from, to, stop = restart(stopFiles)] {
        std::vector<Recordings> all;
        std::vector<VodFileList> lists =
            listFiles(library, channels, place, VodType::Recordings, from, to, *stop);
        for (size_t i = 0; i < channels.size(); ++i) {
            VodFileList& list = lists[i];
            // The test also does the cutting, which has to come first. In a span from 10:00 to
            // 11:00, a file of 09:50 to 10:05 becomes 10:00 to 10:05, while one of 09:30 to 10:00
            // is left with no length and goes.
            std::erase_if(list.files, [&](RecordFileInfo& file) {
                file.start = std::max(file.start, from);
                file.end = std::min(file.end, to);
                return file.start >= file.end;
            });
            // After cutting, several files may start at the same moment; these keep the order in
            // which they were answered.
            std::ranges::stable_sort(list.files, {}, &RecordFileInfo::start);
            // A channel that failed or has nothing gets its entry too, so there is one for each
            // channel asked.
            all.push_back({channels[i], list.result, std::move(list.files)});
        }
        return all;
    };
    files.start(ask, std::move(found));
}

#pragma once

#include <functional>
#include <set>

#include "netclient/services/recordings.h"
#include "support/base/background.h"
#include "support/vod/vod.h"

/// The cameras of a device whose bits are set, each once: in the stream that the settings prefer
/// (0 main, 1 sub-stream) if it has that one, else in the other.
std::vector<VideoRequest> ChooseCameras(const std::vector<DEVICE_NODE>& nodes, int streamType,
                                        unsigned wanted = 0xF);

/// Who is asked for recordings: the recorder in the vehicle, or a storage server.
using RecordPlace = std::optional<VodServerEntry>;

/// Number of the text that says why recordings or pictures cannot be had; 0 for VodResult::Ok.
quint32 failureText(VodResult result, bool pictures = false);

/// Finds out what is recorded, and where. Each question drops the answer to the one before of its kind; all
/// answers come on the GUI thread.
class RecordSearch
{
public:
    explicit RecordSearch(LibInstance& library) : library(library) {}
    ~RecordSearch() { cancel(); }
    RecordSearch(const RecordSearch&) = delete;
    RecordSearch& operator=(const RecordSearch&) = delete;

    using Servers = Answer<std::vector<VodServerEntry>>;
    void findServers(const VideoRequest& channel, std::function<void(const Servers&)> found);

    struct Days
    {
        VodResult result = VodResult::Ok;
        std::set<QDate> days;
    };
    /// On which days of a month any of the channels has something of these types.
    void findDays(const std::vector<VideoRequest>& channels, const RecordPlace& place, int types, QDate month,
                  std::function<void(const Days&)> found);

    struct Recordings
    {
        VideoRequest channel;
        VodResult result = VodResult::Ok;
        std::vector<RecordFileInfo> files; ///< all that touch the span, cut to it, by their start
    };
    /// What each of the channels has in a span.
    void findFiles(const std::vector<VideoRequest>& channels, const RecordPlace& place, const QDateTime& from,
                   const QDateTime& to, std::function<void(const std::vector<Recordings>&)> found);

    void cancel();

private:
    std::shared_ptr<WakeEvent> restart(std::shared_ptr<WakeEvent>& stop);

    LibInstance& library;
    BackgroundRequest servers, days, files;
    std::shared_ptr<WakeEvent> stopDays, stopFiles; ///< end questions that are not wanted any more
};

#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "netclient/session/video.h"

/// The live stream of one channel, shared by all who watch or record it. From the first Start on it opens
/// itself, and tries again until it has succeeded. Any thread may use it.
class CVideoInstance
{
public:
    CVideoInstance(LibInstance& library, const VideoRequest& channel);
    /// Waits for the stream's threads; the handles of CVideoManage leave that to the background.
    ~CVideoInstance();

    /// Receives every frame, on the stream's thread, and hears of each new status, on any thread. Neither may
    /// call Start or Stop.
    struct Subscriber
    {
        VideoDataCallback frame;
        std::function<void()> statusChanged;
    };
    /// The user is the subscriber's name for Stop.
    void Start(const void* user, Subscriber subscriber);
    /// Afterwards no callback of this user runs any more. False when there is none.
    bool Stop(const void* user);

    /// What the last attempt to open the stream came to; nothing before the first has ended.
    std::optional<KestriloResult> GetStatus() const;
    /// To be called when no data comes any more: opens the stream anew. False when that has just been tried,
    /// less than five seconds ago, or is still going on.
    bool RequestReconnect();

    bool HasData() const { return GetMediaState(stream); }
    MediaInfo GetInfo() const { return GetMediaInfo(stream); }

private:
    friend class CVideoManage;
    struct Entry
    {
        const void* user;
        Subscriber subscriber;
        int running = 0; ///< callbacks at this moment
        bool stopped = false;
    };

    void cancel();
    void run(const std::stop_token& stop);
    template <typename Call>
    void callAll(const Call& call);

    const VideoHandle stream;

    mutable std::mutex mutex; ///< guards what follows; never held during a callback
    std::condition_variable_any changed;
    std::vector<std::shared_ptr<Entry>> subscribers;
    std::optional<KestriloResult> status;
    bool reconnecting = false; ///< asked for, or going on
    std::chrono::milliseconds lastReconnect{0};
    std::jthread opener; ///< last, so that it ends before what it uses
};

/// Finds the stream of a channel. The program has one.
class CVideoManage
{
public:
    explicit CVideoManage(LibInstance& library) : library(library) {}

    /// The channel's stream, for as long as somebody holds it; then it ends, in the background.
    std::shared_ptr<CVideoInstance> GetVideoInstance(const VideoRequest& channel);

private:
    LibInstance& library;
    std::mutex mutex;
    std::unordered_map<DeviceId, std::weak_ptr<CVideoInstance>> streams;
};

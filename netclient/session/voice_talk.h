#pragma once

#include "netclient/session/library.h"
#include "netclient/session/media_channel.h"
#include "netclient/session/talk.h"

/// A talk with one device, on a thread of its own from the call to the end.
class VoiceTalk
{
public:
    VoiceTalk(LibInstance& instance, VideoRequest device, VideoDataCallback voice,
              std::function<void(TalkState)> state);
    ~VoiceTalk() { stop(); }

    void send(const QByteArray& frame);
    /// Afterwards no callback comes any more.
    void stop();

private:
    void run();
    std::unique_ptr<MediaChannel> call();

    LibInstance& instance;
    const VideoRequest device;
    const VideoDataCallback voice;
    const std::function<void(TalkState)> tell;
    Calls calls;
    WakeEvent end;
    std::mutex mutex;
    std::unique_ptr<MediaChannel> channel; ///< guarded by the mutex; set and reset by the thread
    std::once_flag joined;
    std::thread thread;
};

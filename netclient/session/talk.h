#pragma once

#include "netclient/session/video.h"

enum class TalkState
{
    Calling = 0,
    Talking = 1,
    Ended = 2
};

/// Calls a device and talks with its driver; one talk at a time, an earlier one ends. Returns at once: both
/// callbacks come on the talk's own thread, the last state is always Ended. Voice frames have a
/// VxFrameHeader.
KESTRILO_EXPORT void StartVoiceTalk(LibInstance& instance, const VideoRequest& device,
                                    VideoDataCallback voice, std::function<void(TalkState state)> state);
/// One block from the microphone, as a media frame. Dropped while nobody talks.
KESTRILO_EXPORT void SendVoiceData(LibInstance& instance, const QByteArray& frame);
/// Afterwards no callback comes any more. Not to be called from a callback.
KESTRILO_EXPORT void StopVoiceTalk(LibInstance& instance);

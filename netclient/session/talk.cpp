#include "netclient/session/talk.h"

#include "netclient/session/voice_talk.h"

void StartVoiceTalk(LibInstance& instance, const VideoRequest& device, VideoDataCallback voice,
                    std::function<void(TalkState state)> state)
{
    StopVoiceTalk(instance);
    libraryOf(instance).setTalk(
        std::make_shared<VoiceTalk>(instance, device, std::move(voice), std::move(state)));
}

void SendVoiceData(LibInstance& instance, const QByteArray& frame)
{
    if (const auto talk = libraryOf(instance).talk())
        talk->send(frame);
}

void StopVoiceTalk(LibInstance& instance)
{
    libraryOf(instance).setTalk(nullptr);
}

#include "netclient/session/voice_talk.h"

#include "netclient/session/live_stream.h"

using namespace std::chrono_literals;
using std::chrono::milliseconds;

VoiceTalk::VoiceTalk(LibInstance& instance, VideoRequest device, VideoDataCallback voice,
                     std::function<void(TalkState)> state)
    : instance(instance),
      device(std::move(device)),
      voice(std::move(voice)),
      tell(std::move(state)),
      thread([this] { run(); })
{
}

void VoiceTalk::stop()
{
    calls.close();
    end.set();
    std::call_once(joined, [this] { thread.join(); });
}

void VoiceTalk::run()
{
    nameThread();
    tell(TalkState::Calling);
    if (std::unique_ptr<MediaChannel> accepted = call()) {
        MediaChannel* const talking = accepted.get();
        {
            std::lock_guard lock(mutex);
            channel = std::move(accepted);
        }
        tell(TalkState::Talking);
        talking->run(voice, end);
        std::lock_guard lock(mutex);
        channel.reset();
    }
    tell(TalkState::Ended);
}

std::unique_ptr<MediaChannel> VoiceTalk::call()
{
    constexpr milliseconds longestRinging = 12s; // the server rings for ten
    const Answer<MediaRoute> route = queryRoute(instance, device, &calls);
    const auto session = libraryOf(instance).session();
    if (!route || !session)
        return {};
    const MediaOrder order =
        makeOrder(QStringLiteral("StartTalkReq"), device, *route, session->info().SessionID);
    const Call call({&libraryOf(instance).calls, &calls});
    return std::move(MediaChannel::open(order, Clock::steady() + longestRinging, call.end()).value);
}

void VoiceTalk::send(const QByteArray& frame)
{
    std::lock_guard lock(mutex);
    if (channel)
        channel->send(frame);
}

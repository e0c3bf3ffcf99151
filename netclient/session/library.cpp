#include "netclient/session/library.h"

#include "netclient/session/live_stream.h"
#include "netclient/session/voice_talk.h"

Library::~Library()
{
    calls.close();
    setTalk(nullptr);
    for (const auto& stream : streams) {
        if (const auto running = stream.lock())
            running->stop();
    }
    endSession();
}

std::shared_ptr<CCmuSession> Library::session() const
{
    std::lock_guard lock(mutex);
    return current && current->IsLoggedIn() ? current : nullptr;
}

std::shared_ptr<CCmuSession> Library::beginSession(Credentials credentials)
{
    std::shared_ptr<CCmuSession> old; // ends outside the lock
    std::lock_guard lock(mutex);
    if (current && !current->isOver())
        return {};
    old = std::exchange(
        current, std::make_shared<CCmuSession>(std::move(credentials), timeOut.load(), notifications, log));
    return current;
}

void Library::endSession()
{
    std::shared_ptr<CCmuSession> ended;
    {
        std::lock_guard lock(mutex);
        ended = std::exchange(current, nullptr);
    }
    if (ended)
        ended->end();
}

void Library::add(const std::shared_ptr<LiveStream>& stream)
{
    std::lock_guard lock(mutex);
    std::erase_if(streams, [](const auto& old) { return old.expired(); });
    streams.push_back(stream);
}

void Library::setTalk(std::shared_ptr<VoiceTalk> next)
{
    {
        std::lock_guard lock(mutex);
        std::swap(currentTalk, next);
    }
    if (next)
        next->stop();
}

std::shared_ptr<VoiceTalk> Library::talk() const
{
    std::lock_guard lock(mutex);
    return currentTalk;
}

#include "program/state/video_instance.h"

#include "support/base/background.h"
#include "support/base/time.h"

using namespace std::chrono_literals;

CVideoInstance::CVideoInstance(LibInstance& library, const VideoRequest& channel)
    : stream(CreateVideoInstance(library, channel, [this](const QByteArray& frame) {
          callAll([&frame](const Subscriber& subscriber) { subscriber.frame(frame); });
      }))
{
}

CVideoInstance::~CVideoInstance()
{
    cancel();
    if (opener.joinable())
        opener.join();
    RealVideoPreviewStop(stream);
}

void CVideoInstance::cancel()
{
    opener.request_stop();
    CancelVideoInstance(stream);
}

void CVideoInstance::Start(const void* user, Subscriber subscriber)
{
    std::lock_guard lock(mutex);
    subscribers.push_back(std::make_shared<Entry>(Entry{user, std::move(subscriber)}));
    if (!opener.joinable())
        opener = std::jthread([this](const std::stop_token& stop) { run(stop); });
}

bool CVideoInstance::Stop(const void* user)
{
    std::unique_lock lock(mutex);
    const auto found = std::ranges::find(subscribers, user, &Entry::user);
    if (found == subscribers.end())
        return false;
    const std::shared_ptr<Entry> entry = *found;
    subscribers.erase(found);
    entry->stopped = true;
    changed.wait(lock, [&entry] { return entry->running == 0; });
    return true;
}

std::optional<KestriloResult> CVideoInstance::GetStatus() const
{
    std::lock_guard lock(mutex);
    return status;
}

bool CVideoInstance::RequestReconnect()
{
    constexpr auto shortestPause = 5000ms;
    std::lock_guard lock(mutex);
    const std::chrono::milliseconds now = Clock::steady();
    if (reconnecting || now - lastReconnect < shortestPause)
        return false;
    reconnecting = true;
    lastReconnect = now;
    changed.notify_all();
    return true;
}

template <typename Call>
void CVideoInstance::callAll(const Call& call)
{
    std::unique_lock lock(mutex);
    const auto called = subscribers;
    for (const std::shared_ptr<Entry>& entry : called) {
        if (entry->stopped)
            continue;
        ++entry->running;
        lock.unlock();
        call(entry->subscriber);
        lock.lock();
        if (--entry->running == 0)
            changed.notify_all();
    }
}

void CVideoInstance::run(const std::stop_token& stop)
{
    constexpr auto retryPause = 500ms;
    bool opened = false;
    while (!stop.stop_requested()) {
        const KestriloResult result = Reconnect(stream);
        std::unique_lock lock(mutex);
        reconnecting = false;
        // Once it was open, a failure shows in that no data comes, and somebody asks for the next try.
        if (!opened) {
            status = result;
            opened = result == KestriloResult::Ok;
            lock.unlock();
            callAll([](const Subscriber& subscriber) { subscriber.statusChanged(); });
            lock.lock();
        }
        if (opened)
            changed.wait(lock, stop, [this] { return reconnecting; });
        else
            changed.wait_for(lock, stop, retryPause, [] { return false; });
    }
}

std::shared_ptr<CVideoInstance> CVideoManage::GetVideoInstance(const VideoRequest& channel)
{
    const auto end = [](CVideoInstance* last) {
        last->cancel();
        runInBackground([last] { delete last; });
    };
    std::lock_guard lock(mutex);
    std::erase_if(streams, [](const auto& entry) { return entry.second.expired(); });
    std::weak_ptr<CVideoInstance>& known = streams[channel.GUID];
    std::shared_ptr<CVideoInstance> stream = known.lock();
    if (!stream) {
        stream = {new CVideoInstance(library, channel), end};
        known = stream;
    }
    return stream;
}

#include "program/live/tree_blinker.h"

#include "support/base/time.h"

using namespace std::chrono_literals;

namespace {
constexpr int blinks = 8;
constexpr auto roundPause = 1000ms;

/// Between one entry and the next, when there are so many.
std::chrono::milliseconds pauseFor(size_t entries)
{
    if (entries <= 10)
        return 250ms;
    if (entries <= 20)
        return 30ms;
    if (entries <= 40)
        return 150ms;
    if (entries <= 60)
        return 100ms;
    return entries <= 100 ? 50ms : 30ms;
}
} // namespace

TreeBlinker::TreeBlinker()
{
    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, [this] { blinkAfter(due - Clock::steady()); });
}

void TreeBlinker::blinkAfter(std::chrono::milliseconds pause)
{
    due = Clock::steady() + pause;
    if (pause > 0ms)
        timer.start(Clock::nap(pause));
    else
        blink();
}

void TreeBlinker::add(const TreeBlinkRequest& request)
{
    const auto same = std::ranges::find(entries, request, &Entry::request);
    if (same == entries.end())
        entries.push_back({request});
    else
        same->count = 0;
    if (next == 0) // between two rounds
        blinkAfter(0ms);
}

void TreeBlinker::blink()
{
    Entry& entry = entries[next];
    const TreeBlinkRequest request = entry.request;
    const bool alarm = entry.count % 2 == 0;
    const bool isLast = ++entry.count == blinks;
    auto pause = pauseFor(entries.size());
    if (isLast)
        entries.erase(entries.begin() + ptrdiff_t(next));
    else
        ++next;
    if (next == entries.size()) {
        next = 0;
        pause += roundPause;
    }
    if (!entries.empty())
        blinkAfter(pause);

    emit shown(request, alarm);
    if (isLast)
        emit ended(request);
}

bool TreeBlinker::isBlinking(const DeviceId& device) const
{
    return std::ranges::any_of(
        entries, [&device](const Entry& entry) { return entry.request.device.device() == device.device(); });
}

void TreeBlinker::clear(const DeviceId& device)
{
    clearIf(
        [&device](const TreeBlinkRequest& request) { return request.device.device() == device.device(); });
}

void TreeBlinker::clear()
{
    clearIf([](const TreeBlinkRequest&) { return true; });
}

void TreeBlinker::clearIf(const std::function<bool(const TreeBlinkRequest&)>& which)
{
    std::vector<TreeBlinkRequest> cleared;
    for (const Entry& entry : entries) {
        if (which(entry.request))
            cleared.push_back(entry.request);
    }
    std::erase_if(entries, [&](const Entry& entry) { return which(entry.request); });
    next = 0;
    if (entries.empty())
        timer.stop();
    for (const TreeBlinkRequest& request : cleared) {
        emit shown(request, false);
        emit ended(request);
    }
}

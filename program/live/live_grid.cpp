#include "program/live/live_grid.h"

#include "program/controls/texts.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;

CMngPreview::CMngPreview(CDunmarrowApp& app) : app(app)
{
    for (int index = 0; index < Windows; ++index) {
        auto window = new CDlgPreview(app);
        addWindow(window);
        connect(window, &CDlgPreview::closedByItself, this, &CMngPreview::tellClosed);
        connect(window, &CDlgPreview::channelChanged, this, &CMngPreview::adviseNewcomers);
    }
    adviseNewcomers();

    opening.setInterval(100ms);
    connect(&opening, &QTimer::timeout, this, &CMngPreview::openNext);
    followAlarms(app.events);
    connect(&app.events, &EventDispatcher::deviceStateChanged, this, &CMngPreview::followDevices);
    connect(&app.events, &EventDispatcher::connectionLost, this, &CMngPreview::followDevices);
    connect(&app.deviceTree, &DeviceTree::loaded, this, &CMngPreview::followDevices);
}

// --- Channels ---

void CMngPreview::OpenChannel(const VideoRequest& channel)
{
    if (GetSelectedWindow()->isRecording()) {
        if (GetSelectedWindow()->GetVideoRequest().GUID == channel.GUID)
            return; // it is there
        if (!selectNextIdle()) {
            showMessage(LoadText(2572), LoadText(1209), MessageKind::Notice);
            return;
        }
    }
    GetSelectedWindow()->StartVideo(channel);
}

void CMngPreview::adviseNewcomers()
{
    const bool isEmpty = !HasOpenVideo();
    for (CDlgPreview* window : windows())
        window->SetAdvising(isEmpty && window->index() == 0);
}

/// The next window that doesn't record, and brings it into view. False when all of them do.
bool CMngPreview::selectNextIdle()
{
    for (int step = 1; step < Windows; ++step) {
        const int index = (selectedIndex() + step) % Windows;
        if (GetGridWindow(index)->isRecording())
            continue;
        if (std::ranges::count(windowsOnPage(), index) == 0)
            showPage(index / split().first);
        isOneWindow() ? ShowOneWindow(index) : SelectWindow(index);
        return true;
    }
    return false;
}

void CMngPreview::OpenChannels(const std::vector<VideoRequest>& channels)
{
    ShowOneWindow(-1);
    if (page() > 0)
        showPage(0);
    toOpen.assign(channels.begin(), channels.end());
    nextWindow = 0;
    opening.start();
}

void CMngPreview::FillPage(const std::vector<VideoRequest>& channels)
{
    ShowOneWindow(-1);
    std::vector<int> free = windowsOnPage();
    std::erase_if(free, [this](int index) { return GetGridWindow(index)->isRecording(); });
    for (size_t i = 0; i < std::min(channels.size(), free.size()); ++i)
        GetGridWindow(free[i])->StartVideo(channels[i]);
}

void CMngPreview::openNext()
{
    while (nextWindow < Windows && GetGridWindow(nextWindow)->isRecording())
        ++nextWindow;
    if (toOpen.empty() || nextWindow == Windows)
        return opening.stop();
    GetGridWindow(nextWindow++)->StartVideo(toOpen.front());
    toOpen.pop_front();
}

/// A note takes the place of the one before: it tells of all that have just closed.
void CMngPreview::tellClosed(const QString& channel)
{
    constexpr auto shownFor = 5s;
    constexpr qsizetype most = 5;
    if (Clock::steady() - std::exchange(lastClosed, Clock::steady()) > shownFor)
        closed.clear();
    closed.append(channel + LoadText(396));
    app.ShowNote(NoteKind::Notice,
                 closed.size() <= most ? closed.join(u'\n') : fillText(LoadText(2573), {int(closed.size())}));
}

bool CMngPreview::IsOpen(const DeviceId& channel) const
{
    return std::ranges::any_of(windows(), [&channel](const CDlgPreview* window) {
        return window->isPlaying() && window->GetVideoRequest().GUID == channel;
    });
}

void CMngPreview::StopAllVideo()
{
    opening.stop();
    for (CDlgPreview* window : windows())
        window->StopVideo();
}

void CMngPreview::StopIdleVideo()
{
    opening.stop();
    for (CDlgPreview* window : windows()) {
        if (!window->isRecording())
            window->StopVideo();
    }
}

bool CMngPreview::HasIdleVideo() const
{
    return std::ranges::any_of(
        windows(), [](const CDlgPreview* window) { return window->isPlaying() && !window->isRecording(); });
}

void CMngPreview::SetScreenPtz(bool on)
{
    screenPtz = on;
    for (CDlgPreview* window : windows())
        window->SetScreenPtz(on);
}

void CMngPreview::followDevices()
{
    for (CDlgPreview* window : windows()) {
        if (!window->isPlaying())
            continue;
        VideoRequest channel = window->GetVideoRequest();
        if (const auto node = app.devices.FindNodeById(channel.GUID)) {
            window->SetVideoRequest(node->device);
        } else if (app.deviceTree.isComplete() && !window->isRecording()) {
            window->StopVideo();
        } else {
            channel.State = true; // whatever became of it: its stream will tell
            window->SetVideoRequest(channel);
        }
    }
}

void CMngPreview::OnShowPage(bool shown)
{
    if (!shown)
        StopIdleVideo();
    GetSelectedWindow()->SetSound(shown && IsSoundEnabled());
}

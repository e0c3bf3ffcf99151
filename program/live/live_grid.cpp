#include "program/live/live_grid.h"

using namespace std::chrono_literals;

CMngPreview::CMngPreview(CDunmarrowApp& app) : app(app)
{
    for (int index = 0; index < Windows; ++index)
        addWindow(new CDlgPreview(app));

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
    GetSelectedWindow()->StartVideo(channel);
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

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

void CMngPreview::OpenChannels(std::vector<VideoRequest> channels)
{
    ShowOneWindow(-1);
    if (page() > 0)
        showPage(0);
    toOpen = std::move(channels);
    opened = 0;
    opening.start();
}

void CMngPreview::FillPage(const std::vector<VideoRequest>& channels)
{
    ShowOneWindow(-1);
    const std::vector<int> shown = windowsOnPage();
    for (size_t i = 0; i < std::min(channels.size(), shown.size()); ++i)
        GetGridWindow(shown[i])->StartVideo(channels[i]);
}

void CMngPreview::openNext()
{
    if (opened == int(toOpen.size()) || opened == Windows)
        return opening.stop();
    GetGridWindow(opened)->StartVideo(toOpen[size_t(opened)]);
    ++opened;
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

void CMngPreview::followDevices()
{
    for (CDlgPreview* window : windows()) {
        if (!window->isPlaying())
            continue;
        if (const auto node = app.devices.FindNodeById(window->GetVideoRequest().GUID))
            window->SetVideoRequest(node->device);
        else
            window->StopVideo();
    }
}

void CMngPreview::OnShowPage(bool shown)
{
    if (!shown)
        StopAllVideo();
}

#include "program/live/picture_grid.h"

#include <unordered_set>

using namespace std::chrono_literals;

namespace {
constexpr auto usualInterval = 10s;
constexpr size_t mostInStep = 16;
} // namespace

CMngPicture::CMngPicture(CDunmarrowApp& app) : app(app)
{
    for (int index = 0; index < Windows; ++index) {
        auto window = new CDlgPicture(app);
        addWindow(window);
        connect(window, &CDlgPicture::answered, this, [this, window] { onAnswered(window); });
        connect(window, &CDlgPicture::channelChanged, this, &CMngPicture::nameVehicles);
    }
    followAlarms(app.events);
    connect(&refreshing, &QTimer::timeout, this, [this] {
        if (hasPlan)
            emit stepEnded();
        else
            Refresh();
    });
    refreshing.setInterval(usualInterval);
    longestWait.setSingleShot(true);
    longestWait.setInterval(2s);
    connect(&longestWait, &QTimer::timeout, this, &CMngPicture::showAll);
    connect(&app.events, &EventDispatcher::deviceStateChanged, this, &CMngPicture::followDevices);
    connect(&app.events, &EventDispatcher::connectionLost, this, &CMngPicture::followDevices);
    connect(&app.deviceTree, &DeviceTree::loaded, this, &CMngPicture::followDevices);
}

// --- Channels ---

void CMngPicture::OpenChannel(const VideoRequest& channel)
{
    GetSelectedWindow()->OpenChannel(channel);
}

void CMngPicture::OpenChannels(const std::vector<VideoRequest>& channels)
{
    ShowOneWindow(-1);
    if (page() > 0)
        showPage(0);
    for (int i = 0; i < std::min(Windows, int(channels.size())); ++i)
        GetGridWindow(i)->OpenChannel(channels[size_t(i)]);
}

void CMngPicture::FillPage(const std::vector<VideoRequest>& channels)
{
    ShowOneWindow(-1);
    const std::vector<int> shown = windowsOnPage();
    for (size_t i = 0; i < std::min(channels.size(), shown.size()); ++i)
        GetGridWindow(shown[i])->OpenChannel(channels[i]);
}

void CMngPicture::CloseAll()
{
    for (CDlgPicture* window : windows())
        window->CloseChannel();
    unanswered.clear();
    nextSplit = 0;
}

/// Those that the platform has removed go.
void CMngPicture::followDevices()
{
    for (CDlgPicture* window : windows()) {
        if (!window->isPlaying())
            continue;
        const auto node = app.devices.FindNodeById(window->GetVideoRequest().GUID);
        if (node && !node->device.State)
            window->SetAlarm(false); // its end may have been missed
        else if (!node && app.deviceTree.isComplete())
            window->CloseChannel();
    }
}

/// Cameras of several vehicles have the same names.
void CMngPicture::nameVehicles()
{
    std::unordered_set<DeviceId> vehicles;
    for (const CDlgPicture* window : windows()) {
        if (window->isPlaying())
            vehicles.insert(window->GetVideoRequest().PUID.device());
    }
    for (CDlgPicture* window : windows())
        window->nameVehicle(vehicles.size() > 1);
}

// --- New pictures ---

void CMngPicture::Refresh()
{
    for (CDlgPicture* window : windows()) {
        if (!window->isPlaying())
            continue;
        unanswered.insert(window);
        window->RequestPicture();
    }
    if (!unanswered.empty())
        longestWait.start();
}

void CMngPicture::onAnswered(CDlgPicture* window)
{
    if (!longestWait.isActive())
        return window->ShowPicture();
    unanswered.erase(window);
    if (unanswered.empty())
        showAll();
}

void CMngPicture::showAll()
{
    longestWait.stop();
    unanswered.clear();
    if (const int split = std::exchange(nextSplit, 0)) {
        SetSplit(split, 1);
        if (page() > 0) { // a step is in the first windows
            ShowOneWindow(-1);
            showPage(0);
        }
    }
    for (CDlgPicture* window : windows())
        window->ShowPicture();
}

void CMngPicture::OnShowPage(bool shown)
{
    if (!shown)
        return refreshing.stop();
    if (refreshing.isActive())
        return;
    refreshing.start();
    Refresh();
}

// --- Plans ---

void CMngPicture::ApplyStep(const PictureStep& step)
{
    hasPlan = true;
    nextSplit = step.windows;
    refreshing.setInterval(step.interval);
    for (size_t i = 0; i < mostInStep; ++i) {
        CDlgPicture* window = GetGridWindow(int(i));
        const auto node =
            i < step.channels.size() ? app.devices.FindNodeById(step.channels[i]) : std::nullopt;
        if (node && node->device.State) {
            window->OpenChannel(node->device);
            unanswered.insert(window);
        } else {
            window->CloseChannel();
        }
    }
    longestWait.start();
}

void CMngPicture::EndPlan()
{
    HaltPlan();
    CloseAll();
}

void CMngPicture::HaltPlan()
{
    hasPlan = false;
    showAll();
    refreshing.setInterval(usualInterval);
}

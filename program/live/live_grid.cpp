#include "program/live/live_grid.h"

#include <QPainter>

#include "program/views/split_layout.h"

using namespace std::chrono_literals;

namespace {
/// The frame lies just outside the rectangle.
void DrawWindowFrame(QPainter& painter, const QRect& rect, const QColor& colour, int width)
{
    painter.setPen(colour);
    for (int i = 1; i <= width; ++i)
        painter.drawRect(rect.adjusted(-i, -i, i - 1, i - 1));
}
} // namespace

CMngPreview::CMngPreview(CDunmarrowApp& app) : CCuDialog(nullptr, Place::Page), app(app)
{
    SetBkColor(Theme::video);
    for (int index = 0; index < Windows; ++index)
        addWindow(index);
    select(0);

    opening.setInterval(100ms);
    connect(&opening, &QTimer::timeout, this, &CMngPreview::openNext);
    blinking.setInterval(1000ms);
    connect(&blinking, &QTimer::timeout, this, &CMngPreview::blink);
    connect(&app.events, &EventDispatcher::channelAlarmChanged, this, &CMngPreview::markAlarm);
    connect(&app.events, &EventDispatcher::deviceStateChanged, this, &CMngPreview::followDevices);
    connect(&app.events, &EventDispatcher::connectionLost, this, &CMngPreview::followDevices);
    connect(&app.deviceTree, &DeviceTree::loaded, this, &CMngPreview::followDevices);
}

void CMngPreview::addWindow(int index)
{
    auto window = windows[size_t(index)] = new CDlgPreview(app);
    window->setParent(this);
    window->SetIndex(index);
    connect(window, &CDlgPreview::pressed, this, [this, window] { SelectWindow(window->index()); });
    connect(window, &CDlgPreview::enlarge, this, [this, window] {
        if (oneWindow || window->isPlaying())
            ShowOneWindow(oneWindow ? -1 : window->index());
    });
    connect(window, &CDlgPreview::moved, this, [this, window](QPoint screen) {
        if (const int target = HitTestWindow(mapFromGlobal(screen)); target >= 0)
            SwapWindows(window->index(), target);
    });
    connect(window, &CDlgPreview::channelChanged, this, [this, window] {
        if (oneWindow && !window->isPlaying() && window->index() == selected)
            ShowOneWindow(-1);
        if (window->index() == selected)
            emit selectionChanged();
    });
    connect(window, &CDlgPreview::toggleTitles, this, &CMngPreview::toggleTitles);
    connect(window, &CDlgPreview::toggleFullScreen, this, &CMngPreview::toggleFullScreen);
}

// --- Channels ---

void CMngPreview::OpenChannel(const VideoRequest& channel)
{
    GetSelectedWindow()->StartVideo(channel);
}

void CMngPreview::OpenChannels(std::vector<VideoRequest> channels)
{
    ShowOneWindow(-1);
    if (currentPage > 0)
        showPage(0);
    toOpen = std::move(channels);
    opened = 0;
    opening.start();
}

void CMngPreview::FillPage(const std::vector<VideoRequest>& channels)
{
    ShowOneWindow(-1);
    for (int i = 0; i < std::min(int(channels.size()), count); ++i)
        windows[size_t((currentPage * count + i) % Windows)]->StartVideo(channels[size_t(i)]);
}

void CMngPreview::openNext()
{
    if (opened == toOpen.size() || opened == windows.size())
        return opening.stop();
    windows[opened]->StartVideo(toOpen[opened]);
    ++opened;
}

bool CMngPreview::IsOpen(const DeviceId& channel) const
{
    return std::ranges::any_of(windows, [&channel](const CDlgPreview* window) {
        return window->isPlaying() && window->GetVideoRequest().GUID == channel;
    });
}

bool CMngPreview::HasOpenVideo() const
{
    return std::ranges::any_of(windows, &CDlgPreview::isPlaying);
}

void CMngPreview::StopAllVideo()
{
    opening.stop();
    for (CDlgPreview* window : windows)
        window->StopVideo();
}

void CMngPreview::followDevices()
{
    for (CDlgPreview* window : windows) {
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

// --- Selection ---

CDlgPreview* CMngPreview::GetGridWindow(int index) const
{
    return index >= 0 && index < Windows ? windows[size_t(index)] : nullptr;
}

void CMngPreview::SelectWindow(int index)
{
    if (index == selected)
        return;
    select(index);
    emit selectionChanged();
}

void CMngPreview::select(int index)
{
    selected = index;
    for (CDlgPreview* window : windows) {
        const bool isSelected = window->index() == selected;
        window->SetSelected(isSelected);
        window->SetSound(isSelected && soundSwitch);
    }
    update();
}

// --- Layout ---

void CMngPreview::SetSplit(int nextCount, int nextVariant)
{
    if (nextCount == count && nextVariant == variant)
        return;
    count = nextCount;
    variant = nextVariant;
    oneWindow = false;
    showPage(0);
}

void CMngPreview::PrevPage()
{
    if (currentPage > 0)
        showPage(currentPage - 1);
}

void CMngPreview::NextPage()
{
    if (currentPage < pages() - 1)
        showPage(currentPage + 1);
}

void CMngPreview::showPage(int page)
{
    currentPage = page;
    select(page * count);
    layOut();
    emit selectionChanged();
    emit layoutChanged();
}

void CMngPreview::layOut()
{
    const std::vector<QRect> cells =
        CalcSplitLayout(rect().adjusted(1, 1, -1, -1), count, {1, 1, 1, 1}, variant);
    std::array<QRect, Windows> places;
    if (oneWindow) {
        places[size_t(selected)] = rect().adjusted(2, 2, -2, -2);
    } else {
        // The last page is completed with windows from the start.
        for (size_t cell = 0; cell < cells.size(); ++cell)
            places[(size_t(currentPage * count) + cell) % Windows] = cells[cell];
    }
    for (size_t i = 0; i < windows.size(); ++i) {
        if (!places[i].isNull())
            windows[i]->setGeometry(places[i]);
        windows[i]->setVisible(!places[i].isNull());
    }
    update();
}

void CMngPreview::resizeEvent(QResizeEvent*)
{
    layOut();
}

int CMngPreview::HitTestWindow(QPoint point) const
{
    const auto hit = std::ranges::find_if(windows, [point](const CDlgPreview* window) {
        return !window->isHidden() && window->geometry().contains(point);
    });
    return hit == windows.end() ? -1 : (*hit)->index();
}

void CMngPreview::SwapWindows(int first, int second)
{
    if (first == second)
        return;
    std::swap(windows[size_t(first)], windows[size_t(second)]);
    for (const int index : {first, second})
        windows[size_t(index)]->SetIndex(index);
    layOut();
    select(second);
    emit selectionChanged();
}

void CMngPreview::ShowOneWindow(int index)
{
    oneWindow = index >= 0;
    if (oneWindow)
        SelectWindow(index);
    layOut();
}

// --- For all windows ---

void CMngPreview::SetSoundSwitch(bool on)
{
    soundSwitch = on;
    GetSelectedWindow()->SetSound(on);
}

void CMngPreview::SetFullView(bool full)
{
    for (CDlgPreview* window : windows)
        window->SetFullView(full);
}

// --- Frames ---

void CMngPreview::markAlarm(const DeviceId& channel, bool alarm)
{
    for (CDlgPreview* window : windows) {
        if (!window->isPlaying() || window->GetVideoRequest().GUID != channel)
            continue;
        window->SetAlarm(alarm);
        if (alarm && !blinking.isActive())
            blinking.start();
    }
}

void CMngPreview::blink()
{
    blinkPhase = !blinkPhase;
    if (std::ranges::none_of(windows, &CDlgPreview::HasAlarm))
        blinking.stop();
    update();
}

void CMngPreview::paintEvent(QPaintEvent* event)
{
    CCuDialog::paintEvent(event);
    QPainter painter(this);
    for (const CDlgPreview* window : windows) {
        if (blinkPhase && window->HasAlarm() && !window->isHidden())
            DrawWindowFrame(painter, window->geometry(), Theme::alarm, 1);
    }
    const CDlgPreview* chosen = GetSelectedWindow();
    if (!chosen->isHidden() && !(blinkPhase && chosen->HasAlarm()))
        DrawWindowFrame(painter, chosen->geometry(), Theme::accent, 2);
}

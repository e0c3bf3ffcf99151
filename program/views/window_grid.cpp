#include "program/views/window_grid.h"

#include <QPainter>

#include "program/state/event_dispatcher.h"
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

WindowGrid::WindowGrid() : CCuDialog(nullptr, Place::Page)
{
    SetBkColor(Theme::video);
    blinking.setInterval(1000ms);
    connect(&blinking, &QTimer::timeout, this, &WindowGrid::blink);
}

void WindowGrid::addWindow(GridWindow* window)
{
    window->setParent(this);
    window->SetIndex(int(all.size()));
    all.push_back(window);
    connect(window, &GridWindow::pressed, this, [this, window] { SelectWindow(window->index()); });
    connect(window, &GridWindow::enlarge, this, [this, window] {
        if (oneWindow || window->isPlaying())
            ShowOneWindow(oneWindow ? -1 : window->index());
    });
    connect(window, &GridWindow::moved, this, [this, window](QPoint screen) {
        if (const int target = HitTestWindow(mapFromGlobal(screen)); target >= 0)
            SwapWindows(window->index(), target);
    });
    connect(window, &GridWindow::channelChanged, this, [this, window] {
        if (oneWindow && !window->isPlaying() && window->index() == selected)
            ShowOneWindow(-1);
        if (window->index() == selected)
            emit selectionChanged();
    });
    connect(window, &GridWindow::toggleTitles, this, &WindowGrid::toggleTitles);
    connect(window, &GridWindow::toggleFullScreen, this, &WindowGrid::toggleFullScreen);
    select(selected);
}

// --- Selection ---

void WindowGrid::SelectWindow(int index)
{
    if (index == selected)
        return;
    select(index);
    emit selectionChanged();
}

void WindowGrid::select(int index)
{
    selected = index;
    for (GridWindow* window : all) {
        const bool isSelected = window->index() == selected;
        window->SetSelected(isSelected);
        window->SetSound(isSelected && soundSwitch);
    }
    update();
}

// --- Layout ---

void WindowGrid::SetSplit(int nextCount, int nextVariant)
{
    if (nextCount == count && nextVariant == variant)
        return;
    count = nextCount;
    variant = nextVariant;
    oneWindow = false;
    showPage(0);
}

void WindowGrid::PrevPage()
{
    if (currentPage > 0)
        showPage(currentPage - 1);
}

void WindowGrid::NextPage()
{
    if (currentPage < pages() - 1)
        showPage(currentPage + 1);
}

void WindowGrid::showPage(int page)
{
    currentPage = page;
    select(page * count);
    layOut();
    emit selectionChanged();
    emit layoutChanged();
}

std::vector<int> WindowGrid::windowsOnPage() const
{
    std::vector<int> indexes;
    for (int place = 0; place < std::min(count, int(all.size())); ++place)
        indexes.push_back((currentPage * count + place) % int(all.size()));
    return indexes;
}

void WindowGrid::layOut()
{
    std::vector<QRect> places(all.size());
    if (oneWindow) {
        places[size_t(selected)] = rect().adjusted(2, 2, -2, -2);
    } else {
        const std::vector<QRect> cells =
            CalcSplitLayout(rect().adjusted(1, 1, -1, -1), count, {1, 1, 1, 1}, variant);
        const std::vector<int> shown = windowsOnPage();
        for (size_t place = 0; place < std::min(cells.size(), shown.size()); ++place)
            places[size_t(shown[place])] = cells[place];
    }
    for (size_t i = 0; i < all.size(); ++i) {
        if (!places[i].isNull())
            all[i]->setGeometry(places[i]);
        all[i]->setVisible(!places[i].isNull());
    }
    update();
}

void WindowGrid::resizeEvent(QResizeEvent*)
{
    layOut();
}

int WindowGrid::HitTestWindow(QPoint point) const
{
    const auto hit = std::ranges::find_if(all, [point](const GridWindow* window) {
        return !window->isHidden() && window->geometry().contains(point);
    });
    return hit == all.end() ? -1 : (*hit)->index();
}

void WindowGrid::SwapWindows(int first, int second)
{
    if (first == second)
        return;
    std::swap(all[size_t(first)], all[size_t(second)]);
    for (const int index : {first, second})
        all[size_t(index)]->SetIndex(index);
    layOut();
    select(second);
    emit selectionChanged();
}

void WindowGrid::ShowOneWindow(int index)
{
    oneWindow = index >= 0;
    if (oneWindow)
        SelectWindow(index);
    layOut();
}

// --- For all windows ---

void WindowGrid::SetSoundSwitch(bool on)
{
    soundSwitch = on;
    all[size_t(selected)]->SetSound(on);
}

void WindowGrid::SetFullView(bool full)
{
    for (GridWindow* window : all)
        window->SetFullView(full);
}

// --- Alarms and frames ---

void WindowGrid::followAlarms(const EventDispatcher& events)
{
    connect(&events, &EventDispatcher::channelAlarmChanged, this, &WindowGrid::markAlarm);
}

void WindowGrid::markAlarm(const DeviceId& channel, bool alarm)
{
    for (GridWindow* window : all) {
        if (!window->isPlaying() || window->GetVideoRequest().GUID != channel)
            continue;
        window->SetAlarm(alarm);
        if (alarm && !blinking.isActive())
            blinking.start();
    }
}

void WindowGrid::blink()
{
    blinkPhase = !blinkPhase;
    if (std::ranges::none_of(all, &GridWindow::HasAlarm))
        blinking.stop();
    update();
}

void WindowGrid::paintEvent(QPaintEvent* event)
{
    CCuDialog::paintEvent(event);
    QPainter painter(this);
    for (const GridWindow* window : all) {
        if (blinkPhase && window->HasAlarm() && !window->isHidden())
            DrawWindowFrame(painter, window->geometry(), Theme::alarm, 1);
    }
    const GridWindow* chosen = all[size_t(selected)];
    if (!chosen->isHidden() && !(blinkPhase && chosen->HasAlarm()))
        DrawWindowFrame(painter, chosen->geometry(), Theme::accent, 2);
}

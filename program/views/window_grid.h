#pragma once

#include <QTimer>

#include "program/views/grid_window.h"

class EventDispatcher;

/// Windows of one kind, of which one page at a time is shown, or a single one.
class WindowGrid : public CCuDialog
{
    Q_OBJECT

public:
    WindowGrid();

    int selectedIndex() const { return selected; }
    void SelectWindow(int index);
    bool HasOpenVideo() const { return std::ranges::any_of(all, &GridWindow::isPlaying); }

    // --- Layout ---

    /// Windows on a page and how they are arranged, as CalcSplitLayout has them. Shows the first page.
    void SetSplit(int count, int variant);
    std::pair<int, int> split() const { return {count, variant}; }
    int page() const { return currentPage; }
    int pages() const { return (int(all.size()) + count - 1) / count; }
    void PrevPage();
    void NextPage();
    /// The window at a point of the grid; -1 when there is none.
    int HitTestWindow(QPoint point) const;
    void SwapWindows(int first, int second);
    /// One window fills the grid; -1: the page is shown again.
    void ShowOneWindow(int index);
    bool isOneWindow() const { return oneWindow; }

    // --- For all windows ---

    void SetSoundSwitch(bool on);
    bool IsSoundEnabled() const { return soundSwitch; }
    /// The page fills the screen; its tool bar is hidden then.
    void SetFullView(bool full);

signals:
    /// Another window is selected, or the selected one shows something else.
    void selectionChanged();
    /// Pages, windows on a page or the page shown.
    void layoutChanged();
    /// From the menu of a window that is seen in full view.
    void toggleTitles();
    void toggleFullScreen();

protected:
    /// Takes it over, as the last one.
    void addWindow(GridWindow* window);
    void showPage(int page);
    /// Those on the page that is in view, in the order of their places.
    std::vector<int> windowsOnPage() const;
    /// Windows whose channels have an alarm blink from now on.
    void followAlarms(const EventDispatcher& events);

    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

    std::vector<GridWindow*> all;

private:
    void layOut();
    void select(int index);
    void markAlarm(const DeviceId& channel, bool alarm);
    void blink();

    int count = 4;
    int variant = 0;
    int currentPage = 0;
    int selected = 0;
    bool oneWindow = false;
    bool soundSwitch = false;

    QTimer blinking; ///< while a window has an alarm
    bool blinkPhase = false;
};

/// A grid whose windows are known to be of one class.
template <class Window>
class GridOf : public WindowGrid
{
public:
    /// Windows by their number, from 0; null when there is none.
    Window* GetGridWindow(int index) const
    {
        return index >= 0 && index < int(all.size()) ? static_cast<Window*>(all[size_t(index)]) : nullptr;
    }
    Window* GetSelectedWindow() const { return GetGridWindow(selectedIndex()); }

protected:
    std::vector<Window*> windows() const
    {
        std::vector<Window*> typed;
        for (GridWindow* window : all)
            typed.push_back(static_cast<Window*>(window));
        return typed;
    }
};

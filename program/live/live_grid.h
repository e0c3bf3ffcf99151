#pragma once

#include <array>

#include <QTimer>

#include "program/live/live_window.h"

/// The live windows of the live page: 25, of which one page at a time is shown, or a single one. It follows
/// the device list, alarms and locks by itself; the page embeds it and tells it what the operator opens.
class CMngPreview : public CCuDialog
{
    Q_OBJECT

public:
    static constexpr int Windows = 25;

    explicit CMngPreview(CDunmarrowApp& app);

    // --- Channels ---

    /// In the selected window, as after a double click in the device tree.
    void OpenChannel(const VideoRequest& channel);
    /// Side by side from the first window on, one after the other; those beyond the last window are left out.
    void OpenChannels(std::vector<VideoRequest> channels);
    /// In the windows of the page that is in view.
    void FillPage(const std::vector<VideoRequest>& channels);
    /// Whether a window shows the channel.
    bool IsOpen(const DeviceId& channel) const;
    bool HasOpenVideo() const;
    void StopAllVideo();

    /// Windows by their number, from 0.
    CDlgPreview* GetGridWindow(int index) const;
    CDlgPreview* GetSelectedWindow() const { return GetGridWindow(selected); }
    int selectedIndex() const { return selected; }
    void SelectWindow(int index);

    // --- Layout ---

    /// Windows on a page and how they are arranged, as CalcSplitLayout has them. Shows the first page.
    void SetSplit(int count, int variant);
    int page() const { return currentPage; }
    int pages() const { return (Windows + count - 1) / count; }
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

    void ResetContent() override { StopAllVideo(); }
    /// Hidden, the grid ends its videos: when the live page goes, or shows something else in its place.
    void OnShowPage(bool shown) override;

signals:
    /// Another window is selected, or the selected one shows something else.
    void selectionChanged();
    /// Pages, windows on a page or the page shown.
    void layoutChanged();
    /// From the menu of a window that is seen in full view.
    void toggleTitles();
    void toggleFullScreen();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void addWindow(int index);
    void showPage(int page);
    void layOut();
    void select(int index);
    void openNext();
    void followDevices();
    void markAlarm(const DeviceId& channel, bool alarm);
    void blink();

    CDunmarrowApp& app;
    std::array<CDlgPreview*, Windows> windows{};
    int count = 4;
    int variant = 0;
    int currentPage = 0;
    int selected = 0;
    bool oneWindow = false;
    bool soundSwitch = false;

    QTimer blinking; ///< while a window has an alarm
    bool blinkPhase = false;

    QTimer opening; ///< while channels wait to be opened
    std::vector<VideoRequest> toOpen;
    size_t opened = 0;
};

#pragma once

#include "program/live/live_grid.h"
#include "program/live/live_tool_bar.h"
#include "program/live/map_preview.h"
#include "program/live/picture_grid.h"
#include "program/live/track_window.h"

class CTopTitleDlg;
class QSplitter;

/// The middle of the live page: live windows and map, one or both of them as the tabs above say, and the tool
/// bar below.
class CChildPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CChildPreview(CDunmarrowApp& app);

    CMngPreview& grid() { return *windows; }
    CMngPicture& pictureGrid() { return *pictures; }
    CDlgMngMapPreview& map() { return *mapPane; }
    CMapTrackDlg& trackingGrid() { return *tracking; }

    /// What is shown, in the order of the tabs.
    enum class Layout
    {
        Map = 1,
        Video,
        Pictures,
        VideoAndMap,
        PicturesAndMap,
        Tracking
    };
    void SetLayout(Layout next);
    /// Whether live windows are in view.
    bool showsVideo() const { return layout == Layout::Video || layout == Layout::VideoAndMap; }
    /// Whether picture windows are.
    bool showsPictures() const { return layout == Layout::Pictures || layout == Layout::PicturesAndMap; }
    /// Brings live windows into view, beside the map, unless there are windows already.
    void ShowWindows();
    /// The same for picture windows.
    void ShowPictures();
    /// A vehicle looks again on all maps as it does without an alarm.
    void EndAlarm(const DeviceId& vehicle);
    /// Without tabs and tool bar.
    void SetFullView(bool full);

    void ReloadTexts() override;
    void OnShowPage(bool shown) override;

signals:
    void toggleFullScreen();

private:
    CTopTitleDlg* title;
    QSplitter* area;
    CMngPreview* windows;
    CMngPicture* pictures;
    CDlgMngMapPreview* mapPane;
    CMapTrackDlg* tracking;
    CToolbarPreview* toolBar;
    Layout layout = Layout::Map;
    bool isShown = true;
};

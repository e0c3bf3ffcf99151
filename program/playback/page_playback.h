#pragma once

#include "program/playback/bottom_playback.h"
#include "program/playback/download_dialog.h"
#include "program/playback/left_playback.h"
#include "program/playback/playback_grid.h"
#include "program/playback/playback_tool_bar.h"
#include "program/views/page.h"

class CDlgLeftSplliter;
class CTopTitleDlg;

/// The record page: up to four cameras of a vehicle play their recordings together on one time line.
class CPagePlayback : public CPage
{
    Q_OBJECT

public:
    explicit CPagePlayback(CDunmarrowApp& app);

    CLeftPlayBack& left() { return *leftPane; }
    CMngPlayBack& grid() { return *windows; }
    CToolbarPlayBack& bar() { return *toolBar; }
    CBottomPlayBack& bottom() { return *bottomPane; }
    RecordGroup& group() { return recordings; }

    /// Looks for what the device has in the span chosen at the left, in place of what is shown.
    void PlayChannel(const VideoRequest& device);

    bool HasOpenVideo() const override;
    void StopAllVideo() override { recordings.stop(); }
    void ClosePage() override;
    void SetFullView(bool full) override;
    void ReloadTexts() override;
    void ResetContent() override;

private:
    void showFound(const std::vector<RecordSearch::Recordings>& found, const RecordPlace& place);
    void connectGroup();
    void onToolBar(CToolbarPlayBack::Command command);
    void showSelected();
    void openDownload();

    CDunmarrowApp& app;
    RecordGroup recordings;
    RecordSearch search;
    CLeftPlayBack* leftPane;
    CDlgLeftSplliter* splitter;
    CTopTitleDlg* title;
    CMngPlayBack* windows;
    CToolbarPlayBack* toolBar;
    CBottomPlayBack* bottomPane;
    std::array<CRecFileDownDlg*, RecordGroup::Size> downloads{}; ///< of the windows, as far as used
};

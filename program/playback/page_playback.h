#pragma once

#include "program/playback/bottom_playback.h"
#include "program/playback/download_dialog.h"
#include "program/playback/left_playback.h"
#include "program/playback/playback_grid.h"
#include "program/playback/playback_tool_bar.h"
#include "program/playback/track_playback.h"
#include "program/views/page.h"

class CDlgLeftSplliter;
class CDlgLocus;
class CTopTitleDlg;
class QSplitter;

/// The record page: the track of a vehicle, recordings of up to four of its cameras, or both. All that plays
/// does so together on one time line.
class CPagePlayback : public CPage
{
    Q_OBJECT

public:
    explicit CPagePlayback(CDunmarrowApp& app);

    CLeftPlayBack& left() { return *leftPane; }
    CDlgMngMapPlayback& track() { return *trackPane; }
    CMngPlayBack& grid() { return *windows; }
    CToolbarPlayBack& bar() { return *toolBar; }
    CBottomPlayBack& bottom() { return *bottomPane; }
    RecordGroup& group() { return recordings; }

    enum Mode
    {
        Track = 1, ///< at first
        Recordings,
        TrackAndRecordings
    };
    /// Ends what plays.
    void SetMode(Mode next);

    /// Looks for what the device has in the span chosen at the left, in place of what is shown.
    void PlayChannel(const VideoRequest& device);

    bool HasOpenVideo() const override;
    void StopAllVideo() override;
    void ClosePage() override;
    void SetFullView(bool full) override;
    void OnShowPage(bool shown) override;
    void ReloadTexts() override;
    void ResetContent() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void clearFound();
    /// By their windows.
    using Found = std::array<RecordSearch::Recordings, RecordGroup::Size>;
    void showFound(const Found& found, const RecordPlace& place);
    void connectGroup();
    void connectTrack();
    bool showsTrack() const { return mode != Recordings; }
    bool showsRecordings() const { return mode != Track; }
    /// The track plays by itself, else the vehicle goes along with the recordings.
    bool isTrackAlone() const;
    bool isTrackOnItsWay() const;
    void seek(const QDateTime& time);
    void showState();
    void findRecordings(const VideoRequest& device, const QDateTime& from, const QDateTime& to);
    void chooseColours();
    void onToolBar(CToolbarPlayBack::Command command);
    void showSelected();
    void openDownload();

    CDunmarrowApp& app;
    RecordGroup recordings;
    RecordSearch search;
    CLeftPlayBack* leftPane;
    CDlgLeftSplliter* splitter;
    CTopTitleDlg* title;
    QSplitter* panes;
    CDlgMngMapPlayback* trackPane;
    CMngPlayBack* windows;
    CToolbarPlayBack* toolBar;
    CBottomPlayBack* bottomPane;
    CDlgLocus* colours;
    Mode mode = Track;
    std::array<CRecFileDownDlg*, RecordGroup::Size> downloads{}; ///< of the windows, as far as used
};

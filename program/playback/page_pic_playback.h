#pragma once

#include "program/playback/left_playback_pic.h"
#include "program/playback/picture_detail.h"
#include "program/playback/picture_strip.h"
#include "program/state/picture_day.h"
#include "program/views/page.h"

class CDlgLeftSplliter;
class CTopTitleDlg;
class QStackedWidget;

/// The picture page: the snapshots of a camera of one day. A page of 16 is chosen in the strip below.
class CPagePicPlayback : public CPage
{
    Q_OBJECT

public:
    explicit CPagePicPlayback(CDunmarrowApp& app);

    CLeftPlayBackPic& left() { return *leftPane; }
    CPicPlayBackBtm& strip() { return *pages; }
    const PictureDay& day() const { return source; }

    /// What the storage server chosen at the left has of the channel on the day chosen there.
    void QueryPictures(const VideoRequest& channel);

    void ClosePage() override { ResetContent(); }
    void ReloadTexts() override;
    void ResetContent() override;

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void showPage(int number);
    void say(quint32 text);

    CDunmarrowApp& app;
    PictureDay source;
    PagePictures shown;
    CLeftPlayBackPic* leftPane;
    CDlgLeftSplliter* splitter;
    CTopTitleDlg* title;
    QStackedWidget* middle;
    CViewPlayBackPic* thumbnails;
    CViewPlayBackPicDetail* detail;
    CPicPlayBackBtm* pages;
    quint32 note = 0; ///< number of what an empty page says
};

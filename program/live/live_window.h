#pragma once

#include "program/controls/cu_dialog.h"
#include "program/live/live_video.h"
#include "program/live/video_view.h"
#include "program/shell/dunmarrow_app.h"

class CPngButton;

/// One live window: a strip with the channel's name, how its video goes and buttons, and the picture below.
/// It stays when its video ends, and shows the next one.
class CDlgPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CDlgPreview(CDunmarrowApp& app);
    ~CDlgPreview() override;

    // --- The channel ---

    /// Ends the video before.
    void StartVideo(const VideoRequest& channel);
    void StopVideo();
    bool isPlaying() const { return video != nullptr; }
    /// What is shown; with an empty GUID when nothing is.
    const VideoRequest& GetVideoRequest() const { return request; }
    /// The same channel as the device list knows it now.
    void SetVideoRequest(const VideoRequest& channel);
    /// Null when nothing is shown.
    VxPlayHandle player() const { return video ? video->player() : nullptr; }
    const LiveVideo* liveVideo() const { return video.get(); }

    // --- What the operator does ---

    void SetSound(bool on);
    /// Pictures are shown later, so that they move evenly: 0 at once, 1 to 6 after 0.3 to 5 seconds.
    void SetCushion(int choice);
    int cushion() const { return cushionChoice; }
    void TogglePlayMode();
    void ToggleRecord();
    void Snapshot();

    // --- What the grid tells ---

    /// Its number, which an empty window shows.
    void SetIndex(int index);
    int index() const { return number; }
    void ShowTitleButtons(bool show);
    void SetSelected(bool selected);
    void SetAlarm(bool alarm);
    void SetFullView(bool full) { fullView = full; }
    /// Takes the settings over that concern the picture.
    void ApplySettings();

    void ReloadTexts() override;

signals:
    /// A button was pressed in the picture.
    void pressed();
    /// After a double click: to fill the grid, or to go back to its place.
    void enlarge();
    /// Dragged to another place on the screen.
    void dropped(QPoint screen);
    void channelChanged();
    /// From the menu, in full view.
    void toggleTitles();
    void toggleFullScreen();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    CDunmarrowApp& app;
    int number = 0;
    VideoRequest request;
    std::unique_ptr<LiveVideo> video;
    int cushionChoice = 3;
    bool fullView = false;
};

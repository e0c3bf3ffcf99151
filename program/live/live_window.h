#pragma once

#include <array>
#include <optional>

#include "program/controls/cu_dialog.h"
#include "program/views/video_view.h"

class CPngButton;

/// One live window: a strip with the channel's name, how its video goes and buttons, and the picture below.
/// It stays when its video ends, and shows the next one.
class CDlgPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CDlgPreview(CDunmarrowApp& app);

    // --- The channel ---

    /// Ends the video before.
    void StartVideo(const VideoRequest& channel);
    void StopVideo();
    bool isPlaying() const { return view->video(); }
    /// What is shown; with an empty GUID when nothing is.
    const VideoRequest& GetVideoRequest() const { return view->channel(); }
    /// The same channel as the device list knows it now.
    void SetVideoRequest(const VideoRequest& channel);
    /// Null when nothing is shown.
    const LiveVideo* video() const { return view->video(); }

    // --- What the operator does ---

    void TogglePlayMode();
    void ToggleRecord();
    void Snapshot();
    /// Pictures are shown later, so that they move evenly: 0 at once, 1 to 6 after 0.3 to 5 seconds.
    static constexpr int Cushions = 7;
    static constexpr int UsualCushion = 3; ///< of every channel, until another one is chosen
    void SetCushion(int choice);
    int cushion() const { return cushionChoice; }

    // --- What the grid tells ---

    /// The window's number, from 0, which it shows when it is empty.
    void SetIndex(int index);
    int index() const { return number; }
    void SetSound(bool on);
    void SetSelected(bool selected);
    void SetAlarm(bool alarm);
    bool HasAlarm() const { return hasAlarm; }
    void SetFullView(bool full) { fullView = full; }

    void ReloadTexts() override;

signals:
    /// The operator turned to this window.
    void pressed();
    /// To fill the grid with it, or to take it back to its place.
    void enlarge();
    /// The operator dragged it to this place on the screen.
    void moved(QPoint screen);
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
    /// False when nothing was playing.
    bool endVideo();
    enum Button
    {
        PlayMode,
        Zoom,
        Record,
        Capture,
        Close,
        Buttons
    };
    void showStrip();
    bool hasStrip() const { return stripShown && !collapsed; }
    void layOut();
    void updateStrip() { update(0, 0, width(), stripHeight); }
    void updateButtons();
    void applySound();
    QString mediaFigure() const;
    void beginCountdown();
    void countDown();

    static constexpr int stripHeight = 14;

    CDunmarrowApp& app;
    VideoView* const view;
    std::array<CPngButton*, Buttons> buttons{};
    int number = 0;
    bool isSelected = false;
    bool hasAlarm = false;
    bool fullView = false;
    bool stripShown = true;
    bool collapsed = false; ///< the operator put the strip away
    std::optional<QPoint> dragStart;
    bool isDragged = false;

    bool paused = false;
    bool soundOn = false;
    int cushionChoice = UsualCushion;

    bool showsFigures = true;
    int figure = 0; ///< those of the stream take turns
    QTimer figures;

    std::chrono::milliseconds closesAt{0};
    QTimer closing; ///< while the countdown runs
};

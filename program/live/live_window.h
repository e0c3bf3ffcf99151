#pragma once

#include <array>

#include "program/live/steering_hand.h"
#include "program/views/video_view.h"
#include "program/views/window_grid.h"

class CPngButton;
class CPreviewCDlg;

/// One live window: a strip with the channel's name, how its video goes and buttons, and the picture below.
/// It stays when its video ends, and shows the next one.
class CDlgPreview : public GridWindow
{
    Q_OBJECT

public:
    explicit CDlgPreview(CDunmarrowApp& app);
    ~CDlgPreview() override;

    // --- The channel ---

    /// Ends the video before.
    void StartVideo(const VideoRequest& channel);
    void StopVideo();
    const VideoRequest& GetVideoRequest() const override { return view->channel(); }
    /// The same channel as the device list knows it now.
    void SetVideoRequest(const VideoRequest& channel);
    /// Null when nothing is shown.
    const LiveVideo* video() const { return view->video(); }
    /// Whoever clears away videos leaves this one alone.
    bool isRecording() const { return isPlaying() && video()->isRecording(); }

    // --- What the operator does ---

    void TogglePlayMode();
    void ToggleRecord();
    void Snapshot();
    /// A small window in which they choose the part of the picture that is shown.
    void ToggleZoom();
    /// Pictures are shown later, so that they move evenly: 0 at once, 1 to 6 after 0.3 to 5 seconds.
    static constexpr int Cushions = 7;
    static constexpr int UsualCushion = 3; ///< of every channel, until another one is chosen
    void SetCushion(int choice);
    int cushion() const { return cushionChoice; }

    // --- What the grid tells ---

    void SetSound(bool on) override;
    /// The picture is pressed to steer its camera.
    void SetScreenPtz(bool on);
    /// While it is empty it says how to open a camera.
    void SetAdvising(bool advises);

    void ReloadTexts() override;

signals:
    /// The operator has left the channel alone for as long as the settings allow.
    void closedByItself(const QString& channel);

protected:
    void writeStrip(StripWriter& strip) const override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    CDlgPreview(CDunmarrowApp& app, VideoView* view);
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
    void updateButtons();
    void applySound();
    void closeZoom();
    /// False where the picture does not steer.
    bool steer(const QMouseEvent* event);
    QString mediaFigure() const;
    void beginCountdown();
    /// Whoever does something with the camera wants to see it.
    void keepOpen();
    void countDown();

    CDunmarrowApp& app;
    VideoView* const view;
    std::array<CPngButton*, Buttons> buttons{};

    std::unique_ptr<CPreviewCDlg> zoom; ///< while it is open

    SteeringHand hand;
    bool steersInPicture = false;

    bool paused = false;
    bool soundOn = false;
    int cushionChoice = UsualCushion;

    bool showsFigures = true;
    int figure = 0; ///< those of the stream take turns
    QTimer figures;

    std::chrono::milliseconds closesAt{0};
    QTimer closing; ///< while the countdown runs
};

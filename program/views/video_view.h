#pragma once

#include <QWidget>

#include "program/state/dunmarrow_app.h"
#include "program/state/live_video.h"
#include "support/player/play_wnd.h"

/// Shows a channel's live video. The last picture stays until the next one comes, under a shade when it is
/// out of date, with words that say why.
class VideoView : public QWidget
{
    Q_OBJECT

public:
    explicit VideoView(CDunmarrowApp& app);

    /// Ends the video before. False, after telling the operator, when this machine cannot play video.
    bool open(const VideoRequest& channel);
    void close();
    /// Null when nothing is shown.
    LiveVideo* video() const { return live.get(); }
    /// What is shown; with an empty GUID when nothing is.
    const VideoRequest& channel() const { return request; }
    /// The same channel as the device list knows it now.
    void setChannel(const VideoRequest& channel);

    /// How the video goes.
    const QString& state() const { return stateText; }
    bool hasTrouble() const { return note == Note::Trouble; }

    void reloadTexts();

signals:
    void stateChanged();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    enum class Note
    {
        None,
        Idle, ///< a dim camera
        Waiting,
        Trouble
    };
    void applySettings();
    void showState();
    void showLocks();

    CDunmarrowApp& app;
    VideoRequest request;
    VxPlayWnd pictures;
    std::unique_ptr<LiveVideo> live; ///< ends before its window

    Note note = Note::Idle;
    QString stateText;
    QString advice; ///< a second line, in trouble
};

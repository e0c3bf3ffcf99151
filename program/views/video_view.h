#pragma once

#include "program/state/dunmarrow_app.h"
#include "program/state/live_video.h"
#include "program/views/picture_surface.h"

/// Shows a channel's live video, and says how it goes.
class VideoView : public PlayerSurface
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

    /// The number of the text that an empty one shows; 0 for none.
    void setAdvice(quint32 text);
    void reloadTexts();

signals:
    void stateChanged();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void applySettings();
    void showState();
    void showLocks();

    CDunmarrowApp& app;
    VideoRequest request;
    std::unique_ptr<LiveVideo> live;
    std::shared_ptr<void> locks; ///< they are to be known, while it is shown
    quint32 advice = 0;
};

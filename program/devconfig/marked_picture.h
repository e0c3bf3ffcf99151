#pragma once

#include "program/views/video_view.h"

/// A camera's live picture, on which the operator marks parts with the mouse. It plays as long as it is in
/// view.
class MarkedPicture : public VideoView
{
    Q_OBJECT

public:
    explicit MarkedPicture(CDunmarrowApp& app);

    /// The last one that was asked for is shown.
    void showCamera(const VideoRequest& camera);

protected:
    virtual void drawMarks(QPainter& painter, const QRect& picture) = 0;
    /// Where the picture lies, which may be smaller than its frame; the whole frame as long as there is none.
    QRect picture() const;

    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void play();

    VideoRequest camera;
    QRect drawn; ///< where the last picture was
};

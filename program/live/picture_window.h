#pragma once

#include "program/state/dunmarrow_app.h"
#include "program/state/newest_picture.h"
#include "program/views/grid_window.h"

class CPngButton;
class StillView;

/// Shows the newest snapshot of a channel, and the next one whenever it is told to ask for it.
class CDlgPicture : public GridWindow
{
    Q_OBJECT

public:
    explicit CDlgPicture(CDunmarrowApp& app);

    /// The channel that is shown already only asks for its next picture.
    void OpenChannel(const VideoRequest& channel);
    void CloseChannel();
    const VideoRequest& GetVideoRequest() const override { return channel; }
    /// Whether the strip tells the vehicle after the camera.
    void nameVehicle(bool named);

    void RequestPicture();
    /// Shows what has come since. Until then the picture before stays.
    void ShowPicture();

    /// When the picture was taken that is seen; empty without one.
    const QString& shownTime() const { return seenSince; }

    void ReloadTexts() override;

signals:
    /// There is a new picture, or none, or it could not be had: ShowPicture() shows which.
    void answered();

protected:
    void writeStrip(StripWriter& strip) const override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    CDlgPicture(CDunmarrowApp& app, StillView* view);

    CDunmarrowApp& app;
    StillView* const view;
    CPngButton* const closeButton;
    VideoRequest channel;
    bool namesVehicle = false;
    NewestPicture source;

    // What has come and is not shown yet
    QImage picture;
    QDateTime taken;
    quint32 trouble = 0; ///< number of a text

    QString seenSince;
};

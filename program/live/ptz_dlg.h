#pragma once

#include "program/controls/cu_dialog.h"
#include "program/live/steering_hand.h"
#include "program/state/dunmarrow_app.h"

class CPngButton;
class QLabel;
class QSlider;

/// The pad for steering a camera: it moves while a button is held. Grey for cameras that cannot be moved.
class CPtzDlg : public CCuDialog
{
    Q_OBJECT

public:
    explicit CPtzDlg(CDunmarrowApp& app);

    void ShowCamera(const VideoRequest& channel);
    /// From 0 to 100; presets and cruises have it, too.
    int GetSpeed() const;

    void ReloadTexts() override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void updateButtons();

    CDunmarrowApp& app;
    SteeringHand hand;
    VideoRequest camera;
    std::vector<CPngButton*> buttons; ///< by CameraControl::Movement
    std::vector<QLabel*> names;       ///< zoom, focus, iris, speed
    QSlider* speed;
};

#pragma once

#include <QPointer>
#include <QWidget>

#include "program/state/camera_control.h"

/// Moves a camera for as long as the operator presses the mouse on something, however that ends: they let go,
/// or what they press is hidden or disabled, or a question comes before it.
class SteeringHand : public QObject
{
    Q_OBJECT

public:
    explicit SteeringHand(CameraControl& cameras) : cameras(cameras) {}
    ~SteeringHand() override { letGo(); }

    void press(QWidget* pressed, const VideoRequest& camera, CameraControl::Movement movement, int speed);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void letGo();

    CameraControl& cameras;
    QPointer<QWidget> held;
    bool isHolding = false;
};

#include "program/live/steering_hand.h"

#include <QCoreApplication>
#include <QMouseEvent>

void SteeringHand::press(QWidget* pressed, const VideoRequest& camera, CameraControl::Movement movement,
                         int speed)
{
    letGo();
    held = pressed;
    isHolding = true;
    connect(pressed, &QObject::destroyed, this, &SteeringHand::letGo);
    qApp->installEventFilter(this);
    cameras.press(camera, movement, speed);
}

void SteeringHand::letGo()
{
    if (!std::exchange(isHolding, false))
        return;
    if (qApp)
        qApp->removeEventFilter(this);
    if (held)
        disconnect(held, nullptr, this, nullptr);
    cameras.release();
}

bool SteeringHand::eventFilter(QObject* object, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonRelease:
        if (static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton)
            letGo();
        break;
    case QEvent::MouseMove: // the release went elsewhere
        if (!(static_cast<QMouseEvent*>(event)->buttons() & Qt::LeftButton))
            letGo();
        break;
    case QEvent::Hide:
    case QEvent::EnabledChange:
        if (object == held && !(held->isVisible() && held->isEnabled()))
            letGo();
        break;
    case QEvent::WindowBlocked:
    case QEvent::WindowDeactivate:
        letGo();
        break;
    default:
        break;
    }
    return false;
}

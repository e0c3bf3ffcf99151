#include "mapengine/mapwindow/map_widget.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

MapWidget::MapWidget(QWidget* parent)
    : QWidget(parent), ratio(QGuiApplication::primaryScreen()->devicePixelRatio())
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    CreateMapObject(*this, {});
}

void MapWidget::paintEvent(QPaintEvent*)
{
    fitScreen(); // the window may have moved to another one
    QPainter painter(this);
    painter.scale(1 / ratio, 1 / ratio);
    OnPaint(painter);
}

void MapWidget::resizeEvent(QResizeEvent*)
{
    fitScreen();
}

void MapWidget::showEvent(QShowEvent*)
{
    OnShow();
}

/// Other windows want the mouse now. The rest waits until the map shows again: it may be about to go.
void MapWidget::hideEvent(QHideEvent*)
{
    EndCaptureMouse();
}

void MapWidget::fitScreen()
{
    // An empty window still waits for its first size, and what it is to show then.
    const double growth = size().isEmpty() ? 1 : devicePixelRatioF() / ratio;
    if (growth != 1) {
        ratio = devicePixelRatioF();
        UseResolution();
        EndZoom();
        for (int level = 1; level <= GetLevelCount(); ++level)
            SetLevelScale(level, GetLevelScale(level) * growth, GetLevelScaleY(level) * growth);
    }
    const QRectF area = GetMapArea();
    SetClientBound({(area.topLeft() * ratio).toPoint(), (area.size() * ratio).toSize()});
    if (growth != 1)
        SetLevel(GetCurLevel());
}

/// That of the pixels which the map counts in, also while it has yet to follow its window to another screen.
void MapWidget::UseResolution()
{
    CRenderManager::SetDpi(qRound(logicalDpiX() * ratio), qRound(logicalDpiY() * ratio));
}

void MapWidget::RepaintMap(const QRect& area)
{
    update(QRectF(area.topLeft() / ratio, QSizeF(area.size()) / ratio).toAlignedRect());
}

// The mouse

MapMouse MapWidget::toMap(const QMouseEvent& event) const
{
    return {ToMapPixel(event.position()).toPoint(), event.buttons(), event.modifiers()};
}

void MapWidget::mouseMoveEvent(QMouseEvent* event)
{
    OnMouseMove(toMap(*event));
}

void MapWidget::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        OnLButtonDown(toMap(*event));
    else if (event->button() == Qt::RightButton)
        OnRButtonDown(toMap(*event));
    else if (event->button() == Qt::MiddleButton)
        OnMButtonDown(toMap(*event));
}

void MapWidget::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        OnLButtonUp(toMap(*event));
    else if (event->button() == Qt::MiddleButton)
        OnMButtonUp(toMap(*event));
}

void MapWidget::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        OnLButtonDblClk(toMap(*event));
    else
        mousePressEvent(event);
}

void MapWidget::wheelEvent(QWheelEvent* event)
{
    wheelRest += event->angleDelta().y();
    const int levels = wheelRest / QWheelEvent::DefaultDeltasPerStep;
    wheelRest -= levels * QWheelEvent::DefaultDeltasPerStep;
    ShrinkLevel(std::min(GetCurLevel() + levels, GetLevelCount()), ToMapPixel(event->position()));
}

void MapWidget::CaptureMouse(bool on)
{
    if (on) {
        grabMouse();
        window()->installEventFilter(this);
    } else {
        releaseMouse();
        window()->removeEventFilter(this);
    }
}

/// While the map has the mouse: a dialog that opens needs it.
bool MapWidget::eventFilter(QObject* /*window*/, QEvent* event)
{
    if (event->type() == QEvent::WindowBlocked)
        BreakDrag();
    return false;
}

bool MapWidget::MovePointer(const QPoint& pixel)
{
    const QPoint place = mapToGlobal((QPointF(pixel) / ratio).toPoint());
    QCursor::setPos(place);
    return QCursor::pos() == place;
}

// Timers

void MapWidget::StartMapTimer(int id, int milliseconds)
{
    timers[id].start(milliseconds, Qt::PreciseTimer, this);
}

void MapWidget::StopMapTimer(int id)
{
    timers[id].stop();
}

void MapWidget::timerEvent(QTimerEvent* event)
{
    for (const auto& [id, timer] : timers) {
        if (timer.timerId() == event->timerId())
            return OnTimer(id);
    }
    QWidget::timerEvent(event);
}

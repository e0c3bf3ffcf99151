#include "program/controls/png_button.h"

#include <QApplication>
#include <QHoverEvent>
#include <QPainter>
#include <QPointer>

#include "program/controls/skin.h"

CPngButton::CPngButton(QWidget* parent) : QAbstractButton(parent)
{
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void CPngButton::SetPngImage(const QString& name)
{
    strip = LoadSkinImage(name);
    shape = strip.copy(0, 0, strip.width() / 4, strip.height()).toImage();
    resize(sizeHint());
    updateGeometry();
    update();
}

void CPngButton::SetSelected(bool next)
{
    selected = next;
    update();
}

void CPngButton::SetCaptionStyle(const CaptionStyle& style)
{
    caption = style;
    updateGeometry();
    update();
}

QFont CPngButton::captionFont(bool bold) const
{
    QFont face = font();
    face.setPixelSize(caption.fontHeight);
    face.setBold(bold);
    return face;
}

QSize CPngButton::sizeHint() const
{
    const QSize picture = shape.deviceIndependentSize().toSize();
    // The caption turns bold when the button is selected, and the button must not grow then.
    const int words = text().isEmpty() ? 0 : QFontMetrics(captionFont(true)).horizontalAdvance(text()) + 12;
    return {qMax(picture.width(), caption.left + words), picture.height()};
}

bool CPngButton::hitButton(const QPoint& position) const
{
    if (!rect().contains(position) || shape.isNull())
        return rect().contains(position);
    const QPoint pixel = position * shape.devicePixelRatio();
    return qAlpha(shape.pixel(qMin(pixel.x(), shape.width() - 1), qMin(pixel.y(), shape.height() - 1))) > 0;
}

bool CPngButton::event(QEvent* event)
{
    if (event->type() == QEvent::HoverMove || event->type() == QEvent::HoverEnter ||
        event->type() == QEvent::HoverLeave) {
        setHovering(event->type() != QEvent::HoverLeave &&
                    hitButton(static_cast<QHoverEvent*>(event)->position().toPoint()));
    }
    return QAbstractButton::event(event);
}

void CPngButton::mouseReleaseEvent(QMouseEvent* event)
{
    const QPointer<CPngButton> self(this);
    QAbstractButton::mouseReleaseEvent(event);
    // Nobody tells it that the mouse leaves while a menu that it has opened is shown.
    if (self)
        setHovering(!QApplication::activePopupWidget() && hitButton(mapFromGlobal(QCursor::pos())));
}

void CPngButton::setHovering(bool inside)
{
    if (inside == hovering)
        return;
    hovering = inside;
    // The platform's hand tells what can be clicked, also on shapes that leave pixels out.
    inside ? setCursor(Qt::PointingHandCursor) : unsetCursor();
    update();
}

int CPngButton::state() const
{
    if (!isEnabled())
        return 3;
    return isDown() || selected ? 2 : hovering ? 1 : 0;
}

void CPngButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const int cell = strip.width() / 4;
    const int left = state() * cell;
    const QSize size = shape.deviceIndependentSize().toSize();
    painter.drawPixmap(QRect({}, size), strip, {left, 0, cell, strip.height()});
    if (width() > size.width())
        painter.drawPixmap(QRect(size.width(), 0, width() - size.width(), size.height()), strip,
                           {left + cell - 1, 0, 1, strip.height()});

    if (!text().isEmpty()) {
        painter.setFont(captionFont(selected));
        painter.setPen(isEnabled() ? caption.color : QColor(Theme::disabled));
        painter.drawText(rect().adjusted(caption.left, 0, 0, 0), int(caption.alignment) | Qt::TextSingleLine,
                         text());
    }
    if (hasFocus()) {
        painter.setPen(QPen(QColor(Theme::accent), 2));
        painter.drawRect(rect().adjusted(1, 1, -1, -1));
    }
}

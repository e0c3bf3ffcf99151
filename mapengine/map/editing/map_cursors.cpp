#include "mapengine/map/editing/map_cursors.h"

#include <QPainter>
#include <QPixmap>

namespace {

/// Dark lines with a light rim, so that they show on every map.
QCursor drawn(const QPoint& hotSpot, void (*draw)(QPainter& painter))
{
    QPixmap picture(32, 32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.translate(0.5, 0.5);
    for (const QPen& pen : {QPen(Qt::white, 3), QPen(QColor(0x1c, 0x26, 0x30), 1)}) {
        painter.setPen(pen);
        draw(painter);
    }
    return QCursor(picture, hotSpot.x(), hotSpot.y());
}

void drawCross(QPainter& painter)
{
    painter.drawLines(QList<QLine>{QLine(15, 3, 15, 10), QLine(15, 16, 15, 23), QLine(5, 13, 12, 13),
                                   QLine(18, 13, 25, 13)});
    painter.drawRect(13, 11, 4, 4);
}

void drawMeasure(QPainter& painter)
{
    painter.drawLines(QList<QLine>{QLine(5, 0, 5, 10), QLine(0, 5, 10, 5)});
    painter.drawRect(10, 14, 18, 6);
    painter.drawLines(QList<QLine>{QLine(14, 14, 14, 17), QLine(19, 14, 19, 17), QLine(24, 14, 24, 17)});
}

void drawSelect(QPainter& painter)
{
    painter.drawPolygon(QPolygon({QPoint(3, 4), QPoint(3, 21), QPoint(7, 17), QPoint(10, 23), QPoint(13, 22),
                                  QPoint(10, 16), QPoint(15, 16)}));
    painter.drawEllipse(QPoint(3, 4), 3, 3);
}

} // namespace

std::optional<QCursor> MapCursor(CursorType type)
{
    switch (type) {
    case CURSOR_ARROW:
        return QCursor(Qt::ArrowCursor);
    case CURSOR_CROSS:
        return drawn({15, 13}, drawCross);
    case CURSOR_NONE:
        return QCursor(Qt::BlankCursor);
    case CURSOR_HAND:
        return QCursor(Qt::PointingHandCursor);
    case CURSOR_MEASURE:
        return drawn({5, 5}, drawMeasure);
    case CURSOR_WAIT:
        return QCursor(Qt::WaitCursor);
    case CURSOR_MOVE:
        return QCursor(Qt::SizeAllCursor);
    case CURSOR_SELECT:
        return drawn({3, 4}, drawSelect);
    }
    return {};
}

/*
 * Lets the user pan and zoom a map from a small widget lying on it. Every mouse event is matched
 * to a part by partAt; the part pressed is remembered, and buttons act only when the release hits
 * the same part. The slider acts at once, on a press on its track or while its thumb is dragged.
 * No level is stored here: the thumb's place is computed from the map, whose viewChanged signal
 * brings a repaint.
 */
#include "mapengine/mapwindow/geo_nav_ctrl.h"

#include <QMouseEvent>
#include <QPainter>

#include "mapengine/mapwindow/map_button.h"
#include "mapengine/mapwindow/map_x_wnd.h"

using namespace Qt::StringLiterals;

// The slider
static constexpr QRect track(11, 74, 24, 112);
// The first row below the track, 74 + 112; QRect::bottom() would give 185, the last row inside it.
static constexpr int trackBottom = 186;

CGeoNavCtrl::CGeoNavCtrl(CMapXWnd& map)
    : QWidget(&map),
      map(map),
      strip(LoadMapImage(u"MapStrip.png"_s)),
      thumbImage(LoadMapImage(u"MapThumb.png"_s))
{
    resize(45, 208);
    // Only the round pad and the strip below it belong to the widget; clicks beside them reach the
    // map.
    setMask(QRegion(0, 0, 45, 45, QRegion::Ellipse) + QRegion(11, 52, 24, 156));
    setMouseTracking(true);
    connect(&map, &CMapXWnd::viewChanged, this, qOverload<>(&QWidget::update));
}

/// Of one level on the slider; the lowest one is at its bottom.
double CGeoNavCtrl::levelHeight() const
{
    // With levels 1 to 14 each gets 112 / 14 = 8 pixels. The lower limit of 1 prevents a division
    // by zero.
    return double(track.height()) / std::max(map.GetLevelCount() - map.GetMinVisibleLevel() + 1, 1);
}

QRect CGeoNavCtrl::thumb() const
{
    // The half puts the thumb in the middle of its level's stretch: at 8 pixels a level, the
    // lowest one has its middle at 186 - 4 = 182.
    const int middle =
        int(trackBottom - levelHeight() * (map.GetCurLevel() - map.GetMinVisibleLevel() + 0.5));
    return {track.left(), middle - 7, track.width(), 14};
}

CGeoNavCtrl::Part CGeoNavCtrl::partAt(const QPoint& point) const
{
    // The first match wins, so the thumb must come before the track it lies on. At the ends of the
    // slider the zoom buttons win over the thumb.
    const std::pair<QRect, Part> parts[] = {{{11, 52, 22, 22}, ZoomIn}, {{11, trackBottom, 22, 22}, ZoomOut},
                                            {{5, 16, 12, 12}, Left},    {{30, 16, 12, 12}, Right},
                                            {{16, 5, 12, 12}, Up},      {{16, 30, 12, 12}, Down},
                                            {thumb(), Thumb},           {track, Track}};
    for (const auto& [place, part] : parts) {
        if (place.contains(point))
            return part;
    }
    return None;
}

/// Above the slider means the highest level, below it the lowest one.
void CGeoNavCtrl::zoomTo(int y)
{
    // With levels 1 to 14, y = 100 gives 86 / 8, cut to 10 steps, so level 11. The top row, 74,
    // gives 14 steps, which the next line limits to level 14.
    const int step = int(std::max(trackBottom - y, 0) / levelHeight());
    const int level = std::min(map.GetMinVisibleLevel() + step, map.GetLevelCount());
    if (level != map.GetCurLevel())
        map.ShrinkLevel(level, map.GetClientBound().center());
}

void CGeoNavCtrl::act(Part part)
{
    const int step = qRound(500 * map.devicePixelRatioF());
    switch (part) {
    case ZoomIn:
        map.UpLevel(true);
        break;
    case ZoomOut:
        map.DownLevel(true);
        break;
    case Left:
        map.OffsetMap(step, 0);
        break;
    case Right:
        map.OffsetMap(-step, 0);
        break;
    case Up:
        map.OffsetMap(0, step);
        break;
    case Down:
        map.OffsetMap(0, -step);
        break;
    default:
        break;
    }
}

void CGeoNavCtrl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setOpacity(200 / 255.0);
    painter.drawPixmap(0, 0, strip);
    painter.drawPixmap(thumb(), thumbImage);
}

void CGeoNavCtrl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const QPoint point = event->position().toPoint();
    pressed = partAt(point);
    if (pressed == Track)
        zoomTo(point.y());
}

void CGeoNavCtrl::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint point = event->position().toPoint();
    if (pressed == Thumb && event->buttons() & Qt::LeftButton)
        zoomTo(point.y());
    else
        setCursor(partAt(point) == None ? Qt::ArrowCursor : Qt::PointingHandCursor);
}

void CGeoNavCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const Part part = std::exchange(pressed, None);
    if (partAt(event->position().toPoint()) == part)
        act(part);
}

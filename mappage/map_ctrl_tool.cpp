#include "mappage/map_ctrl_tool.h"

#include <QMouseEvent>
#include <QPainter>

#include "mapengine/mapwindow/map_button.h"
#include "mappage/gis_map_page.h"

using namespace Qt::StringLiterals;

CMapCtrlTool::CMapCtrlTool(CGisMapPage& page)
    : QWidget(&page),
      page(page),
      strip(LoadMapImage(u"MapStrip.png"_s)),
      thumb(LoadMapImage(u"MapThumb.png"_s))
{
    resize(45, 208);
    const auto follow = [this, &page] {
        slider = {page.GetMinLevel(), page.GetMaxLevel()};
        MoveThumbToLevel(page.GetMap().GetCurLevel());
    };
    connect(&page, &CGisMapPage::mapTypeApplied, this, follow);
    connect(&page.GetMap(), &CGeoSorvan::viewChanged, this, follow);
}

void CMapCtrlTool::MoveThumbToLevel(int level)
{
    if (dragging || level < slider.minLevel || level > slider.maxLevel)
        return;
    thumbTop = slider.ThumbTop(level);
    update();
}

void CMapCtrlTool::setLevel(int level)
{
    if (level >= slider.minLevel && level <= slider.maxLevel)
        page.GetMap().ZoomTo(level);
}

void CMapCtrlTool::paintEvent(QPaintEvent*)
{
    constexpr int thumbLeft = 11;
    QPainter painter(this);
    painter.drawPixmap(0, 0, strip);
    painter.drawPixmap(thumbLeft, thumbTop, thumb);
}

void CMapCtrlTool::press(const QPoint& point)
{
    constexpr int step = 300; // pixels
    CGisSorvan& map = page.GetMap();
    if (QRect(18, 1, 15, 15).contains(point))
        map.PanBy(0, step);
    else if (QRect(1, 10, 15, 15).contains(point))
        map.PanBy(step, 0);
    else if (QRect(16, 28, 15, 15).contains(point))
        map.PanBy(0, -step);
    else if (QRect(30, 18, 15, 15).contains(point))
        map.PanBy(-step, 0);
    else if (QRect(16, 55, 24, 16).contains(point))
        setLevel(map.GetCurLevel() + 1);
    else if (QRect(16, 188, 24, 16).contains(point))
        setLevel(map.GetCurLevel() - 1);
    // The thumb, and the slider below it
    else if (QRect(QPoint(11, thumbTop), QPoint(45, LevelSlider::bottom - 3)).contains(point)) {
        dragging = true;
        mouseY = point.y();
    }
}

void CMapCtrlTool::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        press(event->position().toPoint());
}

void CMapCtrlTool::mouseMoveEvent(QMouseEvent* event)
{
    if (!dragging)
        return;
    mouseY = std::clamp(event->position().toPoint().y(), LevelSlider::top, LevelSlider::lowestThumb);
    thumbTop = mouseY;
    update();
}

void CMapCtrlTool::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton && std::exchange(dragging, false))
        setLevel(slider.LevelFromY(mouseY));
}

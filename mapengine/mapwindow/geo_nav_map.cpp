/*
 * Shows one fixed extent of the map, whatever the main map does. A new extent, a change of the
 * filling or a resize leads to showExtent, which fits the extent into the window again, while
 * SetCurMapBound moves only the frame.
 */
#include "mapengine/mapwindow/geo_nav_map.h"

#include <QPainter>

void CGeoNavMap::SetNavBound(const RectB& box)
{
    if (box.IsEmpty())
        return;
    extent = box;
    showExtent();
}

void CGeoNavMap::EnableForceFill(bool on)
{
    forceFill = on;
    showExtent();
}

void CGeoNavMap::SetCurMapBound(const RectB& box)
{
    if (box.valid)
        frameMain(box);
}

/// In the middle of the window, with the shape of what it shows.
QRectF CGeoNavMap::GetMapArea() const
{
    const QRectF window = GeoNavMapBase::GetMapArea();
    if (forceFill || extent.IsEmpty())
        return window;
    // An extent of 200 by 100 in a window of 300 by 300 gives an area of 300 by 150.
    const QSizeF shape = QSizeF(extent.Width(), extent.Height()).scaled(window.size(), Qt::KeepAspectRatio);
    QRectF area({}, shape);
    area.moveCenter(window.center());
    return area;
}

void CGeoNavMap::showExtent()
{
    fitScreen();
    const QSize size = GetClientBound().size();
    if (extent.IsEmpty() || size.isEmpty())
        return;
    if (GetGeoLayerList()->GetTileLayerCount() > 0)
        return ShowBound(extent);
    // Without tile layers level 1 gets just the scale at which the whole extent fits; the smaller
    // ratio decides.
    SetLevelScale(1, std::min(size.width() / extent.Width(), size.height() / extent.Height()));
    ShowLevel(1, extent.GetCenterPoint());
}

void CGeoNavMap::resizeEvent(QResizeEvent*)
{
    showExtent();
}

void CGeoNavMap::paintEvent(QPaintEvent* event)
{
    QPainter(this).fillRect(event->rect(), Qt::white);
    GeoNavMapBase::paintEvent(event);
}

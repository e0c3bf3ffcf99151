/*
 * Links an overview to its main map in both directions. What the main map shows comes in through
 * SetCurMapBound and is framed by the drag tool; dropping the frame centres the main map there.
 * CGeoNavMapEx also moves its own view along, to a widened box around the frame.
 */
#include "mapengine/mapwindow/geo_nav_map_ex.h"

#include <QWheelEvent>

#include "mapengine/mapwindow/geo_drag_nav_frame.h"

GeoNavMapBase::GeoNavMapBase(CGeoMap& mainMap, QWidget* parent) : MapWidget(parent), mainMap(mainMap)
{
    auto tool = std::make_unique<CGeoDragNavFrame>(*this, [this](const PointD& center) {
        this->mainMap.EndZoom();
        this->mainMap.CenterMapInBL(PJtoBL(center));
    });
    // Taken before the move empties the pointer. frameMain uses it later, so this tool has to stay
    // the map's tool.
    frame = tool.get();
    SetTool(std::move(tool));
    versionMark = false;
    SetWaterPrintString({});
}

RectB GeoNavMapBase::frameMain(const RectB& box)
{
    // The two maps may differ in their PJ, so the box goes through BL.
    const RectB framed = BLtoPJ(mainMap.PJtoBL(box));
    frame->SetFrameBound(framed);
    return framed;
}

/// Its level is the main map's matter.
void GeoNavMapBase::wheelEvent(QWheelEvent* event)
{
    event->accept();
}

void CGeoNavMapEx::SetCurMapBound(const RectB& box)
{
    const RectB data = GetMapBound();
    if (!box.valid || !data.valid)
        return;
    followed = box;
    RectB around = frameMain(box);
    around.Inflate(around.Width() / 2, around.Height() / 2);
    // A main map beyond the overview's data leaves nothing here; the frame has moved then, but the
    // view stays.
    around.IntersectWith(data);
    if (!around.IsEmpty())
        showAround(around);
}

/// At the level that comes nearest to its size.
void CGeoNavMapEx::showAround(const RectB& box)
{
    const QSize size = GetClientBound().size();
    if (size.isEmpty())
        return;
    const double fitting = std::min(size.width() / box.Width(), size.height() / box.Height());
    const auto distance = [&](int level) { return std::abs(fitting - GetLevelScale(level)); };
    // On a tie the lower level stays: for a fitting scale of 2 and levels with scales 1 and 3,
    // level 1 is shown.
    int nearest = 1;
    for (int level = 2; level <= GetLevelCount(); ++level) {
        if (distance(level) < distance(nearest))
            nearest = level;
    }
    ShowLevel(nearest, box.GetCenterPoint());
}

void CGeoNavMapEx::resizeEvent(QResizeEvent* event)
{
    MapWidget::resizeEvent(event);
    SetCurMapBound(followed);
}

#include "mapengine/map/editing/reshape_tool.h"

#include <QPainter>

#include "mapengine/map/core/feature_drawing.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/editing/edit_commands.h"
#include "mapengine/map/editing/select_tool.h"

namespace {
/// Half a handle: a millimetre on the screen.
int nodeSize()
{
    return int(CRenderManager::m_RenderContex.dpiX / 25.4);
}
} // namespace

CGeoReshape::CGeoReshape(CGeoMap& map) : CGeoTools(map, TOOL_RESHAPE, STYLE_POINT, CURSOR_CROSS)
{
    rubberBand = false;
}

CGeoReshape::~CGeoReshape()
{
    map.GetHeldPointer().LetGo(this);
}

bool CGeoReshape::IsReshapeEnable(const CGeoLayer& layer) const
{
    return layer.editable;
}

/// Null when nothing is selected that can be reshaped.
CGeoLayer* CGeoReshape::layer() const
{
    CGeoLayer* layer = map.GetGeoLayerList()->GetSelectLayerPtr();
    return layer && IsReshapeEnable(*layer) ? layer : nullptr;
}

bool CGeoReshape::isOn(const QPoint& mouse, const PointD& place, const CGeoLayer& layer) const
{
    const int size = nodeSize();
    const QPointF offset = mouse - layer.Ds2Dev(place);
    return -size <= offset.x() && offset.x() < size && -size <= offset.y() && offset.y() < size;
}

void CGeoReshape::letGo()
{
    map.GetHeldPointer().LetGo(this);
    caught.reset();
    if (!std::exchange(dragging, false))
        return;
    map.EndCaptureMouse();
    map.EndAutoScroll();
    map.FreshToolsDraw();
}

void CGeoReshape::BreakDrag()
{
    letGo();
    CGeoTools::BreakDrag();
}

void CGeoReshape::OnMouseMove(const MapMouse& mouse)
{
    if (mouse.buttons & Qt::MiddleButton)
        return CGeoTools::OnMouseMove(mouse);
    if (dragging) {
        map.UpdateAutoScroll(mouse.point);
        map.FreshToolsDraw();
        return;
    }
    if (caught) {
        const HeldPointer::Grip grip = map.GetHeldPointer().Resist(mouse.point);
        if (grip == HeldPointer::Held)
            return;
        caught.reset();
        if (grip == HeldPointer::Thrown)
            return;
    }
    catchCorner(mouse.point);
}

void CGeoReshape::catchCorner(const QPoint& mouse)
{
    const CGeoLayer* from = layer();
    if (!from)
        return;
    const double size = nodeSize() + 1;
    const RectB near = from->Dev2Ds(SquareAround(mouse, size));
    for (const std::unique_ptr<CFeature>& feature : selected) {
        if (feature->GetType() == FeatureType::Point || !feature->GetEnvelope().Intersect(near))
            continue;
        int index = 0;
        std::optional<std::pair<int, PointD>> found;
        feature->ForEachVertex([&](const PointD& place) {
            if (!found && near.ptInRect(place) && isOn(mouse, place, *from) &&
                IsReshapeEnable(*feature, index))
                found = {index, place};
            ++index;
        });
        if (!found)
            continue;
        caught = Corner{feature->Clone(), found->first, found->second};
        map.GetHeldPointer().Hold(this, from->Ds2Dev(found->second).toPoint(), 2, 2 * 3);
        return;
    }
}

void CGeoReshape::OnLButtonDown(const MapMouse& mouse)
{
    press = mouse.point;
    AddPoint(map.GetCoordProvider().GetCoord());
    if (caught) {
        const CGeoLayer* from = layer();
        if (!from)
            return;
        if (isOn(mouse.point, caught->place, *from)) {
            dragging = true;
            map.GetHeldPointer().LetGo(this);
            map.BegineCaptureMouse();
            return;
        }
        letGo();
    }
    map.GetGeoLayerList()->RemoveSelect();
    if (const CGeoLayer::Hit hit = FeatureAt(map, mouse.point))
        hit.layer->SelectFeature(hit.id);
    map.FreshExtern();
}

void CGeoReshape::OnLButtonUp(const MapMouse& mouse)
{
    if (dragging && caught && !GetPoints().empty()) {
        // The pointer stands on a whole pixel: a mere click leaves the corner where it is.
        if (CGeoLayer* target = mouse.point == press ? nullptr : layer()) {
            if (auto step = target->MoveVertex(caught->feature->GetGraphID(), caught->index, caught->place,
                                               map.GetCoordProvider().GetCoord()))
                map.GetUnReManager().AddCmd(std::move(step));
        }
        letGo();
        map.RedrawMap();
    }
    Do();
    Clear();
}

void CGeoReshape::Cancel()
{
    if (dragging)
        return letGo();
    if (!map.GetGeoLayerList()->GetSelectLayerPtr())
        return;
    map.GetGeoLayerList()->RemoveSelect();
    map.FreshExtern();
}

/// The handles. Whatever changes a selection or its features has them drawn anew.
void CGeoReshape::Draw(CGeoRender& render)
{
    const CGeoLayer* from = layer();
    selected = from ? from->CopySelected() : std::vector<std::unique_ptr<CFeature>>();
    if (!from)
        return;
    const int size = nodeSize();
    const RectB view = from->Dev2Ds(QRectF(map.GetClientBound().adjusted(-size, -size, size, size)));
    RPen pen(0xff0000ff, 1);
    pen.SetLineJoin(LineJoin::Miter);
    for (const std::unique_ptr<CFeature>& feature : selected) {
        if (feature->GetType() == FeatureType::Point || !feature->GetEnvelope().Intersect(view))
            continue;
        int index = 0;
        feature->ForEachVertex([&](const PointD& place) {
            if (view.ptInRect(place) && IsReshapeEnable(*feature, index))
                render.GetRender()->DrawRect(pen, SquareAround(from->Ds2Dev(place), size));
            ++index;
        });
    }
}

void CGeoReshape::Draw(QPainter& painter)
{
    CGeoTools::Draw(painter);
    const CGeoLayer* from = layer();
    if (!dragging || !caught || !from || GetPoints().empty())
        return;
    const PointD to = map.GetCoordProvider().GetCoord();
    const std::unique_ptr<CFeature> changed = caught->feature->Clone();
    changed->UpdatePoint(caught->index, from->PJ2Ds(to));
    const double pixel = CRenderManager::m_RenderContex.Zoom();
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    // Dark with a light rim can be seen on every ground.
    for (const QPen& pen : {QPen(QColor(0xffffff), 3 * pixel), QPen(QColor(0x2d3e50), pixel)}) {
        painter.setPen(pen);
        painter.drawLine(map.PJtoDev(GetPoints().back()), map.PJtoDev(to));
        DrawFeature(*changed, *from, painter);
    }
    painter.restore();
}

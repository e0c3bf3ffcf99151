/*
 * Draws a frame over an overview map and lets the mouse drag it. The bound is kept in map
 * coordinates, and frameAt works out its pixels anew for each hit test and painting. A press
 * inside the frame starts a drag, moves only record the offset, and the release hands the shifted
 * middle to the callback. A drag leaves the bound as it was, so the frame moves for good only with
 * the next SetFrameBound.
 */
#include "mapengine/mapwindow/geo_drag_nav_frame.h"

#include <QPainter>

#include "mapengine/map/core/geo_map.h"

CGeoDragNavFrame::CGeoDragNavFrame(CGeoMap& overview, std::function<void(const PointD& center)> dropped)
    : CGeoTools(overview, ToolType(2000), STYLE_POINT, CURSOR_ARROW), dropped(std::move(dropped))
{
}

void CGeoDragNavFrame::SetFrameBound(const RectB& box)
{
    bound = box;
    map.FreshToolsDraw();
}

QRectF CGeoDragNavFrame::ClampFrameRect(QRectF frame, const QRectF& view, double smallestWidth)
{
    const double smallestHeight = smallestWidth * frame.height() / frame.width();
    if (frame.right() < view.left())
        frame.setRect(view.left(), frame.top(), smallestWidth, frame.height());
    else if (frame.left() > view.right())
        frame.setRect(view.right() - smallestWidth, frame.top(), smallestWidth, frame.height());
    if (frame.bottom() < view.top())
        frame.setRect(frame.left(), view.top(), frame.width(), smallestHeight);
    else if (frame.top() > view.bottom())
        frame.setRect(frame.left(), view.bottom() - smallestHeight, frame.width(), smallestHeight);
    // Each side gets half of what is missing: a frame of 10 by 5 with a smallest width of 20 grows
    // by 5 at left and right and by 2.5 above and below.
    const double wider = std::max(smallestWidth - frame.width(), 0.0) / 2;
    const double higher = std::max(smallestHeight - frame.height(), 0.0) / 2;
    return frame.adjusted(-wider, -higher, wider, higher) & view;
}

QRectF CGeoDragNavFrame::frameAt(const QPointF& offset) const
{
    constexpr int smallest = 20; // at 96 DPI
    if (bound.IsEmpty())
        return {};
    return ClampFrameRect(map.PJtoDev(bound).translated(offset), map.GetClientBound(),
                          smallest * CRenderManager::m_RenderContex.Zoom());
}

// Dragging

void CGeoDragNavFrame::OnMouseMove(const MapMouse& mouse)
{
    // GetFrame ignores the drag's offset, so without the test of dragging the cursor would turn
    // back into an arrow on leaving the old place.
    const CursorType wanted = GetFrame().contains(mouse.point) ? CURSOR_MOVE : CURSOR_ARROW;
    if (!dragging && wanted != GetCursorType())
        map.SetCursorType(wanted);
    if (dragging) {
        moved = mouse.point - press;
        map.FreshToolsDraw();
    }
}

void CGeoDragNavFrame::OnLButtonDown(const MapMouse& mouse)
{
    if (!GetFrame().contains(mouse.point))
        return;
    dragging = true;
    press = mouse.point;
    moved = {};
    map.BegineCaptureMouse();
}

void CGeoDragNavFrame::OnLButtonUp(const MapMouse&)
{
    // A release without a press in the frame, or after BreakDrag, ends here. The flag is already
    // cleared when the callback runs.
    if (!std::exchange(dragging, false))
        return;
    map.EndCaptureMouse();
    dropped(map.DevtoPJ(frameAt(moved).center()));
}

void CGeoDragNavFrame::Draw(QPainter& painter)
{
    if (bound.IsEmpty())
        return;
    const double width = 1.5 * CRenderManager::m_RenderContex.Zoom();
    painter.save();
    painter.setPen(QPen(Qt::red, width, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
    painter.setBrush(QColor(0x00, 0x00, 0xE9, 0x40));
    const auto draw = [&](const QRectF& frame) {
        // The pen is centred on the outline, so half its width goes inwards to keep the line
        // within the frame.
        painter.drawRect(frame.adjusted(width / 2, width / 2, -width / 2, -width / 2));
    };
    draw(GetFrame());
    if (dragging)
        draw(frameAt(moved));
    painter.restore();
}

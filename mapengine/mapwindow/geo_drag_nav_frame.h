#pragma once

#include <functional>

#include "mapengine/map/editing/geo_tools.h"
#include "mapengine/mapwindow/export.h"
#include "support/geometry/rect.h"

/// The tool of an overview: a frame around what the main map shows, which the mouse drags elsewhere.
class MAPWINDOW_EXPORT CGeoDragNavFrame : public CGeoTools
{
public:
    /// Dropped is called at the end of a drag, with the place (PJ) that the frame now has in its middle.
    CGeoDragNavFrame(CGeoMap& overview, std::function<void(const PointD& center)> dropped);

    /// What the main map shows, in coordinates of the overview's map. No frame before.
    void SetFrameBound(const RectB& box);
    /// Where the frame lies, in pixels of the overview.
    QRectF GetFrame() const { return frameAt({}); }

    void OnMouseMove(const MapMouse& mouse) override;
    void OnLButtonDown(const MapMouse& mouse) override;
    void OnLButtonUp(const MapMouse& mouse) override;
    void OnLButtonDblClk(const MapMouse&) override {}
    void OnMButtonDown(const MapMouse&) override {}
    void OnMButtonUp(const MapMouse&) override {}
    void BreakDrag() override { dragging = false; }
    using CGeoTools::Draw;
    void Draw(QPainter& painter) override;

    /// The part of a frame that the view shows. A frame narrower than the smallest width grows around its
    /// middle, one outside of the view stands at the nearest edge.
    static QRectF ClampFrameRect(QRectF frame, const QRectF& view, double smallestWidth);

private:
    QRectF frameAt(const QPointF& moved) const;

    std::function<void(const PointD& center)> dropped;
    RectB bound;
    bool dragging = false;
    QPointF press;
    QPointF moved; ///< since then
};

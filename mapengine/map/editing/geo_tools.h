#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include <QCursor>

#include "mapengine/map/export.h"
#include "support/geometry/point.h"

class CGeoMap;
class CGeoRender;
class QPainter;

/// Kinds of tools. Hosts number their own from 1000.
enum ToolType : int
{
    TOOL_PAN = 1,
    TOOL_ZOOM_IN = 2,
    TOOL_CREATE_POINT = 4,
    TOOL_CREATE_POLYLINE = 5,
    TOOL_CREATE_POLYGON = 6,
    TOOL_SELECT = 9,
    TOOL_RECT_SELECT = 10,
    TOOL_CIRCLE_SELECT = 11,
    TOOL_POLY_SELECT = 12,
    TOOL_DISTANCE = 13,
    TOOL_POLY_AREA = 14,
    TOOL_DRAG_PAN = 15,
    TOOL_RESHAPE = 16,
    TOOL_INFO_VIEW = 17
};

/// How a tool collects points, and what it draws meanwhile.
enum ToolStyle
{
    STYLE_POINT,    ///< each press is one point, and done
    STYLE_DRAG,     ///< from press to release, with a line
    STYLE_POLYLINE, ///< a point for each press, until a double click
    STYLE_POLYGON,
    STYLE_RECTANGLE, ///< from press to release
    STYLE_CIRCLE     ///< from its centre, pressed, to its rim
};

enum CursorType
{
    CURSOR_ARROW = 0,
    CURSOR_CROSS = 1,
    CURSOR_NONE = 2, ///< the tool draws a cross, which snaps with the mouse
    CURSOR_HAND = 3,
    CURSOR_MEASURE = 6,
    CURSOR_WAIT = 8,
    CURSOR_MOVE = 9,
    CURSOR_SELECT = 10
};

/// Moves a point from one coordinate system of the map to the next. False, and it stays, where that can't be.
using PointMove = std::function<bool(PointD& point)>;

/// What the mouse does.
struct MapMouse
{
    QPoint point;             ///< pixels
    Qt::MouseButtons buttons; ///< held down
    Qt::KeyboardModifiers modifiers;
};

/// What the mouse does on a map. This class collects points as its style says, in map coordinates, and then
/// calls CGeoMap::OnToolDone, where the host reads them. Other tools override what they do differently.
///
/// In every tool the middle button drags the map.
class MAP_EXPORT CGeoTools
{
public:
    CGeoTools(CGeoMap& map, ToolType type, ToolStyle style, CursorType cursor);
    CGeoTools(const CGeoTools&) = delete;
    CGeoTools& operator=(const CGeoTools&) = delete;
    virtual ~CGeoTools();

    ToolType GetToolType() const { return type; }
    CursorType GetCursorType() const { return cursor; }
    void SetCursorType(CursorType newCursor) { cursor = newCursor; }
    void UpdateCursor() const;

    const std::vector<PointD>& GetPoints() const { return points; }
    void AddPoint(const PointD& point);
    /// Takes the last point back.
    void PopPoint();
    void Clear() { points.clear(); }
    /// The map has another coordinate system: the points stay where they are on the ground. False, and some
    /// may have moved, where the map can't show that.
    bool MovePoints(const PointMove& move);

    virtual void OnMouseMove(const MapMouse& mouse);
    virtual void OnLButtonDown(const MapMouse& mouse);
    virtual void OnLButtonUp(const MapMouse& mouse);
    virtual void OnLButtonDblClk(const MapMouse& mouse);
    virtual void OnRButtonDown(const MapMouse&) {}
    virtual void OnMButtonDown(const MapMouse& mouse);
    virtual void OnMButtonUp(const MapMouse& mouse);
    virtual void OnTimer(int /*id*/) {}
    virtual void OnActive() { UpdateCursor(); }
    virtual void OnDeActive() {}
    /// Gives up a drag whose release will not come: the window was hidden, or another tool took the mouse.
    virtual void BreakDrag();

    /// Lasting marks, drawn when the map is.
    virtual void Draw(CGeoRender& /*render*/) {}
    /// What follows the mouse, drawn at every painting.
    virtual void Draw(QPainter& painter);

    /// The points are complete.
    virtual void Do();
    /// Gives up, and gives the mouse back to the tool before it, or to the map's own.
    virtual void Cancel();

protected:
    /// Ends a drag or a line: the mouse is free again.
    void finish();

    /// None leaves it as it is.
    virtual std::optional<QCursor> GetCursor() const;

    CGeoMap& map;
    ToolStyle style;
    bool rubberBand = true;     ///< draws what is being collected
    bool capturesMouse = false; ///< lines and areas too hold the mouse from their first point on
    bool temporary = false;     ///< cancelling it brings the tool before it back
    QPointF lastMouse;          ///< pixels

private:
    friend class CurrentTool;

    /// Whether its points come from press and release.
    bool isDragged() const
    {
        return style == STYLE_DRAG || style == STYLE_RECTANGLE || style == STYLE_CIRCLE;
    }

    ToolType type;
    CursorType cursor;
    std::vector<PointD> points;
    bool panning = false;                ///< with the middle button
    std::unique_ptr<CGeoTools> previous; ///< of a temporary tool
};

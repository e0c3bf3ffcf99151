#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <set>

#include <QString>

#include "mapengine/map/core/coord_provider.h"
#include "mapengine/map/core/map_host.h"
#include "mapengine/map/editing/geo_tools.h"
#include "mapengine/map/editing/snap_intersector.h"
#include "support/geometry/rect.h"

/// What the mouse snaps to: bits that can be combined.
enum SnapMode
{
    SNAP_VERTEX = 1,
    SNAP_MIDPOINT = 2,
    SNAP_INTERSECTION = 4,
    SNAP_PERPENDICULAR = 8, ///< of the tool's last point on an edge
    SNAP_NEAREST = 16,
    SNAP_PARALLEL = 32, ///< through the tool's last point, to an edge on which the mouse has rested
    SNAP_TRACKING = 64  ///< lines through points on which the mouse has rested
};

/// Lets tools hit the corners and edges of what is drawn exactly. It is off until a host switches it on and
/// says which tools snap to what; layers take part when their snap flag is set.
///
/// It knows the features of the last complete redraw, and asks no store.
class MAP_EXPORT CSnapManager : public ICoordProvider
{
public:
    explicit CSnapManager(CGeoMap& map) : map(map) {}

    void RegSnapTool(ToolType type) { snapTools.insert(type); }
    /// Switching off tracking alone also forgets its points.
    void EnableSnap(int changed, bool on);
    int GetSnapStatus() const { return modes; }
    void ShutSnap(bool off);
    bool IsSnapEnable() const { return enabled; }

    /// Map distances beside what is caught, with a place for the number.
    bool showDistance = true;
    QString distance = QStringLiteral("%.3f");

    PointD GetCoord() const override;
    void AddFeature(const CGeoLayer* layer, const CFeature* feature) override;
    void RedrawDone() override;
    void OnMouseMove(const MapMouse& mouse);
    void Draw(QPainter& painter) const;

    /// A tool keeps a point: if it was caught, its exact place is remembered until there is another tool.
    void Keep(const PointD& point);
    void ForgetKept() { kept.clear(); }
    /// The map has another coordinate system: what is caught and kept stays where it is on the ground.
    void MovePoints(const PointMove& move);
    /// A point (PJ) in a layer's own coordinates: on a corner or edge that it was caught on, exactly there.
    /// Converting it there and back would leave rounding errors.
    PointD PlaceIn(const CGeoLayer& layer, const PointD& point) const;

private:
    // Pixels at 96 DPI: how near a place is caught, which is also the size of its mark, and how far away it
    // is left for good.
    static constexpr int markSize = 8;
    static constexpr int clearance = markSize + 2;

    struct Order
    {
        bool operator()(const PointD& a, const PointD& b) const { return a.compareTo(b) < 0; }
    };
    /// A place in the coordinates of the layer that has it.
    struct Original
    {
        QString system;
        PointD place;
    };
    struct Candidate
    {
        int type = 0; ///< the mode that found it; SNAP_PARALLEL finds what SNAP_NEAREST does
        PointD point;
        std::vector<SnapSegment> segments; ///< on which it lies
        std::optional<Original> original;

        bool holdsPointer() const { return type < SNAP_NEAREST; }
    };
    /// The lines and points of a redraw, in their layers' coordinates.
    struct Shapes
    {
        struct Line
        {
            int layerId;
            RectB box;
            size_t first;
            size_t count;
        };
        std::vector<Line> lines;
        std::vector<PointD> points;

        void add(int layerId, const PointD* line, size_t count);
    };

    bool movePoints(Candidate& candidate, const PointMove& move) const;
    bool isSnapping() const;
    bool isNearHeld() const;
    void search(const QPoint& mouse);
    std::vector<SnapSegment> gather(const RectB& box) const;
    void addTracking(const Candidate& tracked, std::vector<SnapSegment>& segments) const;
    void find(const std::vector<SnapSegment>& segments, const RectB& box);
    void addOnEdge(int type, const SnapSegment& edge, const PointD& place, const RectB& box);
    void addCandidate(int type, const PointD& point, const SnapSegment& segment,
                      const std::optional<Original>& original = {});
    std::optional<Original> originalOf(const SnapSegment& segment, const PointD& own) const;
    void toggleTracking();
    void letGo();
    void addShape(int layerId, const CFeature& feature);
    void drawDistance(QPainter& painter, const PointD& from, const PointD& to) const;

    CGeoMap& map;
    bool enabled = false;
    int modes = 0;
    std::set<int> snapTools;

    Shapes shapes;
    Shapes coming; ///< of a redraw under way
    bool drawing = false;
    std::map<PointD, Candidate, Order> candidates;
    std::map<PointD, Candidate, Order> tracked;
    std::optional<Candidate> held;
    IMapHost::Clock::time_point heldSince;
    std::map<PointD, Original, Order> kept;
};

#pragma once

#include <functional>
#include <vector>

#include "mapengine/map/export.h"
#include "support/geometry/point.h"

/// Something that the mouse can snap to, in map coordinates.
struct SnapSegment
{
    enum Kind
    {
        Place, ///< a point: both ends are the same
        Edge,
        // Lines through a tracking point
        Horizontal,
        Vertical,
        Extension,
        Perpendicular,
        Parallel
    };
    Kind kind = Edge;
    PointD a;
    PointD b;
    PointD c; ///< the tracking point that the line belongs to

    // Of places and edges: the layer that has them, and their ends in its coordinates.
    int layerId = 0;
    PointD ownA;
    PointD ownB;

    bool IsTracking() const { return kind > Edge; }
    /// The same two ends, in any order.
    bool HasEnds(const PointD& first, const PointD& second) const
    {
        return (a == first && b == second) || (a == second && b == first);
    }
};

/// Finds where segments cross or touch each other, with a sweep from left to right: only those whose ranges
/// overlap are compared.
class MAP_EXPORT CSNSweepLineIntersector
{
public:
    /// Tells whether a tracking point was caught on a segment.
    using SourceTest = std::function<bool(const PointD& trackingPoint, const SnapSegment& segment)>;
    using Found = std::function<void(const PointD& point, const SnapSegment& one, const SnapSegment& other)>;

    explicit CSNSweepLineIntersector(SourceTest isSource) : isSource(std::move(isSource)) {}

    /// The segment has to outlive the sweep.
    void Add(const SnapSegment& segment) { segments.push_back(&segment); }
    /// Tracking lines meet neither those of the same point nor the segments that it was caught on.
    void Compute(const Found& found);

private:
    bool areRelated(const SnapSegment& one, const SnapSegment& other) const;

    SourceTest isSource;
    std::vector<const SnapSegment*> segments;
};

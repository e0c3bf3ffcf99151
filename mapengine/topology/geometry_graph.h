#pragma once

#include <memory>

#include "mapengine/topology/export.h"
#include "support/geometry/coord_sequence.h"

/// One shape as the operations of this library take it: points, lines and polygons in any mix, copied from
/// the caller. A place belongs to the shape when it belongs to any of its parts. Rings may run in either
/// direction. Build it completely, then ask; what speeds up the questions is made at the first one and kept,
/// so one graph is used by one thread at a time.
class QUILLON_EXPORT CGeometryGraph
{
public:
    CGeometryGraph();
    ~CGeometryGraph();
    CGeometryGraph(CGeometryGraph&&) noexcept;
    CGeometryGraph& operator=(CGeometryGraph&&) noexcept;

    void AddPoint(const PointD& point);
    void AddLineString(const CCoordSequence& line);
    /// Begins a polygon. A ring of fewer than 4 points (the last repeats the first) is no polygon and
    /// ignored.
    void AddExteriorRing(const CCoordSequence& ring);
    /// A hole of the polygon begun last.
    void AddInteriorRing(const CCoordSequence& ring);

    /// Always 0: polygons are not tested, every operation takes them as they are.
    int isValidPolygon() const { return 0; }

    class Content;
    const Content& getContent() const { return *content; }

private:
    std::unique_ptr<Content> content;
};

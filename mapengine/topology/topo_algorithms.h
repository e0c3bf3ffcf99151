#pragma once

#include <optional>

#include "mapengine/topology/export.h"
#include "support/geometry/coord_sequence.h"

/// Quick answers about points, segments and single lines, for hit tests: what lies within 2^-52 counts as
/// touching.
class QUILLON_EXPORT CTopoAlgorithms
{
public:
    enum Location
    {
        Interior = 0,
        Boundary = 1,
        Exterior = 2
    };

    /// 1 when r lies to the left of the line from p to q, -1 to the right, 0 on it.
    static int orientationIndex(const PointD& p, const PointD& q, const PointD& r);
    /// Where the endless lines through p1-p2 and q1-q2 cross; none for parallel ones.
    static std::optional<PointD> computeSegmentIntersection(const PointD& p1, const PointD& p2,
                                                            const PointD& q1, const PointD& q2);
    /// The ring is closed.
    static Location pointLocInRing(const PointD& point, const CCoordSequence& ring);
    /// The boundary of a line are its two ends, unless it is closed.
    static Location pointLocInLineString(const PointD& point, const CCoordSequence& line);
};

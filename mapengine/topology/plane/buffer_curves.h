#pragma once

#include <span>

#include "mapengine/topology/buffer_op.h"

/// Draws closed curves around what lies within a distance of points and lines. Each is the sum of plain
/// pieces, a rectangle beside every segment and a sector at every outside turn, that all run clockwise: its
/// area is where it goes round more often clockwise than counter-clockwise, however the pieces overlap.
class CBufferCurveBuilder
{
public:
    /// The distance is above 0.
    CBufferCurveBuilder(double distance, int quadrantSegments);

    /// Empty for a flat end cap.
    CCoordSequence aroundPoint(const PointD& centre, BufferParam::EndCapStyle style);
    /// The line has at least two points, and no point twice in a row.
    CCoordSequence besideLine(std::span<const PointD> line, BufferParam::BufSide side,
                              BufferParam::EndCapStyle startCap, BufferParam::EndCapStyle endCap);

private:
    struct Segment
    {
        PointD start;
        PointD end;
    };

    const double distance;
    const double angleStep;
    std::vector<PointD> curve;

    void add(const PointD& point);
    CCoordSequence finished();
    /// The segment moved to its left, or to its right for a distance below 0.
    static Segment offset(const PointD& start, const PointD& end, double distance);
    void addArc(const PointD& centre, double from, double to);
    void addTurn(const PointD& before, const PointD& corner, const PointD& after);
    void addEndCap(const PointD& before, const PointD& end, BufferParam::EndCapStyle style, bool hasLeft,
                   bool hasRight);
};

#pragma once

#include "platform/topology/buffer_op.h"

/// Draws the curves around a buffer. Their area lies where they go round more often clockwise than
/// counter-clockwise: each is the sum of plain pieces (a rectangle beside every segment, a sector at every
/// outside turn) that all run clockwise, so the pieces may overlap at will.
class CBufferCurveBuilder
{
public:
    /// Unless the distance is above 0, rings shrink, and points and lines are left out.
    explicit CBufferCurveBuilder(const CBufferOp& parameters);

    void addPoint(const PointD& centre);
    void addLine(const CCoordSequence& line);
    /// A closed ring with its area on the right: the exterior of a polygon, or a hole.
    void addRing(const CCoordSequence& ring, bool isHole);

    const std::vector<CCoordSequence>& getCurves() const { return curves; }

private:
    static constexpr double Left = 1, Right = -1; ///< sides of a way
    struct Segment
    {
        PointD start;
        PointD end;
    };

    const double radius;
    const bool grows;
    const int bufferSide;
    const int endCapStyle;
    const double angleStep;
    std::vector<CCoordSequence> curves;
    std::vector<PointD> curve; ///< the one being drawn

    void add(const PointD& point);
    void finish();
    Segment offset(const PointD& start, const PointD& end, double side) const;
    void addArc(const PointD& centre, double from, double to);
    void addTurn(const PointD& before, const PointD& corner, const PointD& after, double side,
                 bool isShort = true);
    void addEndCap(const PointD& before, const PointD& end, int pass);
};

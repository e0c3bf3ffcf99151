/*
 * Measures, hit-tests and edits a feature made of one sequence of points joined by straight
 * segments. GetCenter walks along the line until half of GetLength is used up. SetCoordPairs and
 * UpdatePoint announce their change through geometryChanged, while ConvertPoints calls its base
 * class before it replaces the points. The anchor of a line is its length, which is written but
 * skipped on reading.
 */
#include "mapengine/map/core/geo_polyline.h"

#include <numbers>

#include "mapengine/topology/topo_algorithms.h"
#include "support/base/bytes.h"
#include "support/geometry/geo_algorithm.h"

CGeoPolyLine CGeoPolyLine::CreateRectangle(const RectB& box)
{
    return CGeoPolyLine(CCoordSequence({{box.minX, box.minY},
                                        {box.minX, box.maxY},
                                        {box.maxX, box.maxY},
                                        {box.maxX, box.minY},
                                        {box.minX, box.minY}}));
}

CGeoPolyLine CGeoPolyLine::CreateQuarterCircle(const PointD& centre, double radius, int quadrant, int steps)
{
    steps = std::max(steps, 6);
    const double quarter = std::numbers::pi / 2;
    CCoordSequence arc;
    arc.setSize(steps + 1);
    // Both ends are included, so 6 steps give 7 points. Quadrant 2 starts at 90 degrees and ends
    // at 180.
    for (int i = 0; i <= steps; ++i) {
        const double angle = (quadrant - 1) * quarter + quarter * i / steps;
        arc.insert(centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle));
    }
    return CGeoPolyLine(std::move(arc));
}

void CGeoPolyLine::SetCoordPairs(CCoordSequence newPoints)
{
    points = std::move(newPoints);
    geometryChanged();
}

double CGeoPolyLine::GetLength() const
{
    double length = 0;
    // Starting at the second point gives 0 for an empty line or a single point.
    for (int i = 1; i < points.getSize(); ++i)
        length += points.getAt(i - 1).Distance(points.getAt(i));
    return length;
}

std::optional<PointD> CGeoPolyLine::GetCenter() const
{
    double left = GetLength() / 2;
    for (int i = 1; i < points.getSize(); ++i) {
        const PointD &a = points.getAt(i - 1), &b = points.getAt(i);
        const double step = a.Distance(b);
        // The strict comparison means that step is above 0 when it divides, and that a line
        // without length never gets here. For (0,0), (4,0), (4,6) half the length is 5: the first
        // segment uses up 4, and the remaining 1 leads to (4,1).
        if (step > left)
            return PointD(a.x + (b.x - a.x) * left / step, a.y + (b.y - a.y) * left / step);
        left -= step;
    }
    return std::nullopt;
}

bool CGeoPolyLine::IsPtIn(const PointD& point) const
{
    return GetEnvelope().ptInRect(point) &&
           CTopoAlgorithms::pointLocInLineString(point, points) != CTopoAlgorithms::Exterior;
}

bool CGeoPolyLine::RectCross(const RectB& box) const
{
    const RectB& envelope = GetEnvelope();
    // The two envelope tests settle the clear cases before the segments have to be tried.
    return box.Intersect(envelope) &&
           (box.ContainRect(envelope) ||
            CGeoAlgorithm::PolyLineCrossBox(points.toArray(), points.getSize(), box));
}

std::optional<CFeature::Nearest> CGeoPolyLine::ClosestPoints(const PointD& point) const
{
    Nearest nearest;
    if (!points.getNearestPoint(point, nearest.segment, nearest.point))
        return std::nullopt;
    return nearest;
}

void CGeoPolyLine::ForEachVertex(const std::function<void(const PointD&)>& visit) const
{
    for (const PointD& point : points)
        visit(point);
}

std::optional<PointD> CGeoPolyLine::UpdatePoint(int index, const PointD& point)
{
    // Nothing is changed or announced for an index outside of the line.
    if (index < 0 || index >= points.getSize())
        return std::nullopt;
    // The old position is kept for the caller, who can put it back with the same index.
    const PointD old = points.getAt(index);
    points.setAt(point, index);
    geometryChanged();
    return old;
}

void CGeoPolyLine::ConvertPoints(const std::function<PointD(const PointD&)>& convert)
{
    CFeature::ConvertPoints(convert);
    for (int i = 0; i < points.getSize(); ++i)
        points.setAt(convert(points.getAt(i)), i);
}

void CGeoPolyLine::writeAnchor(ByteWriter& writer) const
{
    writer.write(GetLength());
}

void CGeoPolyLine::readAnchor(ByteReader& reader)
{
    // The length follows from the points, but its bytes must be passed over for the reader to
    // stand at what comes next.
    reader.skip(sizeof(double));
}

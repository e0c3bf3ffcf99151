/*
 * Carries test shapes between text, the engine's geometry and its graph. A test writes a text,
 * graph() hands the shape to the engine, and the constructor from CTopoGeometry reads the result
 * back for text(), area() or covers(). combined() goes from two shapes through the overlay to a
 * shape again. In memory a ring repeats its first point at the end; the text leaves that point
 * out, so parsing adds it and writing drops it.
 */
#include "tests/mapengine/topology/shapes.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>

#include "mapengine/topology/topo_algorithms.h"
#include "support/geometry/geo_algorithm.h"

namespace {
double areaOf(const CCoordSequence& ring)
{
    return CGeoAlgorithm::GetRingArea(ring.toArray(), ring.getSize());
}

double lengthOf(const CCoordSequence& line)
{
    double length = 0;
    for (int i = 1; i < line.getSize(); ++i)
        length += line.getAt(i).Distance(line.getAt(i - 1));
    return length;
}

void write(std::ostream& out, const char* kind, const CCoordSequence& points, bool isRing)
{
    // A stream that already holds text gets the separator first, so no caller has to know whether
    // its part is the first.
    out << (out.tellp() > 0 ? "; " : "") << kind;
    // isRing counts as 1 and cuts the closing point: a ring of 5 points writes 4.
    for (int i = 0; i < points.getSize() - isRing; ++i)
        out << (i ? ", " : " ") << points.getAt(i).x << ' ' << points.getAt(i).y;
}
} // namespace

Shape::Shape(const std::string& text)
{
    std::istringstream parts(text);
    for (std::string part; std::getline(parts, part, ';');) {
        std::istringstream words(part);
        std::string kind;
        words >> kind;
        CCoordSequence sequence;
        // ignore() skips the comma after a pair; at the end of the part the next read fails and
        // ends the loop.
        for (PointD point; words >> point.x >> point.y; words.ignore())
            sequence.insert(point);
        if (kind == "polygon" || kind == "hole")
            sequence.insert(PointD(sequence.getStart()));
        // A hole joins the polygon read last, so a polygon must come before it.
        if (kind == "polygon")
            polygons.push_back({sequence, {}});
        else if (kind == "hole")
            polygons.back().holes.push_back(sequence);
        else if (kind == "line")
            lines.push_back(sequence);
        else if (kind == "point")
            points.push_back(sequence.getStart());
        else
            throw std::invalid_argument(kind);
    }
}

// No geometry gives an empty shape, whose text() is empty.
Shape::Shape(const CTopoGeometry* geometry)
{
    if (!geometry)
        return;
    switch (geometry->getGeoType()) {
    case CTopoGeometry::Point:
        points.push_back(static_cast<const CTopoPoint*>(geometry)->point);
        break;
    case CTopoGeometry::LineString:
        lines.push_back(static_cast<const CTopoLineString*>(geometry)->points);
        break;
    case CTopoGeometry::Polygon: {
        const auto* polygon = static_cast<const CTopoPolygon*>(geometry);
        polygons.push_back({polygon->exterior, polygon->holes});
        break;
    }
    // Whatever is none of the three types above is taken as a collection; the recursion flattens
    // nested ones.
    default:
        for (const auto& member : static_cast<const CTopoCollection*>(geometry)->members)
            append(Shape(member.get()));
    }
}

bool Shape::covers(const PointD& place) const
{
    // An answer other than Interior counts as not inside, for the exterior and for holes alike.
    const auto isInside = [&](const CCoordSequence& ring) {
        return CTopoAlgorithms::pointLocInRing(place, ring) == CTopoAlgorithms::Interior;
    };
    return std::any_of(polygons.begin(), polygons.end(), [&](const Polygon& polygon) {
        return isInside(polygon.exterior) &&
               std::none_of(polygon.holes.begin(), polygon.holes.end(), isInside);
    });
}

std::string Shape::text() const
{
    std::ostringstream out;
    // 17 digits tell any two different doubles apart, so equal texts mean equal coordinates: 0.1
    // is written as 0.10000000000000001.
    out.precision(17);
    for (const Polygon& polygon : polygons) {
        write(out, "polygon", polygon.exterior, true);
        for (const CCoordSequence& hole : polygon.holes)
            write(out, "hole", hole, true);
    }
    for (const CCoordSequence& line : lines)
        write(out, "line", line, false);
    for (const PointD& point : points)
        write(out, "point", CCoordSequence({point}), false);
    return out.str();
}

CGeometryGraph Shape::graph() const
{
    CGeometryGraph graph;
    for (const PointD& point : points)
        graph.AddPoint(point);
    for (const CCoordSequence& line : lines)
        graph.AddLineString(line);
    for (const Polygon& polygon : polygons) {
        graph.AddExteriorRing(polygon.exterior);
        for (const CCoordSequence& hole : polygon.holes)
            graph.AddInteriorRing(hole);
    }
    return graph;
}

double Shape::area() const
{
    double area = 0;
    for (const Polygon& polygon : polygons) {
        area += areaOf(polygon.exterior);
        // Holes are subtracted, so areaOf must give the same sign whichever way a ring runs: 30 by
        // 30 with a hole of 20 by 20 makes 500.
        for (const CCoordSequence& hole : polygon.holes)
            area -= areaOf(hole);
    }
    return area;
}

double Shape::length() const
{
    double length = 0;
    for (const Polygon& polygon : polygons) {
        length += lengthOf(polygon.exterior);
        for (const CCoordSequence& hole : polygon.holes)
            length += lengthOf(hole);
    }
    for (const CCoordSequence& line : lines)
        length += lengthOf(line);
    return length;
}

RectB Shape::envelope() const
{
    RectB box;
    for (const Polygon& polygon : polygons)
        box.UionBox(polygon.exterior.getEnvelope());
    for (const CCoordSequence& line : lines)
        box.UionBox(line.getEnvelope());
    for (const PointD& point : points)
        box.UionPoint(point);
    return box;
}

// The other shape must not be this one, since a vector cannot insert a range of its own elements.
void Shape::append(const Shape& other)
{
    polygons.insert(polygons.end(), other.polygons.begin(), other.polygons.end());
    lines.insert(lines.end(), other.lines.begin(), other.lines.end());
    points.insert(points.end(), other.points.begin(), other.points.end());
}

Shape combined(const Shape& first, const Shape& second, COverlayOp::OpCode op)
{
    const CGeometryGraph a = first.graph(), b = second.graph();
    const TopoResult result = COverlayOp(a, b).getOpResult(op);
    if (!result.error.empty())
        throw std::runtime_error(result.error);
    // Without computed geometry, every op but Union is treated as an intersection: if the first
    // contains the second, the union is the first and the intersection the second.
    const bool isUnion = op == COverlayOp::Union;
    switch (result.disposition) {
    case TopoResult::Computed:
        return Shape(result.geometry.get());
    case TopoResult::Disjoint: {
        if (!isUnion)
            return {};
        Shape both = first;
        both.append(second);
        return both;
    }
    case TopoResult::FirstContainsSecond:
        return isUnion ? first : second;
    case TopoResult::SecondContainsFirst:
        return isUnion ? second : first;
    }
    return {};
}

/*
 * Builds, measures, hit-tests and edits an area made of one exterior ring and its holes.
 * Measurements subtract the holes, and hit tests look at the envelope first so that distant places
 * cost little. CalLabelPos builds on GetCenter and IsPtIn, and writeAnchor stores its result.
 * Setting, adding or removing a ring and moving a vertex end in ringsChanged, which drops the
 * label position; ConvertPoints leaves that side to its base class.
 */
#include "mapengine/map/core/geo_polygon.h"

#include <numbers>

#include "mapengine/topology/topo_algorithms.h"
#include "support/base/bytes.h"
#include "support/geometry/geo_algorithm.h"

namespace {
/// Twice the area of a ring, whichever way it runs, and its first moment around an origin.
struct RingMoment
{
    double weight = 0;
    double x = 0;
    double y = 0;

    // Coordinates are taken relative to a nearby origin, because products of large map coordinates
    // would lose the digits that matter.
    RingMoment(const CCoordSequence& ring, const PointD& origin)
    {
        // The first edge runs from the last point to the first. In a closed ring it has no length
        // and adds nothing, and an empty ring skips the loop.
        for (int i = 0, before = ring.getSize() - 1; i < ring.getSize(); before = i++) {
            const PointD a = ring.getAt(before) - origin, b = ring.getAt(i) - origin;
            const double cross = a.x * b.y - a.y * b.x;
            weight += cross;
            // The triangle of origin, a and b has its centroid at (a + b) / 3, weighted here by
            // twice its signed area. The square (0,0), (2,0), (2,2), (0,2) sums to weight 8, x 8
            // and y 8, hence the centroid (1,1).
            x += cross * (a.x + b.x) / 3;
            y += cross * (a.y + b.y) / 3;
        }
        // Turning all three signs keeps the quotients and makes the weight positive, so holes can
        // be subtracted whichever way they run.
        if (weight < 0) {
            weight = -weight;
            x = -x;
            y = -y;
        }
    }
};
} // namespace

CGeoPolygon CGeoPolygon::CreateRectangle(const RectB& box)
{
    return CGeoPolygon(CCoordSequence({{box.minX, box.minY},
                                       {box.minX, box.maxY},
                                       {box.maxX, box.maxY},
                                       {box.maxX, box.minY},
                                       {box.minX, box.minY}}));
}

CGeoPolygon CGeoPolygon::CreateCircle(const PointD& centre, double radius, int corners)
{
    corners = std::max(corners, 6);
    CCoordSequence ring;
    ring.setSize(corners + 1);
    for (int i = 0; i < corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / corners;
        ring.insert(centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle));
    }
    // The loop stops one step before the full turn. Repeating the first point closes the ring
    // exactly, whereas the sine of a full turn is not quite 0 in doubles.
    ring.Close();
    return CGeoPolygon(std::move(ring));
}

void CGeoPolygon::SetExteriorRing(CCoordSequence ring)
{
    exterior = std::move(ring);
    ringsChanged();
}

void CGeoPolygon::AddInteriorRing(CCoordSequence ring)
{
    holes.push_back(std::move(ring));
    ringsChanged();
}

void CGeoPolygon::RemoveInteriorRing(int index)
{
    // The index counts holes from 0 and must name an existing one.
    holes.erase(holes.begin() + index);
    ringsChanged();
}

double CGeoPolygon::GetArea() const
{
    double area = CGeoAlgorithm::GetRingArea(exterior.toArray(), exterior.getSize());
    for (const CCoordSequence& hole : holes)
        area -= CGeoAlgorithm::GetRingArea(hole.toArray(), hole.getSize());
    return area;
}

std::optional<PointD> CGeoPolygon::GetCenter() const
{
    if (exterior.getSize() < 3)
        return std::nullopt;
    const PointD origin = exterior.getStart();
    RingMoment sum(exterior, origin);
    for (const CCoordSequence& hole : holes) {
        // Moments can only be subtracted when they share an origin, so holes use that of the
        // exterior. A square from 0 to 4 with a hole from 0 to 2 gives x = (64 - 8) / (32 - 8) =
        // 2.33.
        const RingMoment moment(hole, origin);
        sum.weight -= moment.weight;
        sum.x -= moment.x;
        sum.y -= moment.y;
    }
    // Without area the quotient is no number, or far away.
    const PointD centroid(origin.x + sum.x / sum.weight, origin.y + sum.y / sum.weight);
    return GetEnvelope().ptInRect(centroid) ? centroid : GetEnvelope().GetCenterPoint();
}

PointD CGeoPolygon::CalLabelPos() const
{
    // The default point means that no place was set.
    if (labelPos != PointD())
        return labelPos;
    const std::optional<PointD> middle = GetCenter();
    if (!middle || IsPtIn(*middle))
        return middle.value_or(PointD());

    // The inside, along an even line through the middle.
    std::vector<double> crossings;
    const auto cross = [&](const CCoordSequence& ring) {
        for (int i = 0, before = ring.getSize() - 1; i < ring.getSize(); before = i++) {
            const PointD &a = ring.getAt(before), &b = ring.getAt(i);
            // Comparing with > on one end and not > on the other counts a vertex on the line once,
            // so each ring yields an even number of crossings. It also leaves out level edges,
            // which would divide by 0.
            if ((a.y > middle->y) != (b.y > middle->y))
                crossings.push_back(a.x + (b.x - a.x) * (middle->y - a.y) / (b.y - a.y));
        }
    };
    cross(exterior);
    std::for_each(holes.begin(), holes.end(), cross);
    std::sort(crossings.begin(), crossings.end());
    PointD nearest = *middle;
    double distance = std::numeric_limits<double>::max();
    // Sorted crossings enter and leave the area in turn, so each pair bounds a stretch inside,
    // holes left out. With crossings 0, 2, 8, 10 and the middle at 5, the candidates are 1 and 9;
    // at equal distance the first one stays.
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
        const double x = (crossings[i] + crossings[i + 1]) / 2;
        if (std::abs(x - middle->x) < distance) {
            distance = std::abs(x - middle->x);
            nearest.x = x;
        }
    }
    return nearest;
}

bool CGeoPolygon::IsPtIn(const PointD& point) const
{
    // The edge of a hole still belongs to the area; only its interior is cut out.
    return GetEnvelope().ptInRect(point) &&
           CTopoAlgorithms::pointLocInRing(point, exterior) != CTopoAlgorithms::Exterior &&
           std::none_of(holes.begin(), holes.end(), [&point](const CCoordSequence& hole) {
               return CTopoAlgorithms::pointLocInRing(point, hole) == CTopoAlgorithms::Interior;
           });
}

bool CGeoPolygon::RectCross(const RectB& box) const
{
    const RectB& envelope = GetEnvelope();
    if (!box.Intersect(envelope))
        return false;
    if (box.ContainRect(envelope))
        return true;
    // A box that touches the area is still missed when it lies entirely within one hole.
    return CGeoAlgorithm::PolygonCrossBox(exterior.toArray(), exterior.getSize(), box) &&
           std::none_of(holes.begin(), holes.end(), [&box](const CCoordSequence& hole) {
               return CGeoAlgorithm::PolygonContainBox(hole.toArray(), hole.getSize(), box);
           });
}

std::optional<CFeature::Nearest> CGeoPolygon::ClosestPoints(const PointD& point) const
{
    Nearest nearest;
    if (IsPtIn(point) || !exterior.getNearestPoint(point, nearest.segment, nearest.point))
        return std::nullopt;
    // A point in a hole, or beyond the exterior, may be closest to the edge of a hole, so every
    // ring competes.
    for (const CCoordSequence& hole : holes) {
        Nearest candidate;
        if (hole.getNearestPoint(point, candidate.segment, candidate.point) &&
            point.Distance2(candidate.point) < point.Distance2(nearest.point))
            nearest = candidate;
    }
    return nearest;
}

void CGeoPolygon::ForEachVertex(const std::function<void(const PointD&)>& visit) const
{
    std::for_each(exterior.begin(), exterior.end(), visit);
    for (const CCoordSequence& hole : holes)
        std::for_each(hole.begin(), hole.end(), visit);
}

std::optional<PointD> CGeoPolygon::UpdatePoint(int index, const PointD& point)
{
    CCoordSequence* ring = &exterior;
    // Indices run on from the exterior through the holes, in the order of ForEachVertex. With an
    // exterior of 5 points, index 7 is point 2 of the first hole.
    for (auto hole = holes.begin(); index >= ring->getSize(); ++hole) {
        if (hole == holes.end())
            return std::nullopt;
        index -= ring->getSize();
        ring = &*hole;
    }
    if (index < 0)
        return std::nullopt;
    const PointD old = ring->getAt(index);
    const int last = ring->getSize() - 1;
    // The first and last point of a closed ring are one corner and must move together; last -
    // index is the opposite end.
    if (ring->IsClosed() && (index == 0 || index == last))
        ring->setAt(point, last - index);
    ring->setAt(point, index);
    ringsChanged();
    return old;
}

void CGeoPolygon::ConvertPoints(const std::function<PointD(const PointD&)>& convert)
{
    CFeature::ConvertPoints(convert);
    const auto convertRing = [&convert](CCoordSequence& ring) {
        // The closing point is converted like the others, so a ring stays closed if equal input
        // gives equal output.
        for (int i = 0; i < ring.getSize(); ++i)
            ring.setAt(convert(ring.getAt(i)), i);
    };
    convertRing(exterior);
    std::for_each(holes.begin(), holes.end(), convertRing);
}

void CGeoPolygon::addTo(CGeometryGraph& graph) const
{
    graph.AddExteriorRing(exterior);
    for (const CCoordSequence& hole : holes)
        graph.AddInteriorRing(hole);
}

void CGeoPolygon::writeAnchor(ByteWriter& writer) const
{
    // The computed place is written even where labelPos is not set.
    const PointD place = CalLabelPos();
    writer.write(place.x);
    writer.write(place.y);
}

/// The name finds its place anew.
void CGeoPolygon::ringsChanged()
{
    labelPos = {};
    geometryChanged();
}

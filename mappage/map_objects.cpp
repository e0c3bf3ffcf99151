/*
 * Stores fences and lines by id within a page's limits, and turns their points into the closed
 * rings and running lengths that drawing needs. A line is measured once, when it is added.
 */
#include "mappage/map_objects.h"

#include "support/geometry/sphere.h"
#include "support/geometry/geo_algorithm.h"

AddResult MapObjects::Add(const GIS_ENCLOSURE& fence, const Limits& limits)
{
    const auto kind = size_t(fence.kind);
    if (kind >= kinds)
        return UnknownKind;
    // Each kind is counted by itself. The limit comes before the id, so a known id gives
    // LimitReached, not NotAdded, once the kind is full.
    if (limits.fences[kind] != NoLimit && CountFences(fence.kind) >= limits.fences[kind])
        return LimitReached;
    return fences.emplace(fence.id, fence).second ? Added : NotAdded;
}

AddResult MapObjects::Add(const GIS_PRELINE& line, const Limits& limits)
{
    if (line.points.empty())
        return NotAdded;
    if (limits.lines != NoLimit && int(lines.size()) >= limits.lines)
        return LimitReached;
    const auto [entry, isNew] = lines.emplace(line.id, line);
    if (!isNew)
        return LineExists;
    // Measures the stored copy; the caller's line stays as it was.
    MeasureLine(entry->second);
    return Added;
}

int MapObjects::CountFences(EnclosureKind kind) const
{
    return int(
        std::ranges::count_if(fences, [kind](const auto& entry) { return entry.second.kind == kind; }));
}

std::vector<PointD> GeodesicCircle(const PointD& center, double radius)
{
    constexpr int corners = 72;
    std::vector<PointD> ring;
    // The remainder makes the last bearing 0 again, not 360, so the 73rd point equals the first
    // exactly.
    for (int i = 0; i <= corners; ++i)
        ring.push_back(Sphere::Destination(center, i % corners * 360.0 / corners, radius));
    return ring;
}

std::vector<PointD> PlacesOf(const std::vector<GIS_LINE_NODE>& points)
{
    std::vector<PointD> places;
    for (const GIS_LINE_NODE& node : points)
        places.emplace_back(node.lng, node.lat);
    return places;
}

std::vector<PointD> FenceRing(const GIS_ENCLOSURE& fence)
{
    std::vector<PointD> corners = PlacesOf(fence.points);
    if (corners.empty())
        return {};
    switch (fence.kind) {
    case EnclosureKind::Circle:
        return GeodesicCircle(corners[0], fence.radius);
    case EnclosureKind::Rectangle:
        if (corners.size() != 2)
            return {};
        // Two opposite corners become four in order around the fence: (1, 2) and (5, 6) give (1,
        // 2), (1, 6), (5, 6), (5, 2).
        corners = {corners[0], {corners[0].x, corners[1].y}, corners[1], {corners[1].x, corners[0].y}};
        break;
    case EnclosureKind::Polygon:
        break;
    }
    corners.push_back(corners[0]);
    return corners;
}

void MeasureLine(GIS_PRELINE& line)
{
    double length = 0;
    for (size_t i = 0; i < line.points.size(); ++i) {
        GIS_LINE_NODE& node = line.points[i];
        if (i > 0) {
            const GIS_LINE_NODE& last = line.points[i - 1];
            length += CGeoAlgorithm::getDistanceByLonLat({last.lng, last.lat}, {node.lng, node.lat});
        }
        // Zero means not told. A told length stays but does not enter the sum: after legs of 100
        // and 200 the third point gets 300, whatever the second was told.
        if (node.length == 0)
            node.length = length;
    }
}

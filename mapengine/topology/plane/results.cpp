/*
 * Joins loose parts into one geometry: nothing gives null, a lone part stands for itself, and
 * several become members of a collection.
 */
#include "mapengine/topology/plane/results.h"

std::unique_ptr<CTopoGeometry> geometryOf(Parts parts)
{
    std::vector<std::unique_ptr<CTopoGeometry>> all;
    for (Parts::Polygon& polygon : parts.polygons)
        all.push_back(std::make_unique<CTopoPolygon>(std::move(polygon.exterior), std::move(polygon.holes)));
    for (CCoordSequence& line : parts.lines)
        all.push_back(std::make_unique<CTopoLineString>(std::move(line)));
    for (const PointD& point : parts.points)
        all.push_back(std::make_unique<CTopoPoint>(point));
    if (all.empty())
        return nullptr;
    if (all.size() == 1)
        return std::move(all.front());
    // The loops moved the elements but left the vectors their sizes, so these still count. Two
    // polygons alone give 2 == 2, a MultiPolygon; with a line there are 3 members, which no size
    // matches.
    auto collection =
        std::make_unique<CTopoCollection>(all.size() == parts.polygons.size() ? CTopoGeometry::MultiPolygon
                                          : all.size() == parts.lines.size()  ? CTopoGeometry::MultiLineString
                                          : all.size() == parts.points.size() ? CTopoGeometry::MultiPoint
                                                                              : CTopoGeometry::Collection);
    collection->members = std::move(all);
    return collection;
}

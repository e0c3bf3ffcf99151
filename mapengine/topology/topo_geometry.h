#pragma once

#include <memory>
#include <string>
#include <vector>

#include "mapengine/topology/export.h"
#include "support/geometry/coord_sequence.h"

/// A geometry that an operation gives back: one of the four classes below, told apart by its type.
class QUILLON_EXPORT CTopoGeometry
{
public:
    enum Type
    {
        Point = 1,
        LineString = 2,
        Polygon = 3,
        MultiPoint = 4,
        MultiLineString = 5,
        MultiPolygon = 6,
        Collection = 7,
    };

    virtual ~CTopoGeometry();
    Type getGeoType() const { return type; }

protected:
    explicit CTopoGeometry(Type type) : type(type) {}

private:
    Type type;
};

struct QUILLON_EXPORT CTopoPoint : CTopoGeometry
{
    explicit CTopoPoint(const PointD& point) : CTopoGeometry(Point), point(point) {}

    PointD point;
};

struct QUILLON_EXPORT CTopoLineString : CTopoGeometry
{
    explicit CTopoLineString(CCoordSequence points) : CTopoGeometry(LineString), points(std::move(points)) {}

    CCoordSequence points;
};

/// Rings are closed; the exterior runs clockwise, holes run counter-clockwise.
struct QUILLON_EXPORT CTopoPolygon : CTopoGeometry
{
    CTopoPolygon(CCoordSequence exterior, std::vector<CCoordSequence> holes)
        : CTopoGeometry(Polygon), exterior(std::move(exterior)), holes(std::move(holes))
    {
    }

    CCoordSequence exterior;
    std::vector<CCoordSequence> holes;
};

/// Several geometries of one kind, or polygons, then lines, then points (Collection).
struct QUILLON_EXPORT CTopoCollection : CTopoGeometry
{
    explicit CTopoCollection(Type type) : CTopoGeometry(type) {}

    std::vector<std::unique_ptr<CTopoGeometry>> members;
};

/// What an operation found out: an error, or a geometry, or (both missing) that the answer is empty.
struct TopoResult
{
    /// Why there is no geometry although the answer need not be empty: the two shapes do not cross, and what
    /// one asks for is nothing, one of them, or both as they are.
    enum Disposition
    {
        Computed = 0,
        Disjoint = 2,
        FirstContainsSecond = 3,
        SecondContainsFirst = 4,
    };

    std::unique_ptr<CTopoGeometry> geometry = nullptr;
    Disposition disposition = Computed;
    std::string error = {}; ///< empty when all went well
};

// What the topology library answers about features.

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/topology/overlay_op.h"

namespace {
// Declared ahead because fill() and makeFeature() call each other, which lets collections lie
// within collections.
std::unique_ptr<CFeature> makeFeature(const CTopoGeometry& geometry);

// The geometry must be a CTopoCollection, since the cast is unchecked; the kind of collection to
// fill is the caller's choice.
std::unique_ptr<CFeature> fill(std::unique_ptr<CGeoCollection> collection, const CTopoGeometry& geometry)
{
    for (const auto& member : static_cast<const CTopoCollection&>(geometry).members)
        collection->AddFeature(makeFeature(*member));
    return collection;
}

std::unique_ptr<CFeature> makeFeature(const CTopoGeometry& geometry)
{
    switch (geometry.getGeoType()) {
    case CTopoGeometry::Point:
        return std::make_unique<CGeoPoint>(static_cast<const CTopoPoint&>(geometry).point);
    case CTopoGeometry::LineString:
        return std::make_unique<CGeoPolyLine>(static_cast<const CTopoLineString&>(geometry).points);
    case CTopoGeometry::Polygon: {
        const auto& polygon = static_cast<const CTopoPolygon&>(geometry);
        return std::make_unique<CGeoPolygon>(polygon.exterior, polygon.holes);
    }
    case CTopoGeometry::MultiPoint:
        return fill(std::make_unique<CGeoMultiPoint>(), geometry);
    case CTopoGeometry::MultiLineString:
        return fill(std::make_unique<CGeoMultiPolyline>(), geometry);
    case CTopoGeometry::MultiPolygon:
        return fill(std::make_unique<CGeoMultiPolygon>(), geometry);
    case CTopoGeometry::Collection:
        return fill(std::make_unique<CGeoCollection>(), geometry);
    }
    return nullptr;
}

/// Null for an empty result or an error. Single lines and polygons become multi features of one member.
std::unique_ptr<CFeature> takeResult(const TopoResult& result, QString* error)
{
    // The text is written on success too and replaces what an earlier call left there.
    if (error)
        *error = QString::fromStdString(result.error);
    if (!result.geometry)
        return nullptr;
    std::unique_ptr<CFeature> feature = makeFeature(*result.geometry);
    std::unique_ptr<CGeoCollection> multi;
    // Just the outermost feature is wrapped. Points and collections go back as they came.
    if (feature->GetType() == FeatureType::PolyLine)
        multi = std::make_unique<CGeoMultiPolyline>();
    else if (feature->GetType() == FeatureType::Polygon)
        multi = std::make_unique<CGeoMultiPolygon>();
    else
        return feature;
    multi->AddFeature(std::move(feature));
    return multi;
}

std::unique_ptr<CFeature> collectBoth(const CFeature& first, const CFeature& second)
{
    // For shapes that lie apart, the symmetric difference is simply both of them.
    auto both = std::make_unique<CGeoCollection>();
    both->CopyFeature(first);
    both->CopyFeature(second);
    return both;
}

/// Quickly rules out what lies apart. Shapes count as in contact when only rounding errors part them.
bool mayMeet(const CFeature& first, const CFeature& second)
{
    RectB box = first.GetEnvelope();
    // Rounding errors of doubles grow with the size of the numbers, so the slack does too: with
    // coordinates up to 10,000,000 it is 0.00002. True means no more than that the boxes meet; the
    // shapes may still lie apart.
    const double slack =
        2e-12 * std::max({std::abs(box.minX), std::abs(box.minY), std::abs(box.maxX), std::abs(box.maxY)});
    box.Inflate(slack, slack);
    return box.Intersect(second.GetEnvelope());
}

TopoResult overlay(const CFeature& first, const CFeature& second, COverlayOp::OpCode operation)
{
    // This test comes before ToGeom(), so no graphs are built for features that lie apart. The
    // result then has a disposition but no geometry.
    if (!mayMeet(first, second))
        return {.disposition = TopoResult::Disjoint};
    return COverlayOp(first.ToGeom(), second.ToGeom()).getOpResult(operation);
}

bool relates(const CFeature& feature, const CFeature& other, CRelateOp::Relation relation)
{
    // A relation that could not be determined counts as one that does not hold.
    return CRelateOp(feature.ToGeom(), other.ToGeom()).getResult(relation).value_or(false);
}
} // namespace

const CGeometryGraph& CFeature::ToGeom() const
{
    // The graph is built on first use and kept by the feature, which owns it; the reference is
    // valid as long as the feature keeps it. Whatever changes the shape must drop own.graph, or
    // the old shape is returned here.
    if (!own.graph) {
        own.graph = std::make_unique<CGeometryGraph>();
        addTo(*own.graph);
    }
    return *own.graph;
}

// The relation says what the other feature is to this one.
bool CFeature::IsWithin(const CFeature& other) const
{
    // If this feature is a house and the other its parcel, the question is whether the parcel
    // contains the house.
    return relates(*this, other, CRelateOp::Contains);
}

bool CFeature::IsContain(const CFeature& other) const
{
    return relates(*this, other, CRelateOp::Within);
}

bool CFeature::IsTouch(const CFeature& other) const
{
    return relates(*this, other, CRelateOp::Touches);
}

bool CFeature::IsIntersects(const CFeature& other) const
{
    // The envelopes give a quick no for most pairs on a map, before any graph is needed.
    return mayMeet(*this, other) && relates(*this, other, CRelateOp::Intersects);
}

std::optional<ClosestPoints> CFeature::ClosestPoints(const CFeature& other) const
{
    return getGeomClosetPoints(ToGeom(), other.ToGeom());
}

std::unique_ptr<CFeature> CFeature::IntersectWith(const CFeature& other, QString* error) const
{
    const TopoResult result = overlay(*this, other, COverlayOp::Intersection);
    // When one contains the other, the common part is the inner one. It is cloned and so keeps its
    // type, whereas takeResult would make a multi feature of a single polygon. These early returns
    // do not touch the error text.
    if (result.disposition == TopoResult::FirstContainsSecond)
        return other.Clone();
    if (result.disposition == TopoResult::SecondContainsFirst)
        return Clone();
    // Features that lie apart end here as well: without a geometry the result is null.
    return takeResult(result, error);
}

std::unique_ptr<CFeature> CFeature::UnionWith(const CFeature& other, QString* error) const
{
    const TopoResult result = overlay(*this, other, COverlayOp::Union);
    // Shapes that lie apart have no common borders to dissolve, so merging them is enough. If one
    // contains the other, the union is the outer one.
    if (result.disposition == TopoResult::Disjoint)
        return CGeoCollection::MergeFeature(*this, other);
    if (result.disposition == TopoResult::FirstContainsSecond)
        return Clone();
    if (result.disposition == TopoResult::SecondContainsFirst)
        return other.Clone();
    return takeResult(result, error);
}

std::unique_ptr<CFeature> CFeature::Difference(const CFeature& other, QString* error) const
{
    const TopoResult result = overlay(*this, other, COverlayOp::Difference);
    // Nothing is taken away by a shape that lies apart, so a copy is returned. Containment has no
    // shortcut here: what remains must be computed.
    return result.disposition == TopoResult::Disjoint ? Clone() : takeResult(result, error);
}

std::unique_ptr<CFeature> CFeature::SymmetricDifference(const CFeature& other, QString* error) const
{
    const TopoResult result = overlay(*this, other, COverlayOp::SymmetricDifference);
    return result.disposition == TopoResult::Disjoint ? collectBoth(*this, other) : takeResult(result, error);
}

std::unique_ptr<CFeature> CFeature::Buffer(const CBufferOp& buffer, QString* error) const
{
    // A buffer that is one polygon comes back as a CGeoMultiPolygon with one member.
    return takeResult(buffer.Buffer(ToGeom()), error);
}

#pragma once

#include "mapengine/map/core/feature.h"
#include "support/geometry/coord_sequence.h"

/// An area inside one ring, without its holes. Rings repeat their first point at the end and may run either
/// way.
class MAP_EXPORT CGeoPolygon : public CFeature
{
public:
    CGeoPolygon() : CFeature(FeatureType::Polygon) {}
    explicit CGeoPolygon(CCoordSequence exterior, std::vector<CCoordSequence> holes = {})
        : CFeature(FeatureType::Polygon), exterior(std::move(exterior)), holes(std::move(holes))
    {
    }

    static CGeoPolygon CreateRectangle(const RectB& box);
    /// A ring of at least 6 corners, the first one east of the centre.
    static CGeoPolygon CreateCircle(const PointD& centre, double radius, int corners);

    const CCoordSequence& GetExteriorRing() const { return exterior; }
    const std::vector<CCoordSequence>& GetInteriorRings() const { return holes; }
    void SetExteriorRing(CCoordSequence ring);
    void AddInteriorRing(CCoordSequence ring);
    void RemoveInteriorRing(int index);

    /// In square units of the dataset.
    double GetArea() const;
    std::unique_ptr<CFeature> Clone() const override { return std::make_unique<CGeoPolygon>(*this); }
    /// The centroid; it may lie outside, or in a hole.
    std::optional<PointD> GetCenter() const override;
    /// Where its name stands: at labelPos if that is set, else in the middle or, when that lies outside, as
    /// near to it as an even place inside can be.
    PointD CalLabelPos() const;
    bool IsPtIn(const PointD& point) const override;
    bool RectCross(const RectB& box) const override;
    using CFeature::ClosestPoints;
    std::optional<Nearest> ClosestPoints(const PointD& point) const override;
    void ForEachVertex(const std::function<void(const PointD&)>& visit) const override;
    std::optional<PointD> UpdatePoint(int index, const PointD& point) override;
    void ConvertPoints(const std::function<PointD(const PointD&)>& convert) override;

private:
    RectB makeEnvelope() const override { return exterior.getEnvelope(); }
    void addTo(CGeometryGraph& graph) const override;
    void writeAnchor(ByteWriter& writer) const override;
    void ringsChanged();

    CCoordSequence exterior;
    std::vector<CCoordSequence> holes;
};

#pragma once

#include "mapengine/map/core/feature.h"
#include "support/geometry/coord_sequence.h"

class MAP_EXPORT CGeoPolyLine : public CFeature
{
public:
    CGeoPolyLine() : CFeature(FeatureType::PolyLine) {}
    explicit CGeoPolyLine(CCoordSequence points) : CFeature(FeatureType::PolyLine), points(std::move(points))
    {
    }

    /// The outline of a box, closed.
    static CGeoPolyLine CreateRectangle(const RectB& box);
    /// An arc of at least 6 steps. Quadrant 1 runs from east to north, 2 from north to west, and so on.
    static CGeoPolyLine CreateQuarterCircle(const PointD& centre, double radius, int quadrant, int steps);

    const CCoordSequence& GetCoordPairs() const { return points; }
    void SetCoordPairs(CCoordSequence newPoints);
    /// In units of the dataset.
    double GetLength() const;

    std::unique_ptr<CFeature> Clone() const override { return std::make_unique<CGeoPolyLine>(*this); }
    /// Half way along the line; none when it has no length.
    std::optional<PointD> GetCenter() const override;
    bool IsPtIn(const PointD& point) const override;
    bool RectCross(const RectB& box) const override;
    using CFeature::ClosestPoints;
    std::optional<Nearest> ClosestPoints(const PointD& point) const override;
    void ForEachVertex(const std::function<void(const PointD&)>& visit) const override;
    std::optional<PointD> UpdatePoint(int index, const PointD& point) override;
    void ConvertPoints(const std::function<PointD(const PointD&)>& convert) override;

private:
    RectB makeEnvelope() const override { return points.getEnvelope(); }
    void addTo(CGeometryGraph& graph) const override { graph.AddLineString(points); }
    void writeAnchor(ByteWriter& writer) const override;
    void readAnchor(ByteReader& reader) override;
    qsizetype anchorSize() const override { return sizeof(double); } ///< only the length

    CCoordSequence points;
};

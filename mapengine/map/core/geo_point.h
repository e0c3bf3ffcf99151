/*
 * Models a feature that consists of a single position. Centre, envelope, hit tests and vertex
 * visits all answer from that one coordinate, so nothing has to be measured or searched.
 */
#pragma once

#include "mapengine/map/core/feature.h"

class MAP_EXPORT CGeoPoint : public CFeature
{
public:
    CGeoPoint() : CGeoPoint(PointD()) {}
    explicit CGeoPoint(const PointD& position) : CFeature(FeatureType::Point) { SetPoint(position); }

    const PointD& GetPosition() const { return position; }
    void SetPoint(const PointD& point);

    std::unique_ptr<CFeature> Clone() const override { return std::make_unique<CGeoPoint>(*this); }
    std::optional<PointD> GetCenter() const override { return position; }
    /* A point covers no area, so only an equal position is a hit; nearness is a matter for
       ClosestPoints. */
    bool IsPtIn(const PointD& point) const override { return point == position; }
    bool RectCross(const RectB& box) const override { return box.ptInRect(position); }
    using CFeature::ClosestPoints;
    /* The argument is ignored, as the one position is nearest to wherever the question comes from. */
    std::optional<Nearest> ClosestPoints(const PointD&) const override { return Nearest{position}; }
    void ForEachVertex(const std::function<void(const PointD&)>& visit) const override { visit(position); }
    std::optional<PointD> UpdatePoint(int index, const PointD& point) override;
    void ConvertPoints(const std::function<PointD(const PointD&)>& convert) override;

private:
    /* Both corners are the same, which gives a box without width or height. */
    RectB makeEnvelope() const override { return {position, position}; }
    void addTo(CGeometryGraph& graph) const override { graph.AddPoint(position); }
    void readAnchor(ByteReader& reader) override;

    PointD position;
};

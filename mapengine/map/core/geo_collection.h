#pragma once

#include "mapengine/map/core/feature.h"

/// Several features that are one: drawn, found and moved together. The members are changed only through it.
class MAP_EXPORT CGeoCollection : public CFeature
{
public:
    CGeoCollection() : CGeoCollection(FeatureType::Collection) {}
    CGeoCollection(const CGeoCollection& other);
    CGeoCollection(CGeoCollection&&) = default;
    CGeoCollection& operator=(const CGeoCollection& other);
    CGeoCollection& operator=(CGeoCollection&&) = default;

    int GetFeatureCount() const { return int(members.size()); }
    /// Null outside the collection.
    const CFeature* GetSubFeature(int index) const;
    void AddFeature(std::unique_ptr<CFeature> member);
    /// Adds a copy; of a collection, copies of its members.
    void CopyFeature(const CFeature& feature);
    void RemoveAllFeatures();

    /// Copies of both in one collection, of the narrowest kind that can hold them.
    static std::unique_ptr<CGeoCollection> MergeFeature(const CFeature& first, const CFeature& second);

    std::unique_ptr<CFeature> Clone() const override { return std::make_unique<CGeoCollection>(*this); }
    void SetGraphID(int newId) override;
    void SetLabel(const QString& text) override;
    void SetLabel2(const QString& text) override;
    /// That of the first member.
    std::optional<PointD> GetCenter() const override;
    bool IsPtIn(const PointD& point) const override;
    bool RectCross(const RectB& box) const override;
    using CFeature::ClosestPoints;
    std::optional<Nearest> ClosestPoints(const PointD& point) const override;
    void ForEachVertex(const std::function<void(const PointD&)>& visit) const override;
    std::optional<PointD> UpdatePoint(int index, const PointD& point) override;
    void ConvertPoints(const std::function<PointD(const PointD&)>& convert) override;

protected:
    explicit CGeoCollection(FeatureType type) : CFeature(type) {}

private:
    RectB makeEnvelope() const override;
    void addTo(CGeometryGraph& graph) const override;
    void writeAnchor(ByteWriter& writer) const override;
    void readAnchor(ByteReader& reader) override;
    qsizetype anchorSize() const override;

    std::vector<std::unique_ptr<CFeature>> members;
};

class MAP_EXPORT CGeoMultiPoint : public CGeoCollection
{
public:
    CGeoMultiPoint() : CGeoCollection(FeatureType::MultiPoint) {}
    std::unique_ptr<CFeature> Clone() const override { return std::make_unique<CGeoMultiPoint>(*this); }
};

class MAP_EXPORT CGeoMultiPolyline : public CGeoCollection
{
public:
    CGeoMultiPolyline() : CGeoCollection(FeatureType::MultiPolyline) {}
    std::unique_ptr<CFeature> Clone() const override { return std::make_unique<CGeoMultiPolyline>(*this); }
    double GetLength() const;
};

class MAP_EXPORT CGeoMultiPolygon : public CGeoCollection
{
public:
    CGeoMultiPolygon() : CGeoCollection(FeatureType::MultiPolygon) {}
    std::unique_ptr<CFeature> Clone() const override { return std::make_unique<CGeoMultiPolygon>(*this); }
    double GetArea() const;
};

/// A copy as a feature of a wanted kind: the only part of a collection, or a collection with one part. Null
/// when it is of another kind. None takes every kind.
MAP_EXPORT std::unique_ptr<CFeature> AsKind(const CFeature& feature, FeatureType wanted);

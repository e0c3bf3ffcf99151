#pragma once

#include "mapengine/map/core/data_sets.h"

/// A cursor that shows the rows of another one.
class MAP_EXPORT CWrappingVisitor : public IVisitor
{
public:
    bool IsReady() const override { return inner.IsReady(); }
    bool FetchNext() override { return GetNext() != nullptr; }
    QString GetError() const override { return inner.GetError(); }
    void Rewind() override { inner.Rewind(); }
    const CFeature* GetCur() override { return inner.GetCur(); }
    int GetFeatureId() const override { return inner.GetFeatureId(); }
    const CGeoFeildList& GetFeildList() const override { return inner.GetFeildList(); }
    QVariant GetFeildValue(int index) const override { return inner.GetFeildValue(index); }

protected:
    explicit CWrappingVisitor(CGeoDataSets rows) : inner(std::move(rows)) {}

    CGeoDataSets inner;
};

/// Those features that lie within a distance of another one.
class MAP_EXPORT CDistanceVisitor : public CWrappingVisitor
{
public:
    /// For coordinates in degrees the distance is in metres, otherwise in their unit.
    CDistanceVisitor(CGeoDataSets candidates, const CFeature& reference, double distance, bool degrees);

    const CFeature* GetNext() override;

private:
    std::unique_ptr<CFeature> reference;
    double distance;
    bool degrees;
};

/// How a stored feature lies to the shape that a query asks about.
using SearchTypeConstants = CRelateOp::Relation;

/// Tells which features lie to a shape as asked.
class MAP_EXPORT CSpatialFilter
{
public:
    CSpatialFilter(const CFeature& shape, SearchTypeConstants relation);

    bool Matches(const CFeature& candidate) const;

private:
    std::unique_ptr<CFeature> shape;
    SearchTypeConstants relation;
};

/// Those features that lie to a shape as asked. Stores put it over a quick search by envelopes.
class MAP_EXPORT CSpatialVisitor : public CWrappingVisitor
{
public:
    CSpatialVisitor(CGeoDataSets candidates, const CFeature& shape, SearchTypeConstants relation)
        : CWrappingVisitor(std::move(candidates)), filter(shape, relation)
    {
    }

    const CFeature* GetNext() override;

private:
    CSpatialFilter filter;
};

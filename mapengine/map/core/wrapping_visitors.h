#pragma once

#include "mapengine/map/core/data_provider.h"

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
    bool IsNull(int index) const override { return inner.IsNull(index); }
    int GetFeildInt(int index) const override { return inner.GetFeildInt(index); }
    double GetFeildDouble(int index) const override { return inner.GetFeildDouble(index); }
    QString GetFeildString(int index) const override { return inner.GetFeildString(index); }
    QByteArray GetFeildBin(int index) const override { return inner.GetFeildBin(index); }

protected:
    explicit CWrappingVisitor(CGeoDataSets rows) : inner(std::move(rows)) {}

    CGeoDataSets inner;
};

/// The features of some ids, in the order given. Ids that the provider does not know are passed over.
class MAP_EXPORT CGidVisitor : public CWrappingVisitor
{
public:
    CGidVisitor(std::vector<int> ids, CGeoDataProvider& provider);

    const CFeature* GetNext() override;
    void Rewind() override;

private:
    std::vector<int> ids;
    size_t next = 0;
    CGeoDataProvider& provider;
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

/// Those features that lie to a shape as asked. Stores put it over a quick search by envelopes.
class MAP_EXPORT CSpatialVisitor : public CWrappingVisitor
{
public:
    CSpatialVisitor(CGeoDataSets candidates, const CFeature& shape, SearchTypeConstants relation);

    const CFeature* GetNext() override;

private:
    bool matches(const CFeature& candidate) const;

    std::unique_ptr<CFeature> shape;
    SearchTypeConstants relation;
};

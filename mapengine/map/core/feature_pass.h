#pragma once

#include "mapengine/map/core/data_layer.h"

/// A box (PJ) with some pixels around it, in the coordinates of a layer.
RectB Widened(const CGeoLayer& layer, const RectB& view, double pixels);

/// Goes through the features in a box (Ds) that the map shows, and draws them one by one.
class FeaturePass : public ILayerPass
{
public:
    FeaturePass(const CGeoDataLayer& layer, const RectB& box, CGeoDataSets rows);

    bool IsReady() const override { return rows.IsReady(); }
    void Begin() override { rows.Rewind(); }
    bool Step() override;

protected:
    virtual void draw(const CFeature& feature) = 0;

    CGeoMap& map;
    CGeoDataSets rows;

private:
    const CGeoDataLayer& layer;
    RectB box;
};

/// Marks what is selected in a layer.
class SelectionPass : public FeaturePass
{
public:
    /// Fields are the attributes that a kind of layer needs to know what it shows.
    SelectionPass(const CGeoDataLayer& layer, const RectB& view, CGeoRender& render,
                  const QStringList& fields = {});

    void Begin() override;

protected:
    void draw(const CFeature& feature) override;

private:
    SelectionPass(const CGeoDataLayer& layer, CGeoRender& render, const RectB& box,
                  const QStringList& fields);

    const CGeoDataLayer& layer;
    CGeoRender& render;
};

#pragma once

#include "mapengine/map/core/geo_layer.h"
#include "mapengine/map/core/raster_provider.h"
#include "support/base/background.h"

/// A layer that shows a grid of a file. It opens, and what is drawn is worked out, in the background.
class MAP_EXPORT CGridLayer : public CGeoLayer
{
public:
    using CGeoLayer::CGeoLayer;

    bool Open(const QString& source, const QString& dataset) override;
    const CProjection* GetSpatialRef() const override;
    void MakeBound() override;
    /// Null until it is open.
    CRasterDataProvider* GetDataProvider() const { return provider.get(); }

    using CGeoLayer::Draw;
    std::unique_ptr<ILayerPass> Draw(const RectB& view) override;

protected:
    /// Makes the colours of a part of the window from a grid, on another thread.
    using Maker = std::function<QImage(CRasterDataProvider& grid, const class GridView& view,
                                       const std::atomic<bool>& unwanted, QString& error)>;
    virtual Maker maker() const = 0;

private:
    void setProvider(std::shared_ptr<CRasterDataProvider> opened);

    std::shared_ptr<CRasterDataProvider> provider;
    std::unique_ptr<CProjection> system;
    BackgroundRequest opening;
};

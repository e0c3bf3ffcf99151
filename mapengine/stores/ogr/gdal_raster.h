#pragma once

#include "mapengine/map/core/raster_provider.h"

// Grids that GDAL reads. Both throw a StoreError.

std::shared_ptr<CRasterDataProvider> OpenGdalRaster(const QString& path);
/// A new GeoTIFF.
std::shared_ptr<CRasterDataProvider> CreateGdalRaster(const QString& path, const QSize& size, int bands,
                                                      CRasterDataProvider::Type type);

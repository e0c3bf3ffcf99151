#pragma once

#include "mapengine/map/core/data_provider.h"
#include "mapengine/map/core/raster_provider.h"

/// What the library of stores offers. It is loaded with the first dataset, because the libraries behind it
/// take their time. The operations are those of CGeoDataProvider and CRasterDataProvider; any thread may call
/// them.
class IDataStores
{
public:
    virtual ~IDataStores() = default;

    /// IsWanted may be empty.
    virtual std::shared_ptr<CGeoDataProvider> Open(const QString& path, const QString& name, int flag,
                                                   QString& error, const std::function<bool()>& isWanted) = 0;
    virtual QString Create(const QString& path, const QString& name, const CGeoFeildList& fields,
                           const QString& spatialRef, FeatureType type) = 0;
    virtual QStringList GetNames(const QString& path, QString& error) = 0;

    virtual std::shared_ptr<CRasterDataProvider> OpenRaster(const QString& path, QString& error) = 0;
    virtual std::shared_ptr<CRasterDataProvider> CreateRaster(const QString& path, const QSize& size,
                                                              int bands, CRasterDataProvider::Type type,
                                                              QString& error) = 0;
};

/// CGeoDataProvider::OpenDataset for somebody who may lose interest: it gives up when isWanted, asked now and
/// then, says no.
std::shared_ptr<CGeoDataProvider> OpenWhile(const std::function<bool()>& isWanted, const QString& path,
                                            const QString& name, int flag, QString& error);

/// The library's one entry, by the name "GetDataStores".
using GetDataStoresFunction = IDataStores*();

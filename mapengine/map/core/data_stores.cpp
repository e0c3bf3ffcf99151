#include "mapengine/map/core/data_stores.h"

#include <QCoreApplication>
#include <QLibrary>

#include "mapengine/map/core/data_instances.h"

using namespace Qt::StringLiterals;

// GDAL reads GML in Chinese encodings with another library, which opens what a DTD names unless it is told
// not to. Only before there are threads: each may be reading the environment.
static const bool fetchesNothing = qputenv("XERCES_DISABLE_DTD", "1");

static QString connectionOf(const QString& path)
{
    return CDataInstanceMgr::GetDataInstanceMgr().GetConnection(path);
}

/// Null, and error says why, when the library isn't there.
static IDataStores* stores(QString& error)
{
    static QString failure;
    static IDataStores* const loaded = []() -> IDataStores* {
        QLibrary library(QCoreApplication::applicationDirPath() + u"/../lib/libstores"_s);
        if (const auto entry = reinterpret_cast<GetDataStoresFunction*>(library.resolve("GetDataStores")))
            return entry();
        failure = library.errorString();
        return nullptr;
    }();
    if (!loaded)
        error = failure;
    return loaded;
}

std::shared_ptr<CGeoDataProvider> CGeoDataProvider::OpenDataset(const QString& path, const QString& name,
                                                                int flag, QString& error)
{
    return OpenWhile({}, path, name, flag, error);
}

std::shared_ptr<CGeoDataProvider> OpenWhile(const std::function<bool()>& isWanted, const QString& path,
                                            const QString& name, int flag, QString& error)
{
    IDataStores* all = stores(error);
    return all ? all->Open(connectionOf(path), name, flag, error, isWanted) : nullptr;
}

QString CGeoDataProvider::CreateDataset(const QString& path, const QString& name, const CGeoFeildList& fields,
                                        const QString& spatialRef, FeatureType type)
{
    QString error;
    IDataStores* all = stores(error);
    return all ? all->Create(connectionOf(path), name, fields, spatialRef, type) : error;
}

QStringList CGeoDataProvider::GetAllDatasetName(const QString& path, QString& error)
{
    IDataStores* all = stores(error);
    return all ? all->GetNames(connectionOf(path), error) : QStringList();
}

std::shared_ptr<CRasterDataProvider> CRasterDataProvider::Open(const QString& path, QString& error)
{
    IDataStores* all = stores(error);
    return all ? all->OpenRaster(path, error) : nullptr;
}

std::shared_ptr<CRasterDataProvider> CRasterDataProvider::Create(const QString& path, const QSize& size,
                                                                 int bands, Type type, QString& error)
{
    IDataStores* all = stores(error);
    return all ? all->CreateRaster(path, size, bands, type, error) : nullptr;
}

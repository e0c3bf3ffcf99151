#include "mapengine/stores/ogr/gdal.h"

#include <gdal_priv.h>
#define OPENSSL_SUPPRESS_DEPRECATED // of engines, which are still there
#include <openssl/engine.h>

#include "mapengine/map/core/data_instances.h"

using namespace Qt::StringLiterals;

namespace {

/// The text of a PostgreSQL connection, which GDAL takes from a file, may name a library that holds a key.
void loadNoKeyLibraries()
{
    OPENSSL_init_crypto(OPENSSL_INIT_ENGINE_DYNAMIC, nullptr); // else it comes back
    ENGINE* engine = ENGINE_get_first();
    while (engine && qstrcmp(ENGINE_get_id(engine), "dynamic") != 0)
        engine = ENGINE_get_next(engine);
    if (engine)
        ENGINE_remove(engine);
    ENGINE_free(engine);
}

} // namespace

void PrepareGdal()
{
    static const bool ready = [] {
        CPLSetErrorHandler(CPLQuietErrorHandler); // failures are thrown
        // Files and documents name what GDAL opens: it must load no libraries and start no programs.
        CPLSetConfigOption("GDAL_SKIP", "ODBC MSSQLSpatial PGeo GPSBabel OGR_OGDI");
        loadNoKeyLibraries();
        // Else it takes a later system for an outdated one, and features lie beside their places.
        CPLSetConfigOption("OSR_USE_NON_DEPRECATED", "NO");
        GDALAllRegister();
        constexpr GIntBig cache = 64 << 20; // else a twentieth of the memory fills with pixels
        GDALSetCacheMax64(cache);
        return true;
    }();
    Q_UNUSED(ready);
}

void FailInGdal(const QString& what)
{
    const QString why = QString::fromUtf8(CPLGetLastErrorMsg());
    // A path may be a connection that GDAL makes.
    throw StoreError{CDataInstanceMgr::WithoutPassword(why.isEmpty() ? what : what + u": "_s + why)};
}

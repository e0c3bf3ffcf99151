#include "mapengine/stores/ogr/gdal.h"

#include <algorithm>

#include <gdal_priv.h>
#define OPENSSL_SUPPRESS_DEPRECATED // of engines, which are still there
#include <openssl/engine.h>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/projection/web_map_projections.h"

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

/// Other programs have codes and texts of their own for what most web maps use.
bool isWebMercator(const QString& definition)
{
    QStringList parts = definition.split(u' ', Qt::SkipEmptyParts);
    for (const QString& part : {u"+proj=merc"_s, u"+a=6378137"_s, u"+b=6378137"_s}) {
        if (parts.removeAll(part) == 0)
            return false;
    }
    static const QStringList meaningless = {
        u"+lat_ts=0"_s, u"+lon_0=0"_s,        u"+x_0=0"_s,  u"+y_0=0"_s,   u"+k=1"_s,
        u"+units=m"_s,  u"+nadgrids=@null"_s, u"+wktext"_s, u"+no_defs"_s, u"+towgs84=0,0,0,0,0,0,0"_s};
    return std::ranges::all_of(parts, [](const QString& part) { return meaningless.contains(part); });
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

QString SystemOf(const QString& definition)
{
    const auto known = CProjection::CreateProjection(definition);
    if (!known)
        return {};
    return isWebMercator(known->GetDefinition()) ? QString(webMercatorDefinition) : known->GetDefinition();
}

QString SystemOf(const OGRSpatialReference* system)
{
    if (!system)
        return {};
    const char* code = system->GetAuthorityCode(nullptr);
    if (const auto known = code ? CProjection::CreateProjection(atoi(code)) : nullptr)
        return known->GetDefinition();
    char* exported = nullptr;
    const bool isKnown = system->exportToProj4(&exported) == OGRERR_NONE;
    const QString text = QString::fromUtf8(exported);
    CPLFree(exported);
    return isKnown ? SystemOf(text) : QString();
}

bool ReadSystem(const QString& definition, OGRSpatialReference& system)
{
    const auto known = CProjection::CreateProjection(definition);
    const bool isWebMap = known && known->GetDefinition() == webMercatorDefinition;
    const int code = isWebMap ? 3857 : known ? known->GetEpsgCode() : -1; // as other programs know it
    const bool read =
        known && ((code > 0 && system.importFromEPSG(code) == OGRERR_NONE) ||
                  system.importFromProj4(known->GetDefinition().toUtf8().data()) == OGRERR_NONE);
    system.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
    return read;
}

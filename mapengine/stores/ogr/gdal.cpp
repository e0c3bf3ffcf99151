#include "mapengine/stores/ogr/gdal.h"

#include <gdal_priv.h>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/projection/projection.h"

using namespace Qt::StringLiterals;

void PrepareGdal()
{
    static const bool ready = [] {
        CPLSetErrorHandler(CPLQuietErrorHandler); // failures are thrown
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

QString SystemOf(const OGRSpatialReference* system)
{
    if (!system)
        return {};
    std::unique_ptr<CProjection> known;
    if (const char* code = system->GetAuthorityCode(nullptr))
        known = CProjection::CreateProjection(atoi(code));
    char* text = nullptr;
    if (!known && system->exportToProj4(&text) == OGRERR_NONE)
        known = CProjection::CreateProjection(QString::fromUtf8(text).trimmed());
    CPLFree(text);
    return known ? known->GetDefinition() : QString();
}

bool ReadSystem(const QString& definition, OGRSpatialReference& system)
{
    const auto known = CProjection::CreateProjection(definition);
    const bool read =
        known && ((known->GetEpsgCode() > 0 && system.importFromEPSG(known->GetEpsgCode()) == OGRERR_NONE) ||
                  system.importFromProj4(known->GetDefinition().toUtf8().data()) == OGRERR_NONE);
    system.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
    return read;
}

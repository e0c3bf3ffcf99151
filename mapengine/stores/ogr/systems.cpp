#include "mapengine/stores/ogr/systems.h"

#include <algorithm>

#include <QStringList>

#include <ogr_spatialref.h>

#include "mapengine/projection/web_map_projections.h"

using namespace Qt::StringLiterals;

/// Other programs have codes and texts of their own for what most web maps use.
static bool isWebMercator(const QString& definition)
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

#include "mapengine/stores/sql/coordinate_systems.h"

#include <ogr_spatialref.h>

#include "mapengine/projection/projection.h"
#include "mapengine/stores/ogr/gdal.h"
#include "mapengine/stores/ogr/systems.h"
#include "mapengine/stores/sql/sql_dialect.h"

using namespace Qt::StringLiterals;

/// Marks the systems that only this program knows by their numbers.
static const QString ownAuthority = u"velmora"_s;

QString SystemOfSrid(ISqlConnection& database, int srid)
{
    const auto rows =
        database.Query(u"SELECT auth_name, proj4text FROM spatial_ref_sys WHERE srid=%1"_s.arg(srid));
    if (!rows->Next())
        return {};
    const QString text = rows->GetValue(1).toString();
    if (rows->GetValue(0).toString() != ownAuthority) {
        if (const auto known = CProjection::CreateProjection(srid))
            return known->GetDefinition();
    }
    return SystemOf(text);
}

/// The definition as other programs read it; empty where there is no such text.
static QString wktOf(const QString& definition)
{
    PrepareGdal();
    OGRSpatialReference system;
    char* text = nullptr;
    if (ReadSystem(definition, system))
        system.exportToWkt(&text);
    const QString wkt = QString::fromUtf8(text);
    CPLFree(text);
    return wkt;
}

/// Files that are older than SpatiaLite 4 have no place for it.
static bool takesWkt(ISqlConnection& database)
{
    const auto rows = database.Query(u"SELECT * FROM spatial_ref_sys WHERE srid=-1"_s);
    for (int i = 0; i < rows->GetColumnCount(); ++i) {
        if (rows->GetName(i) == "srtext"_L1)
            return true;
    }
    return false;
}

std::optional<int> SridOfSystem(ISqlConnection& database, const QString& definition)
{
    if (definition.isEmpty())
        return {};
    const auto system = CProjection::CreateProjection(definition);
    if (!system)
        throw StoreError{u"unknown coordinate system"_s};
    const int code = system->GetEpsgCode();
    if (code > 0 && SystemOfSrid(database, code) == system->GetDefinition())
        return code;
    const QVariant registered =
        database.GetValue(u"SELECT srid FROM spatial_ref_sys WHERE auth_name='%1' AND proj4text=%2"_s.arg(
            ownAuthority, Literal(system->GetDefinition())));
    if (registered.isValid())
        return registered.toInt();
    // Numbers for own systems, as far as PostGIS lets them go.
    const int free = database
                         .GetValue(u"SELECT coalesce(max(srid),950000)+1 FROM spatial_ref_sys "
                                   "WHERE srid BETWEEN 950000 AND 998998"_s)
                         .toInt();
    const bool ownNumber =
        code > 0 && code <= 998999 &&
        database.GetValue(u"SELECT count(*) FROM spatial_ref_sys WHERE srid=%1"_s.arg(code)).toInt() == 0;
    const int srid = ownNumber ? code : free;
    const QString wkt = takesWkt(database) ? wktOf(system->GetDefinition()) : QString();
    database.Execute(
        u"INSERT INTO spatial_ref_sys(srid,auth_name,auth_srid,proj4text%1) VALUES(%2,'%3',%2,%4%5)"_s
            .arg(wkt.isEmpty() ? QString() : u",srtext"_s)
            .arg(srid)
            .arg(ownAuthority, Literal(system->GetDefinition()),
                 wkt.isEmpty() ? QString() : u',' + Literal(wkt)));
    return srid;
}

#include "mapengine/stores/sql/coordinate_systems.h"

#include "mapengine/projection/projection.h"

using namespace Qt::StringLiterals;

/// Marks the systems that only this program knows by their numbers.
static const QString ownAuthority = u"velmora"_s;

QString SystemOfSrid(ISqlConnection& database, int srid)
{
    const auto rows = database.Query(u"SELECT auth_name, proj4text FROM spatial_ref_sys WHERE srid=%1"_s.arg(srid));
    if (!rows->Next())
        return {};
    const QString text = rows->GetValue(1).toString().trimmed();
    if (rows->GetValue(0).toString() != ownAuthority) {
        if (const auto known = CProjection::CreateProjection(srid))
            return known->GetDefinition();
    }
    const auto described = CProjection::CreateProjection(text);
    return described ? described->GetDefinition() : QString();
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
        database.GetValue(u"SELECT srid FROM spatial_ref_sys WHERE auth_name='%1' AND proj4text='%2'"_s.arg(
            ownAuthority, QString(system->GetDefinition()).replace(u'\'', u"''"_s)));
    if (registered.isValid())
        return registered.toInt();
    // Numbers for own systems, as far as PostGIS lets them go.
    const int free = database
                         .GetValue(u"SELECT coalesce(max(srid),950000)+1 FROM spatial_ref_sys "
                                   "WHERE srid BETWEEN 950000 AND 998998"_s)
                         .toInt();
    const bool ownNumber = code > 0 && code <= 998999 &&
                           database.GetValue(u"SELECT count(*) FROM spatial_ref_sys WHERE srid=%1"_s.arg(code))
                                   .toInt() == 0;
    const int srid = ownNumber ? code : free;
    database.Execute(u"INSERT INTO spatial_ref_sys(srid,auth_name,auth_srid,proj4text) VALUES(%1,'%2',%1,'%3')"_s
                         .arg(srid)
                         .arg(ownAuthority, QString(system->GetDefinition()).replace(u'\'', u"''"_s)));
    return srid;
}

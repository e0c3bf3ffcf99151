#include "mapengine/stores/ogr/systems.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include <QStringList>

#include <ogr_spatialref.h>

#include "mapengine/projection/coord_convert.h"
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

static bool hasUnitsOf(const OGRSpatialReference& a, const OGRSpatialReference& b)
{
    return std::abs(a.GetLinearUnits() - b.GetLinearUnits()) < 1e-9;
}

QString SystemOf(const QString& definition)
{
    const auto known = CProjection::CreateProjection(definition);
    if (!known)
        return {};
    return isWebMercator(known->GetDefinition()) ? QString(webMercatorDefinition) : known->GetDefinition();
}

/// One of EPSG's that a system without a code may be: it has the same projection and ellipsoid.
struct Match
{
    OGRSpatialReference system;
    bool hasOtherDatum; ///< by its name
};

/// The likeliest first.
static std::vector<Match> matchesOf(const OGRSpatialReference& system)
{
    constexpr int sameProjection = 50, otherDatum = 60; // percent; 50 with other axes, perhaps other units
    int count = 0;
    int* sure = nullptr;
    OGRSpatialReferenceH* found = system.FindMatches(nullptr, &count, &sure);
    std::vector<Match> matches;
    for (int i = 0; i < count; ++i) {
        const auto& match = *OGRSpatialReference::FromHandle(found[i]);
        OGRSpatialReference complete; // PROJ can't export some of those that it has found
        if (sure[i] >= sameProjection && EQUAL(match.GetAuthorityName(nullptr), "EPSG") &&
            hasUnitsOf(match, system) &&
            complete.importFromEPSG(atoi(match.GetAuthorityCode(nullptr))) == OGRERR_NONE)
            matches.push_back({complete, sure[i] == otherDatum});
    }
    OSRFreeSRSArray(found);
    CPLFree(sure);
    return matches;
}

/// As it is defined, without a look at others.
static QString definitionOf(const OGRSpatialReference& system)
{
    const char* code = system.GetAuthorityCode(nullptr);
    if (const auto known = code ? CProjection::CreateProjection(atoi(code)) : nullptr)
        return known->GetDefinition();
    char* exported = nullptr;
    const bool isKnown = system.exportToProj4(&exported) == OGRERR_NONE;
    const QString text = QString::fromUtf8(exported);
    CPLFree(exported);
    return isKnown ? SystemOf(text) : QString();
}

/// That of the EPSG system which it is; empty when nobody can tell.
static QString definitionInEpsg(const OGRSpatialReference& system)
{
    const auto matches = matchesOf(system);
    const QString datum = QString::fromUtf8(system.GetAttrValue("DATUM"));
    const bool isNamed = !datum.startsWith(u"unknown"_s, Qt::CaseInsensitive);
    if (isNamed && !matches.empty() && !matches.front().hasOtherDatum)
        return definitionOf(matches.front().system);
    // A country's own grid tells its datum. The others are used with many.
    if (!system.IsProjected() || system.GetUTMZone() != 0)
        return {};
    QStringList definitions;
    for (const Match& match : matches)
        definitions << definitionOf(match.system);
    definitions.removeDuplicates();
    return definitions.size() == 1 ? definitions.first() : QString();
}

/// GDAL turns the origins of some MapInfo files in feet into feet once more.
static OGRSpatialReference withOriginOnce(const OGRSpatialReference& system)
{
    OGRSpatialReference other(system);
    for (const char* name : {SRS_PP_FALSE_EASTING, SRS_PP_FALSE_NORTHING})
        other.SetProjParm(name, system.GetProjParm(name) * system.GetLinearUnits());
    return other;
}

QString SystemOf(const OGRSpatialReference* system)
{
    if (!system)
        return {};
    const char* code = system->GetAuthorityCode(nullptr);
    OGRSpatialReference said;
    const bool isKnown = code && said.importFromEPSG(atoi(code)) == OGRERR_NONE;
    said.SetAxisMappingStrategy(system->GetAxisMappingStrategy());
    if (isKnown && said.IsSame(system))
        return definitionOf(said);
    // GDAL gives MapInfo files the codes of similar systems, such as those in feet.
    OGRSpatialReference unnamed(*system);
    if (code)
        unnamed.GetRoot()->StripNodes("AUTHORITY");
    QString definition = definitionInEpsg(unnamed);
    if (definition.isEmpty() && isKnown)
        definition = definitionInEpsg(withOriginOnce(unnamed));
    if (definition.isEmpty() && isKnown && hasUnitsOf(said, *system))
        definition = definitionOf(said);
    return definition.isEmpty() ? definitionOf(unnamed) : definition;
}

bool ReadSystem(const QString& definition, OGRSpatialReference& system)
{
    const auto known = CProjection::CreateProjection(definition);
    if (!known)
        return false;
    const bool isWebMap = known->GetDefinition() == webMercatorDefinition;
    const int code = isWebMap ? 3857 : known->GetEpsgCode(); // as other programs know it
    bool isRead = code > 0 && system.importFromEPSG(code) == OGRERR_NONE;
    if (!isRead) {
        isRead = system.importFromProj4(known->GetDefinition().toUtf8().data()) == OGRERR_NONE;
        // Files name a datum, and say nothing about one without a name.
        for (const Match& match : matchesOf(system)) {
            if (definitionOf(match.system) == known->GetDefinition()) {
                system = match.system;
                break;
            }
        }
    }
    system.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
    return isRead;
}

double MetresBetween(const OGRSpatialReference& system, const QString& other)
{
    double west = 0, south = 0, east = 0, north = 0;
    if (!system.GetAreaOfUse(&west, &south, &east, &north, nullptr))
        return 0;
    const auto from = CProjection::CreateProjection(SystemOf(&system)),
               to = CProjection::CreateProjection(other);
    constexpr double nowhere = std::numeric_limits<double>::infinity();
    PointD place((west + east + (east < west ? 360 : 0)) / 2, (south + north) / 2);
    if (!from || !to || !from->BLtoPJ(place))
        return nowhere;
    PointD moved = place;
    bool failed = false;
    const auto convert = CCoordConvert::Create(*from, *to, &failed);
    if (failed || (convert && !convert->Convert(moved)))
        return nowhere;
    constexpr double degree = 111'320;
    return moved.Distance(place) * (from->IsLatLong() ? degree : system.GetLinearUnits());
}

#include "mapengine/stores/sqlite/spatial_functions.h"

#include <algorithm>
#include <array>

#include <QRegularExpression>

#include <sqlite3.h>

#include <spatialite.h>

using namespace Qt::StringLiterals;

namespace {

/// What calculates, and what keeps a dataset's tables. Without the "ST_" that many have; a star stands for
/// any ending or beginning. Some that only calculate are missing: odd values make them end the program.
const QString harmless = uR"(
    acos asin atan atan2 ceil ceiling cos cot degrees exp floor ln log log10 log2 pi pow power radians sign sin sqrt
    stddev_* tan var_* bm25 fts5 fts5_source_id highlight match matchinfo offsets optimize rtreecheck rtreedepth
    rtreenode snippet

    *fromtext *fromwkb geomfromewk* geomfromexifgpsblob geomfromfgf geomfromgeojson geomfromgml geomfromgpb
    linefromencodedpolyline wkbtosql wkttosql asbinary asencodedpolyline asewk* asfgf asgeojson asgml asgpb askml assvg
    astext astwkb aswkt cast* compressgeometry createuuid cvt* decodeurl dirnamefrompath encodeurl fileextfrompath
    filenamefrompath fullfilenamefrompath *fromdms garsmbr geohash geometrypointencode longlattodms makestringlist
    md5checksum removeextraspaces sequence_* tinypointencode uncompressgeometry

    addmeasure addpoint atm_* boundary buffer build* centroid closestpoint collect collectionextract concavehull
    convexhull delaunaytriangulation difference dissolve* drapeline* endpoint ensureclosedrings envelope expand extent
    exteriorring extractmulti* force* gcp* generalize geometryn gpkgmake* *grid gunion interiorringn intersection line_*
    linemerge linescutatnodes linesfromrings locate* make* multi node normalizelonlat offsetcurve point pointn
    pointonsurface polygonize project reflectcoord* removepoint removerepeatedpoints reverse ringscutatnodes
    rotatecoord* sanitizegeometry scalecoord* segmentize selfintersections setendpoint setpoint setsrid setstartpoint
    sharedpaths shift* shortestline simplify* singlesidedbuffer snap snapandsplit snaptogrid split* startpoint
    swapcoord* symdifference trajectoryinterpolatepoint transform* translate unaryunion union voronojdiagram

    3d* area azimuth bufferoptions_get* circularity contains coorddimension coveredby covers crosses
    dimension disjoint distance downhillheight env*intersects equals filtermbr* frechetdistance geodesic* geometrytype
    geometryaliastype getdecimalprecision getfacegeometry getfontfamily getgpkg* getisometadataid getmimetype
    getspatialindexextent glength gpkg_isassignable gpkgget* greatcirclelength has* hausdorffdistance interpolatepoint
    intersects is* length linestring*length m max* mbr* min* ndims npoints nrings num* overlaps perimeter ptdistwithin
    relate relatematch srid* touches updownheight uphillheight *_version within x y z

    geometryconstraints *rtreealign spatial_functions)"_s;

/// These change a file's tables, which is nothing for its views: looking at them would do it.
constexpr std::array makeTables = {"addgeometrycolumn", "createspatialindex", "disablespatialindex",
                                   "discardgeometrycolumn", "initspatialmetadata"};

bool makesTables(const char* function)
{
    return std::ranges::any_of(makeTables,
                               [function](const char* each) { return qstricmp(each, function) == 0; });
}

bool isHarmless(const QString& function, int arguments)
{
    static const QRegularExpression all(
        u"^(st_)?("_s + harmless.simplified().replace(u'*', u"\\w*"_s).replace(u' ', u'|') + u")$"_s,
        QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression padded(u"^(casttotext|(st_)?geohash)$"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    const bool takesAnyLength = arguments == 2 && padded.match(function).hasMatch();
    return !takesAnyLength && all.match(function).hasMatch();
}

bool leaveOnlyHarmless(sqlite3* database)
{
    sqlite3_limit(database, SQLITE_LIMIT_ATTACHED, 0);
    // Tables that are read from other files are the others.
    const char* modules[] = {
        "rtree",      "rtree_i32",   "fts3",       "fts4",           "fts4aux",        "fts5",
        "fts5vocab",  "json_each",   "json_tree",  "MbrCache",       "VirtualBBox",    "VirtualElementary",
        "VirtualFDO", "VirtualGPKG", "VirtualKNN", "VirtualNetwork", "virtualrouting", "VirtualSpatialIndex",
        nullptr};
    sqlite3_drop_modules(database, modules);
    sqlite3_set_authorizer(
        database,
        [](void*, int action, const char*, const char* function, const char*, const char* view) {
            return action == SQLITE_FUNCTION && view && makesTables(function) ? SQLITE_DENY : SQLITE_OK;
        },
        nullptr);
    // No query of the list: a table of the file could stand in for it.
    sqlite3_stmt* all = nullptr;
    sqlite3_prepare_v2(database, "PRAGMA function_list", -1, &all, nullptr);
    std::vector<std::pair<QByteArray, int>> functions;
    while (sqlite3_step(all) == SQLITE_ROW) {
        const QByteArray name = reinterpret_cast<const char*>(sqlite3_column_text(all, 0));
        constexpr int builtIn = 1, arguments = 4;
        const int count = sqlite3_column_int(all, arguments);
        if (!sqlite3_column_int(all, builtIn) && !makesTables(name) &&
            !isHarmless(QString::fromUtf8(name), count))
            functions.emplace_back(name, count);
    }
    sqlite3_finalize(all);
    return std::ranges::all_of(functions, [database](const auto& function) {
        const auto& [name, arguments] = function;
        return sqlite3_create_function(database, name.data(), arguments, SQLITE_UTF8, nullptr, nullptr,
                                       nullptr, nullptr) == SQLITE_OK;
    });
}

} // namespace

bool AddSpatialFunctions(sqlite3* database, bool isGeoPackage)
{
    void* const state = spatialite_alloc_connection();
    spatialite_init_ex(database, state, 0);
    if (isGeoPackage) // it has shapes of another form
        sqlite3_exec(database, "SELECT EnableGpkgAmphibiousMode()", nullptr, nullptr, nullptr);
    // The connection forgets its functions last.
    sqlite3_create_function_v2(
        database, "spatial_functions", 0, SQLITE_UTF8, state,
        [](sqlite3_context* call, int, sqlite3_value**) { sqlite3_result_null(call); }, nullptr, nullptr,
        [](void* ended) { spatialite_cleanup_ex(ended); });
    return leaveOnlyHarmless(database);
}

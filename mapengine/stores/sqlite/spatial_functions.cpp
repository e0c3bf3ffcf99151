#include "mapengine/stores/sqlite/spatial_functions.h"

#include <QRegularExpression>

#include <sqlite3.h>

#include <spatialite.h>

#include "mapengine/stores/engine/dataset.h"

using namespace Qt::StringLiterals;

namespace {

/// Without the "ST_" that many have; a star stands for any ending or beginning.
bool isHarmless(const QString& function)
{
    static const QString calculate =
        // what SQLite has itself, and mathematics
        u"bm25 fts5 fts5_source_id highlight match matchinfo offsets optimize rtreecheck rtreedepth "
        u"rtreenode "
        "snippet acos asin atan atan2 ceil ceiling cos cot degrees exp floor ln log log10 log2 pi pow power "
        "radians sign sin sqrt stddev_* tan var_* "
        // from one form into another
        "*fromtext *fromwkb geomfrom* linefromencodedpolyline wkbtosql wkttosql as* cast* cvt* *fromdms "
        "longlattodms togars garsmbr geohash compressgeometry uncompressgeometry geometrypointencode "
        "tinypointencode encodeurl decodeurl dirnamefrompath fileextfrompath filenamefrompath "
        "fullfilenamefrompath removeextraspaces makestringlist createuuid md5* sequence_* "
        // made of numbers and of other shapes
        "make* point gpkgmake* build* *grid addmeasure addpoint atm_* boundary buffer centroid closestpoint "
        "collect collectionextract concavehull convexhull delaunaytriangulation difference dissolve* "
        "drapeline* endpoint ensureclosedrings envelope expand extent exteriorring extractmulti* force* gcp* "
        "generalize geometryn gunion interiorringn intersection line_* linemerge linescutatnodes "
        "linesfromrings locate* multi node normalizelonlat offsetcurve pointn pointonsurface polygonize "
        "project reflectcoord* removepoint removerepeatedpoints reverse ringscutatnodes rotatecoord* "
        "sanitizegeometry scalecoord* segmentize selfintersections setendpoint setpoint setsrid "
        "setstartpoint sharedpaths shift* shortestline simplify* singlesidedbuffer snap snapandsplit "
        "snaptogrid split* startpoint subdivide swapcoord* symdifference trajectoryinterpolatepoint "
        "transform* "
        "translate unaryunion union voronojdiagram "
        // what is known of them
        "3d* area azimuth bufferoptions_get* circularity contains coorddimension coveredby covers crosses "
        "curvosityindex dimension disjoint distance downhillheight env*intersects equals filtermbr* "
        "frechetdistance geodesic* geometrytype geometryaliastype glength gpkg_isassignable gpkgget* "
        "greatcirclelength hausdorffdistance interpolatepoint intersects is* length linestring*length m max* "
        "mbr* min* ndims npoints nrings num* overlaps perimeter ptdistwithin relate relatematch srid* "
        "touches "
        "updownheight uphillheight within x y z "
        // what is there
        "getdecimalprecision getfacegeometry getfontfamily getgpkg* getisometadataid getmimetype "
        "getspatialindexextent has* *_version spatial_functions"_s;
    static const QString keepTables =
        u"addgeometrycolumn createspatialindex disablespatialindex discardgeometrycolumn geometryconstraints "
        "initspatialmetadata *rtreealign"_s;
    static const QRegularExpression all(
        u"^(st_)?("_s + QString(calculate + u' ' + keepTables).replace(u'*', u"\\w*"_s).replace(u' ', u'|') +
            u")$"_s,
        QRegularExpression::CaseInsensitiveOption);
    return all.match(function).hasMatch();
}

void leaveOnlyHarmless(sqlite3* database)
{
    sqlite3_limit(database, SQLITE_LIMIT_ATTACHED, 0);
    // Tables that are read from other files are the others.
    const char* modules[] = {
        "rtree",      "rtree_i32",   "fts3",       "fts4",           "fts4aux",        "fts5",
        "fts5vocab",  "json_each",   "json_tree",  "MbrCache",       "VirtualBBox",    "VirtualElementary",
        "VirtualFDO", "VirtualGPKG", "VirtualKNN", "VirtualNetwork", "virtualrouting", "VirtualSpatialIndex",
        nullptr};
    sqlite3_drop_modules(database, modules);
    // No query of the list: a table of the file could stand in for it.
    sqlite3_stmt* all = nullptr;
    sqlite3_prepare_v2(database, "PRAGMA function_list", -1, &all, nullptr);
    std::vector<std::pair<QByteArray, int>> functions;
    while (sqlite3_step(all) == SQLITE_ROW) {
        const QByteArray name = reinterpret_cast<const char*>(sqlite3_column_text(all, 0));
        constexpr int builtIn = 1, arguments = 4;
        if (!sqlite3_column_int(all, builtIn) && !isHarmless(QString::fromUtf8(name)))
            functions.emplace_back(name, sqlite3_column_int(all, arguments));
    }
    sqlite3_finalize(all);
    for (const auto& [name, arguments] : functions) {
        if (sqlite3_create_function(database, name.data(), arguments, SQLITE_UTF8, nullptr, nullptr, nullptr,
                                    nullptr) != SQLITE_OK)
            throw StoreError{QString::fromUtf8(sqlite3_errmsg(database))};
    }
}

} // namespace

void AddSpatialFunctions(sqlite3* database, bool isGeoPackage)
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
    leaveOnlyHarmless(database);
}

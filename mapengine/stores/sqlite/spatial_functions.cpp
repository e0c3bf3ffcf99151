#include "mapengine/stores/sqlite/spatial_functions.h"

#include <algorithm>
#include <array>

#include <QHash>
#include <QRegularExpression>

#include <sqlite3.h>

#include <spatialite.h>

using namespace Qt::StringLiterals;

namespace {

/// What calculates, and what keeps a dataset's tables. Without the "ST_" that many have; a star stands for
/// any ending or beginning. Some that only calculate are missing: odd values make them end the program. So do
/// routes, which are read from a table's bytes.
const QString harmless = uR"(
    acos asin atan atan2 ceil ceiling cos cot degrees exp floor ln log log10 log2 pi pow power radians sign sin sqrt
    stddev_* tan var_* bm25 fts5 fts5_source_id highlight match matchinfo offsets optimize rtreecheck rtreedepth
    rtreenode snippet

    *fromtext *fromwkb geomfromewk* geomfromexifgpsblob geomfromgeojson geomfromgml geomfromgpb
    linefromencodedpolyline wkbtosql wkttosql asbinary asencodedpolyline asewk* asfgf asgeojson asgml asgpb askml assvg
    astext astwkb aswkt cast* compressgeometry createuuid cvt* decodeurl dirnamefrompath encodeurl fileextfrompath
    filenamefrompath fullfilenamefrompath *fromdms garsmbr geohash geometrypointencode longlattodms makestringlist
    md5checksum removeextraspaces sequence_* tinypointencode uncompressgeometry

    addmeasure addpoint atm_* boundary buffer build* centroid closestpoint collect collectionextract concavehull
    convexhull delaunaytriangulation difference dissolve* drapeline* endpoint ensureclosedrings envelope expand extent
    exteriorring extractmulti* force* gcp* generalize geometryn gpkgmake* *grid gunion interiorringn intersection line_*
    linemerge linescutatnodes linesfromrings locate* make* multi node normalizelonlat offsetcurve point pointn
    pointonsurface polygonize project reflectcoord* removepoint removerepeatedpoints reverse ringscutatnodes
    rotatecoord* scalecoord* segmentize setendpoint setpoint setsrid setstartpoint
    sharedpaths shift* shortestline simplify* singlesidedbuffer snap snapandsplit snaptogrid split* startpoint
    swapcoord* symdifference trajectoryinterpolatepoint transform* translate unaryunion union voronojdiagram

    3d* area azimuth bufferoptions_get* circularity contains coorddimension coveredby covers crosses
    dimension disjoint distance downhillheight env*intersects equals filtermbr* frechetdistance geodesic* geometrytype
    geometryaliastype getdecimalprecision getfacegeometry getfontfamily getgpkg* getisometadataid getmimetype
    glength gpkg_isassignable gpkgget* greatcirclelength has* hausdorffdistance interpolatepoint
    intersects is3d isclosed iscompressedgeometryblob isdecimalnumber isempty isinteger islowascii ismeasured isnumber
    ispolygon* isring issimple isvalid isvaliddetail isvalidreason isvalidtrajectory
    length linestring*length m max* mbr* min* ndims npoints nrings num* overlaps perimeter ptdistwithin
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

bool isHarmless(const QString& function)
{
    static const QRegularExpression all(
        u"^(st_)?("_s + harmless.simplified().replace(u'*', u"\\w*"_s).replace(u' ', u'|') + u")$"_s,
        QRegularExpression::CaseInsensitiveOption);
    return all.match(function).hasMatch();
}

/// Odd values make these end the program, or go on until the memory is full. Where the condition doesn't hold
/// they give nothing. It knows the arguments, and of the first one, a shape, how far from 0, 0 it reaches,
/// the longer side of its box, how long its lines are, and whether they and those of a second shape have
/// enough points.
struct Checked
{
    const char* names; ///< without "ST_"
    int arguments;     ///< at least
    const char* condition;
};
constexpr Checked checked[] = {
    {"geometryconstraints", 4, "?4 NOT NULL"},
    {"casttotext geohash", 2, "?2 BETWEEN -1000 AND 1000"},
    {"buffer", 2, "reach<1e20 AND abs(?2)<1e20 AND coalesce(?3,30) BETWEEN 0 AND 1000"},
    {"simplifypreservetopology", 2, "reach<1e20 AND ?2 BETWEEN 0 AND 1e20"},
    {"offsetcurve singlesidedbuffer snapandsplit split splitleft splitright", 2, "reach<1e20 AND sound"},
    {"concavehull coveredby covers delaunaytriangulation frechetdistance hausdorffdistance "
     "line_interpolate_point line_locate_point line_substring sharedpaths snap voronojdiagram",
     1, "sound"},
    {"subdivide", 1, "reach<1e9 AND coalesce(?2,128) BETWEEN 8 AND 1e9"},
    {"segmentize line_interpolate_equidistant_points", 2, "lines/?2 BETWEEN 0 AND 1e6 AND sound"},
    {"squaregrid triangulargrid hexagonalgrid", 2,
     "side/?2 BETWEEN 0 AND 500 AND coalesce(max(abs(MbrMinX(?4)),abs(MbrMinY(?4)))/?2,0)<1e8"},
    {"selfintersections", 1, "lines BETWEEN 1e-20 AND 1e20"},
    {"togars", 1, "reach<=180 AND max(-MbrMinY(?1),MbrMaxY(?1))<=90"},
    {"makearc makecircularsector", 5, "max(abs(?4),abs(?5))<1e6"},
    {"makecircularstripe makeellipticarc makeellipticsector", 6, "max(abs(?5),abs(?6))<1e6"}};

const Checked* checkOf(const QString& function, int arguments)
{
    static const auto byName = [] {
        QHash<QString, const Checked*> all;
        for (const Checked& each : checked) {
            for (const QString& name : QString::fromLatin1(each.names).split(u' '))
                all[name] = all[u"st_"_s + name] = &each;
        }
        return all;
    }();
    const Checked* found = byName.value(function.toLower());
    return found && arguments >= found->arguments ? found : nullptr;
}

void addFunctions(sqlite3* database, bool isGeoPackage)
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
}

/// Calls a function where its condition holds: on a connection of its own, as nothing else may call it.
class CheckedCall
{
public:
    CheckedCall(const QByteArray& function, int arguments, const char* condition, bool isGeoPackage)
        : isGeoPackage(isGeoPackage)
    {
        QByteArray values = "?1";
        for (int i = 2; i <= arguments; ++i)
            values += ",?" + QByteArray::number(i);
        const char* const sound =
            "coalesce(ST_IsValidReason(?1),'')||coalesce(ST_IsValidReason(?2),'') NOT LIKE '%toxic%'";
        sql = "SELECT CASE WHEN " + QByteArray(condition).replace("sound", sound) + " THEN " + function +
              '(' + values +
              ") END FROM (SELECT max(-MbrMinX(g),MbrMaxX(g),-MbrMinY(g),MbrMaxY(g)) AS reach,"
              "max(MbrMaxX(g)-MbrMinX(g),MbrMaxY(g)-MbrMinY(g)) AS side,"
              "coalesce(ST_Length(g),0)+coalesce(ST_Perimeter(g),0) AS lines "
              "FROM (SELECT CastToXY(?1) AS g))"; // which has a box of its own, where one in a file may lie
    }
    CheckedCall(const CheckedCall&) = delete;
    CheckedCall& operator=(const CheckedCall&) = delete;
    ~CheckedCall()
    {
        sqlite3_finalize(statement);
        sqlite3_close_v2(database);
    }

    void Run(sqlite3_context* call, int count, sqlite3_value** values)
    {
        if (!statement && !prepare())
            return sqlite3_result_error(call, sqlite3_errmsg(database), -1);
        for (int i = 0; i < count; ++i)
            sqlite3_bind_value(statement, i + 1, values[i]);
        if (sqlite3_step(statement) == SQLITE_ROW)
            sqlite3_result_value(call, sqlite3_column_value(statement, 0));
        else
            sqlite3_result_error(call, sqlite3_errmsg(database), -1);
        sqlite3_reset(statement);
        sqlite3_clear_bindings(statement);
    }

private:
    bool prepare()
    {
        if (!database && sqlite3_open(":memory:", &database) == SQLITE_OK)
            addFunctions(database, isGeoPackage);
        return sqlite3_prepare_v2(database, sql.data(), -1, &statement, nullptr) == SQLITE_OK;
    }

    QByteArray sql;
    bool isGeoPackage;
    sqlite3* database = nullptr; ///< from the first call on
    sqlite3_stmt* statement = nullptr;
};

bool replaceByChecked(sqlite3* database, const QByteArray& function, int arguments, const Checked& check,
                      bool isGeoPackage)
{
    return sqlite3_create_function_v2(
               database, function.data(), arguments, SQLITE_UTF8 | SQLITE_DETERMINISTIC,
               new CheckedCall(function, arguments, check.condition, isGeoPackage),
               [](sqlite3_context* call, int count, sqlite3_value** values) {
                   static_cast<CheckedCall*>(sqlite3_user_data(call))->Run(call, count, values);
               },
               nullptr, nullptr, [](void* ended) { delete static_cast<CheckedCall*>(ended); }) == SQLITE_OK;
}

bool leaveOnlyHarmless(sqlite3* database, bool isGeoPackage)
{
    sqlite3_limit(database, SQLITE_LIMIT_ATTACHED, 0);
    // Tables that are read from other files are the others.
    const char* modules[] = {"rtree",      "rtree_i32",   "fts3",        "fts4",
                             "fts4aux",    "fts5",        "fts5vocab",   "json_each",
                             "json_tree",  "MbrCache",    "VirtualBBox", "VirtualElementary",
                             "VirtualFDO", "VirtualGPKG", "VirtualKNN",  "VirtualSpatialIndex",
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
        const QString text = QString::fromUtf8(name);
        if (!sqlite3_column_int(all, builtIn) && !makesTables(name) &&
            (!isHarmless(text) || checkOf(text, count)))
            functions.emplace_back(name, count);
    }
    sqlite3_finalize(all);
    return std::ranges::all_of(functions, [=](const auto& function) {
        const auto& [name, arguments] = function;
        if (const Checked* check = checkOf(QString::fromUtf8(name), arguments))
            return replaceByChecked(database, name, arguments, *check, isGeoPackage);
        return sqlite3_create_function(database, name.data(), arguments, SQLITE_UTF8, nullptr, nullptr,
                                       nullptr, nullptr) == SQLITE_OK;
    });
}

} // namespace

bool AddSpatialFunctions(sqlite3* database, bool isGeoPackage)
{
    addFunctions(database, isGeoPackage);
    return leaveOnlyHarmless(database, isGeoPackage);
}

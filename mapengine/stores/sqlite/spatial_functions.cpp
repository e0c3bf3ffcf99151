#include "mapengine/stores/sqlite/spatial_functions.h"

#include <algorithm>
#include <array>
#include <vector>

#include <QByteArray>

#include <sqlite3.h>

#include <spatialite.h>

namespace {

/// What a file may call beside the functions that SQLite always has: what keeps a dataset's tables, and what
/// reads, compares and converts shapes or makes simple ones. SpatiaLite has hundreds of others: odd values
/// make many of them end the program, and those that cut and join shapes, like Buffer, fill the memory.
/// Without the "ST_" that some have; a number says with how many arguments alone.
constexpr char harmless[] =
    " geometryconstraints/3 rtreealign buildmbrfilter spatial_functions spatialite_version "
    "acos asin atan atan2 ceil ceiling cos cot degrees exp floor ln log log10 log2 pi pow power radians "
    "sign sin sqrt tan bm25 highlight match matchinfo offsets snippet "
    "area/1 asbinary astext boundary buildmbr casttolinestring casttomulti casttomultilinestring "
    "casttomultipoint casttomultipolygon casttopoint casttopolygon casttosingle casttotext/1 casttoxy "
    "casttoxyz centroid contains crosses dimension disjoint distance/2 endpoint envelope equals extent "
    "exteriorring geometryn geometrytype geomfromtext geomfromwkb glength interiorringn intersects "
    "isclosed isempty issimple isvalid/1 length m makeline/2 makepoint makepointm makepointz makepointzm "
    "maxx maxy mbrcontains mbrintersects mbrmaxx mbrmaxy mbrminx mbrminy mbrwithin minx miny multi ndims "
    "numgeometries numinteriorring numinteriorrings numpoints overlaps perimeter point/2 pointfromtext "
    "pointn pointonsurface setsrid srid startpoint touches transform/2 within x y z ";

/// These change a file's tables, which is nothing for its views: looking at them would do it.
constexpr char makeTables[] =
    " addgeometrycolumn createspatialindex disablespatialindex discardgeometrycolumn initspatialmetadata ";

bool isIn(QByteArrayView names, const QByteArray& function, int arguments)
{
    const QByteArray lower = function.toLower();
    const QByteArray name = ' ' + (lower.startsWith("st_") ? lower.sliced(3) : lower);
    return names.contains(name + ' ') || names.contains(name + '/' + QByteArray::number(arguments) + ' ');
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

bool leaveOnlyHarmless(sqlite3* database)
{
    sqlite3_limit(database, SQLITE_LIMIT_ATTACHED, 0);
    // Tables that are read from other files are the others, and one that believes the bytes of its shapes.
    const char* modules[] = {
        "rtree",       "rtree_i32",         "fts3",        "fts4",       "fts4aux",
        "fts5",        "fts5vocab",         "json_each",   "json_tree",  "MbrCache",
        "VirtualBBox", "VirtualElementary", "VirtualGPKG", "VirtualKNN", "VirtualSpatialIndex",
        nullptr};
    sqlite3_drop_modules(database, modules);
    sqlite3_set_authorizer(
        database,
        [](void*, int action, const char*, const char* function, const char*, const char* view) {
            return action == SQLITE_FUNCTION && view && isIn(makeTables, function, 0) ? SQLITE_DENY
                                                                                      : SQLITE_OK;
        },
        nullptr);
    // No query of the list: a table of the file could stand in for it.
    sqlite3_stmt* all = nullptr;
    sqlite3_prepare_v2(database, "PRAGMA function_list", -1, &all, nullptr);
    std::vector<std::pair<QByteArray, int>> functions;
    int result = sqlite3_step(all);
    for (; result == SQLITE_ROW; result = sqlite3_step(all)) {
        const QByteArray name = reinterpret_cast<const char*>(sqlite3_column_text(all, 0));
        constexpr int builtIn = 1, arguments = 4;
        const int count = sqlite3_column_int(all, arguments);
        if (!sqlite3_column_int(all, builtIn) && !isIn(makeTables, name, count) &&
            !isIn(harmless, name, count))
            functions.emplace_back(name, count);
    }
    sqlite3_finalize(all);
    if (result != SQLITE_DONE) // the memory is full
        return false;
    return std::ranges::all_of(functions, [database](const auto& function) {
        return sqlite3_create_function(database, function.first.data(), function.second, SQLITE_ANY, nullptr,
                                       nullptr, nullptr, nullptr) == SQLITE_OK;
    });
}

/// Triggers of older files call this one. SpatiaLite's own ends the program when it gets no dimensions.
void checkConstraints(sqlite3_context* call, int, sqlite3_value** values)
{
    static constexpr std::array kinds = {
        "GEOMETRY",   "POINT",           "LINESTRING",   "POLYGON",
        "MULTIPOINT", "MULTILINESTRING", "MULTIPOLYGON", "GEOMETRYCOLLECTION"};
    static constexpr std::array dimensions = {"XY", "XYZ", "XYM", "XYZM"};
    const auto placeIn = [](const auto& names, sqlite3_value* value) {
        const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
        return std::ranges::find_if(names, [text](const char* name) { return qstricmp(name, text) == 0; }) -
               names.begin();
    };
    const auto* bytes = static_cast<const unsigned char*>(sqlite3_value_blob(values[0]));
    gaiaGeomColl* const shape = gaiaFromSpatiaLiteBlobWkb(bytes, unsigned(sqlite3_value_bytes(values[0])));
    const auto kind = placeIn(kinds, values[1]);
    const bool fits = shape && shape->Srid == sqlite3_value_int(values[2]) &&
                      (kind == 0 || (kind == shape->DeclaredType &&
                                     placeIn(dimensions, values[3]) == shape->DimensionModel));
    gaiaFreeGeomColl(shape);
    sqlite3_result_int(call, fits || sqlite3_value_type(values[0]) == SQLITE_NULL);
}

} // namespace

bool AddSpatialFunctions(sqlite3* database, bool isGeoPackage)
{
    // A few bytes of a view may ask for any number of them, in each of its columns.
    constexpr sqlite3_int64 mostMemory = 2LL << 30; // of all connections together
    sqlite3_hard_heap_limit64(mostMemory);
    addFunctions(database, isGeoPackage);
    return leaveOnlyHarmless(database) &&
           sqlite3_create_function(database, "GeometryConstraints", 4, SQLITE_UTF8 | SQLITE_DETERMINISTIC,
                                   nullptr, checkConstraints, nullptr, nullptr) == SQLITE_OK;
}

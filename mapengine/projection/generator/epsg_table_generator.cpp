// Writes the table of EPSG codes and their definitions, taken from PROJ's database, as lines of C++.
// Usage: epsg_table_generator OUTPUT

#include <array>
#include <cmath>
#include <cstdio>
#include <limits>
#include <memory>
#include <optional>
#include <string_view>

#include <proj_experimental.h>
#include <QFile>
#include <QLocale>
#include <QTextStream>

#include "mapengine/projection/proj_transform.h"

using namespace Qt::StringLiterals;

namespace {
struct Range
{
    int first;
    // Takes the value of first when left out, so {3176} is a range of one code.
    int last = first;
};

/// The codes that stored data may name. 3857 is not one of them: web Mercator is 900913 here.
constexpr Range codes[] = {
    {2000, 2045},   {2057, 2180},   {2188, 2217},   {2219, 2220},   {2222, 2292},   {2294, 2295},
    {2308, 2962},   {3036, 3037},   {3148, 3149},   {3176},         {3200},         {3300, 3301},
    {3439, 3440},   {3561, 3565},   {3821},         {3824, 3828},   {3875},         {3920},
    {3991, 3992},   {4001, 4016},   {4018, 4022},   {4024, 4025},   {4027, 4036},   {4041, 4045},
    {4047},         {4120, 4176},   {4178, 4185},   {4188, 4216},   {4218, 4289},   {4291, 4304},
    {4306, 4319},   {4322},         {4324},         {4326},         {4600, 4617},   {4801, 4811},
    {4813, 4820},   {4901, 4904},   {20004, 20032}, {20064, 20092}, {20137, 20138}, {20248, 20258},
    {20348, 20358}, {20437, 20439}, {20499},        {20538, 20539}, {20790, 20791}, {20822, 20824},
    {20934, 20936}, {21035, 21037}, {21095, 21097}, {21100},        {21148, 21150}, {21291, 21292},
    {21413, 21423}, {21453, 21463}, {21473, 21483}, {21500},        {21817, 21818}, {21891, 21894},
    {22032, 22033}, {22091, 22092}, {22191, 22197}, {22234, 22236}, {22332},        {22391, 22392},
    {22523, 22524}, {22700},        {22770},        {22780},        {22832},        {22991, 22994},
    {23028, 23038}, {23090},        {23095},        {23239, 23240}, {23433},        {23846, 23853},
    {23886, 23894}, {23946, 23948}, {24047, 24048}, {24100},        {24200},        {24305, 24306},
    {24311, 24313}, {24342, 24347}, {24370, 24383}, {24500},        {24547, 24548}, {24571},
    {24600},        {24718, 24720}, {24818, 24821}, {24877, 24880}, {24882},        {24891, 24893},
    {25000},        {25231},        {25391, 25395}, {25700},        {25828, 25838}, {25884},
    {25932},        {26191, 26193}, {26237},        {26331, 26332}, {26391, 26393}, {26432},
    {26591, 26592}, {26632},        {26692},        {26703, 26722}, {26729, 26760}, {26766, 26787},
    {26791, 26798}, {26801, 26803}, {26811, 26813}, {26903, 26923}, {26929, 26946}, {26948, 26998},
    {27038, 27040}, {27120},        {27200},        {27205, 27232}, {27258, 27260}, {27291, 27292},
    {27391, 27398}, {27429},        {27492},        {27500},        {27561, 27564}, {27571, 27574},
    {27581, 27584}, {27591, 27594}, {27700},        {28191, 28193}, {28232},        {28348, 28358},
    {28402, 28432}, {28462, 28492}, {28600},        {28991, 28992}, {29100},        {29118, 29122},
    {29177, 29185}, {29220, 29221}, {29333},        {29635, 29636}, {29700},        {29738, 29739},
    {29849, 29850}, {29871, 29873}, {29900, 29903}, {30161, 30179}, {30200},        {30339, 30340},
    {30491, 30492}, {30729, 30732}, {30791, 30792}, {30800},        {31028},        {31121},
    {31154},        {31170, 31171}, {31265, 31268}, {31275, 31279}, {31281, 31287}, {31291, 31297},
    {31300},        {31370},        {31461, 31469}, {31528, 31529}, {31600},        {31700},
    {31838, 31839}, {31900},        {31986, 32003}, {32005, 32031}, {32033, 32058}, {32061, 32062},
    {32064, 32067}, {32074, 32077}, {32081, 32086}, {32098},        {32100},        {32104},
    {32107, 32130}, {32133, 32158}, {32161},        {32180, 32198}, {32201, 32260}, {32301, 32360},
    {32401, 32460}, {32501, 32560}, {32601, 32661}, {32701, 32761}, {32766}};

// PROJ has a destroy function for each kind of handle; the pointer's type picks the right one. A
// unique_ptr doesn't call its deleter for null, so failed lookups need no care here.
struct Free
{
    void operator()(PJ* object) const { proj_destroy(object); }
    void operator()(PJ_OPERATION_FACTORY_CONTEXT* factory) const
    {
        proj_operation_factory_context_destroy(factory);
    }
    void operator()(PJ_OBJ_LIST* list) const { proj_list_destroy(list); }
};
using Object = std::unique_ptr<PJ, Free>;

// The result is null when the database has no system with this code; the caller owns it.
Object systemOf(PJ_CONTEXT* context, int code)
{
    return Object(proj_create_from_database(context, "EPSG", QByteArray::number(code).constData(),
                                            PJ_CATEGORY_CRS, false, nullptr));
}

/// Where something may be used, in degrees. East is less than west across the date line.
struct Area
{
    double west = 0, south = 0, east = 0, north = 0;

    // Without an area bestShift gives up on a system, but merely passes over a way.
    static std::optional<Area> of(PJ_CONTEXT* context, const PJ* object)
    {
        Area area;
        const bool known =
            proj_get_area_of_use(context, object, &area.west, &area.south, &area.east, &area.north, nullptr);
        return known && area.west > -1000 ? std::optional(area) : std::nullopt; // -1000: not said
    }
    // From 170 to -170 the difference is -340, and adding 360 gives the true width of 20.
    double width() const { return east - west + (east < west ? 360 : 0); }
    bool holdsMiddleOf(const Area& other) const
    {
        const double latitude = (other.south + other.north) / 2;
        // Counts degrees eastwards from this area's western edge; the 720 keeps the dividend
        // positive, as fmod would keep a minus sign. For an area from 170 to -170, a middle at
        // -175 gives 375 and so 15, which is within the width of 20. A middle at 160 gives 710 and
        // so 350, which is outside.
        const double fromWest = std::fmod(other.west + other.width() / 2 - west + 720, 360);
        return latitude >= south && latitude <= north && fromWest <= width();
    }
};

/// The shift to WGS 84 that is the most exact one in the middle of a system's area, of those that need no
/// grid file; empty when PROJ knows none.
QString bestShift(PJ_CONTEXT* context, const PJ* system)
{
    constexpr auto beijing1954 = "4214"; // its shifts hold for single basins
    constexpr auto twd67 = "3821";       // has a formula of its own
    // A shift ties datums together, whatever the projection, so the ways are sought from the
    // geographic system beneath. The system itself only supplies the area, which may be far
    // smaller than that of its datum.
    const Object geographic(proj_crs_get_geodetic_crs(context, system)), wgs84 = systemOf(context, 4326);
    const std::string_view code = proj_get_id_code(geographic.get(), 0);
    const auto area = Area::of(context, system);
    if (!area || code == beijing1954 || code == twd67)
        return {};
    const std::unique_ptr<PJ_OPERATION_FACTORY_CONTEXT, Free> factory(
        proj_create_operation_factory_context(context, nullptr));
    // By default PROJ offers only ways whose area contains the whole area of interest. This also
    // admits those that cover a part of it; holdsMiddleOf makes the choice below.
    proj_operation_factory_context_set_spatial_criterion(context, factory.get(),
                                                         PROJ_SPATIAL_CRITERION_PARTIAL_INTERSECTION);
    const std::unique_ptr<PJ_OBJ_LIST, Free> ways(
        proj_create_operations(context, geographic.get(), wgs84.get(), factory.get()));
    QString best;
    // Infinity lets the first usable way win, however inexact it is.
    double bestAccuracy = std::numeric_limits<double>::infinity();
    for (int i = 0; i < proj_list_get_count(ways.get()); ++i) {
        const Object way(proj_list_get(context, ways.get(), i));
        const double accuracy = proj_coordoperation_get_accuracy(context, way.get()); // negative: unknown
        const auto reach = Area::of(context, way.get());
        std::array<double, 7> values{};
        // Only a strictly better accuracy replaces the best so far: of 5, 3 and 3 metres the first
        // 3 stays. The last condition fails for ways that can't be put into seven parameters, such
        // as grid shifts, and fills in the values otherwise.
        if (accuracy < 0 || accuracy >= bestAccuracy || !reach || !reach->holdsMiddleOf(*area) ||
            !proj_coordoperation_get_towgs84_values(context, way.get(), values.data(), int(values.size()),
                                                    false))
            continue;
        QStringList texts;
        for (const double value : values)
            texts << QString::number(value, 'g', QLocale::FloatingPointShortest);
        // Begins with a space because the caller appends it directly to a definition.
        best = u" +towgs84="_s + texts.join(u',');
        bestAccuracy = accuracy;
    }
    return best;
}

/// The definition that ties a system to WGS 84, as far as PROJ knows how.
QString definitionFromDatabase(PJ_CONTEXT* context, int code)
{
    if (code == 22700) // the one projection that PROJ knows but cannot write
        return u"+proj=lcca +lat_0=34.65 +lon_0=37.35 +k_0=0.9996256 +x_0=300000 +y_0=300000 "
               "+ellps=clrk80ign +units=m +no_defs"_s;
    const Object system = systemOf(context, code);
    // The empty definition makes write report the code as missing.
    if (!system)
        return {};
    const Object tied(proj_crs_create_bound_crs_to_WGS84(context, system.get(), nullptr));
    const auto textOf = [context](const Object& object) {
        // The text belongs to the PROJ object, which is freed when the function ends, so it is
        // copied into a QString.
        return QString::fromUtf8(proj_as_proj_string(context, object.get(), PJ_PROJ_4, nullptr));
    };
    const QString definition = textOf(tied ? tied : system);
    // Any of these three terms already ties the system to WGS 84, and a second tie must not be
    // added. A definition with nothing but an ellipsoid gets the result of bestShift; if that is
    // empty too, it goes into the table untied.
    const bool isTied = definition.contains("+towgs84="_L1) || definition.contains("+datum="_L1) ||
                        definition.contains("+nadgrids="_L1);
    return isTied ? definition : definition + bestShift(context, system.get());
}
} // namespace

int main(int argc, char** argv)
{
    // With no argument, or more than one, the name is empty; opening then fails and the program
    // ends with 1.
    QFile file(argc == 2 ? QString::fromLocal8Bit(argv[1]) : QString());
    if (!file.open(QIODevice::WriteOnly)) {
        std::fprintf(stderr, "cannot write the table of codes\n");
        return 1;
    }
    QTextStream out(&file);
    const auto write = [&out](int code, const QString& definition) {
        // The table must hold normal forms, since epsgCode compares definitions character by
        // character.
        const QString normal = ProjTransform::normalDefinition(definition);
        if (normal.isEmpty())
            std::fprintf(stderr, "PROJ has no definition for code %d\n", code);
        else
            out << '{' << code << ", \"" << normal << "\"_L1},\n";
        // A missing definition doesn't end the run: the entry is left out and the result
        // remembered for the exit code.
        return !normal.isEmpty();
    };

    PJ_CONTEXT* context = proj_context_create();
    proj_log_level(context, PJ_LOG_NONE); // what is missing is told below
    bool complete = true;
    // The ranges ascend without overlapping, which gives the table the order that the binary
    // search in epsgDefinition needs. A new range has to go in its place by number.
    for (const Range& range : codes) {
        for (int code = range.first; code <= range.last; ++code)
            complete &= write(code, definitionFromDatabase(context, code));
    }
    // No object made with the context is left by now, as each was freed within the call that
    // created it.
    proj_context_destroy(context);
    complete &=
        write(910001, u"+proj=tmerc +lon_0=120 +x_0=0 +y_0=-3500000 +ellps=WGS84 +towgs84=-112,58,0"_s);
    out.flush();
    // The stream's buffer has to reach the file before the file's own flush can tell whether
    // writing succeeded. The exit code is 1 for a failed write as well as for a missing
    // definition, though the other entries have been written.
    return complete && file.flush() ? 0 : 1;
}

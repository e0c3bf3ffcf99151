/*
 * Lays out the town on a straight grid of avenues and bends the result into its real shape. Plan
 * fills the blocks between avenues with grounds, places, streets and lanes, and notes where
 * streets meet an avenue; the avenues are drawn afterwards, with a point at each of those
 * crossings. Streets and avenues join only because both pass the same plan coordinates through
 * bent and so arrive at the same node. One seeded generator feeds all the random choices, so
 * adding, removing or reordering a draw changes everything built after it.
 */
#include <cmath>
#include <map>
#include <set>

#include <QRandomGenerator>

#include "demo/town/town.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

struct Avenue
{
    double at; ///< metres east or north of the centre
    RoadKind kind;
    QStringView name;
};
// Sorted from west to east, since neighbours bound the columns of blocks: nine avenues make eight
// columns.
constexpr Avenue northward[] = {{-3600, RoadKind::Trunk, u"西环路"}, {-2650, RoadKind::Secondary, u"学院路"},
                                {-1750, RoadKind::Main, u"解放路"},  {-900, RoadKind::Secondary, u"书院路"},
                                {0, RoadKind::Trunk, u"中心大道"},   {900, RoadKind::Secondary, u"东湖路"},
                                {1750, RoadKind::Main, u"文化路"},   {2650, RoadKind::Secondary, u"工业路"},
                                {3600, RoadKind::Trunk, u"东环路"}};
// Sorted from north to south: ten avenues make nine rows, and row 5, between -560 and -860, is the
// one the river runs through.
constexpr Avenue eastward[] = {
    {2550, RoadKind::Trunk, u"北环路"},         {1900, RoadKind::Secondary, u"学府街"},
    {1250, RoadKind::Main, u"建设路"},          {620, RoadKind::Secondary, u"青年街"},
    {0, RoadKind::Main, u"人民路 Renmin Road"}, {-560, RoadKind::Secondary, u"滨河北路"},
    {-860, RoadKind::Secondary, u"滨河南路"},   {-1450, RoadKind::Main, u"和平街"},
    {-2080, RoadKind::Secondary, u"南园街"},    {-2700, RoadKind::Trunk, u"南环路"}};
constexpr double riverAt = -710;

// What stands in the blocks between them, from the north-west on: houses, Industry, Park, Lake in a park,
// School, Hospital, ~ the river.
constexpr QStringView blocks[] = {u"..S...II", u"P...S..I", u"....L...", u".H....S.", u"........",
                                  u"~~~~~~~~", u"..P...II", u"S.....II", u"....H.I."};
// Names are handed out row by row from the north-west, so each list should be as long as its
// letter is frequent in blocks. Once a list is used up, further blocks of that letter get an empty
// name.
std::map<char16_t, QStringList> blockNames()
{
    return {{u'P', {u"西苑"_s, u"南园"_s}},
            {u'L', {u"东湖公园"_s}},
            {u'S', {u"第一中学"_s, u"临溪学院"_s, u"实验小学 Primary School"_s, u"第三中学"_s}},
            {u'H', {u"人民医院"_s, u"中医院"_s}}};
}

/// A different name for every street.
QString streetName(int number, bool isNorthward)
{
    static const QString first = u"青永安福春花桂梅松竹兰荷柳新长东西南北锦"_s;
    static const QString second = u"云兴华平乐宁园林泉桥井塘湖山门溪庆"_s;
    // 20 first and 17 second characters make 340 pairs. 7 shares no factor with 340, so no pair
    // repeats within 340 numbers; other string lengths need that checked again. Number 3 gives
    // pair 21, index 1 in both strings: 永兴.
    const qsizetype pair = number * 7 % (first.size() * second.size());
    return QString(first[pair % first.size()]) + second[pair / first.size()] +
           (isNorthward  ? u'巷'
            : number % 3 ? u'街'
                         : u'里');
}

/// Cuts the ground between the avenues into streets.
class Plan
{
public:
    explicit Plan(Town& town) : town(town) {}

    void build()
    {
        std::map<char16_t, QStringList> names = blockNames();
        for (size_t row = 0; row < std::size(blocks); ++row) {
            for (size_t column = 0; column + 1 < std::size(northward); ++column) {
                const char16_t use = blocks[row][qsizetype(column)].unicode();
                const QString name = names[use].isEmpty() ? QString() : names[use].takeFirst();
                // y grows northward, so top() is the southern edge. The avenues lie at whole
                // metres, which makes right() and bottom(), sums of position and size, exactly
                // equal to the next avenue's position; the keys of crossings rely on that.
                const QRectF block(northward[column].at, eastward[row + 1].at,
                                   northward[column + 1].at - northward[column].at,
                                   eastward[row].at - eastward[row + 1].at);
                if (use != u'~')
                    buildBlock(block, use, name);
            }
        }
        // Avenues come after all the blocks, because only then is crossings complete.
        for (const Avenue& avenue : northward)
            buildAvenue(avenue, true);
        for (const Avenue& avenue : eastward)
            buildAvenue(avenue, false);
    }

private:
    /// Sides have points in between, to bend with the roads.
    static QPolygonF ground(const QRectF& area)
    {
        // A polygon made from a rectangle repeats its first corner at the end, so corners[side +
        // 1] exists for the fourth side too. Each side leaves its last point to the next one, 32
        // points in all.
        const QPolygonF corners(area);
        QPolygonF shape;
        for (int side = 0; side < 4; ++side) {
            for (int i = 0; i < 8; ++i) {
                const QPointF point = corners[side] + (corners[side + 1] - corners[side]) * i / 8;
                shape.append(bent(point.x(), point.y()));
            }
        }
        return shape;
    }

    void buildBlock(const QRectF& block, char16_t use, const QString& name)
    {
        const QPointF middle = bent(block.center().x(), block.center().y());
        QRectF kept; // free of streets
        if (use == u'P' || use == u'L') {
            town.grounds.push_back({GroundKind::Park, name, ground(block)});
            town.places.push_back({PlaceKind::Park, name, middle});
            if (use == u'L')
                town.grounds.push_back({GroundKind::Water, u"东湖"_s, lake(middle)});
            return;
        }
        if (use == u'I')
            town.grounds.push_back({GroundKind::Industry, {}, ground(block)});
        if (use == u'S' || use == u'H') {
            // In a block of 900 by 650 m this keeps 405 by 325 m around the middle.
            kept = QRectF(block.left() + block.width() * 0.28, block.top() + block.height() * 0.25,
                          block.width() * 0.45, block.height() * 0.5);
            town.grounds.push_back({GroundKind::School, name, ground(kept)});
            town.places.push_back({use == u'S' ? PlaceKind::School : PlaceKind::Hospital, name, middle});
        }

        // Industry has wide, fixed spacing and makes no draw here; other blocks get 190 to 249 m.
        const double spacing = use == u'I' ? 330 : 190 + random.bounded(60);
        const std::vector<double> x = cut(block.left(), block.right(), spacing);
        const std::vector<double> y = cut(block.top(), block.bottom(), spacing);
        // The first and last cuts are the avenues themselves, so streets run only along those in
        // between.
        for (size_t i = 1; i + 1 < x.size(); ++i)
            buildStreet(x[i], y, kept, true);
        for (size_t i = 1; i + 1 < y.size(); ++i)
            buildStreet(y[i], x, kept, false);
        if (use == u'I')
            return;
        for (size_t i = 0; i + 1 < x.size(); ++i) {
            for (size_t k = 0; k + 1 < y.size(); ++k) {
                // A lane leads into each piece of ground from one of its sides.
                const QPointF corner(x[i], y[k]);
                const QPointF size(x[i + 1] - x[i], y[k + 1] - y[k]);
                const double side = 0.35 + random.generateDouble() * 0.3;
                const double depth = 0.5 + random.generateDouble() * 0.3;
                const bool isUpward = random.bounded(2) == 0;
                const QPointF from =
                    corner + (isUpward ? QPointF(size.x() * side, 0) : QPointF(0, size.y() * side));
                const QPointF to =
                    from + (isUpward ? QPointF(0, size.y() * depth) : QPointF(size.x() * depth, 0));
                // The lane's inner end decides. The draws are made before this test, so a skipped
                // lane doesn't shift the later ones.
                if (!kept.contains(to))
                    town.addRoad(RoadKind::Lane, {}, {bent(from.x(), from.y()), bent(to.x(), to.y())});
            }
        }
    }

    QPolygonF lake(QPointF middle)
    {
        QPolygonF shore;
        for (int i = 0; i < 9; ++i) {
            const double angle = 2 * M_PI * i / 9;
            const double reach = 0.8 + random.generateDouble() * 0.35;
            // Nine points on an ellipse, each moved to between 0.8 and 1.15 of its distance;
            // middle is already bent, so they are not bent again.
            shore.append(middle + QPointF(290 * std::cos(angle), 170 * std::sin(angle)) * reach);
        }
        shore.append(shore.first());
        return curve(shore, 20);
    }

    std::vector<double> cut(double from, double to, double spacing)
    {
        std::vector<double> cuts{from};
        const int parts = std::max(1, int(std::round((to - from) / spacing)));
        // Each inner cut strays by at most a fifth of a part, so the cuts stay in rising order.
        // 900 m at spacing 240 makes 4 parts of 225 m, with cuts up to 45 m off.
        for (int i = 1; i < parts; ++i)
            cuts.push_back(from + (to - from) * (i + (random.generateDouble() - 0.5) * 0.4) / parts);
        // Added unchanged, as buildStreet compares the ends for equality.
        cuts.push_back(to);
        return cuts;
    }

    /// A street through a block, with a gap here and there.
    void buildStreet(double at, const std::vector<double>& along, const QRectF& kept, bool isNorthward)
    {
        const QString name = streetName(streets++, isNorthward);
        const auto point = [&](double where) { return isNorthward ? bent(at, where) : bent(where, at); };
        QPolygonF street;
        for (size_t i = 0; i + 1 < along.size(); ++i) {
            const double middle = (along[i] + along[i + 1]) / 2;
            if (random.bounded(100) < 14 ||
                kept.contains(isNorthward ? QPointF(at, middle) : QPointF(middle, at))) {
                // Ends the run so far and starts a new one, so a street with a gap becomes several
                // roads of the same name. With two gaps in a row the line is empty, and addRoad
                // ignores it.
                town.addRoad(RoadKind::Street, name, std::exchange(street, {}));
                continue;
            }
            if (street.isEmpty())
                street.append(point(along[i]));
            street.append(point(along[i + 1]));
            // The avenues at both ends get a crossing.
            for (const double end : {along[i], along[i + 1]}) {
                // A northward street ends at an eastward avenue, hence the negated direction in
                // the key. An end lost to a gap gets no crossing.
                if (end == along.front() || end == along.back())
                    crossings[{!isNorthward, end}].insert(at);
            }
        }
        town.addRoad(RoadKind::Street, name, street);
    }

    void buildAvenue(const Avenue& avenue, bool isNorthward)
    {
        // A sorted copy, so the points come out from south to north or west to east. The avenues
        // added below keep it from being empty, which *along.begin() needs.
        std::set<double> along = crossings[{isNorthward, avenue.at}];
        const auto addAll = [&along](const auto& others) {
            for (const Avenue& other : others)
                along.insert(other.at);
        };
        isNorthward ? addAll(eastward) : addAll(northward);

        QPolygonF line;
        double before = *along.begin();
        // A secondary avenue stops at -860 and goes on at -560 as a second road, so no route
        // crosses the river there.
        for (const double where : along) {
            // Only the large ones have a bridge.
            if (isNorthward && avenue.kind == RoadKind::Secondary && before < riverAt && where > riverAt)
                town.addRoad(avenue.kind, avenue.name.toString(), std::exchange(line, {}));
            line.append(isNorthward ? bent(avenue.at, where) : bent(where, avenue.at));
            before = where;
        }
        town.addRoad(avenue.kind, avenue.name.toString(), line);
    }

    Town& town;
    QRandomGenerator random{20260301};
    int streets = 0;
    std::map<std::pair<bool, double>, std::set<double>>
        crossings; ///< of an avenue: northward?, where it runs
};

} // namespace

QPointF bent(double east, double north)
{
    // 1 at the river and about 0.37 at 2100 m from it, so the widest wave fades towards the
    // northern and southern edges.
    const double nearRiver = std::exp(-std::pow((north - riverAt) / 2100, 2));
    const double x = east + 70 * std::sin(north / 1300);
    const double y = north + 640 * std::sin(east / 2300 + 0.5) * nearRiver + 40 * std::sin(east / 1100);
    constexpr double turn = 0.05;
    // Turns everything anticlockwise by 0.05 radians, about 3 degrees. Plan coordinates must pass
    // through here exactly once: even (0, 0) ends up about 270 m further north.
    return {x * std::cos(turn) - y * std::sin(turn), x * std::sin(turn) + y * std::cos(turn)};
}

void buildTown(Town& town)
{
    // Between a rectangle and an ellipse, frayed.
    QPolygonF outline;
    for (double angle = 0; angle < 2 * M_PI; angle += 0.02) {
        const double reach = 1.03 + 0.03 * std::sin(angle * 5) + 0.015 * std::sin(angle * 13 + 1);
        const auto part = [&](double value) {
            // The power pushes the ellipse towards its corners: 0.71 at 45 degrees becomes 0.86.
            // It is taken of the absolute value, as a negative base would give NaN.
            return reach * std::copysign(std::pow(std::abs(value), 0.45), value);
        };
        outline.append(bent(4150 * part(std::cos(angle)), -75 + 3050 * part(std::sin(angle))));
    }
    // Goes in before the blocks, so that their grounds are painted over it.
    town.grounds.push_back({GroundKind::Town, {}, outline});
    town.places.push_back({PlaceKind::Town, u"临溪市"_s, bent(-900, 250)});
    Plan(town).build();

    // The river comes from the western hills and leaves to the south-east.
    QPolygonF course{{-420000, 260000}, {-230000, 150000}, {-118000, 36000}, {-60000, 9000}, {-40000, 15000},
                     {-26000, 7000},    {-18000, 900},     {-12500, 1400},   {-9000, 300},   {-6900, -1150}};
    // Only these nine points are plan coordinates and need bending; the others are given as they
    // really lie.
    for (double east = -4800; east <= 4800; east += 1200)
        course.append(bent(east, riverAt));
    course << QPointF(6400, -900) << QPointF(8200, -2500) << QPointF(9400, -5000) << QPointF(12800, -7600)
           << QPointF(19000, -8200) << QPointF(28000, -12500) << QPointF(42000, -21000)
           << QPointF(60000, -24000) << QPointF(118000, -52000) << QPointF(260000, -130000)
           << QPointF(420000, -330000);
    // Where points are far apart, the limit of 48 pieces in curve outweighs the step: the first
    // gap, about 220 km, gets pieces of some 4.6 km.
    town.river = curve(course, 90);
}

} // namespace demo

/*
 * Builds the country around the town: villages with their streets, the roads and the railway
 * between them, places along the way, and a coarse grid of far cities joined by motorways.
 * Coordinates are metres from the middle of the town, x to the east and y to the north.
 * buildCountry() runs the steps in a fixed order on one seeded random generator, and each step
 * appends to the lists in the Town. Roads meet because they are given the very same points,
 * through village() or the fields of an Interchange.
 */
#include <cmath>

#include <QRandomGenerator>

#include "demo/town/town.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

struct Village
{
    QStringView name;
    QPointF centre;
    int streets; ///< each way
};
// The order of this table counts: the villages draw from one generator in turn, so a new entry
// changes the shape of those after it and of the far cities. Names need at least two characters,
// because streets and petrol stations are named after the first two.
const Village villages[] = {
    {u"石桥镇", {-7300, -2300}, 5},  {u"柳树庄", {-6700, 2300}, 3},   {u"杨家湾", {-3100, 5400}, 3},
    {u"槐树岭", {3000, 5500}, 3},    {u"北岗村", {6200, 1900}, 3},    {u"沙河口", {6300, -4300}, 4},
    {u"小营", {-4700, -5400}, 3},    {u"青田镇", {-12300, 4600}, 5},  {u"白沙镇", {13200, 2600}, 5},
    {u"龙潭村", {10500, -11000}, 3}, {u"上坪村", {-13500, -5200}, 3}, {u"竹溪镇", {300, 11800}, 5},
    {u"大塘镇", {900, -12600}, 5},   {u"梅山村", {-8300, 9300}, 2},   {u"茶亭", {7600, 9800}, 2},
    {u"牛栏冲", {-6400, -10800}, 2}, {u"黄泥坳", {18500, -3800}, 2},  {u"双河口", {-19000, 1200}, 3}};

QPointF village(QStringView name)
{
    for (const Village& known : villages) {
        if (known.name == name)
            return known.centre;
    }
    // A misspelt name in a road stops the program at once, so the road cannot silently lead to a
    // wrong point.
    qFatal("No village %s", qPrintable(name.toString()));
}

void buildVillage(Town& town, const Village& plan, QRandomGenerator& random)
{
    constexpr double spacing = 135;
    // Each village is turned by up to a quarter of a radian, some 14 degrees, either way.
    const double turn = random.generateDouble() * 0.5 - 0.25;
    // Takes a point of the street grid to the map: first to metres, then turned, then moved to the
    // centre. Grid point 0, 0 is thus exactly the centre.
    const auto at = [&](double x, double y) {
        x *= spacing;
        y *= spacing;
        return plan.centre +
               QPointF(x * std::cos(turn) - y * std::sin(turn), x * std::sin(turn) + y * std::cos(turn));
    };
    // Halving drops the remainder, so 5 streets and 4 both give the lines -2 to 2, and 3 and 2
    // both give -1 to 1.
    const int half = plan.streets / 2;
    // The ground reaches beyond the streets. With half = 2 the corners of the grid are 2.83 units
    // out, while the outline's points lie between 3.19 and 4.06 units, or about 430 to 550 m.
    const double reach = half + 0.9;
    QPolygonF outline;
    for (int i = 0; i < 10; ++i) {
        const double angle = 2 * M_PI * i / 10;
        const double radius = reach * (1.1 + random.generateDouble() * 0.3);
        outline.append(at(radius * std::cos(angle), radius * std::sin(angle)));
    }
    // The first point is repeated to close the ring.
    outline.append(outline.first());
    town.grounds.push_back({GroundKind::Town, {}, curve(outline, 40)});

    // Streets meet in the middle of the village, where the country roads come in.
    for (int line = -half; line <= half; ++line) {
        QPolygonF across, along;
        for (int i = -half; i <= half; ++i) {
            across.append(at(i, line));
            along.append(at(line, i));
        }
        // Some side streets lose their last crossing at one end, which makes the grid less
        // regular. The middle line stays whole and draws no random number. At least three points
        // exist, so a cut street still has two.
        const int cut = line == 0 ? 0 : random.bounded(2);
        // The middle street across gets a name of its own and the other parallels share one: 石桥镇
        // has 石桥正街 and 石桥后街, while all its streets the other way are 石桥路.
        const QString name = plan.name.toString().first(2) + (line == 0 ? u"正街"_s : u"后街"_s);
        town.addRoad(RoadKind::Street, name, across.sliced(cut));
        town.addRoad(RoadKind::Street, plan.name.toString().first(2) + u"路"_s,
                     along.sliced(0, along.size() - cut));
    }
    town.places.push_back({PlaceKind::Village, plan.name.toString(), plan.centre});
}

/// Four ramps join two roads that cross without a crossing. Both must lead through the points given.
struct Interchange
{
    QPointF west, east;   ///< on the one road
    QPointF south, north; ///< on the other

    void build(Town& town) const
    {
        const QPointF middle = (west + east + south + north) / 4;
        // Each end of the one road is joined to each end of the other. The weights 0.32, 0.32 and
        // 0.36 add up to 1 and draw the ramp towards the middle: from 50, -7660 to 420, -8000
        // around the middle 455, -7635 it passes 314, -7760 and not the midpoint 235, -7830.
        for (const QPointF& from : {west, east}) {
            for (const QPointF& to : {south, north})
                town.addRoad(RoadKind::Secondary, {},
                             curve({from, (from + to) * 0.32 + middle * 0.36, to}, 50));
        }
    }
};

void buildRoads(Town& town)
{
    // The four points are used again in the roads below, so moving one here moves road and ramps
    // together. In the eastern one the names are mere labels: west and east lie on the motorway,
    // which runs north there.
    const Interchange southern{{50, -7660}, {950, -7620}, {420, -8000}, {400, -7260}};
    const Interchange eastern{{9480, 250}, {9560, 1150}, {9900, 720}, {9120, 680}};
    southern.build(town);
    eastern.build(town);

    const auto country = [&town](RoadKind kind, const QString& name, const QString& number,
                                 const QPolygonF& line) {
        town.addRoad(kind, name, curve(line, 140), number);
    };
    // The motorway runs through west and east of both interchanges. Its ends at 120 km either way
    // are exactly where buildRegion() puts the neighbouring cities, so the two must change
    // together.
    country(RoadKind::Motorway, u"临宁高速"_s, u"G91"_s,
            {{-120000, 0},
             {-60000, -17000},
             {-28000, -12000},
             {-14000, -9600},
             {-5000, -8100},
             southern.west,
             southern.east,
             {5200, -7900},
             {8400, -4700},
             eastern.west,
             eastern.east,
             {9900, 6000},
             {15000, 14000},
             {32000, 20000},
             {60000, 14000},
             {120000, 0}});
    // This road and the next are the northern and southern halves of one route and share its
    // number; the same holds for the two after them, to the east and west. Points in the town pass
    // through bent(), those further out are given directly.
    country(RoadKind::Trunk, u"临竹公路"_s, u"S108"_s,
            {bent(0, 2550),
             {150, 5200},
             {-350, 8300},
             village(u"竹溪镇"),
             {1600, 18000},
             {-2500, 32000},
             {1000, 58000},
             {0, 120000}});
    // Coming from the town, the road meets the north point of the interchange first and then the
    // south point, the reverse of how the fields are declared.
    country(RoadKind::Trunk, u"临塘公路"_s, u"S108"_s,
            {bent(0, -2700),
             {350, -5000},
             southern.north,
             southern.south,
             village(u"大塘镇"),
             {-1500, -21000},
             {2000, -38000},
             {0, -120000}});
    country(RoadKind::Trunk, u"临白公路"_s, u"S215"_s,
            {bent(3600, 0),
             {6300, 250},
             eastern.north,
             eastern.south,
             village(u"白沙镇"),
             {21000, 1800},
             {38000, 6000},
             {120000, 0}});
    country(RoadKind::Trunk, u"临石公路"_s, u"S215"_s,
            {bent(-3600, 0),
             {-5400, -1200},
             village(u"石桥镇"),
             village(u"上坪村"),
             {-26000, -4000},
             {-40000, -8000},
             {-120000, 0}});

    // Lesser roads end at villages instead of the edge of the country. Where the village lies on a
    // larger road too, both get the same centre and so meet.
    const auto lesser = [&](const QString& name, const QString& number, const QPolygonF& line) {
        country(RoadKind::Secondary, name, number, line);
    };
    lesser(u"柳青公路"_s, u"X032"_s,
           {bent(-3600, 2550),
            {-5200, 2500},
            village(u"柳树庄"),
            {-9500, 3000},
            village(u"青田镇"),
            village(u"双河口")});
    lesser(u"沙龙公路"_s, u"X047"_s,
           {bent(3600, -2700), {4900, -3400}, village(u"沙河口"), {6900, -7000}, village(u"龙潭村")});
    lesser(u"槐茶公路"_s, u"X051"_s,
           {bent(1750, 2550),
            {2300, 4000},
            village(u"槐树岭"),
            {5600, 7400},
            village(u"茶亭"),
            {10500, 7000},
            village(u"白沙镇")});
    lesser(u"杨梅公路"_s, u"X018"_s,
           {bent(-1750, 2550),
            {-2300, 4200},
            village(u"杨家湾"),
            {-5800, 7800},
            village(u"梅山村"),
            {-4000, 11500},
            village(u"竹溪镇")});
    lesser(u"北岗路"_s, {}, {bent(3600, 1250), {5000, 1900}, village(u"北岗村")});
    lesser(u"小牛公路"_s, u"X029"_s,
           {bent(-3600, -2700),
            {-4300, -4000},
            village(u"小营"),
            {-6000, -8000},
            village(u"牛栏冲"),
            {-2500, -12400},
            village(u"大塘镇")});
    lesser(u"黄泥路"_s, {}, {village(u"白沙镇"), {15500, -800}, village(u"黄泥坳")});

    town.railways.push_back(curve({{-118000, 22000},
                                   {-60000, -3000},
                                   {-24000, -7500},
                                   {-9000, -4300},
                                   {-3400, -3250},
                                   {300, -3200},
                                   {3800, -2950},
                                   {7000, -1900},
                                   {11500, -600},
                                   {20000, 4800},
                                   {60000, 26000},
                                   {118000, 31000}},
                                  150));
}

/// What stands along the roads, beyond parks and schools.
void buildPlaces(Town& town)
{
    const auto add = [&town](PlaceKind kind, const QString& name, QPointF position) {
        town.places.push_back({kind, name, position});
    };
    const auto petrol = [&](const QString& name, QPointF position) {
        add(PlaceKind::PetrolStation, name, position);
    };
    // alarmRecord() writes this station's name into its alarms as a text of its own, so a new name
    // here has to be repeated there.
    petrol(u"建设加油站"_s, bent(-1450, 1290));
    petrol(u"北门加油站"_s, {420, 3900});
    petrol(u"城西加油站"_s, bent(-3640, -1000));
    petrol(u"和平加油站"_s, bent(1100, -1420));
    petrol(u"东环加油站"_s, bent(3640, 700));
    petrol(u"人民路加油站 Renmin Rd Petrol"_s, bent(2300, 40));
    petrol(u"工业园加油站"_s, bent(2690, -1900));
    petrol(u"南环加油站"_s, bent(-900, -2740));
    petrol(u"沙河油库 Shahe Oil Depot"_s, {5750, -3900});
    for (const Village& near : villages) {
        // Only the larger villages have a petrol station, 330 m east and 90 m north of the centre.
        // For 石桥镇 at -7300, -2300 that is -6970, -2210.
        if (near.streets >= 4)
            petrol(near.name.toString().first(2) + u"加油站"_s, near.centre + QPointF(330, 90));
    }
    add(PlaceKind::Parking, u"东环停车场"_s, bent(3330, 560));
    add(PlaceKind::Parking, u"西环停车场"_s, bent(-3300, -1250));
    add(PlaceKind::Parking, u"中心广场地下停车场 Central Car Park"_s, bent(160, 200));
    // The station stands beside the railway, which passes 300, -3200, about 70 m away.
    add(PlaceKind::Station, u"临溪站"_s, {280, -3130});
    add(PlaceKind::Station, u"汽车客运站 Coach Station"_s, bent(-260, -2450));
    add(PlaceKind::Market, u"青年街菜市场"_s, bent(-1300, 660));
    add(PlaceKind::Market, u"和平街批发市场"_s, bent(500, -1480));
    add(PlaceKind::Office, u"临溪市政府"_s, bent(300, 1100));
    add(PlaceKind::Office, u"临溪市公安局"_s, bent(-620, 1100));
    add(PlaceKind::Depot, u"南郊物流园 Logistics Park"_s, bent(3100, -1700));
    add(PlaceKind::Depot, u"东郊工业园"_s, bent(3100, 2200));
    add(PlaceKind::Depot, u"车队总场"_s, bent(2900, 1500));
}

/// Cities some 120 km apart and motorways between them, for whoever looks at the whole country.
void buildRegion(Town& town, QRandomGenerator& random)
{
    constexpr double spacing = 120000;
    constexpr int columns = 16, rows = 10;
    // The town takes the place of column 9, row 3 in the grid, which leaves nine columns to its
    // west and six to its east, three rows to its south and six to its north.
    const QPoint home(9, 3);
    const QString first = u"安宁长兴永龙云清平桂梅石南新丰东阳江高凤"_s;
    const QString second = u"州川山阳江城岭源水安宁泉"_s;
    const auto isHome = [&](int x, int y) { return QPoint(x, y) == home; };

    // Neighbours of the town lie where its roads end.
    QPointF cities[columns][rows];
    for (int x = 0; x < columns; ++x) {
        for (int y = 0; y < rows; ++y) {
            const QPoint way = QPoint(x, y) - home;
            cities[x][y] = QPointF(way) * spacing;
            // The four direct neighbours stay exactly 120 km away, where the roads of the town
            // end. All others are shifted by up to 45 km along each axis, so that the grid does
            // not show.
            if (way.manhattanLength() > 1)
                cities[x][y] += QPointF(random.bounded(90000) - 45000, random.bounded(90000) - 45000);
        }
    }
    const auto join = [&](QPointF from, QPointF to, const QString& number) {
        const QPointF way = to - from;
        // The offset is at right angles to the way and at most 0.15 of its length, so 18 km on 120
        // km. The road swings to one side at a third of the way and by 0.6 of that to the other
        // side further on.
        const QPointF aside = QPointF(-way.y(), way.x()) * (random.generateDouble() * 0.3 - 0.15);
        // About one road in five is left out. The offset was drawn before this, so a missing road
        // takes as many random numbers as a built one.
        if (random.bounded(5) > 0)
            town.farRoads.push_back(
                {RoadKind::Motorway,
                 {},
                 number,
                 {},
                 curve({from, from + way * 0.33 + aside, from + way * 0.7 - aside * 0.6, to}, 3000)});
    };
    for (int x = 0; x < columns; ++x) {
        for (int y = 0; y < rows; ++y) {
            // Each city is joined only to the next column and the next row, so no pair is joined
            // twice. Roads to the town itself are skipped, because buildRoads() has already drawn
            // them. Rows get the numbers 60 to 96 in steps of 4 and columns 21 to 51 in steps of
            // 2, which never clash with each other or with G91.
            if (x + 1 < columns && !isHome(x, y) && !isHome(x + 1, y))
                join(cities[x][y], cities[x + 1][y], u"G%1"_s.arg(60 + y * 4));
            if (y + 1 < rows && !isHome(x, y) && !isHome(x, y + 1))
                join(cities[x][y], cities[x][y + 1], u"G%1"_s.arg(21 + x * 2));
            // The town is drawn in detail elsewhere and must not get the outline and name of a far
            // city as well.
            if (isHome(x, y))
                continue;
            QPolygonF outline;
            for (int i = 0; i < 12; ++i) {
                const double angle = 2 * M_PI * i / 12;
                // Each of the twelve corners has a radius of its own between 3.5 and 7 km.
                outline.append(cities[x][y] +
                               (3500 + random.bounded(3500)) * QPointF(std::cos(angle), std::sin(angle)));
            }
            outline.append(outline.first());
            town.grounds.push_back({GroundKind::Town, {}, curve(outline, 500)});
            // There are 20 first and 12 second characters, so 240 pairs. As 7 shares no factor
            // with 240, the 160 places of the grid get different names. Column 8, row 3 gives 83 *
            // 7 = 581, and 581 % 240 = 101: first[1] and second[5] make 宁城市.
            const int pair = (x * rows + y) * 7 % int(first.size() * second.size());
            town.places.push_back(
                {PlaceKind::City, QString(first[pair % first.size()]) + second[pair / first.size()] + u"市"_s,
                 cities[x][y]});
        }
    }
}

} // namespace

void buildCountry(Town& town)
{
    // The fixed seed gives the same country on each run. Villages and region share the generator,
    // so an added draw in buildVillage() also moves the far cities; roads and places draw nothing.
    QRandomGenerator random(77);
    for (const Village& plan : villages)
        buildVillage(town, plan, random);
    buildRoads(town);
    buildPlaces(town);
    buildRegion(town, random);
}

} // namespace demo

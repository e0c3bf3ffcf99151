/*
 * Converts between degrees, Mercator metres and the town's own metres, and keeps the road network
 * that addresses are read from. Roads enter through addRoad, which joins them at shared nodes and
 * files named pieces by square; findDoors then ties places to nodes, and address searches the
 * squares around a position. Nodes and roads are referred to by index, so both vectors may only
 * grow at the end.
 */
#include "demo/town/town.h"

#include <cmath>
#include <limits>

namespace demo {

using namespace Qt::StringLiterals;

namespace {

constexpr double earthRadius = 6378137;
constexpr double centreLng = 113.25;
constexpr double centreLat = 25.35;
constexpr double square = 300; ///< side of the squares by which addresses are found

double mercatorY(double lat)
{
    return earthRadius * std::log(std::tan(M_PI / 4 + lat * M_PI / 360));
}

QPointF centre()
{
    static const QPointF mercator(earthRadius * centreLng * M_PI / 180, mercatorY(centreLat));
    return mercator;
}

double distance(QPointF a, QPointF b)
{
    return std::hypot(a.x() - b.x(), a.y() - b.y());
}

QPoint squareOf(QPointF position)
{
    // Rounding down keeps squares equally wide across zero: x = -10 lies in square -1, where a
    // plain cast would put it in 0 together with x = 10.
    return {int(std::floor(position.x() / square)), int(std::floor(position.y() / square))};
}

} // namespace

const double Plane::mercatorMetres = 1 / std::cos(centreLat * M_PI / 180);

QPointF Plane::toMercator(QPointF position)
{
    return position * mercatorMetres + centre();
}

QPointF Plane::fromMercator(QPointF mercator)
{
    return (mercator - centre()) / mercatorMetres;
}

QPointF Plane::fromDegrees(double lng, double lat)
{
    return fromMercator({earthRadius * lng * M_PI / 180, mercatorY(lat)});
}

QPointF Plane::toDegrees(QPointF position)
{
    const QPointF mercator = toMercator(position);
    return {mercator.x() / earthRadius * 180 / M_PI,
            (2 * std::atan(std::exp(mercator.y() / earthRadius)) - M_PI / 2) * 180 / M_PI};
}

// A Catmull-Rom spline: it passes through each given point, and the end points double as their own
// missing neighbours. There must be at least one point.
QPolygonF curve(const QPolygonF& points, double step)
{
    QPolygonF line{points.first()};
    for (int i = 0; i + 1 < points.size(); ++i) {
        const QPointF a = points[std::max(0, i - 1)];
        const QPointF b = points[i];
        const QPointF c = points[i + 1];
        const QPointF d = points[std::min(int(points.size()) - 1, i + 2)];
        // A gap of 300 m with step 90 gives 3 pieces: two calculated points, then c itself.
        const int pieces = std::clamp(int(distance(b, c) / step), 1, 48);
        for (int k = 1; k < pieces; ++k) {
            const double t = double(k) / pieces;
            line.append(0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t +
                               (3 * b - a - 3 * c + d) * t * t * t));
        }
        line.append(c);
    }
    return line;
}

const Town& Town::instance()
{
    static const Town town = [] {
        Town built;
        buildTown(built);
        buildCountry(built);
        // Needs the finished nodes and places, so it comes last.
        built.findDoors();
        return built;
    }();
    return town;
}

int Town::node(QPointF position)
{
    // A missing key is created with 0, hence numbers are stored one higher. Points that round to
    // the same metre share a node, which keeps the position that came first.
    int& number = nodeAt[position.toPoint()]; // from 1
    if (number == 0) {
        nodes.push_back(position);
        number = int(nodes.size());
    }
    return number - 1;
}

void Town::addRoad(RoadKind kind, const QString& name, const QPolygonF& line, const QString& number)
{
    if (line.size() < 2)
        return;
    Road road{kind, name, number, {}, line};
    if (kind != RoadKind::Lane) {
        for (const QPointF& point : line)
            road.nodes.push_back(node(point));
    }
    if (!name.isEmpty()) {
        // roads.size() is the index this road is about to get, so this has to precede the
        // push_back. Each piece is filed once, under the square of its midpoint.
        for (int i = 0; i + 1 < line.size(); ++i)
            nearby.insert(squareOf((line[i] + line[i + 1]) / 2), {int(roads.size()), i});
    }
    roads.push_back(std::move(road));
}

void Town::findDoors()
{
    for (Place& place : places) {
        double least = std::numeric_limits<double>::max();
        for (int i = 0; i < int(nodes.size()); ++i) {
            const double way = distance(nodes[size_t(i)], place.position);
            if (way < least) {
                least = way;
                place.node = i;
            }
        }
    }
}

QString Town::address(QPointF position) const
{
    const Road* road = nullptr;
    // Roads 300 m away or more never win.
    double least = square;
    double along = 0;
    const QPoint middle = squareOf(position);
    for (int x = -1; x <= 1; ++x) {
        for (int y = -1; y <= 1; ++y) {
            const auto [begin, end] = nearby.equal_range(middle + QPoint(x, y));
            for (auto piece = begin; piece != end; ++piece) {
                const QPolygonF& line = roads[size_t(piece->first)].line;
                const QPointF from = line[piece->second], way = line[piece->second + 1] - from;
                const double share = std::clamp(
                    QPointF::dotProduct(position - from, way) / QPointF::dotProduct(way, way), 0.0, 1.0);
                const double away = distance(position, from + share * way);
                if (away < least) {
                    least = away;
                    road = &roads[size_t(piece->first)];
                    // Each piece counts 100, whatever its length, which makes 25 house numbers:
                    // halfway along piece 2 gives 250 and number 63.
                    along = (piece->second + share) * 100;
                }
            }
        }
    }
    if (!road)
        return {};

    const Place* settlement = nullptr;
    for (const Place& place : places) {
        const bool isSettlement = place.kind == PlaceKind::Town || place.kind == PlaceKind::Village;
        // The town reaches further than a village.
        const auto away = [&](const Place& from) {
            // At 4000 m from the town and 600 m from a village the town wins, with 500 against
            // 600.
            return distance(position, from.position) - (from.kind == PlaceKind::Town ? 3500 : 0);
        };
        if (isSettlement && (!settlement || away(place) < away(*settlement)))
            settlement = &place;
    }
    QString text = u"临溪市"_s;
    if (settlement && settlement->kind == PlaceKind::Village)
        text += settlement->name;
    text += road->name.section(u' ', 0, 0);
    // Motorway and Trunk stand before Main in RoadKind and get no number, so the order of that
    // enum matters.
    return road->kind >= RoadKind::Main ? text + QString::number(1 + int(along / 4)) + u'号' : text;
}

} // namespace demo

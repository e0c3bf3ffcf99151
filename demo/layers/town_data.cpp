/*
 * Writes the data of the map's layers into a folder: features as GeoJSON, a grid of heights, and a
 * drawn aerial photo with the files that place it on the map. writeTownData() builds the texts in
 * memory, writes them in turn and saves the photo last. Positions are metres in the town's plane,
 * x to the east and y to the north, until Plane converts them. The random generators have fixed
 * seeds, so a repeated run gives the same data.
 */
#include "demo/layers/town_data.h"

#include <cmath>

#include <QFile>
#include <QImage>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPainter>
#include <QRandomGenerator>

#include "demo/town/town.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

// Features, in degrees

QJsonArray coordinates(QPointF position)
{
    const QPointF place = Plane::toDegrees(position);
    // A millionth of a degree is about 11 cm from north to south, and the text stays short.
    const auto rounded = [](double degrees) { return std::round(degrees * 1e6) / 1e6; };
    return {rounded(place.x()), rounded(place.y())};
}

QJsonArray coordinates(const QPolygonF& line)
{
    QJsonArray all;
    for (const QPointF& point : line)
        all.append(coordinates(point));
    return all;
}

class Features
{
public:
    void add(const QString& type, const QJsonArray& geometry, const QJsonObject& values)
    {
        // The caller nests the geometry as the type demands: one pair for a Point, a list of pairs
        // for a LineString, a list of rings for a Polygon.
        features.append(
            QJsonObject{{u"type"_s, u"Feature"_s},
                        {u"properties"_s, values},
                        {u"geometry"_s, QJsonObject{{u"type"_s, type}, {u"coordinates"_s, geometry}}}});
    }
    QByteArray toJson() const
    {
        const QJsonObject all{{u"type"_s, u"FeatureCollection"_s}, {u"features"_s, features}};
        return QJsonDocument(all).toJson(QJsonDocument::Compact);
    }

private:
    QJsonArray features;
};

/// What the company delivers where.
QByteArray districts()
{
    // Four limits each way make three columns from west to east and three rows from north to
    // south. Row 1, column 1 is the middle, with kinds[4], shops.
    constexpr double east[] = {-3600, -1750, 900, 3600}, north[] = {2550, 620, -710, -2700};
    constexpr QStringView kinds[] = {u"homes", u"shops", u"industry", u"homes",   u"shops",
                                     u"homes", u"homes", u"homes",    u"industry"};
    Features all;
    for (size_t row = 0; row < 3; ++row) {
        for (size_t column = 0; column < 3; ++column) {
            // A polygon made from a rectangle repeats its first corner as a fifth, so corners[side
            // + 1] exists for side 3 too.
            const QPolygonF corners(
                QRectF(QPointF(east[column], north[row]), QPointF(east[column + 1], north[row + 1])));
            QPolygonF border;
            for (int side = 0; side < 4; ++side) {
                // Each side is cut into 20 pieces because bent() is applied to single points; with
                // the corners alone the sides would stay straight.
                for (int i = 0; i < 20; ++i) {
                    const QPointF point = corners[side] + (corners[side + 1] - corners[side]) * i / 20;
                    border.append(bent(point.x(), point.y()));
                }
            }
            // GeoJSON wants a ring to end where it begins: 80 points and the first again.
            border.append(border.first());
            QJsonArray rings;
            rings.append(coordinates(border));
            all.add(u"Polygon"_s, rings, {{u"kind"_s, kinds[3 * row + column].toString()}});
        }
    }
    return all.toJson();
}

QByteArray oneWayStreets()
{
    Features all;
    // Counts only streets with more than two points, as && stops before the increment for other
    // roads. Numbers 3, 6, 9 and so on are taken; odd ones run along the line, even ones against
    // it.
    int number = 0;
    for (const Road& road : Town::instance().roads) {
        if (road.kind == RoadKind::Street && road.line.size() > 2 && ++number % 3 == 0)
            all.add(u"LineString"_s, coordinates(road.line),
                    {{u"name"_s, road.name}, {u"way"_s, number % 2 ? u"along"_s : u"against"_s}});
    }
    return all.toJson();
}

/// Most of them at crossings of large roads.
QByteArray accidents()
{
    const Town& town = Town::instance();
    QRandomGenerator random(11);
    Features all;
    for (const Road& road : town.roads) {
        const int many = road.kind == RoadKind::Trunk ? 5 : road.kind == RoadKind::Main ? 3 : 0;
        // A node where roads cross is visited once for each of them, so its accidents add up: two
        // trunk roads can bring 10. Smaller roads have many = 0 and add none.
        for (const int node : road.nodes) {
            const QPointF place = town.nodes[size_t(node)];
            if (std::hypot(place.x(), place.y()) > 5000)
                continue;
            for (int i = random.bounded(many + 1); i > 0; --i) {
                const QPointF beside(random.bounded(80.0) - 40, random.bounded(80.0) - 40);
                all.add(u"Point"_s, coordinates(place + beside), {{u"injured"_s, random.bounded(4)}});
            }
        }
    }
    return all.toJson();
}

QByteArray customers()
{
    const Town& town = Town::instance();
    QRandomGenerator random(12);
    Features all;
    for (const Road& road : town.roads) {
        // bounded(3) is 0 for one street in three, and only those go on.
        if (road.kind != RoadKind::Street || random.bounded(3))
            continue;
        const QPointF place = road.line[random.bounded(int(road.line.size()))];
        if (std::hypot(place.x(), place.y()) < 25000)
            all.add(u"Point"_s, coordinates(place), {{u"street"_s, road.name}});
    }
    return all.toJson();
}

// Grids

/// Metres above the sea: flat by the river, where the town lies, and hills around.
double heightAt(QPointF position)
{
    const double east = position.x() / 1000, north = position.y() / 1000;
    const double away = std::hypot(east, north * 1.2);
    // Two soft steps multiplied: the first rises around 13 km from the centre, the second falls
    // around 24. The product is about 0.003 in the centre, 0.5 at 13 km and 0.9 at 18.
    const double hills = 1 / (1 + std::exp(-(away - 13) / 2.2)) / (1 + std::exp((away - 24) / 1.1));
    double ridges = 0, size = 1;
    for (const double wave : {5.3, 2.9, 1.6, 0.8}) {
        const double slope = std::sin(east / wave + 2 * std::sin(north / wave / 1.7)) *
                             std::cos(north / wave - std::sin(east / wave / 2.1));
        // The slope lies between -1 and 1; taking its absolute value makes sharp crests where it
        // crosses zero. Each finer wave weighs 0.45 of the one before, so the sum stays below 1.75
        // and the height between 60 and 793 m.
        ridges += size * (1 - std::abs(slope));
        size *= 0.45;
    }
    return 60 + 420 * hills * ridges;
}

/// Rows of numbers that every program for maps reads.
QByteArray hills()
{
    constexpr int columns = 420, rows = 380;
    constexpr double cell = 0.0015; // degrees
    const QPointF middle = Plane::toDegrees({0, 0});
    const QPointF corner(middle.x() - columns * cell / 2, middle.y() - rows * cell / 2);
    QByteArray grid =
        u"ncols %1\nnrows %2\nxllcorner %3\nyllcorner %4\ncellsize %5\nNODATA_value -9999\n"_s.arg(columns)
            .arg(rows)
            .arg(corner.x(), 0, 'f', 6)
            .arg(corner.y(), 0, 'f', 6)
            .arg(cell)
            .toLatin1();
    // The format starts with the northernmost row, while its corner is the south-western one, so
    // rows are counted down.
    for (int row = rows - 1; row >= 0; --row) {
        for (int column = 0; column < columns; ++column) {
            // Half a cell is added because a value belongs to the middle of its cell.
            const QPointF place = corner + QPointF(column + 0.5, row + 0.5) * cell;
            grid += QByteArray::number(qRound(heightAt(Plane::fromDegrees(place.x(), place.y())))) + ' ';
        }
        grid += '\n';
    }
    return grid;
}

/// From the air: a part of the town, seen from an aeroplane that didn't fly straight north.
struct Photo
{
    QSize size{1400, 1000};
    double pixel = 0.6; ///< metres
    double turn = 12;   ///< degrees
    QPointF middle = bent(2200, -1500);

    // A point goes through these steps from the last to the first: the photo's middle moves to 0,
    // pixels become metres with y turned upwards, then come rotation and shift. Pixel (701, 500)
    // lies 0.587 m east and 0.125 m north of the middle. draw() and place() both use this, which
    // keeps picture and position in agreement.
    QTransform fromPixels() const
    {
        QTransform place = QTransform::fromTranslate(middle.x(), middle.y());
        place.rotate(turn);
        place.scale(pixel, -pixel);
        place.translate(-size.width() / 2.0, -size.height() / 2.0);
        return place;
    }

    QImage draw() const
    {
        QImage photo(size, QImage::Format_RGB32);
        QRandomGenerator random(13);
        QPainter painter(&photo);
        painter.setRenderHint(QPainter::Antialiasing);
        // A new QImage has undefined content, so the whole area is filled first.
        painter.fillRect(photo.rect(), QColor(0x7d8468));
        painter.setPen(Qt::NoPen);
        const auto somewhere = [&] {
            return QPointF(random.bounded(size.width()), random.bounded(size.height()));
        };
        for (int i = 0; i < 900; ++i) { // grass and bare earth
            painter.setBrush(QColor::fromHsv(60 + random.bounded(40), 60, 100 + random.bounded(50), 60));
            painter.drawEllipse(somewhere(), 10 + random.bounded(50), 10 + random.bounded(30));
        }
        const QTransform toPixels = fromPixels().inverted();
        // From here on the painter takes metres in the plane, for sizes and pen widths too: a lane
        // of 5 m becomes about 8 pixels wide.
        painter.setTransform(toPixels);
        // Roofs stand in rows, each with its shadow in the north-west.
        for (double x = middle.x() - 600; x < middle.x() + 600; x += 34) {
            // The turned photo reaches 473 m east and west of its middle and 381 m north and
            // south, so these rows cover its corners too. Roofs of at most 27 by 17 m leave gaps
            // in steps of 34 by 26.
            for (double y = middle.y() - 500; y < middle.y() + 500; y += 26) {
                if (random.bounded(5) == 0)
                    continue;
                const QRectF roof(x, y, 16 + random.bounded(12), 11 + random.bounded(7));
                painter.setBrush(QColor(0, 0, 0, 110));
                painter.drawRect(roof.translated(-3, 3));
                painter.setBrush(QColor::fromHsv(random.bounded(3) ? 15 : 210, random.bounded(90),
                                                 130 + random.bounded(80)));
                painter.drawRect(roof);
            }
        }
        painter.setBrush(Qt::NoBrush);
        // Small roads come first, so that larger ones lie over them.
        for (const auto& [kind, width] : {std::pair(RoadKind::Lane, 5),
                                          {RoadKind::Street, 9},
                                          {RoadKind::Secondary, 15},
                                          {RoadKind::Main, 22},
                                          {RoadKind::Trunk, 28}}) {
            // All edges of a kind are drawn before its surfaces; otherwise the edge of one road
            // would cut across another at a crossing. The 4 m extra leave 2 m on either side.
            for (const auto& [color, wider] : {std::pair(0xffa09c90, 4.0), {0xff6b6c6d, 0.0}}) {
                painter.setPen(
                    QPen(QColor::fromRgb(color), width + wider, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
                for (const Road& road : Town::instance().roads) {
                    if (road.kind == kind)
                        painter.drawPolyline(road.line);
                }
            }
        }
        // Back to pixels, in which somewhere() and the sizes of the trees are given.
        painter.resetTransform();
        painter.setPen(Qt::NoPen);
        for (int i = 0; i < 1500; ++i) { // trees
            const QPointF tree = somewhere();
            painter.setBrush(QColor(20, 35, 15, 120));
            painter.drawEllipse(tree + QPointF(-3, -3), 5, 5);
            painter.setBrush(QColor::fromHsv(95 + random.bounded(25), 110, 70 + random.bounded(50)));
            painter.drawEllipse(tree, 5, 5);
        }
        return photo;
    }

    /// Where its pixels lie on a map of the web, line by line as such files have it.
    QByteArray place() const
    {
        const QTransform at = fromPixels();
        const auto metres = [](QPointF position) { return Plane::toMercator(position); };
        // The file refers to the middle of the first pixel, hence 0.5. The steps to its right and
        // lower neighbours, measured here, hold for the whole photo.
        const QPointF first = metres(at.map(QPointF(0.5, 0.5)));
        const QPointF right = metres(at.map(QPointF(1.5, 0.5))) - first,
                      down = metres(at.map(QPointF(0.5, 1.5))) - first;
        QByteArray lines;
        // Order of a world file: step to the right, step down, then the position, x before y each
        // time.
        for (const double number : {right.x(), right.y(), down.x(), down.y(), first.x(), first.y()})
            lines += QByteArray::number(number, 'f', 9) + '\n';
        return lines;
    }
};

} // namespace

QString writeTownData(const QString& folder)
{
    const auto write = [&folder](const char* name, const QByteArray& content) {
        QFile file(folder + u'/' + QLatin1StringView(name));
        // QFile buffers what it writes, so a full disk may only show on flush().
        return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.flush();
    };
    const Photo photo;
    const std::pair<const char*, QByteArray> files[] = {
        {"districts.geojson", districts()},
        {"one_way.geojson", oneWayStreets()},
        {"accidents.geojson", accidents()},
        {"customers.geojson", customers()},
        {"hills.asc", hills()},
        {"hills.prj",
         R"(GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137,298.257223563]],)"
         R"(PRIMEM["Greenwich",0],UNIT["Degree",0.0174532925199433]])"},
        {"photo.jgw", photo.place()},
        {"photo.jpg.aux.xml", "<PAMDataset><SRS>EPSG:3857</SRS></PAMDataset>\n"},
    };
    for (const auto& [name, content] : files) {
        if (!write(name, content))
            return QLatin1StringView(name);
    }
    // An empty result means that everything was written; otherwise it is the name of the first
    // file that failed, and those before it remain in the folder.
    return photo.draw().save(folder + u"/photo.jpg"_s, "JPG", 85) ? QString() : u"photo.jpg"_s;
}

} // namespace demo

/*
 * Decides which names a map shows at one scale and where their characters stand. For a view not
 * yet known, a Placement goes through the town kind by kind, turns each candidate into pieces with
 * boxes and hands them to add, which refuses what touches an earlier name. What comes first wins,
 * so the order of calls in run is the order of importance. Names at a point go through placeAt,
 * those along a road or the river through placeAlong and tryAlong, which walk a Path. All
 * coordinates are pixels of the whole map.
 */
#include "demo/map/map_names.h"

#include <list>
#include <mutex>

#include <QFontMetricsF>

namespace demo {

using namespace Qt::StringLiterals;

namespace {

// Indexes the table of styles below; MapName carries the value as a plain int.
enum Style
{
    TownStyle,
    VillageStyle, ///< and trunk roads
    MainStyle,
    StreetStyle,
    WaterStyle,
    ParkStyle,
    SchoolStyle,
    ShieldStyle
};
constexpr QRgb paper = 0xFFF6F7F5;
// One entry for each Style, in the same order: size in pixels, bold, colour, halo and, for the
// last, the frame of a shield.
constexpr NameStyle styles[] = {
    {20, true, 0xFF22303E, paper},  {13, false, 0xFF2D3E50, paper},          {12, false, 0xFF2D3E50, paper},
    {11, false, 0xFF2D3E50, paper}, {14, false, 0xFF2B648C, 0xFFD3E4EF},     {12, false, 0xFF3E6A35, paper},
    {11, false, 0xFF7A553A, paper}, {10, true, 0xFF2D3E50, 0xFFFFFFFF, true}};

double length(QPointF way)
{
    return std::hypot(way.x(), way.y());
}

/// A line on which names stand, measured along itself.
class Path
{
public:
    // Points (0,0), (3,4) and (3,10) give ends of 0, 5 and 11, so ends has one entry per point.
    explicit Path(const QPolygonF& line) : line(line), ends{0}
    {
        for (int i = 1; i < line.size(); ++i)
            ends.push_back(ends.back() + demo::length(line[i] - line[i - 1]));
    }

    double length() const { return ends.back(); }
    QPointF at(double along) const
    {
        // Needs two points or more. The search leaves out the first and last end, so even a
        // distance beyond the line gets a piece, whose direction is then continued. With ends 0, 5
        // and 11, a distance of 8 falls into the second piece, (8 - 5) / 6 = half way along it.
        const auto end = std::upper_bound(ends.begin() + 1, ends.end() - 1, along);
        const auto i = end - ends.begin();
        const double piece = *end - *(end - 1);
        return line[i - 1] + (line[i] - line[i - 1]) * (piece > 0 ? (along - *(end - 1)) / piece : 0);
    }

private:
    QPolygonF line;
    std::vector<double> ends; ///< distance of each point from the first
};

/// Places names one after the other where there is room.
class Placement
{
public:
    explicit Placement(const MapView& view) : view(view), level(view.level()) {}

    // Runs once for each Placement, as it gives its names away at the end.
    std::vector<MapName> run(const Town& town)
    {
        placePlaces(town, PlaceKind::Town, 6.5, level < 11.5 ? VillageStyle : TownStyle);
        placePlaces(town, PlaceKind::City, 7.5, VillageStyle);
        placePlaces(town, PlaceKind::Village, 11.5, VillageStyle);
        // Nobody looks at the far country from near.
        if (level < 14.5)
            placeShields(town.farRoads);
        // Shields come before the names of roads: a name can slide along its road to avoid a
        // shield, while a shield stays at its place or is dropped.
        placeShields(town.roads);
        placeRoads(town, RoadKind::Motorway, 12.5, VillageStyle);
        placeRoads(town, RoadKind::Trunk, 12.5, VillageStyle);
        placeRoads(town, RoadKind::Main, 12.5, MainStyle);
        if (level > 11.5)
            placeAlong(u"清溪河"_s, Path(view.pixels(town.river)), WaterStyle, 24);
        placeGrounds(town, GroundKind::Water, 13.5, WaterStyle);
        placeGrounds(town, GroundKind::Park, 13.5, ParkStyle);
        placeGrounds(town, GroundKind::School, 14.5, SchoolStyle);
        placeRoads(town, RoadKind::Secondary, 13.5, StreetStyle);
        placeRoads(town, RoadKind::Street, 13.5, StreetStyle);
        return std::move(names);
    }

private:
    /// Below the road that leads through a place, as that may be someone's route.
    void placePlaces(const Town& town, PlaceKind kind, double from, Style style)
    {
        // Distance from the place to the top left of its name. Half the size is added below
        // because placeAt wants the centre: a name of 40 by 16 pixels is centred 22 to the right
        // and 15 down.
        const QPointF corner(2, 7);
        for (const Place& place : town.places) {
            if (place.kind == kind && level > from) {
                const QSizeF size = sizeOf(place.name, style);
                placeAt(place.name,
                        view.pixel(place.position) + corner + QPointF(size.width(), size.height()) / 2,
                        style);
            }
        }
    }

    void placeGrounds(const Town& town, GroundKind kind, double from, Style style)
    {
        for (const Ground& ground : town.grounds) {
            if (ground.kind != kind || level < from || ground.name.isEmpty())
                continue;
            // A park's name makes way for its lake.
            const QRectF area = view.pixels(ground.shape).boundingRect();
            if (!placeAt(ground.name, area.center(), style))
                placeAt(ground.name, {area.center().x(), area.top() + area.height() * 0.15}, style);
        }
    }

    void placeRoads(const Town& town, RoadKind kind, double from, Style style)
    {
        for (const Road& road : town.roads) {
            if (road.kind == kind && level > from && !road.name.isEmpty())
                placeAlong(road.name, Path(view.pixels(road.line)), style, style == StreetStyle ? 1 : 3);
        }
    }

    void placeShields(const std::vector<Road>& roads)
    {
        constexpr double apart = 520;
        for (const Road& road : roads) {
            // The level needed depends on the kind of road, so that the far scales show the
            // numbers of motorways alone.
            if (road.number.isEmpty() || level < (road.kind == RoadKind::Motorway ? 8.5
                                                  : road.kind == RoadKind::Trunk  ? 10.5
                                                                                  : 12.5))
                continue;
            const Path path(view.pixels(road.line));
            // The first shield stands 260 pixels along the road, the next ones 520 further each. A
            // road of 1000 pixels gets two, at 260 and 780; one of 260 or less gets none.
            for (double along = apart / 2; along < path.length(); along += apart)
                placeAt(road.number, path.at(along), ShieldStyle);
        }
    }

    static QSizeF sizeOf(const QString& text, Style style)
    {
        const QFontMetricsF metrics(nameStyle(style).font());
        return {metrics.horizontalAdvance(text), metrics.height()};
    }

    // Places the whole text as one level piece with a single box; false when there is no room.
    bool placeAt(const QString& text, QPointF centre, Style style)
    {
        const QSizeF size = sizeOf(text, style);
        return add({{text, centre, 0}}, {QRectF(centre - QPointF(size.width(), size.height()) / 2, size)},
                   style);
    }

    /// Repeats a name along its road, each time sliding to where it fits.
    void placeAlong(const QString& text, const Path& path, Style style, double spacing)
    {
        constexpr double apart = 900;
        // Short streets keep their names for larger scales.
        if (style == StreetStyle && path.length() < 42.0 * double(text.size()))
            return;
        // A road of 2000 pixels gets two names, with middles at 500 and 1500. A slide of 0.14
        // moves one by 140 pixels; as no slide exceeds 0.4, each repeat stays in its own part of
        // the road.
        const int times = std::max(1, int(path.length() / apart));
        for (int i = 0; i < times; ++i) {
            for (const double slide : {0.0, 0.14, -0.14, 0.28, -0.28, 0.4, -0.4}) {
                if (tryAlong(text, path, path.length() * (i + 0.5 + slide) / times, style, spacing))
                    break;
            }
        }
    }

    bool tryAlong(const QString& name, const Path& path, double middle, Style style, double spacing)
    {
        const QFontMetricsF metrics(nameStyle(style).font());
        // On steep roads the characters stand upright from top to bottom; Latin words have no place there.
        const QString chinese = name.section(u' ', 0, 0);
        // Half the length of the name when stacked upright, used to measure the road's direction
        // around the middle before the real width is known.
        const double reach = metrics.height() * double(chinese.size()) / 2;
        if (middle < reach || middle > path.length() - reach)
            return false;
        const QPointF way = path.at(middle + reach) - path.at(middle - reach);
        // Steeper than about 52 degrees.
        const bool isSteep = std::abs(way.y()) > 1.3 * std::abs(way.x());
        const QString text = isSteep ? chinese : name;
        // A line may run from right to left or from bottom to top. Walking it backwards then keeps
        // the text readable from left to right, or from top to bottom.
        const double direction = (isSteep ? way.y() : way.x()) < 0 ? -1 : 1;

        std::vector<double> widths;
        // Starts at minus one gap, as no gap follows the last character: three Chinese characters
        // of 12 with a spacing of 3 need 42 pixels. Characters below U+2E80, such as Latin
        // letters, get no extra spacing unless stacked.
        double total = -spacing;
        for (const QChar character : text) {
            widths.push_back(isSteep ? metrics.ascent() : metrics.horizontalAdvance(character));
            total += widths.back() + (character.unicode() < 0x2E80 && !isSteep ? 0 : spacing);
        }
        // Checked again with the real width, which Latin words can make longer than the first
        // estimate. It keeps every character on the line.
        if (middle < total / 2 || middle > path.length() - total / 2)
            return false;

        std::vector<MapName::Piece> pieces;
        std::vector<QRectF> boxes;
        double along = middle - direction * total / 2;
        for (qsizetype i = 0; i < text.size(); ++i) {
            const double width = widths[size_t(i)];
            const QPointF from = path.at(along);
            const QPointF to = path.at(along + direction * width);
            const double angle = isSteep ? 0 : std::atan2(to.y() - from.y(), to.x() - from.x()) * 180 / M_PI;
            // A sharp bend between two neighbours would tear the name apart; the caller then tries
            // the next slide.
            if (!pieces.empty() && std::abs(angle - pieces.back().angle) > 25)
                return false;
            pieces.push_back({QString(text[i]), (from + to) / 2, angle});
            // The box is a square that does not turn with its character, and is at least as wide
            // as the font's ascent: a letter 6 wide with an ascent of 11 gets 11 by 11.
            const double half = std::max(width, metrics.ascent()) / 2;
            boxes.push_back(QRectF(pieces.back().centre - QPointF(half, half), QSizeF(2 * half, 2 * half)));
            along += direction * (width + (text[i].unicode() < 0x2E80 && !isSteep ? 0 : spacing));
        }
        return add(std::move(pieces), boxes, style);
    }

    /// Takes a name that touches no earlier one.
    bool add(std::vector<MapName::Piece> pieces, const std::vector<QRectF>& boxes, Style style)
    {
        // Pixels kept free between two names. They are also part of the bounds, which leaves room
        // for the halo and for the frame of a shield.
        constexpr double margin = 3;
        QRectF bounds;
        for (const QRectF& box : boxes) {
            bounds |= box.adjusted(-margin, -margin, margin, margin);
            for (const QPoint& square : squares(box)) {
                const auto [begin, end] = taken.equal_range(square);
                for (auto other = begin; other != end; ++other) {
                    if (other->adjusted(-margin, -margin, margin, margin).intersects(box))
                        return false;
                }
            }
        }
        // Boxes are entered after all of them have passed, so a refused name leaves no trace and
        // the characters of one name never block each other.
        for (const QRectF& box : boxes) {
            for (const QPoint& square : squares(box))
                taken.insert(square, box);
        }
        names.push_back({std::move(pieces), bounds, style});
        return true;
    }

    static std::vector<QPoint> squares(const QRectF& box)
    {
        constexpr double side = 128;
        std::vector<QPoint> result;
        // Rounds down rather than towards zero, as pixels may be negative: -10 belongs to square
        // -1, not 0. A box from 120 to 140 touches squares 0 and 1.
        for (int x = int(std::floor(box.left() / side)); x <= int(std::floor(box.right() / side)); ++x) {
            for (int y = int(std::floor(box.top() / side)); y <= int(std::floor(box.bottom() / side)); ++y)
                result.emplace_back(x, y);
        }
        return result;
    }

    MapView view;
    double level;
    std::vector<MapName> names;
    QMultiHash<QPoint, QRectF> taken; ///< by squares, with a neighbour's margin reaching over seldom enough
};

} // namespace

QFont NameStyle::font() const
{
    QFont font(QStringList{u"Open Sans"_s, u"WenQuanYi Micro Hei"_s});
    font.setPixelSize(size);
    font.setBold(bold);
    return font;
}

// The index is not checked; it must be a value of Style, as found in MapName.
const NameStyle& nameStyle(int style)
{
    return styles[style];
}

std::shared_ptr<const std::vector<MapName>> namesFor(const MapView& view)
{
    struct Known
    {
        MapView view;
        std::shared_ptr<const std::vector<MapName>> names;
    };
    constexpr size_t mostKept = 32;
    static std::mutex mutex;
    static std::list<Known> known;

    // Held while names are placed, too: threads that draw tiles of the same new scale wait for the
    // first one and then find its result.
    std::lock_guard lock(mutex);
    for (const Known& entry : known) {
        if (entry.view == view)
            return entry.names;
    }
    // The newest view stands in front and a hit does not move its entry, so the 33rd view pushes
    // out the one that was placed longest ago.
    known.push_front({view, std::make_shared<std::vector<MapName>>(Placement(view).run(Town::instance()))});
    if (known.size() > mostKept)
        known.pop_back();
    return known.front().names;
}

} // namespace demo

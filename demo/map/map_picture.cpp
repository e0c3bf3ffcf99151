/*
 * Paints a rectangle of the map into an image, from back to front: the land with its fields and
 * woods, the grounds, the river, railways, roads and at last the names. drawMap turns the
 * rectangle into a MapView and a window in pixels of the whole map, and a Drawing shifts the
 * painter so that all its methods can use those pixels. Fields and woods are not stored but
 * derived from the numbers of their squares, so that pictures drawn apart fit together at their
 * edges. Shapes and lines out of sight are skipped using the window's area on the plane.
 */
#include "demo/map/map_picture.h"

#include <array>

#include <QPainter>
#include <QPainterPath>

#include "demo/map/map_names.h"

namespace demo {

namespace {

constexpr QRgb country = 0xFFD6DCCE;
constexpr QRgb fields[] = {0xFFD0D8C6, 0xFFDADED0};
constexpr QRgb wood = 0xFFB9CAAF;
constexpr QRgb water = 0xFF9FBFD5;
constexpr QRgb bank = 0xFF7BA1BC;
constexpr QRgb bridge = 0xFF5C6B7A;

// Water shares its colour with the river, so that a lake and the river look alike. A kind without
// a case gets the colour of the open country.
QRgb groundColour(GroundKind kind)
{
    switch (kind) {
    case GroundKind::Town:
        return 0xFFDCDBD7;
    case GroundKind::Industry:
        return 0xFFD2D0D9;
    case GroundKind::Park:
        return 0xFFBCD2B1;
    case GroundKind::School:
        return 0xFFE0D6CA;
    case GroundKind::Water:
        return water;
    }
    return country;
}

struct RoadStyle
{
    QRgb fill;
    QRgb casing;
    double edge;      ///< width of the casing on each side
    double widths[4]; ///< at levels 9, 12, 15 and 18
    double from;      ///< level from which it is drawn
};
// Indexed by the number of the RoadKind, so the order must follow that enum. The widths must be
// above zero, as widthAt divides them by each other.
constexpr RoadStyle roadStyles[] = {{0xFFB4BFD6, 0xFF6E7EA0, 1.3, {2, 4, 8, 18}, 0},
                                    {0xFFFFFFFF, 0xFF8C98A6, 1.3, {1.5, 3.5, 8, 18}, 8.5},
                                    {0xFFFFFFFF, 0xFFA3ADB6, 1, {0.8, 2, 6.5, 16}, 10.5},
                                    {0xFFFCFCFB, 0xFFB4BBBF, 1, {0.4, 1, 4.5, 14}, 10.5},
                                    {0xFFF7F7F5, 0xFFCBCECD, 1, {0.2, 0.8, 2.5, 10}, 12.5},
                                    {0xFFF7F7F3, 0xFFB9C0B2, 1, {0.2, 0.6, 2, 6}, 14.5}};

/// Between the levels given, and on beyond them.
double widthAt(const double (&widths)[4], double level)
{
    // Widths grow by a constant factor between two given levels. For {2, 4, 8, 18} at level 13.5,
    // i is 1 and the share 0.5, which gives 4 * sqrt(8 / 4), about 5.7. Beyond the ends the
    // nearest factor goes on: level 6 gives 2 / 2 = 1.
    const int i = std::clamp(int(std::floor((level - 9) / 3)), 0, 2);
    const double share = (level - 9 - i * 3) / 3;
    return widths[i] * std::pow(widths[i + 1] / widths[i], share);
}

/// The same number for the same square of the country, everywhere and always.
quint32 chance(int x, int y, quint32 what)
{
    // Unsigned arithmetic wraps around, so negative squares work as well. The third argument makes
    // independent draws for one square: 1 and 2 move the corners of fields, 3 picks their colour,
    // 4 to 7 shape the woods. Changing a constant changes the whole landscape.
    quint32 value = quint32(x) * 0x9E3779B1u ^ quint32(y) * 0x85EBCA77u ^ what * 0xC2B2AE3Du;
    value = (value ^ value >> 15) * 0x2C1B3C6Du;
    value = (value ^ value >> 12) * 0x297A2D39u;
    return value ^ value >> 15;
}
double share(int x, int y, quint32 what)
{
    // Divides by 2 to the power of 32, so the result runs from 0 to just below 1.
    return chance(x, y, what) / 4294967296.0;
}

// One picture in the making. It holds the painter by reference, so the painter must outlive it.
class Drawing
{
public:
    // The scale is measured at the origin of the plane. The area is normalized because y grows
    // downwards in pixels but upwards on the plane, which would leave a negative height.
    Drawing(QPainter& painter, const MapView& view, const QRectF& pixels)
        : painter(painter),
          view(view),
          pixels(pixels),
          level(view.level()),
          metre(view.pixel({1, 0}).x() - view.pixel({0, 0}).x()),
          area(QRectF(view.position(pixels.topLeft()), view.position(pixels.bottomRight())).normalized())
    {
        painter.setRenderHint(QPainter::Antialiasing);
        // From here on, pixels of the whole map land at their place in this picture.
        painter.translate(-pixels.topLeft());
    }

    void drawGround(const Town& town)
    {
        painter.fillRect(pixels, QColor(country));
        if (level > 8.5)
            drawFields();
        drawWoods();
        for (const Ground& ground : town.grounds) {
            if (isNear(ground.shape.boundingRect(), 0))
                drawShape(view.pixels(ground.shape), ground.kind);
        }
        drawRiver(town);
    }

    void drawRoads(const Town& town)
    {
        drawRailways(town);
        std::vector<const Road*> visible;
        // Far roads are collected first, and as the sort is stable they stay below the town's
        // roads of the same kind.
        for (const std::vector<Road>* roads : {&town.farRoads, &town.roads}) {
            for (const Road& road : *roads) {
                if (level > styleOf(road).from && isNear(road.line.boundingRect(), 30))
                    visible.push_back(&road);
            }
        }
        // The large ones lie on top, and all casings below all fills, so that crossings are open.
        std::stable_sort(visible.begin(), visible.end(),
                         [](const Road* a, const Road* b) { return a->kind > b->kind; });
        for (const bool isCasing : {true, false}) {
            for (const Road* road : visible) {
                const RoadStyle& style = styleOf(*road);
                const double width = widthAt(style.widths, level);
                // The casing must not swamp a thin road: at a width of 1 an edge of 1 shrinks to
                // 0.5, and the casing is 2 wide in all.
                const double edge = std::min(style.edge, width / 2);
                // Drawn just before the road's own casing, which covers the middle of the parapets
                // and leaves their sides visible.
                if (isCasing)
                    drawBridges(road->line, width, town);
                // Casings end flat and fills end round, so that where two roads meet the fills
                // reach over the ends of the casings and the joint stays open.
                drawLine(road->line, QPen(QColor(isCasing ? style.casing : style.fill),
                                          isCasing ? width + 2 * edge : width, Qt::SolidLine,
                                          isCasing ? Qt::FlatCap : Qt::RoundCap, Qt::RoundJoin));
            }
        }
    }

    void drawNames()
    {
        // The names are placed for the whole map, so one that crosses the edge of this picture is
        // drawn in part here and in part by the neighbour, at matching positions.
        for (const MapName& name : *namesFor(view)) {
            if (name.bounds.intersects(pixels))
                drawName(name);
        }
    }

private:
    static const RoadStyle& styleOf(const Road& road) { return roadStyles[int(road.kind)]; }
    bool isNear(const QRectF& shape, double margin) const
    {
        // Lines may be straight and have no height.
        return shape.adjusted(-margin - 1, -margin - 1, margin + 1, margin + 1).intersects(area);
    }

    /// Draws the stretches of a line that are in sight; dashes stay where they are on the whole line.
    void drawLine(const QPolygonF& line, QPen pen)
    {
        // Half the pen and 3 pixels more, turned into metres: a pen of 8 at half a pixel per metre
        // gives 14 metres.
        const double margin = (pen.widthF() / 2 + 3) / metre;
        double before = 0; // metres from the beginning
        QPolygonF stretch;
        const auto finish = [&] {
            if (!stretch.isEmpty())
                painter.drawPolyline(stretch);
            stretch.clear();
        };
        for (int i = 1; i < line.size(); ++i) {
            if (!isNear(QRectF(line[i - 1], line[i]).normalized(), margin)) {
                finish();
            } else {
                if (stretch.isEmpty()) {
                    // Qt counts the offset of dashes in widths of the pen. 300 metres at half a
                    // pixel each are 150 pixels, or 60 widths of a pen of 2.5. Without this,
                    // dashes would start afresh in every picture and not meet at the edges.
                    pen.setDashOffset(before * metre / pen.widthF());
                    painter.setPen(pen);
                    stretch.append(view.pixel(line[i - 1]));
                }
                stretch.append(view.pixel(line[i]));
            }
            // Counts pieces out of sight as well, since the dashes are measured from the beginning
            // of the line.
            before += QLineF(line[i - 1], line[i]).length();
        }
        finish();
    }

    /// Calls back for every square of the country in sight.
    template <typename Call>
    void forSquares(double side, Call call)
    {
        // Goes one square further on each side, because shapes lean out of their squares: the
        // corner of a field moves by up to 0.6 of a side.
        for (int x = int(std::floor(area.left() / side)) - 1; x <= int(area.right() / side) + 1; ++x) {
            for (int y = int(std::floor(area.top() / side)) - 1; y <= int(area.bottom() / side) + 1; ++y)
                call(x, y);
        }
    }

    void drawFields()
    {
        // Squares double in size with each level further out, which limits how many a picture has
        // to draw. From level 14 on they measure 620; at 12.3 the exponent is 2 and they measure
        // 2480.
        const double side = 620 * std::exp2(std::max(0.0, std::ceil(14 - level)));
        // Depends on nothing but the number of the corner, so the four fields around it share it
        // and leave no gap.
        const auto corner = [&](int x, int y) {
            return view.pixel(QPointF(x + share(x, y, 1) * 0.6, y + share(x, y, 2) * 0.6) * side);
        };
        painter.setPen(Qt::NoPen);
        forSquares(side, [&](int x, int y) {
            // Two of the four values give a field its shade; with the other two the country shows
            // through.
            const quint32 kind = chance(x, y, 3) % 4;
            if (kind > 1)
                return;
            painter.setBrush(QColor(fields[kind]));
            painter.drawPolygon(
                QPolygonF{corner(x, y), corner(x + 1, y), corner(x + 1, y + 1), corner(x, y + 1)});
        });
    }

    /// Forests and, from nearer, woods; none where the town and its villages are.
    void drawWoods()
    {
        struct Kind
        {
            double side; ///< of the squares with at most one each
            double from; ///< level
        };
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(wood));
        for (const Kind& kind : {Kind{190000, 4}, Kind{24000, 8.5}, Kind{3000, 12.5}}) {
            if (level < kind.from)
                continue;
            forSquares(kind.side, [&](int x, int y) {
                const QPointF centre =
                    QPointF(x + 0.3 + share(x, y, 5) * 0.4, y + 0.3 + share(x, y, 6) * 0.4) * kind.side;
                // About 36 of 100 squares get a wood. Those centred near the origin of the plane
                // are left out: with squares of 24000, up to 21600 away.
                if (share(x, y, 4) > 0.36 || std::hypot(centre.x(), centre.y()) < kind.side * 0.9)
                    return;
                QPolygonF edge;
                for (int i = 0; i < 13; ++i) {
                    const double angle = 2 * M_PI * i / 13;
                    // The distance of each corner from the centre varies between 0.2 and 0.32 of
                    // the side, and the shape is stretched sideways by 1.35.
                    const double reach = kind.side * (0.2 + 0.12 * share(x + i, y, 7));
                    edge.append(centre + reach * QPointF(std::cos(angle) * 1.35, std::sin(angle)));
                }
                // The first corner is repeated to close the outline before it is handed to curve.
                edge.append(edge.first());
                painter.drawPolygon(view.pixels(curve(edge, kind.side / 24)));
            });
        }
    }

    void drawShape(const QPolygonF& shape, GroundKind kind)
    {
        painter.setPen(kind == GroundKind::Water ? QPen(QColor(bank), 1) : QPen(Qt::NoPen));
        painter.setBrush(QColor(groundColour(kind)));
        painter.drawPolygon(shape);
        painter.setBrush(Qt::NoBrush);
    }

    void drawRiver(const Town& town)
    {
        if (level < 7.5)
            return;
        // Never thinner than 1.2 pixels, so that the river remains visible from afar.
        const double width = std::max(1.2, Town::riverWidth * metre);
        const auto draw = [&](QRgb colour, double wide) {
            drawLine(town.river, QPen(QColor(colour), wide, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        };
        // Painted from the widest to the narrowest: a green strip from nearer, the bank showing
        // one pixel on each side, then the water.
        if (level > 12)
            draw(groundColour(GroundKind::Park), width * 1.5);
        draw(bank, width + 2);
        draw(water, width);
    }

    void drawRailways(const Town& town)
    {
        const double widths[] = {1, 2, 3.5, 5};
        const double width = widthAt(widths, level);
        for (const QPolygonF& railway : town.railways) {
            if (level < 8.5)
                continue;
            drawLine(railway, QPen(QColor(0xFF8A9299), width + 1, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
            QPen dashes(QColor(0xFFF4F5F4), std::max(0.5, width - 1), Qt::CustomDashLine, Qt::FlatCap,
                        Qt::RoundJoin);
            // The pattern, too, counts in widths of the pen. Dividing by the width makes dashes
            // and gaps 5 pixels long at every scale: a pen of 2.5 gets 2 and 2.
            dashes.setDashPattern({5 / dashes.widthF(), 5 / dashes.widthF()});
            drawLine(railway, dashes);
        }
    }

    /// Parapets where a road crosses the river.
    void drawBridges(const QPolygonF& line, double width, const Town& town)
    {
        if (level < 12.5)
            return;
        // Reaches 2.5 pixels beyond the fill on each side, while the widest casing takes 1.3 of
        // them.
        painter.setPen(QPen(QColor(bridge), width + 5, Qt::SolidLine, Qt::FlatCap));
        for (int i = 1; i < line.size(); ++i) {
            if (!isNear(QRectF(line[i - 1], line[i]).normalized(), Town::riverWidth))
                continue;
            for (int k = 1; k < town.river.size(); ++k) {
                QPointF crossing;
                const QLineF stream(town.river[k - 1], town.river[k]);
                const QLineF road(line[i - 1], line[i]);
                // Bounded means that the two pieces themselves cross, not just the endless lines
                // through them.
                if (stream.intersects(road, &crossing) != QLineF::BoundedIntersection)
                    continue;
                // Follows the road for 0.56 of the river's width to both sides of the crossing, a
                // little more than from bank to bank when the road crosses at a right angle.
                const QPointF half = (road.p2() - road.p1()) / road.length() * Town::riverWidth * 0.56;
                painter.drawLine(view.pixel(crossing - half), view.pixel(crossing + half));
            }
        }
    }

    void drawName(const MapName& name)
    {
        const NameStyle& style = nameStyle(name.style);
        const QFont font = style.font();
        const QFontMetricsF metrics(font);
        if (style.isShield) {
            painter.setPen(QPen(QColor(0xFF8C98A6), 1));
            painter.setBrush(QColor(style.halo));
            // The bounds contain the margin of 3 from the placement; this leaves the frame 4
            // pixels from the text at the sides and 1 above and below.
            painter.drawRoundedRect(name.bounds.adjusted(-1, 2, 1, -2), 3, 3);
        }
        painter.setFont(font);
        // All halos first: the next character's must not cover this one.
        for (const bool isHalo : {true, false}) {
            for (const MapName::Piece& piece : name.pieces) {
                painter.save();
                painter.translate(piece.centre);
                painter.rotate(piece.angle);
                // The origin is now the centre of the piece, while text starts at the left end of
                // its baseline. With an ascent of 11 and a descent of 3 the baseline lies 4 below
                // the centre, so the text reaches 7 up and 7 down.
                const QPointF start(-metrics.horizontalAdvance(piece.text) / 2,
                                    (metrics.ascent() - metrics.descent()) / 2);
                if (isHalo && !style.isShield) {
                    QPainterPath outline;
                    outline.addText(start, font, piece.text);
                    painter.strokePath(
                        outline, QPen(QColor(style.halo), 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
                } else if (!isHalo) {
                    painter.setPen(QColor(style.colour));
                    painter.drawText(start, piece.text);
                }
                painter.restore();
            }
        }
    }

    QPainter& painter;
    MapView view;
    QRectF pixels;
    double level;
    double metre; ///< in pixels
    QRectF area;  ///< in sight, on the plane
};

} // namespace

QImage drawMap(const QRectF& area, bool inDegrees, QSize size, int layers)
{
    // With the ground every pixel gets covered and no alpha is needed; without it the picture must
    // stay transparent to lie on top of another.
    QImage image(size, layers & GroundLayer ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    const MapView view{inDegrees, size.width() / area.width(), size.height() / area.height()};
    // Pixels count downwards from the origin, so the largest y of the area becomes the top edge.
    // An area from y 100 to 200 at 2 pixels per unit starts at -400 and is 200 high.
    const QRectF pixels(area.left() * view.scaleX, -area.bottom() * view.scaleY, size.width(), size.height());
    QPainter painter(&image);
    Drawing drawing(painter, view, pixels);
    const Town& town = Town::instance();
    if (layers & GroundLayer)
        drawing.drawGround(town);
    if (layers & RoadLayer)
        drawing.drawRoads(town);
    if (layers & NameLayer)
        drawing.drawNames();
    return image;
}

} // namespace demo

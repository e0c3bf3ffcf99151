/*
 * Draws test shapes from one seeded generator, so what a call returns depends on the seed and on
 * the draws before it. shape() mixes points, lines and polygons with mostly whole coordinates in a
 * small range, so that many of them meet. pair() draws two of these and puts both through one
 * movement. pairAcrossShortEdge() builds its polygons itself, while rearranged() and
 * placesAround() work on a shape that is given.
 */
#include "tests/mapengine/topology/random_shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {
// Runs the change on the rings and lines in place. Single points are no sequences and are left
// out, so callers treat shape.points on their own.
template <typename Change>
void changeEach(Shape& shape, Change change)
{
    for (Shape::Polygon& polygon : shape.polygons) {
        change(polygon.exterior);
        for (CCoordSequence& hole : polygon.holes)
            change(hole);
    }
    for (CCoordSequence& line : shape.lines)
        change(line);
}
} // namespace

/// Around a centre, corners at growing angles; rounding may still make edges meet.
CCoordSequence RandomShapes::star()
{
    const PointD centre = place();
    const int corners = 3 + below(6);
    CCoordSequence ring;
    for (int i = 0; i < corners; ++i) {
        // Radii run from 1 to 5. With 4 corners, a centre of 4 4 and a radius of 3, i = 1 is a
        // quarter turn and gives the corner 4 7.
        const double angle = 2 * std::numbers::pi * i / corners, radius = 1 + below(5);
        ring.insert(std::round(centre.x + radius * std::cos(angle)),
                    std::round(centre.y + radius * std::sin(angle)));
    }
    ring.insert(PointD(ring.getStart()));
    return ring;
}

CCoordSequence RandomShapes::walk(int count)
{
    CCoordSequence line;
    // One time in six the last point is repeated, which gives an edge of length 0. An empty line
    // has no last point yet and takes a place instead.
    for (int i = 0; i < count; ++i)
        line.insert(below(6) ? place() : line.isEmpty() ? place() : PointD(line.getEnd()));
    return line;
}

Shape RandomShapes::shape()
{
    Shape shape;
    const int parts = 1 + below(3);
    for (int i = 0; i < parts; ++i) {
        switch (below(8)) {
        case 0:
            shape.points.push_back(place());
            break;
        case 1:
            shape.lines.push_back(walk(2 + below(4)));
            break;
        case 2: { // any closed way, crossed and folded
            CCoordSequence ring = walk(4 + below(4));
            ring.insert(PointD(ring.getStart()));
            shape.polygons.push_back({ring, {}});
            break;
        }
        case 3: { // a frame with an island
            const PointD corner = place();
            // The side is 8 - 2 * inset, centred on corner: inset 0 gives a side of 8, inset 1 one
            // of 6.
            const auto square = [&](double inset) {
                const double a = inset, b = 8 - inset;
                CCoordSequence ring({{a, a}, {b, a}, {b, b}, {a, b}, {a, a}});
                ring.offset(corner.x - 4, corner.y - 4);
                return ring;
            };
            shape.polygons.push_back({square(0), {square(1)}});
            // The island has a side of 6, 4 or 2. The hole has a side of 6, so an inset of 1 fills
            // it exactly and their edges coincide.
            shape.polygons.push_back({square(1 + below(3)), {}});
            break;
        }
        default:
            shape.polygons.push_back({star(), {}});
            if (below(2))
                shape.polygons.back().holes.push_back(star());
        }
    }
    return shape;
}

std::pair<Shape, Shape> RandomShapes::pair()
{
    std::pair<Shape, Shape> shapes{shape(), shape()};
    // As drawn, in metres on a plane, or in degrees; turned, so that hardly a number is round.
    const int place = below(4);
    // 0 keeps the grid, 1 shrinks a step to 1e-5 degrees, 2 stretches it to 37.7 metres, and 3
    // only turns it.
    const double angle = place == 0 ? 0 : below(100) * 0.1, scale = place == 1 ? 1e-5 : place == 2 ? 37.7 : 1;
    const PointD origin = place == 1   ? PointD(113.9571, 22.5431)
                          : place == 2 ? PointD(12685321.3, -2576112.7)
                                       : PointD();
    // Both shapes go through this same calculation, so points that were equal stay equal to the
    // last bit, and closed rings stay closed.
    const auto move = [&](PointD& point) {
        const double x = point.x * scale, y = point.y * scale;
        point.Set(origin.x + x * std::cos(angle) - y * std::sin(angle),
                  origin.y + x * std::sin(angle) + y * std::cos(angle));
    };
    for (Shape* shape : {&shapes.first, &shapes.second}) {
        changeEach(*shape, [&](CCoordSequence& points) {
            for (int i = 0; i < points.getSize(); ++i) {
                PointD point = points.getAt(i);
                move(point);
                points.setAt(point, i);
            }
        });
        std::for_each(shape->points.begin(), shape->points.end(), move);
    }
    return shapes;
}

std::pair<Shape, Shape> RandomShapes::pairAcrossShortEdge()
{
    const auto along = [this](double length) {
        const double angle = std::uniform_real_distribution<double>(0, 2 * std::numbers::pi)(random);
        return PointD(length * std::cos(angle), length * std::sin(angle));
    };
    const PointD corner = below(2) ? place() : PointD(), edge = along(std::pow(10, -6 - below(5)));
    // The crossing is the middle of the short edge. The long edge starts 1 to 9 before it and ends
    // 1 to 20 behind it, so it passes through there whatever its direction.
    const PointD crossing(corner.x + edge.x / 2, corner.y + edge.y / 2), way = along(1);
    const auto onWay = [&](double distance) {
        return PointD(crossing.x + way.x * distance, crossing.y + way.y * distance);
    };
    CCoordSequence first({corner, PointD(corner.x + edge.x, corner.y + edge.y), place()});
    CCoordSequence second({onWay(-1 - below(9)), onWay(1 + below(20)), place()});
    for (CCoordSequence* ring : {&first, &second}) {
        if (below(2))
            ring->insert(place());
        ring->insert(PointD(ring->getStart()));
    }
    std::pair<Shape, Shape> shapes;
    shapes.first.polygons.push_back({first, {}});
    shapes.second.polygons.push_back({second, {}});
    return shapes;
}

std::vector<PointD> RandomShapes::placesAround(const Shape& shape, int count)
{
    RectB box = shape.envelope();
    box.Inflate(box.Width() / 2, box.Height() / 2);
    std::uniform_real_distribution<double> x(box.minX, box.maxX), y(box.minY, box.maxY);
    std::vector<PointD> places;
    for (int i = 0; i < count; ++i)
        places.emplace_back(x(random), y(random));
    return places;
}

Shape RandomShapes::rearranged(Shape shape)
{
    // The shape is a copy, so the caller's stays as it is. Holes are reversed too, but keep their
    // order within the polygon.
    changeEach(shape, [](CCoordSequence& points) { points.reverse(); });
    std::shuffle(shape.polygons.begin(), shape.polygons.end(), random);
    std::shuffle(shape.lines.begin(), shape.lines.end(), random);
    std::shuffle(shape.points.begin(), shape.points.end(), random);
    return shape;
}

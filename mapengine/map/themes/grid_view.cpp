/*
 * Finds where the pixels of a window lie in a grid, and blends samples around a place. The
 * constructor converts just the nodes of a coarse mesh, from window to map to grid. From these
 * measure derives which parts of window and grid meet and how coarsely the grid may be read, and
 * Paint later interpolates between them.
 */
#include "mapengine/map/themes/grid_view.h"

#include "mapengine/projection/coord_convert.h"

// Each cell needs nodes on both sides. A window 100 wide gets 100 / 8 + 2 = 14 columns, from 0 to
// 104, so its last pixel, 99, lies between two nodes.
GridView::GridView(const MapPlace& place, const QSize& whole, const GeoTransform& grid, const QSize& gridSize,
                   const QString& mapSystem, const QString& gridSystem)
    : size(gridSize), columns(whole.width() / mesh + 2)
{
    std::unique_ptr<CCoordConvert> convert;
    bool failed = false;
    RectB world; // outside of which the map shows nothing
    if (!mapSystem.isEmpty() && !gridSystem.isEmpty()) {
        const auto shown = CProjection::CreateProjection(mapSystem);
        convert = CCoordConvert::Create(*shown, *CProjection::CreateProjection(gridSystem), &failed);
        world = shown->GetBound();
    }
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    const auto toGrid = [&](PointD point) {
        // If creating the conversion failed, every node becomes NaN and the window stays empty.
        const bool known = !failed && (!convert || convert->Convert(point));
        return known ? grid.DsToPixel(point) : QPointF(none, none);
    };
    for (int y = 0; y < whole.height() + 2 * mesh; y += mesh) {
        for (int x = 0; x < columns * mesh; x += mesh) {
            const PointD point = place.ToMap(QPointF(x, y));
            // With an end at 180, a point at 190 is mirrored to 170. If those places fall on grid
            // columns 1800 and 1700, the node gets 2 * 1800 - 1700 = 1900.
            const double end = std::clamp(point.x, world.minX, world.maxX);
            // Beyond its end the world would begin anew. There the grid goes on as it comes to that end.
            nodes.push_back(!convert || end == point.x
                                ? toGrid(point)
                                : 2 * toGrid({end, point.y}) - toGrid({2 * end - point.x, point.y}));
        }
    }
    measure(whole);
}

void GridView::measure(const QSize& whole)
{
    const QRectF all({0, 0}, QSizeF(size));
    QRectF places;
    double smallest = std::numeric_limits<double>::infinity();
    const int rows = int(nodes.size()) / columns;
    for (int y = 0; y + 1 < rows; ++y) {
        for (int x = 0; x + 1 < columns; ++x) {
            const QPointF corners[] = {node(x, y), node(x + 1, y), node(x, y + 1), node(x + 1, y + 1)};
            if (!std::ranges::all_of(
                    corners, [](const QPointF& corner) { return std::isfinite(corner.x() + corner.y()); }))
                continue;
            const auto [minX, maxX] =
                std::minmax({corners[0].x(), corners[1].x(), corners[2].x(), corners[3].x()});
            const auto [minY, maxY] =
                std::minmax({corners[0].y(), corners[1].y(), corners[2].y(), corners[3].y()});
            const QRectF cell = QRectF(QPointF(minX, minY), QPointF(maxX, maxY)) & all;
            if (cell.isEmpty())
                continue;
            places |= cell;
            window |= QRect(x * mesh, y * mesh, mesh, mesh);
            const QPointF right = corners[1] - corners[0], down = corners[2] - corners[0];
            smallest = std::min({smallest, std::hypot(right.x(), right.y()), std::hypot(down.x(), down.y())});
        }
    }
    window &= QRect({0, 0}, whole);
    shown = places.toAlignedRect() & all.toRect();
    // Near a pole pixels may stand for next to nothing of a grid that is shown as a whole.
    const double pixels = double(window.width()) * window.height();
    // For 4000 by 4000 grid pixels in a window of 500 by 500 this is 4, half the mean density of
    // 8.
    const double least = std::sqrt(double(shown.width()) * shown.height() / (4 * std::max(pixels, 1.0)));
    constexpr double most = 1e6;
    // Nodes 80 grid pixels apart give 80 / 8 = 10. The upper limit keeps the cast in range even if
    // no cell counted and smallest is still infinite.
    step = std::max(int(std::min(std::max(smallest / mesh, least), most)), 1);
}

double SampleAt(const GridPart<float>& part, const QPointF& place)
{
    // A sample stands for the centre of its square, hence the half. With origin 0 and step 4, x =
    // 11 gives u = 2.25, so column 2 weighs 0.75 and column 3 weighs 0.25.
    const double u = (place.x() - part.origin.x()) / part.step - 0.5;
    const double v = (place.y() - part.origin.y()) / part.step - 0.5;
    const int column = int(std::floor(u)), row = int(std::floor(v));
    double sum = 0, all = 0;
    for (int i = 0; i < 4; ++i) {
        const int x = column + i % 2, y = row + i / 2;
        if (x < 0 || y < 0 || x >= part.width || y >= part.height)
            continue;
        const float sample = part.samples[size_t(y) * size_t(part.width) + size_t(x)];
        if (std::isnan(sample))
            continue;
        const double weight = (i % 2 ? u - column : 1 - u + column) * (i / 2 ? v - row : 1 - v + row);
        sum += weight * double(sample);
        all += weight;
    }
    constexpr double tooLittle = 0.00001;
    // Dividing by the weights that counted makes up for neighbours that are NaN or outside the
    // part.
    return all < tooLittle ? std::numeric_limits<double>::quiet_NaN() : sum / all;
}

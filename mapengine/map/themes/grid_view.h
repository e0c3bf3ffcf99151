#pragma once

#include <cmath>

#include <QImage>

#include "mapengine/map/core/map_view.h"
#include "mapengine/map/core/raster_provider.h"
#include "support/base/parallel.h"

/// Tells for each pixel of a window which place of a grid lies there, whatever coordinate systems both have.
class GridView
{
public:
    /// Empty definitions: nothing to convert.
    GridView(const MapPlace& place, const QSize& window, const GeoTransform& grid, const QSize& gridSize,
             const QString& mapSystem, const QString& gridSystem);

    /// The pixels of the window on which the grid may lie, and those of the grid that may lie in the window.
    const QRect& GetWindow() const { return window; }
    const QRect& GetGrid() const { return shown; }
    /// Pixels of the grid for one of the window: how far apart samples may be.
    int GetStep() const { return step; }

    /// A picture of that part of the window. For each pixel that has a place in the grid colorAt(place) says
    /// its premultiplied colour, on several threads at once.
    template <typename ColorAt>
    QImage Paint(ColorAt colorAt) const
    {
        QImage picture(window.size(), QImage::Format_ARGB32_Premultiplied);
        picture.fill(0);
        QRgb* const pixels = reinterpret_cast<QRgb*>(picture.bits());
        forEachInParallel(window.height(), [&](int row) {
            QRgb* const line = pixels + qsizetype(row) * window.width();
            forEachInRow(window.top() + row,
                         [&](int x, const QPointF& place) { line[x - window.left()] = colorAt(place); });
        });
        picture.setOffset(window.topLeft());
        return picture;
    }

private:
    /// Places are computed for every eighth pixel; between them the map is as good as flat.
    static constexpr int mesh = 8;

    const QPointF& node(int x, int y) const { return nodes[size_t(y) * size_t(columns) + size_t(x)]; }
    void measure(const QSize& whole);

    /// Calls paint(x, place) for the pixels whose place, in pixels of the grid, lies in it.
    template <typename Paint>
    void forEachInRow(int y, Paint paint) const
    {
        const int cellY = y / mesh;
        const double down = (y + 0.5 - cellY * mesh) / mesh;
        for (int x = window.left(); x <= window.right();) {
            const int cellX = x / mesh, end = std::min((cellX + 1) * mesh, window.right() + 1);
            const QPointF left = node(cellX, cellY) * (1 - down) + node(cellX, cellY + 1) * down;
            const QPointF right = node(cellX + 1, cellY) * (1 - down) + node(cellX + 1, cellY + 1) * down;
            const QPointF step = (right - left) / mesh;
            QPointF at = left + step * (x + 0.5 - cellX * mesh);
            for (; x < end; ++x, at += step) {
                if (at.x() >= 0 && at.y() >= 0 && at.x() < size.width() && at.y() < size.height())
                    paint(x, at);
            }
        }
    }

    QSize size; ///< of the grid
    int columns;
    std::vector<QPointF> nodes; ///< not finite where the grid's system has no place
    QRect window;
    QRect shown;
    int step = 1;
};

/// The mean of the four samples around a place, by their distance, without those that are NaN; NaN when all
/// are. Place is in pixels of the grid.
double SampleAt(const GridPart<float>& part, const QPointF& place);

/*
 * Divides an area into a square grid and merges blocks of cells into larger windows. gridOf()
 * picks the grid and its blocks for a number of windows; CalcSplitLayout() walks the cells row by
 * row and returns one rectangle for each window, ordered by its first cell.
 */
#include "program/views/split_layout.h"

#include <utility>

namespace {
/// A square grid. Some windows take several cells, given by their first and last one; each other cell is a
/// window.
struct Grid
{
    int cells = 0; ///< in a row
    std::vector<std::pair<int, int>> largeWindows;
};

Grid gridOf(int windows, int variant)
{
    switch (windows) {
    case 1:
        return {1, {}};
    case 4:
        return {2, {}};
    case 6:
        // Cells count from 0, row by row. Here 0 to 4 spans cells 0, 1, 3 and 4 of nine, which
        // leaves five small windows and one large.
        return {3, {{0, 4}}};
    case 8:
        return {4, {{0, 10}}};
    case 9:
        return {3, {}};
    case 10:
        return variant == 0 ? Grid{5, {{0, 18}}} : Grid{4, {{0, 5}, {2, 7}}};
    case 13:
        return variant == 0 ? Grid{5, {{0, 6}, {2, 8}, {10, 16}, {12, 18}}} : Grid{4, {{5, 10}}};
    case 14:
        return {5, {{0, 12}, {3, 9}}};
    case 16:
        return {4, {}};
    case 25:
        return {5, {}};
    default:
        // No cells at all: the loop over them never runs, so cellAt() never divides by zero.
        return {};
    }
}
} // namespace

std::vector<QRect> CalcSplitLayout(const QRect& area, int windows, const QMargins& margins, int variant)
{
    const Grid grid = gridOf(windows, variant);
    const auto cellAt = [&](int cell) {
        const int column = cell % grid.cells, row = cell / grid.cells;
        const int width = area.width() / grid.cells, height = area.height() / grid.cells;
        QRect place(area.x() + column * width, area.y() + row * height, width, height);
        // The division drops a remainder, which the last column and row take up: a width of 100 in
        // three columns gives 33, 33 and 34.
        if (column == grid.cells - 1)
            place.setRight(area.right());
        if (row == grid.cells - 1)
            place.setBottom(area.bottom());
        return place;
    };

    std::vector<QRect> places;
    for (int cell = 0; cell < grid.cells * grid.cells; ++cell) {
        QRect place = cellAt(cell);
        bool taken = false;
        for (const auto& [from, to] : grid.largeWindows) {
            const QRect large = cellAt(from) | cellAt(to);
            // A block is placed at its first cell, and its other cells are skipped. This needs
            // blocks that don't overlap.
            if (cell == from)
                place = large;
            else
                taken |= large.contains(place);
        }
        if (!taken)
            places.push_back(place - margins);
    }
    return places;
}

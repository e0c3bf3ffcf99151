/*
 * Does the arithmetic of a tile grid for a source that tells its rows and columns, bound and tile
 * size. GetLevelPixels gives the size of a level, countTiles makes of it a count that may end in a
 * fraction, and with that count tiles are turned into boxes and boxes into tiles. GetCoarserTiles
 * joins both ways to climb the levels.
 */
#include "mapengine/map/tiles/tile_provider.h"

std::vector<TileId> TileRange::OnLevel(int level) const
{
    std::vector<TileId> tiles;
    for (qint64 row = firstRow; row < endRow; ++row) {
        for (qint64 column = firstColumn; column < endColumn; ++column)
            tiles.push_back({level, row, column});
    }
    return tiles;
}

QSizeF CTileProvider::GetLevelPixels(int level) const
{
    // The ends serve as counts, which is right only for a range that starts at row and column 0.
    const TileRange all = GetLevelRowCols(level);
    return QSizeF(double(all.endColumn), double(all.endRow)) * GetTileSize(level);
}

QSize CTileProvider::GetTilePixels(const TileId& tile) const
{
    const QSizeF all = GetLevelPixels(tile.level);
    const double side = GetTileSize(tile.level);
    // On a level 640 pixels wide with tiles of 256, column 2 gets min(256, 640 - 512) = 128.
    return {int(std::min(side, all.width() - double(tile.column) * side)),
            int(std::min(side, all.height() - double(tile.row) * side))};
}

RectB CTileProvider::GetTileBound(const TileId& tile) const
{
    const RectB bound = GetBound(tile.level);
    const QSizeF all = countTiles(tile.level);
    const auto x = [&](qint64 column) {
        // With 2.5 columns the right edge of column 2 would be at 3 / 2.5 = 1.2 of the width; the
        // limit keeps it on the bound.
        return bound.minX + bound.Width() * std::min(double(column) / all.width(), 1.0);
    };
    const auto y = [&](qint64 row) {
        return bound.maxY - bound.Height() * std::min(double(row) / all.height(), 1.0);
    };
    return {x(tile.column), y(tile.row), x(tile.column + 1), y(tile.row + 1)};
}

TileRange CTileProvider::GetTilesIn(int level, const RectB& box) const
{
    const RectB bound = GetBound(level);
    const QSizeF all = countTiles(level);
    if (all.isEmpty() || bound.IsEmpty() || !bound.Intersect(box))
        return {};
    // Counted from the nearest edge of the grid, so that boxes may reach beyond it.
    const auto index = [](double part, double count) {
        // The far edge itself belongs to the last tile: of 4 columns, part 1.0 gives 4, which is
        // brought down to 3.
        return std::clamp<qint64>(qint64(std::floor(std::clamp(part, 0.0, 1.0) * count)), 0,
                                  qint64(std::ceil(count)) - 1);
    };
    // A box that ends just on a border also gets the tile beyond it: of 4 columns, part 0.5 gives
    // index 2 and end 3. Who wants only the tiles inside shrinks the box first, as drawSubstitute
    // does.
    return {.firstRow = index((bound.maxY - box.maxY) / bound.Height(), all.height()),
            .firstColumn = index((box.minX - bound.minX) / bound.Width(), all.width()),
            .endRow = index((bound.maxY - box.minY) / bound.Height(), all.height()) + 1,
            .endColumn = index((box.maxX - bound.minX) / bound.Width(), all.width()) + 1};
}

std::vector<TileId> CTileProvider::GetCoarserTiles(const TileId& tile) const
{
    std::vector<TileId> tiles;
    const PointD middle = GetTileBound(tile).GetCenterPoint();
    // With tiles of 256 pixels this goes up 7 levels at most, where 256 >> 7 leaves 2 pixels. The
    // box is a single point, so a level yields one tile.
    for (int level = tile.level - 1; level >= 1 && GetTileSize() >> (tile.level - level) > 1; --level) {
        const TileRange around = GetTilesIn(level, RectB(middle, middle));
        if (!around.IsEmpty()) // levels may be left out, and lie elsewhere
            tiles.push_back({level, around.firstRow, around.firstColumn});
    }
    return tiles;
}

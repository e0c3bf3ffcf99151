/*
 * Gets tile pictures from web servers and keeps their bytes in the disk cache. PreLoad looks in
 * the cache alone, for the tile's own picture or else a part of a coarser one; Load asks a server
 * and stores what could be decoded. Both go by CacheKey, which doesn't depend on the server whose
 * turn it is, so a tile is found again whichever one sent it.
 */
#include "mapengine/map/tiles/tms_tile_provider.h"

#include <QBuffer>
#include <QImageReader>

#include "mapengine/map/tiles/tile_cache.h"
#include "support/http/http.h"

using namespace Qt::StringLiterals;

void CTMSTileProvider::SetFirstLevelRowCols(int newRows, int newColumns)
{
    // The levels double these numbers, so a 0 would leave every level empty.
    firstRows = std::max(newRows, 1);
    firstColumns = std::max(newColumns, 1);
}

TileRange CTMSTileProvider::GetLevelRowCols(int level) const
{
    // Below 1 the shift would be negative, which is undefined. A first level of 1 row and 2
    // columns gives 4 rows and 8 columns on level 3.
    if (level < 1)
        return {};
    return {.endRow = qint64(firstRows) << (level - 1), .endColumn = qint64(firstColumns) << (level - 1)};
}

bool CTMSTileProvider::IsTileValid(const TileId& tile) const
{
    return CTileProvider::IsTileValid(tile) && !GetTilePath(tile).isEmpty();
}

QString CTMSTileProvider::GetTilePath(const TileId& tile) const
{
    if (servers.isEmpty())
        return {};
    // The row gives bit 1 and the column bit 0, so four tiles that meet in a corner get different
    // turns: row 5, column 3 gives 2 | 1 = 3. A tile keeps its server as long as the list stays
    // the same.
    const qint64 turn = ((tile.row * 2) & 3) | (tile.column & 1);
    return MakeTilePath(servers[turn % servers.size()], tile);
}

QString CTMSTileProvider::MakeTilePath(const QString& server, const TileId& tile) const
{
    // Levels count from 1 here, but z from 0. The numbers are filled in before the server is put
    // in front, so percent signs in its address are left alone.
    return server + u"&x=%1&y=%2&z=%3"_s.arg(tile.column).arg(tile.row).arg(tile.level - 1);
}

QImage CTMSTileProvider::decode(const QByteArray& bytes) const
{
    // Indexed by the numbers of MImageType, which start at 1; the order must follow them.
    static constexpr const char* formats[] = {"", "bmp", "gif", "jpeg", "png", "tiff"};
    constexpr int largestSide = 1024;
    // A JPEG that was cut would be read all the same, and be grey below.
    if (imageType == MImageType::Jpeg && !bytes.contains("\xff\xd9"))
        return {};
    QBuffer buffer;
    buffer.setData(bytes);
    QImageReader reader(&buffer, formats[int(imageType)]);
    // Known before the pixels are decoded, so a huge picture costs no memory. A size that can't be
    // told is negative and passes; then read() decides.
    const QSize size = reader.size();
    if (size.width() > largestSide || size.height() > largestSide)
        return {};
    const QImage image = reader.read();
    // What is drawn fastest.
    return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                         : QImage::Format_RGB32);
}

TilePicture CTMSTileProvider::PreLoad(const TileId& tile) const
{
    const TileCache& cache = TileCache::GetInstance();
    // Bytes that can't be decoded count as not found. An old picture is returned as not complete,
    // so the tile is still asked for.
    if (const auto found = cache.FindCacheFile(CacheKey(tile))) {
        if (const QImage image = decode(found->bytes); !image.isNull())
            return {image, found->fresh};
    }

    // Else the part of the nearest coarser tile.
    const RectB box = GetTileBound(tile);
    for (const TileId& coarser : GetCoarserTiles(tile)) {
        const auto found = cache.FindCacheFile(CacheKey(coarser));
        const QImage image = found ? decode(found->bytes) : QImage();
        if (image.isNull())
            continue;
        const RectB whole = GetTileBound(coarser);
        const double scaleX = image.width() / whole.Width(), scaleY = image.height() / whole.Height();
        // One level up, this cuts 128 by 128 pixels out of 256 by 256. Image rows run down from
        // maxY, hence the difference of the upper edges. The picture stays marked as not complete.
        return {image.copy(QRectF((box.minX - whole.minX) * scaleX, (whole.maxY - box.maxY) * scaleY,
                                  box.Width() * scaleX, box.Height() * scaleY)
                               .toRect())};
    }
    return {};
}

QImage CTMSTileProvider::Load(const TileId& tile, HttpClient& http, QString& error) const
{
    const QString key = CacheKey(tile);
    const HttpAnswer answer = http.HttpDownload(GetTilePath(tile));
    if (!answer.ok()) {
        error = answer.error;
        return {};
    }
    // Decoded before it is stored, so an answer that is no picture doesn't get into the cache.
    const QImage image = decode(answer.body);
    if (image.isNull())
        error = u"no picture in the answer"_s;
    else if (key == CacheKey(tile)) // else other layers were chosen meanwhile: it may show these or those
        TileCache::GetInstance().WriteCacheFile(key, answer.body);
    return image;
}

/*
 * Serves tiles from a pyramid on disk. Open reads the index header of each level into a new
 * Pyramid and publishes it under the mutex when it is whole; the getters look at the latest one
 * and give empty values before that. Load finds a tile's record in the level's index by row and
 * column, follows it to an offset in a data file, and decodes the picture there. Index and data
 * file both repeat the tile's row and column, and a mismatch means that there is no such tile.
 */
#include "mapengine/map/tiles/fstream_provider.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>

#include "support/base/bytes.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

static constexpr int levelCount = 32, largestTile = 2048;
// An index is a header followed by one record per tile, row by row. A record holds row and column
// (2 bytes each), the offset (4) and a name of ten 16-bit letters (20), 28 in all.
static constexpr qint64 headerSize = 256, recordSize = 28;

static QString indexPath(const QString& root, int level)
{
    return u"%1/%2/index.dat"_s.arg(root).arg(level);
}

/// A pipe in the place of a file might never end.
static bool openFile(QFile& file)
{
    return QFileInfo(file).isFile() && file.open(QIODevice::ReadOnly);
}

std::optional<CFstreamProvider::Level> CFstreamProvider::readLevel(const QString& root, int number)
{
    QFile file(indexPath(root, number));
    if (!openFile(file))
        return {};
    const QByteArray header = file.read(headerSize);
    ByteReader reader(header);
    Level level;
    // The fields follow one another without gaps but for those skipped, so the order of the reads
    // is the format. Whether the header was long enough is asked once, by ok() below.
    reader.skip(4);
    level.system = QString::fromLatin1(reader.text(128)).trimmed();
    const auto rows = reader.read<quint32>(), columns = reader.read<quint32>();
    reader.skip(4);
    level.tileSize = reader.read<quint16>();
    const double minX = reader.read<double>(), maxX = reader.read<double>(), minY = reader.read<double>(),
                 maxY = reader.read<double>();
    reader.skip(32);
    const auto width = reader.read<quint32>(), height = reader.read<quint32>();
    level.isJpeg = reader.text(4) == "JPG";
    // The grid must be that of the pixels, or nobody knows where a tile lies.
    const auto count = [&level](quint32 pixels) {
        // Rounds up, as the last tile may be partly filled: 1000 pixels in tiles of 256 need 4.
        // The wider type keeps the sum from overflowing.
        return (quint64(pixels) + level.tileSize - 1) / level.tileSize;
    };
    // A tile size of 0 must be ruled out before count divides by it. As width and height fit an
    // int, so do the columns and rows that match them. The negated comparisons also refuse NaN.
    if (!reader.ok() || level.tileSize == 0 || level.tileSize > largestTile || rows == 0 || columns == 0 ||
        width > INT_MAX || height > INT_MAX || count(width) != columns || count(height) != rows ||
        !(minX < maxX) || !(minY < maxY))
        return {};
    level.rows = int(rows);
    level.columns = int(columns);
    level.bound = RectB(minX, minY, maxX, maxY);
    level.pixels = QSize(int(width), int(height));
    return level;
}

bool CFstreamProvider::Open(const QString& root, HttpClient&)
{
    auto found = std::make_unique<Pyramid>();
    found->root = root;
    // Level 1 has to be there, as the projection and the default tile size come from it.
    const auto first = readLevel(root, 1);
    if (!first)
        return false;
    found->levels.push_back(*first);
    // Levels left out get an empty entry, so that level n stays at index n - 1.
    for (int level = 2; level <= levelCount; ++level)
        found->levels.push_back(readLevel(root, level).value_or(Level())); // some may be left out
    const QString system = found->levels.front().system;
    // "EPSG:4326" is looked up by the number 4326; other text goes to the projection as it stands.
    found->projection = system.startsWith("epsg:"_L1, Qt::CaseInsensitive)
                            ? CProjection::CreateProjection(system.sliced(5).trimmed().toInt())
                            : CProjection::CreateProjection(system);
    const std::lock_guard lock(mutex);
    opened.push_back(std::move(found));
    return true;
}

const CFstreamProvider::Pyramid& CFstreamProvider::current() const
{
    static const Pyramid none;
    const std::lock_guard lock(mutex);
    // The reference stays good after the lock is gone: pyramids are never removed, and a growing
    // vector moves the pointers, not what they point to.
    return opened.empty() ? none : *opened.back();
}

const CFstreamProvider::Level& CFstreamProvider::levelOf(int level) const
{
    static const Level none;
    const std::vector<Level>& levels = current().levels;
    // An unknown level looks like one left out: no rows, no columns, and a tile size of 1.
    return level < 1 || level > int(levels.size()) ? none : levels[size_t(level - 1)];
}

const CProjection* CFstreamProvider::GetSpatialRef() const
{
    return current().projection.get();
}

int CFstreamProvider::GetTileSize(int level) const
{
    return levelOf(level).tileSize;
}

QSizeF CFstreamProvider::GetLevelPixels(int level) const
{
    return levelOf(level).pixels;
}

TileRange CFstreamProvider::GetLevelRowCols(int level) const
{
    return {.endRow = levelOf(level).rows, .endColumn = levelOf(level).columns};
}

RectB CFstreamProvider::GetBound(int level) const
{
    return levelOf(level).bound;
}

QImage CFstreamProvider::Load(const TileId& tile, HttpClient&, QString& error) const
{
    constexpr qint32 largest = 102400;
    const Pyramid& pyramid = current();
    const Level& level = levelOf(tile.level);
    // The same for all that are missing, so that the log isn't full of them.
    error = u"%1, level %2, has no tile there"_s.arg(pyramid.root).arg(tile.level);

    QFile index(indexPath(pyramid.root, tile.level));
    // In a level of 10 columns the record of row 2, column 3 is number 23 and starts at 256 + 23 *
    // 28 = 900.
    if (!openFile(index) ||
        !index.seek(headerSize + (qint64(tile.row) * level.columns + tile.column) * recordSize))
        return {};
    const QByteArray record = index.read(recordSize);
    ByteReader reader(record);
    const auto isTile = [&tile](ByteReader& place) {
        const auto row = place.read<quint16>(), column = place.read<quint16>();
        return row == tile.row && column == tile.column;
    };
    if (!isTile(reader))
        return {};
    const auto offset = reader.read<qint32>();
    QString name;
    // A zero ends the name early; one of full length has none.
    for (int i = 0; i < 10; ++i) {
        const QChar letter(reader.read<quint16>());
        if (letter.isNull())
            break;
        name += letter;
    }
    // A name, not a path to elsewhere.
    if (!reader.ok() || offset < 0 || name.isEmpty() || name != safeFileName(name))
        return {};

    QFile data(u"%1/%2/%3"_s.arg(pyramid.root).arg(tile.level).arg(name));
    if (!openFile(data) || !data.seek(offset))
        return {};
    // Row, column and size, 8 bytes, come right before the picture, so the next read starts at its
    // first byte.
    const QByteArray head = data.read(8);
    ByteReader place(head);
    if (!isTile(place))
        return {};
    const auto size = place.read<qint32>();
    if (!place.ok() || size <= 0 || size > largest)
        return {};
    QByteArray picture = data.read(size);
    // A file that ends too early gives fewer bytes than announced.
    if (picture.size() != size)
        return {};
    QBuffer buffer(&picture);
    QImageReader decoder(&buffer, level.isJpeg ? "JPG" : "PNG");
    // The size is asked for before read(), which would take the memory for all pixels.
    if (const QSize pixels = decoder.size(); std::max(pixels.width(), pixels.height()) > largestTile)
        return {}; // a few bytes may announce any size
    const QImage image = decoder.read();
    // The error was set in advance for every way out; a decoded picture alone clears it.
    if (!image.isNull())
        error.clear();
    return image;
}

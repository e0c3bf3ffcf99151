#include "mapengine/map/tiles/tile_cache.h"

#include <cstdio>

#include <QCryptographicHash>
#include <QDir>
#include <QTemporaryFile>

#include "support/base/files.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
constexpr qint64 secondsFresh = 24 * 3600;
constexpr qint64 largestTile = 10'000'000;
} // namespace

TileCache& TileCache::GetInstance()
{
    static TileCache cache(Folders::cache() + "/tiles"_L1, 500'000'000);
    return cache;
}

QString TileCache::pathOf(const QString& key) const
{
    const QByteArray name = QCryptographicHash::hash(key.toUtf8(), QCryptographicHash::Sha1).toHex();
    return folder + u'/' + QString::fromLatin1(name);
}

std::optional<TileCache::Found> TileCache::FindCacheFile(const QString& key) const
{
    const QString path = pathOf(key);
    std::optional<QByteArray> bytes = readFile(path, largestTile);
    if (!bytes)
        return {};
    return Found{*std::move(bytes), QFileInfo(path).lastModified().secsTo(Clock::now()) < secondsFresh};
}

void TileCache::WriteCacheFile(const QString& key, const QByteArray& bytes)
{
    QDir().mkpath(folder);
    // Renamed when whole, as others may be reading. Nothing is lost if that fails, so it need not reach the
    // disk at once either.
    QTemporaryFile file(folder + "/new-XXXXXX"_L1);
    if (!file.open() || file.write(bytes) != bytes.size() || !file.flush() ||
        std::rename(QFile::encodeName(file.fileName()), QFile::encodeName(pathOf(key))) != 0)
        return;
    file.setAutoRemove(false);

    if ((size < 0 || (size += bytes.size()) > limit) && !cleaning.test_and_set()) {
        removeOldest();
        cleaning.clear();
    }
}

void TileCache::removeOldest()
{
    QFileInfoList files = QDir(folder).entryInfoList(QDir::Files, QDir::Time); // latest first
    qint64 total = 0;
    for (const QFileInfo& file : files)
        total += file.size();
    if (total > limit) {
        // Some room to spare, so that this is not done for every tile.
        for (; total > limit / 4 * 3 && !files.isEmpty(); files.removeLast()) {
            if (QFile::remove(files.last().filePath()))
                total -= files.last().size();
        }
    }
    size = total;
}

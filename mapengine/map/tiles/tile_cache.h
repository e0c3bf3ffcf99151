#pragma once

#include <atomic>
#include <optional>

#include <QString>

/// Tiles on disk, kept for all maps and for the next time the program runs. When they take more room than
/// they may, the oldest go. Any thread may use it.
class TileCache
{
public:
    TileCache(const QString& folder, qint64 limit) : folder(folder), limit(limit) {}
    /// The one of all maps.
    static TileCache& GetInstance();

    struct Found
    {
        QByteArray bytes;
        bool fresh; ///< else its server should be asked again
    };
    /// The key is the whole address of a tile.
    std::optional<Found> FindCacheFile(const QString& key) const;
    void WriteCacheFile(const QString& key, const QByteArray& bytes);

private:
    QString pathOf(const QString& key) const;
    void removeOldest();

    QString folder;
    qint64 limit;
    std::atomic<qint64> size = -1; ///< of all files; negative until the first one is written
    std::atomic_flag cleaning;
};

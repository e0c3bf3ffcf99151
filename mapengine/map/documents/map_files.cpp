// What a map does with files.

#include <QDir>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/documents/map_document.h"
#include "mapengine/map/documents/workspace.h"
#include "support/base/files.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

static void tell(QString* error, const QString& reason)
{
    if (error)
        *error = reason;
}

// Data beside a file is found wherever the program runs.

static QString wholePath(const QString& path)
{
    return QDir::cleanPath(QDir().absoluteFilePath(path));
}

/// Where a file has no folder, nothing is named from there.
static QString targetPath(const QString& path)
{
    return path.contains(u'/') ? wholePath(path) : path;
}

/// Writes a file in which the passwords of its databases have no place.
static bool save(const CGeoMap& map, const QString& path, const QByteArray& content, QString* error)
{
    if (!writeFile(path, content, error))
        return false;
    const QString reason = KeepPasswords(map);
    if (!reason.isEmpty())
        tell(error, u"%1 is saved, but %2"_s.arg(path, reason));
    return reason.isEmpty();
}

bool CGeoMap::LoadFromWsp(const QString& path, QString* error)
{
    const auto file = readFile(path);
    auto stored = file ? ReadWorkspace(*file, wholePath(path), *this) : std::nullopt;
    if (!stored) {
        tell(error, file ? u"%1 is no workspace"_s.arg(path) : u"%1 can't be read"_s.arg(path));
        return false;
    }
    motion.EndZoom();
    layers.RemoveAllLayer();
    labels->Clear();
    takeOver(std::move(*stored));
    MakeLevelByMapBound();
    RedrawMap();
    return true;
}

bool CGeoMap::SaveToWsp(const QString& path, QString* error)
{
    return save(*this, path, WriteWorkspace(*this, targetPath(path)), error);
}

bool CGeoMap::LoadMapFile(const QString& path, QString* error, std::vector<ArrangedLayer>* arrangement)
{
    const auto file = readFile(path);
    QString reason = u"it can't be read"_s;
    auto stored = file ? ReadMapDocument(*file, wholePath(path), *this, reason) : std::nullopt;
    if (!stored) {
        tell(error, path + u": "_s + reason);
        return false;
    }
    motion.EndZoom(); // else its levels and its view would not count
    if (arrangement)
        *arrangement = std::move(stored->arrangement);
    takeOver(std::move(*stored));
    RedrawMap();
    return true;
}

bool CGeoMap::SaveMapFile(const QString& path, const std::vector<ArrangedLayer>& arrangement, QString* error)
{
    useResolution();
    motion.EndZoom();
    const QByteArray document = WriteMapDocument(*this, arrangement, targetPath(path));
    // There are limits to what is read, and texts that XML can't hold.
    QString reason;
    if (!parseXml(document, &reason)) {
        tell(error, u"%1 could not be opened again: %2"_s.arg(path, reason));
        return false;
    }
    return save(*this, path, document, error);
}

/// Levels and colour of earlier files went with their layers.
void CGeoMap::forgetFiles()
{
    if (std::exchange(levelsOfFile, false)) {
        const MapView fresh;
        SetMinVisibleLevel(fresh.GetMinVisibleLevel());
        SetLevelCount(fresh.GetLevelCount());
        for (int level = 1; level <= fresh.GetLevelCount(); ++level)
            SetLevelScale(level, fresh.GetLevelScale(level));
    }
    if (colorBeforeFile)
        SetMapColor(*colorBeforeFile);
}

/// Adds what a file says to what is there.
void CGeoMap::takeOver(StoredMap stored)
{
    useResolution();
    if (layers.GetLayerCount() == 1) // that of decorations
        forgetFiles();
    if (!stored.symbolLibrary.isEmpty())
        SetSymbolLib(stored.symbolLibrary);
    if (!stored.projection.isEmpty())
        SetProject(stored.projection);
    if (stored.mapColor) {
        const QRgb before = colorBeforeFile.value_or(GetMapColor());
        SetMapColor(*stored.mapColor);
        colorBeforeFile = before;
    }
    if (!stored.levels.empty()) {
        // Beyond them the map would be lost.
        wantsLevels = false;
        levelsOfFile = true;
        SetMinVisibleLevel(stored.levels.front().level);
        SetLevelCount(stored.levels.back().level);
        const double zoom = CRenderManager::m_RenderContex.Zoom();
        for (const auto& [level, scaleX, scaleY] : stored.levels)
            SetLevelScale(level, scaleX * zoom, scaleY * zoom);
    }
    for (StoredLayer& layer : stored.layers)
        AddStoredLayer(std::move(layer));
    if (stored.center)
        ShowLevel(stored.level, *stored.center);
}

// What a map does with files.

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/documents/map_document.h"
#include "mapengine/map/documents/workspace.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;

static void tell(QString* error, const QString& reason)
{
    if (error)
        *error = reason;
}

bool CGeoMap::LoadFromWsp(const QString& path, QString* error)
{
    const auto file = readFile(path);
    auto stored = file ? ReadWorkspace(*file, path, *this) : std::nullopt;
    if (!stored) {
        tell(error, file ? u"%1 is no workspace"_s.arg(path) : u"%1 can't be read"_s.arg(path));
        return false;
    }
    layers.RemoveAllLayer();
    labels->Clear();
    takeOver(std::move(*stored));
    MakeLevelByMapBound();
    RedrawMap();
    return true;
}

bool CGeoMap::SaveToWsp(const QString& path, QString* error)
{
    return writeFile(path, WriteWorkspace(*this, path), error);
}

bool CGeoMap::LoadMapFile(const QString& path, QString* error, std::vector<ArrangedLayer>* arrangement)
{
    const auto file = readFile(path);
    QString reason = u"it can't be read"_s;
    auto stored = file ? ReadMapDocument(*file, path, *this, reason) : std::nullopt;
    if (!stored) {
        tell(error, path + u": "_s + reason);
        return false;
    }
    if (arrangement)
        *arrangement = std::move(stored->arrangement);
    takeOver(std::move(*stored));
    RedrawMap();
    return true;
}

/// Adds what a file says to what is there.
void CGeoMap::takeOver(StoredMap stored)
{
    useResolution();
    if (!stored.symbolLibrary.isEmpty())
        SetSymbolLib(stored.symbolLibrary);
    if (!stored.projection.isEmpty())
        SetProject(stored.projection);
    if (stored.background)
        SetMapBkColor(*stored.background);
    if (!stored.levels.empty() && !motion.IsZooming()) {
        // Beyond them the map would be lost.
        wantsLevels = false;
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

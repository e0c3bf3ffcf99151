/*
 * Replaces the layers of one workspace file by those of another. The old layers go at once, the
 * new file is read in the background, and its layers are added when the result arrives.
 */
#include "mappage/page_workspace.h"

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/log_center.h"
#include "mapengine/map/documents/workspace.h"
#include "support/base/files.h"
#include "support/base/long_wait.h"

using namespace Qt::StringLiterals;

void PageWorkspace::Show(const QString& path)
{
    if (path == shown)
        return;
    shown = path;
    // An earlier read is cancelled first, as its layers don't belong to the new path.
    reading.cancel();
    for (CGeoLayer* layer : layers)
        map.GetGeoLayerList()->RemoveLayer(layer);
    layers.clear();
    map.RedrawMap();
    if (!path.isEmpty())
        reading.start(
            [path] {
                const LongWait wait; // for a drive that has gone
                auto file = readFile(path);
                // A missing file is passed over silently; one that exists but can't be read is
                // logged.
                if (!file && QFile::exists(path))
                    CLogCenter::GetInstance().WriteLog(u"%1 can't be read"_s.arg(path));
                return file;
            },
            [this](const std::optional<QByteArray>& file) {
                if (file)
                    add(*file);
            });
}

void PageWorkspace::add(const QByteArray& file)
{
    auto stored = ReadWorkspace(file, shown, map);
    if (!stored)
        return CLogCenter::GetInstance().WriteLog(u"%1 is no workspace"_s.arg(shown));
    for (StoredLayer& one : stored->layers) {
        CGeoLayer* layer = layers.emplace_back(AddStoredLayer(std::move(one)));
        // Parts have switches of their own, so they are locked together with their layer.
        std::vector<CGeoLayer*> all = layer->GetParts();
        all.push_back(layer);
        for (CGeoLayer* part : all)
            part->selectable = part->editable = part->drag = false;
    }
    map.RedrawMap();
}

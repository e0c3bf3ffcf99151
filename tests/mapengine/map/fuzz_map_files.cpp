// Workspaces and map documents of any content can be read, drawn and written again.

#include <QGuiApplication>

#include "mapengine/map/core/data_layer.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/documents/map_document.h"
#include "mapengine/map/documents/workspace.h"
#include "mapengine/map/themes/point_theme.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/map/valued_store.h"
#include "tests/testing/home.h"

using namespace Qt::StringLiterals;

namespace {

CGeoMap& prepare()
{
    static int count = 1;
    static char name[] = "fuzz";
    static char* arguments[] = {name, nullptr};
    static const auto* const application = new QGuiApplication(count, arguments);
    Q_UNUSED(application)
    static const Home home;
    CRenderManager::GetRenderManager().InitRoot(u"seeds"_s); // for the built-in styles
    return *new MapOnPaper({80, 60});
}

/// With values that the seeds know.
std::shared_ptr<ValuedStore> makeStore()
{
    auto store = std::make_shared<ValuedStore>();
    store->BuildRTreeSpatialIndex();
    store->addSquare(30, 20, u"学校"_s);
    store->addSquare(60, 40, u"工厂"_s);
    CCoordSequence way;
    for (const PointD& point : {PointD(0, 0), PointD(30, 45), PointD(80, 50)})
        way.insert(point);
    store->add(CGeoPolyLine(std::move(way)), u"1"_s);
    for (int i = 0; i < 5; ++i)
        store->add(CGeoPoint({10.0 + 3 * i, 20.0}), u"工厂"_s);
    return store;
}

void add(CGeoMap& map, StoredMap stored)
{
    map.SetMapColor(stored.mapColor.value_or(0));
    for (StoredLayer& one : stored.layers)
        map.GetGeoLayerList()->AddLayer(std::move(one.layer));
    map.SetProject({}); // tiles bring their system, but workspaces leave them out
}

/// No layer is hidden, and all have data but those that read it on other threads, which would take its time.
void draw(CGeoMap& map)
{
    static const std::shared_ptr<ValuedStore> store = makeStore();
    for (int i = 0; i + 1 < map.GetGeoLayerList()->GetLayerCount(); ++i) {
        CGeoLayer* layer = map.GetGeoLayerList()->GetLayer(i);
        layer->visible = true;
        layer->minLevel = layer->maxLevel = layer->minLabelLevel = layer->maxLabelLevel = 0;
        if (auto* shown = dynamic_cast<CGeoDataLayer*>(layer);
            shown && !dynamic_cast<CGeoPointThemeLayer*>(layer))
            shown->SetDataProvider(store);
    }
    map.ShowBound({0, 0, 80, 60});
    map.FinishDrawing();
}

/// What a map has can be written into a document that is read again.
bool hasDocument(CGeoMap& map)
{
    std::vector<ArrangedLayer> layers;
    for (int i = 0; i + 1 < map.GetGeoLayerList()->GetLayerCount(); ++i)
        layers.push_back({.layer = map.GetGeoLayerList()->GetLayer(i)});
    QString error;
    return ReadMapDocument(WriteMapDocument(map, layers, {}), {}, map, error).has_value();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static CGeoMap& map = prepare();
    map.GetGeoLayerList()->RemoveAllLayer();
    const QByteArray file(reinterpret_cast<const char*>(data), qsizetype(size));
    const bool isDocument = file.startsWith('<');
    QString error;
    auto stored = isDocument ? ReadMapDocument(file, {}, map, error) : ReadWorkspace(file, {}, map);
    if (!stored)
        return 0;
    add(map, std::move(*stored));
    if (!isDocument) // would take its time, and find the same
        draw(map);
    static int count = 0;
    if ((isDocument || ++count % 100 == 0) && !hasDocument(map)) // of a workspace it takes its time, too
        __builtin_trap();

    // What was read is written and read alike.
    const QByteArray written = WriteWorkspace(map, {});
    map.GetGeoLayerList()->RemoveAllLayer();
    add(map, std::move(*ReadWorkspace(written, {}, map)));
    if (WriteWorkspace(map, {}) != written)
        __builtin_trap();
    return 0;
}

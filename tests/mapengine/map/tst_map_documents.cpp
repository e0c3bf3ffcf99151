// Map documents: what is saved is opened again, by this program and by others.

#include <QTemporaryDir>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/map/documents/stored_map.h"
#include "mapengine/map/themes/color_theme.h"
#include "mapengine/map/themes/dem_layer.h"
#include "mapengine/map/themes/value_theme.h"
#include "mapengine/map/tiles/fstream_provider.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/map/tiles/wms_tile_provider.h"
#include "support/base/files.h"
#include "support/base/xml.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/map/stored_layers.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// Every source of tiles that there is, each of its settings away from the default.
std::vector<std::unique_ptr<CTileProvider>> everySource()
{
    std::vector<std::unique_ptr<CTileProvider>> sources;
    for (const auto make : {CTMSTileProvider::CreateCommon, CTMSTileProvider::CreateGoogleEearth,
                            CTMSTileProvider::CreateGoogleLabel, CTMSTileProvider::CreateTiandiEarth,
                            CTMSTileProvider::CreateTiandiMap, CTMSTileProvider::CreateTiandiLable,
                            CTMSTileProvider::CreateTiandiVectLable, CTMSTileProvider::CreateBaiduMap,
                            CTMSTileProvider::CreateBingMap, CTMSTileProvider::CreateBingEarth,
                            CTMSTileProvider::CreateAMapStreet, CTMSTileProvider::Create51ditu,
                            CTMSTileProvider::CreateMapbar, CTMSTileProvider::CreateMapabc})
        sources.push_back(make());
    for (const MImageType picture : {MImageType::Bmp, MImageType::Gif, MImageType::Jpeg, MImageType::Png})
        sources.push_back(CTMSTileProvider::CreateGoogleMap(picture));
    auto service = CWMSTileProvider::CreateObject();
    service->SetFirstLevel(2, 3, {100, 200, 1300, 1000},
                           CProjection::CreateProjection(900913)->GetDefinition());
    service->AddVisibleLayer(u"roads"_s);
    service->AddVisibleLayer(u"names, large"_s);
    sources.push_back(std::move(service));
    auto* common = static_cast<CTMSTileProvider*>(sources[0].get());
    common->SetBound({10, 20, 30, 40});
    common->SetProject(u"+proj=longlat +datum=WGS84 +no_defs"_s);
    common->SetFirstLevelRowCols(4, 5);
    for (size_t i = 0; i < sources.size(); ++i) {
        auto* web = static_cast<CTMSTileProvider*>(sources[i].get());
        web->SetMarsType(MarsType((int(web->GetMarsType()) + 1) % 3));
        web->RemoveAllServer();
        for (int n = 0; n < 3; ++n)
            web->AddHttpServer(u"http://127.0.0.1:1/%1?a=b&c=%2"_s.arg(i).arg(n));
    }
    sources.push_back(std::make_unique<CFstreamProvider>());
    sources.push_back(nullptr);
    return sources;
}

QString describe(const CGeoTileLayer& layer)
{
    QString text;
    QDebug out(&text);
    out << layer.GetLayerName() << layer.GetTransparent() << layer.GetOffset() << layer.visible;
    if (const CTileProvider* tiles = layer.GetTileProvider()) {
        const TileRange first = tiles->GetLevelRowCols(1);
        const RectB bound = tiles->GetBound(1);
        out << int(tiles->GetTileType()) << int(tiles->GetTileStyle()) << int(tiles->GetMarsType())
            << first.endRow << first.endColumn << bound.minX << bound.minY << bound.maxX << bound.maxY
            << (tiles->GetSpatialRef() ? tiles->GetSpatialRef()->GetDefinition() : QString());
        if (const auto* web = dynamic_cast<const CTMSTileProvider*>(tiles))
            out << int(web->GetImageType()) << web->GetHttpServers();
        if (const auto* service = dynamic_cast<const CWMSTileProvider*>(tiles))
            out << service->GetTilePath({1, 0, 0});
    }
    return text;
}

QStringList describeTiles(const CGeoMap& map)
{
    QStringList all;
    for (int i = 0; i < map.GetGeoLayerList()->GetLayerCount(); ++i) {
        if (const auto* layer = dynamic_cast<CGeoTileLayer*>(map.GetGeoLayerList()->GetLayer(i)))
            all << describe(*layer);
    }
    return all;
}

QString describe(const std::vector<ArrangedLayer>& arrangement)
{
    QStringList all;
    for (const ArrangedLayer& one : arrangement)
        all << (one.layer ? one.layer->GetLayerName()
                          : one.group + (one.checked ? u"+("_s : u"("_s) + describe(one.members) + u')');
    return all.join(u", ");
}

std::vector<ArrangedLayer> everyLayer(const CGeoMap& map)
{
    std::vector<ArrangedLayer> all;
    for (int i = 0; i < map.GetGeoLayerList()->GetLayerCount(); ++i)
        all.push_back({.layer = map.GetGeoLayerList()->GetLayer(i)});
    return all;
}

} // namespace

class MapDocumentsTest : public Test
{
    Q_OBJECT

private slots:
    void tenTimes_data();
    void tenTimes();
    void asOthersReadIt();
    void otherResolutions();
    void databases();
    void databasesOfOthers();
    void levelsInBetween();
    void mapColor();
    void exactNumbers();
    void relativePaths();
    void strangeTexts();
    void failures();

private:
    const Home home;
    QTemporaryDir folder;
};

void MapDocumentsTest::tenTimes_data()
{
    QTest::addColumn<int>("round");
    for (int round = 0; round < StoredLayers::rounds; ++round)
        QTest::addRow("%d", round) << round;
}

void MapDocumentsTest::tenTimes()
{
    QFETCH(int, round);
    const QString path = folder.filePath(u"all.xml"_s), workspace = folder.filePath(u"all.wsp"_s);
    QVERIFY(writeFile(path, StoredLayers(round, 3).document));
    auto map = std::make_unique<MapOnPaper>(QSize(300, 200));
    QVERIFY(map->LoadMapFile(path));

    // What workspaces and other programs don't know.
    CGeoLayerList& layers = *map->GetGeoLayerList();
    const int count = layers.GetLayerCount() - 1;
    for (int i = 0; i < count; ++i) {
        CGeoLayer* layer = layers.GetLayer(i);
        layer->layerStyle.PointHeight = 300 + i;
        layer->symbolLabelSimul = i % 2 == round % 2;
        for (CGeoLayer* part : layer->GetParts())
            part->layerStyle.PointHeight = 400 + i;
    }
    int number = 0;
    for (auto& source : everySource()) {
        auto* layer = layers.AddLayer(std::make_unique<CGeoTileLayer>(*map, u"tiles %1"_s.arg(++number)));
        layer->SetTileProvider(std::move(source));
        layer->SetTransparent(100 + number);
        layer->SetOffset({number, -number});
        layer->visible = number % 2 == round % 2;
    }
    map->SetMinVisibleLevel(3);
    map->SetLevelCount(12);
    for (int level = 1; level <= 12; ++level)
        map->SetLevelScale(level, 0.003 * level, 0.002 * level);
    map->ShowLevel(7, {12.5, -3.25});

    std::vector<ArrangedLayer> all = everyLayer(*map), arrangement;
    arrangement.push_back(all[0]);
    arrangement.push_back({.group = u"Übrige <1>"_s,
                           .members = {all[1],
                                       {.group = u"内"_s, .members = {all[2], all[3]}},
                                       {.group = u"empty"_s, .checked = true},
                                       all[4]}});
    arrangement.insert(arrangement.end(), all.begin() + 5, all.end() - 1);
    const QString order = describe(arrangement);
    const QStringList tiles = describeTiles(*map);
    QVERIFY(map->SaveToWsp(workspace));
    const QByteArray settings = *readFile(workspace);

    QByteArray document;
    for (int time = 0; time < (round == 0 ? 10 : 2); ++time) {
        QString error;
        QVERIFY2(map->SaveMapFile(path, arrangement, &error), qPrintable(error));
        const QByteArray saved = *readFile(path);
        QVERIFY(document.isEmpty() || saved == document);
        document = saved;
        map = std::make_unique<MapOnPaper>(QSize(300, 200));
        QVERIFY2(map->LoadMapFile(path, &error, &arrangement), qPrintable(error));
        QCOMPARE(describe(arrangement), order);
        QCOMPARE(describeTiles(*map), tiles);
        QVERIFY(map->SaveToWsp(workspace));
        QVERIFY(*readFile(workspace) == settings);
        for (int i = 0; i < count; ++i)
            QCOMPARE(map->GetGeoLayerList()->GetLayer(i)->symbolLabelSimul, i % 2 == round % 2);
        QCOMPARE(map->GetMinVisibleLevel(), 3);
        QCOMPARE(map->GetLevelCount(), 12);
        QCOMPARE(map->GetLevelScale(5), 0.015);
        QCOMPARE(map->GetLevelScaleY(5), 0.01);
        QCOMPARE(map->GetCurLevel(), 7);
        QVERIFY(map->GetScreenCenter().Distance({12.5, -3.25}) < 1e-9);
    }
}

/// Texts and order are those that other programs write.
void MapDocumentsTest::asOthersReadIt()
{
    MapOnPaper map({200, 100});
    map.SetSymbolLib(u"signs"_s);
    map.SetProject(u"+proj=longlat +datum=WGS84 +no_defs"_s);
    map.SetLevelCount(1);
    map.ShowLevel(1, {1 / 3.0, 40});
    map.SetMapColor(0xff0a0b0c);
    const auto add = [&](auto layer, const QString& source) {
        auto* added = map.GetGeoLayerList()->AddLayer(std::move(layer));
        added->Open(source, u"roads"_s);
        return added;
    };
    auto service = CWMSTileProvider::CreateObject();
    service->AddHttpServer(u"http://127.0.0.1:1/wms"_s);
    auto tiles = std::make_unique<CGeoTileLayer>(map, u"service"_s);
    tiles->SetTileProvider(std::move(service));
    add(std::move(tiles), u"http://127.0.0.1:1/wms"_s);
    auto* vector = add(std::make_unique<CGeoVectLayer>(map, u"roads"_s), folder.filePath(u"data/town.dbx"_s));
    vector->layerStyle.LineStyle = -1;
    vector->labelInfo.FontAngle = -1;
    vector->labelField = u"name"_s;
    vector->ExpectBound({-100, 2, 3, 4});
    auto* hills = add(std::make_unique<CGeoDemLayer>(map, u"hills"_s), u"/maps/hills.tif"_s);
    hills->srcNodataValue = -std::numeric_limits<double>::max();
    hills->GetColorRelief().AddElement(0.5, 0xff102030);
    auto* theme = add(std::make_unique<CGeoIndValueLayer>(map, u"kinds"_s),
                      u"NetData=PostGis;Server=127.0.0.1;Port=1;Database=town"_s);
    theme->SetColorFeild(u"kind"_s);
    theme->AddVal(u"1"_s, u"One"_s, {.BoundWidth = 0.1f}, false);

    const std::vector<ArrangedLayer> all = everyLayer(map);
    const QString path = folder.filePath(u"others.xml"_s);
    QVERIFY(map.SaveMapFile(path, {all[0], {.group = u"G"_s, .members = {all[1], all[2]}}, all[3], all[4]}));
    const QStringList saved = QString::fromUtf8(*readFile(path)).split(u'\n'),
                      kept = QString::fromUtf8(readFile(u"others.xml"_s).value_or(QByteArray())).split(u'\n');
    QCOMPARE(saved, kept);
}

/// A window on a screen of twice the resolution shows the same part of the map, only finer.
void MapDocumentsTest::otherResolutions()
{
    const QString path = folder.filePath(u"fine.xml"_s);
    const auto restore = qScopeGuard([] { CRenderManager::SetDpi(96, 96); });
    CRenderManager::SetDpi(192, 192);
    MapOnPaper fine({600, 400});
    for (int level = 1; level <= fine.GetLevelCount(); ++level)
        fine.SetLevelScale(level, std::ldexp(0.3, level));
    fine.ShowLevel(4, {70, 80});
    QVERIFY(fine.SaveMapFile(path, {}));

    CRenderManager::SetDpi(96, 96);
    MapOnPaper common({300, 200});
    QVERIFY(common.LoadMapFile(path));
    QCOMPARE(common.GetCurLevel(), 4);
    QCOMPARE(common.GetViewBox(), fine.GetViewBox());
}

/// Layers name their databases, and a document lists those of its layers alone.
void MapDocumentsTest::databases()
{
    CDataInstanceMgr& known = CDataInstanceMgr::GetDataInstanceMgr();
    const QString fleet = u"NetData=PostGis;Server=127.0.0.1;Port=1;Database=fleet;Uid=ann;Pwd=se cret"_s,
                  ann = u"NetData=PostGis;Server=127.0.0.1;Port=1;Database=town;Uid=ann;Pwd=hidden"_s,
                  bob = u"NetData=PostGis;Server=127.0.0.1;Port=1;Database=town;Uid=bob"_s;
    known.SetName(fleet, u"Fleet"_s);
    known.SetName(u"NetData=PostGis;Server=127.0.0.1;Port=1;Database=other"_s, u"Other"_s);
    MapOnPaper map({100, 100});
    const QString unknown = u"HOST\\EAST:1@town"_s, other = u"10.0.0.1:1@town"_s; // until somebody names them
    for (const QString& source : {fleet, u"fleet"_s, ann, bob, ann, unknown, other})
        map.GetGeoLayerList()
            ->AddLayer(std::make_unique<CGeoVectLayer>(map, u"x"_s))
            ->Open(source, u"roads"_s);
    const QString path = folder.filePath(u"databases.xml"_s);
    QVERIFY(map.SaveMapFile(path, everyLayer(map)));
    const QByteArray saved = *readFile(path);
    QVERIFY(!saved.contains("cret") && !saved.contains("hidden"));
    const auto document = parseXml(saved);
    QStringList names;
    for (const XmlElement& source : document->child(u"DataSources")->children)
        names << source.attribute(u"Name");
    QCOMPARE(names, QStringList({u"Fleet"_s, u"127.0.0.1:1@town"_s, u"127.0.0.1:1@town (2)"_s}));
    QCOMPARE(document->child(u"Layers")->children[1].childText(u"DbName"), u"Fleet"_s);

    QCOMPARE(document->child(u"Layers")->children[6].childText(u"DbName"), other);

    MapOnPaper opened({100, 100});
    QVERIFY(opened.LoadMapFile(path));
    QStringList sources;
    for (int i = 0; i < 7; ++i)
        sources << opened.GetGeoLayerList()->GetLayer(i)->GetDbFileName();
    QCOMPARE(sources, QStringList({fleet, fleet, ann, bob, ann, unknown, other}));

    // A document from elsewhere has another name for it: the program's own still counts.
    QVERIFY(writeFile(path, QByteArray(saved).replace("Fleet", "Cars")));
    QVERIFY(opened.LoadMapFile(path));
    QCOMPARE(known.GetConnection(u"Cars"_s), fleet);
    QCOMPARE(known.GetConnection(u"Fleet"_s), fleet);
}

/// What a document says of databases counts for its own layers, and spoils nothing that the program knows.
void MapDocumentsTest::databasesOfOthers()
{
    CDataInstanceMgr& known = CDataInstanceMgr::GetDataInstanceMgr();
    const QString cars = u"NetData=PostGis;Server=127.0.0.1;Port=1;Database=cars;Uid=ann"_s,
                  depots = u"NetData=PostGis;Server=127.0.0.1;Port=1;Database=depots"_s,
                  theirs = u"NetData=PostGis;Server=127.0.0.1;Port=1;Database=theirs"_s;
    known.SetName(cars + u";Pwd=known"_s, u"Vehicles"_s);
    known.SetName(depots, u"Depots"_s);
    const QString path = folder.filePath(u"theirs.xml"_s);
    const QString document = u"<Map><DataSources><DataSource Name='Vehicles'><DbFile>%1</DbFile></DataSource>"
                             "<DataSource Name='Depots'><DbFile>%2</DbFile></DataSource></DataSources>"
                             "<Layers><Layer type='VectorLayer'><DbName>vehicles</DbName></Layer>"
                             "<Layer type='VectorLayer'><DbName>depots</DbName></Layer></Layers></Map>"_s;
    QVERIFY(writeFile(path, document.arg(cars, theirs).toUtf8()));
    MapOnPaper map({100, 100});
    QVERIFY(map.LoadMapFile(path));
    QCOMPARE(map.GetGeoLayerList()->GetLayer(0)->GetDbFileName(), cars + u";Pwd=known"_s);
    QCOMPARE(map.GetGeoLayerList()->GetLayer(1)->GetDbFileName(), theirs);
    QCOMPARE(known.GetConnection(u"Vehicles"_s), cars + u";Pwd=known"_s);
    QCOMPARE(known.GetConnection(u"Depots"_s), depots);
}

/// Each step of the zoom is one towards what the document says.
void MapDocumentsTest::levelsInBetween()
{
    const QString path = folder.filePath(u"levels.xml"_s);
    QVERIFY(writeFile(path,
                      "<Map><Scale><Level><ID>5</ID><ScaleX>0.16</ScaleX><ScaleY>0.16</ScaleY></Level>"
                      "<Level><ID>2</ID><ScaleX>0.02</ScaleX><ScaleY>0.02</ScaleY></Level>"
                      "<Level><ID>1</ID><ScaleX>1e308</ScaleX><ScaleY>1</ScaleY></Level></Scale></Map>"));
    MapOnPaper map({100, 100});
    QVERIFY(map.LoadMapFile(path));
    QCOMPARE(map.GetLevelScale(3), 0.04);
    QCOMPARE(map.GetLevelScaleY(4), 0.08);
    QCOMPARE(map.GetMinVisibleLevel(), 2);
    QCOMPARE(map.GetLevelCount(), 5);

    // The next one in an emptied map may name none.
    QVERIFY(
        writeFile(path, "<Map><CenterX>1</CenterX><CenterY>1</CenterY><DefaultLevel>8</DefaultLevel></Map>"));
    auto* other = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"other"_s));
    QVERIFY(map.LoadMapFile(path));
    QCOMPARE(map.GetCurLevel(), 5);
    map.GetGeoLayerList()->RemoveLayer(other);
    QVERIFY(map.LoadMapFile(path));
    QCOMPARE(map.GetCurLevel(), 8);
    QCOMPARE(map.GetLevelScale(5) / map.GetLevelScale(3), 4.);
}

/// It lies on the ground of the window; most files have none.
void MapDocumentsTest::mapColor()
{
    const QString path = folder.filePath(u"color.xml"_s);
    MapOnPaper map({100, 100});
    const auto shown = [&](const char* color) {
        return writeFile(path, QByteArray("<Map><Background>") + color + "</Background></Map>") &&
                       map.LoadMapFile(path)
                   ? map.Paint().pixel(50, 5)
                   : 0;
    };
    QCOMPARE(map.GetMapColor(), 0u);
    QCOMPARE(shown("00000000"), 0xffffffff);
    QCOMPARE(shown("FF102030"), 0xff102030);
    map.SetMapBkColor(0xff000000);
    const int half = qRed(shown("80FF0000"));
    QVERIFY2(std::abs(half - 128) <= 1, qPrintable(QString::number(half)));

    // It goes with its document; one that the host has set stays.
    const auto next = [&] { return writeFile(path, "<Map/>") && map.LoadMapFile(path); };
    QVERIFY(next());
    QCOMPARE(map.GetMapColor(), 0u);
    map.SetMapColor(0xff102030);
    shown("FF00FF00");
    QVERIFY(next());
    QCOMPARE(map.GetMapColor(), 0xff102030);
}

/// A break is a value of the data, whose features must stay in their class.
void MapDocumentsTest::exactNumbers()
{
    MapOnPaper map({100, 100});
    auto* theme = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoColorRelifThemeLayer>(map, u"x"_s));
    for (const double value : {2.0 / 3, 12345.678901234567, 1e-30, 1.7976931348623157e308, -0.1})
        theme->AddVal(value, {.LineWidth = float(1 / value)});
    const QString path = folder.filePath(u"numbers.xml"_s);
    QVERIFY(map.SaveMapFile(path, everyLayer(map)));
    MapOnPaper other({100, 100});
    QVERIFY(other.LoadMapFile(path));
    const auto* read = static_cast<CGeoColorRelifThemeLayer*>(other.GetGeoLayerList()->GetLayer(0));
    QVERIFY(read->GetSymbolData() == theme->GetSymbolData());
}

/// A document that was opened from where the program runs is saved elsewhere.
void MapDocumentsTest::relativePaths()
{
    const QString before = QDir::currentPath();
    const auto restore = qScopeGuard([&] { QDir::setCurrent(before); });
    QVERIFY(QDir(folder.path()).mkpath(u"rel/data"_s) && QDir(folder.path()).mkpath(u"away"_s) &&
            QDir::setCurrent(folder.path()));
    QVERIFY(writeFile(u"rel/town.xml"_s,
                      "<Map><Layers><Layer type=\"VectorLayer\"><DbFile>data\\a.db</DbFile>"
                      "</Layer></Layers></Map>"));
    MapOnPaper map({100, 100});
    QVERIFY(map.LoadMapFile(u"rel/town.xml"_s));
    const QString data = QDir::currentPath() + "/rel/data/a.db"_L1;
    QCOMPARE(map.GetGeoLayerList()->GetLayer(0)->GetDbFileName(), data);
    const auto saved = [&](const QString& path) {
        return map.SaveMapFile(path, everyLayer(map))
                   ? parseXml(*readFile(path))->child(u"Layers")->children[0].childText(u"DbFile")
                   : QString();
    };
    QCOMPARE(saved(u"away/town.xml"_s), data);
    QCOMPARE(saved(u"rel/../rel/town.xml"_s), u"data\\a.db"_s);
    QCOMPARE(saved(u"town.xml"_s), data);
}

void MapDocumentsTest::strangeTexts()
{
    const QStringList values = {{}, u" "_s, u" a\r\nb\t"_s, u"<a> & \"b\""_s, u"𠮷"_s};
    MapOnPaper map({100, 100});
    const QString unwritable = QString(QChar(1)) + QChar(0xd800) + QChar(0xffff); // in XML
    auto* theme =
        map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoIndValueLayer>(map, u"a\\b/c:d"_s + unwritable));
    for (const QString& value : values)
        theme->AddVal(value, value, {});
    const QString path = folder.filePath(u"texts.xml"_s);
    QVERIFY(map.SaveMapFile(path, everyLayer(map)));
    MapOnPaper other({100, 100});
    QVERIFY(other.LoadMapFile(path));
    const CGeoLayer* read = other.GetGeoLayerList()->GetLayer(0);
    QCOMPARE(read->GetLayerName(), u"a\\b/c:d"_s);
    QVERIFY(static_cast<const CGeoIndValueLayer*>(read)->GetSymbolData() == theme->GetSymbolData());
}

void MapDocumentsTest::failures()
{
    const QString path = folder.filePath(u"kept.xml"_s);
    MapOnPaper map({100, 100});
    QVERIFY(map.SaveMapFile(path, {}));
    const QByteArray before = *readFile(path);
    QString error;
    QVERIFY(!map.SaveMapFile(folder.filePath(u"missing/all.xml"_s), {}, &error));
    QVERIFY(!error.isEmpty());

    // Deeper than anybody reads.
    std::vector<ArrangedLayer> groups;
    for (int i = 0; i < 200; ++i)
        groups = {{.group = u"group"_s, .members = std::move(groups)}};
    error.clear();
    QVERIFY(!map.SaveMapFile(path, groups, &error));
    QVERIFY2(error.contains(path), qPrintable(error));
    QCOMPARE(*readFile(path), before);
}

QTEST_MAIN(MapDocumentsTest)
#include "tst_map_documents.moc"

// Workspaces and map documents: what a map writes into files and reads from them.

#include <QTemporaryDir>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/map_context.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/map/themes/point_theme.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/map/tiles/tms_tile_provider.h"
#include "support/base/files.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/map/stored_layers.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// Counts the layers that have answered.
class OpeningMap : public MapOnPaper
{
public:
    OpeningMap() : MapOnPaper({300, 200}) {}

    int opened = 0;

private:
    void OnLayerOpen(CGeoLayer&, const QString&) override { ++opened; }
};

QStringList names(const CGeoMap& map)
{
    QStringList all;
    for (int i = 0; i < map.GetGeoLayerList()->GetLayerCount(); ++i)
        all << map.GetGeoLayerList()->GetLayer(i)->GetLayerName();
    return all;
}

} // namespace

class WorkspacesTest : public Test
{
    Q_OBJECT

private slots:
    void everySetting_data();
    void everySetting();
    void samePicture();
    void damagedFiles();
    void sources_data();
    void sources();
    void passwords();
    void levelsOfAWindowWithoutSize();
    void documentsOfPeople();

private:
    const Home home;
    QTemporaryDir folder;

    QString write(const QString& name, const QByteArray& content)
    {
        const QString path = folder.filePath(name);
        [&] { QVERIFY(writeFile(path, content)); }();
        return path;
    }
};

void WorkspacesTest::everySetting_data()
{
    QTest::addColumn<int>("round");
    for (int round = 0; round < StoredLayers::rounds; ++round)
        QTest::addRow("%d", round) << round;
}

void WorkspacesTest::everySetting()
{
    QFETCH(int, round);
    const StoredLayers stored(round);
    const QString workspace = write(u"all.wsp"_s, stored.workspace), saved = folder.filePath(u"saved.wsp"_s);
    OpeningMap map;
    QVERIFY(map.LoadFromWsp(workspace));
    QCOMPARE(map.GetMapColor(), 0xff123456);
    QVERIFY(map.SaveToWsp(saved));
    QVERIFY(*readFile(saved) == stored.workspace);

    // None of the files is there: the layers stay as they are.
    QTRY_VERIFY(map.opened >= 7);
    map.RedrawMap();
    map.FinishDrawing();
    QVERIFY(map.SaveToWsp(saved));
    QVERIFY(*readFile(saved) == stored.workspace);

    OpeningMap other;
    QString error;
    QVERIFY2(other.LoadMapFile(write(u"all.xml"_s, stored.document), &error), qPrintable(error));
    QVERIFY(other.SaveToWsp(saved));
    QVERIFY(*readFile(saved) == stored.workspace);
}

/// The document of the demo's town, and the workspace that was made of it.
void WorkspacesTest::samePicture()
{
    InitMapContext(); // for the symbols
    const QString maps = QCoreApplication::applicationDirPath() + u"/../demo/maps/company."_s;
    OpeningMap document, workspace;
    QVERIFY(document.LoadMapFile(maps + u"xml"_s) && workspace.LoadFromWsp(maps + u"wsp"_s));
    const auto isLoaded = [](const OpeningMap& map) {
        for (int i = 0; i < map.GetGeoLayerList()->GetLayerCount(); ++i) {
            const auto* points = dynamic_cast<CGeoPointThemeLayer*>(map.GetGeoLayerList()->GetLayer(i));
            if (points && !points->IsLoaded())
                return false;
        }
        return map.opened == map.GetGeoLayerList()->GetLayerCount() - 1;
    };
    QTRY_VERIFY_WITH_TIMEOUT(isLoaded(document) && isLoaded(workspace), 20'000);

    // Its layers come and go with the scale.
    OpeningMap empty;
    empty.SetMapColor(document.GetMapColor());
    const QImage ground = empty.ExportMap();
    for (const int scale : {4'000'000, 1'500'000, 120'000, 60'000, 20'000, 9'000, 4'000}) {
        const auto pictureOf = [scale](OpeningMap& map) {
            map.SetGeoMapScale(scale, 5);
            map.CenterMapInBL({113.2718, 25.3425});
            return map.ExportMap();
        };
        // On a busy machine one may lack a layer at first.
        QTRY_COMPARE_WITH_TIMEOUT(pictureOf(workspace), pictureOf(document), 20'000);
        QVERIFY2(pictureOf(document) != ground, qPrintable(QString::number(scale)));
    }
}

void WorkspacesTest::damagedFiles()
{
    const StoredLayers stored;
    MapOnPaper map({300, 200});
    auto layer = CGeoVectLayer::CreateMemLayer(map, u"own"_s);
    map.GetGeoLayerList()->AddLayer(std::move(layer));
    CGeoPoint mark({1, 2});
    static_cast<CGeoVectLayer*>(map.GetGeoLayerList()->GetLayerByID(1))->AddFeature(mark);
    const QStringList before = names(map);

    QString error;
    for (const QString& path : {folder.filePath(u"missing.wsp"_s), folder.path(),
                                write(u"no.wsp"_s, "\x3b\x08\0\0 and so on"), write(u"empty.wsp"_s, {})}) {
        QVERIFY(!map.LoadFromWsp(path, &error));
        QVERIFY2(error.contains(path), qPrintable(error));
        QVERIFY(!map.LoadMapFile(path, &error));
        QVERIFY2(error.contains(path), qPrintable(error));
    }
    QCOMPARE(names(map), before);
    QVERIFY(!map.SaveToWsp(folder.filePath(u"missing/all.wsp"_s), &error));
    QVERIFY(!error.isEmpty());

    // What comes before the damage is read. The decoration layer stays, and all that is in it.
    const qsizetype second = stored.workspace.indexOf("s\0e\0t\0002\0"_ba);
    QVERIFY(map.LoadFromWsp(write(u"cut.wsp"_s, stored.workspace.first(second))));
    QCOMPARE(names(map), QStringList({u"层 1"_s, before.last()}));
    QCOMPARE(static_cast<CGeoVectLayer*>(map.GetGeoLayerList()->GetLayerByID(1))
                 ->GetDataProvider()
                 ->GetFeatureCount(),
             1);
}

void WorkspacesTest::sources_data()
{
    QTest::addColumn<QString>("source");
    QTest::addColumn<QString>("stored");
    const auto row = [](const char* name, const QString& source, const QString& stored) {
        QTest::newRow(name) << source << stored;
    };
    row("beside it", u"FOLDER/town.dbx"_s, u"town.dbx"_s);
    row("below it", u"FOLDER/data/roads/town.dbx"_s, u"data\\roads\\town.dbx"_s);
    row("in a folder with a longer name", u"FOLDER2/town.dbx"_s, u"FOLDER2/town.dbx"_s);
    row("a file that looks like an address", u"FOLDER/12:30.dbx"_s, u".\\12:30.dbx"_s);
    row("a file with a strange name", u"FOLDER/a\\b:c.dbx"_s, u"FOLDER/a\\b:c.dbx"_s);
    row("of another system", u"D:\\maps\\town.dbx"_s, u"D:\\maps\\town.dbx"_s);
    row("an address", u"https://maps.example/wms"_s, u"https://maps.example/wms"_s);
    row("a named connection", u"TestTown"_s, u"NetData=PostGis;Server=127.0.0.1;Port=1"_s);
    row("none", {}, {});
}

void WorkspacesTest::sources()
{
    QFETCH(QString, source);
    QFETCH(QString, stored);
    CDataInstanceMgr::GetDataInstanceMgr().SetName(u"NetData=PostGis;Server=127.0.0.1;Port=1"_s,
                                                   u"testtown"_s);
    const QString root = folder.path(), path = root + u"/sources.wsp"_s;
    source.replace(u"FOLDER"_s, root);
    stored.replace(u"FOLDER"_s, root);
    CGeoMap map;
    map.GetGeoLayerList()
        ->AddLayer(std::make_unique<CGeoVectLayer>(map, u"town"_s))
        ->Open(source, u"roads"_s);
    QVERIFY(map.SaveToWsp(path));
    QByteArray text(reinterpret_cast<const char*>(stored.utf16()), 2 * stored.size());
    QVERIFY(readFile(path)->contains(text + QByteArray(2, '\0')));
    QVERIFY(map.LoadFromWsp(path));
    QCOMPARE(map.GetGeoLayerList()->GetLayer(0)->GetDbFileName(),
             CDataInstanceMgr::GetDataInstanceMgr().GetConnection(source));
}

void WorkspacesTest::passwords()
{
    const QString connection = u"NetData=PostGis;Server=127.0.0.1;Port=1;Uid=ann;Pwd=se cret"_s;
    const QString path = folder.filePath(u"passwords.wsp"_s),
                  settings = Folders::settings() + "/databases.xml"_L1;
    CGeoMap map;
    const auto add = [&](const QString& source) {
        map.GetGeoLayerList()
            ->AddLayer(std::make_unique<CGeoVectLayer>(map, u"x"_s))
            ->Open(source, u"roads"_s);
    };
    add(connection);
    add(u"NetData=PostGis;Server=127.0.0.1;Port=1;Uid=bob;Pwd=other"_s);
    const QStringList others = {u"PG:host=127.0.0.1 port=1 password='se cret' user=ann"_s,
                                u"pg:postgresql://ann:secret@127.0.0.1:1/town"_s,
                                u"MSSQL:server=127.0.0.1,1;database=town;uid=ann;pwd=secret"_s,
                                u"MYSQL:town,host=127.0.0.1,port=1,user=ann,password=secret"_s,
                                u"https://ann:secret@127.0.0.1:1/photo.tif"_s};
    for (const QString& source : others)
        add(source);
    QVERIFY(map.SaveToWsp(path));
    const auto tells = [](const QString& file) {
        const QByteArray content = *readFile(file);
        return content.contains("cret") || content.contains("c\0r\0e\0t"_ba);
    };
    QVERIFY(!tells(path) && !tells(settings));
    QVERIFY(map.LoadFromWsp(path));
    QCOMPARE(map.GetGeoLayerList()->GetLayer(0)->GetDbFileName(), connection);
    for (int i = 0; i < others.size(); ++i)
        QCOMPARE(map.GetGeoLayerList()->GetLayer(2 + i)->GetDbFileName(), others[i]);
    const QByteArray kept = *readFile(settings);
    QVERIFY(map.SaveToWsp(path));
    QCOMPARE(*readFile(settings), kept);

    // Who saves hears when a password can't be kept.
    QVERIFY(QFile::remove(settings) && QDir().mkpath(settings));
    QString error;
    QVERIFY(!map.SaveToWsp(path, &error));
    QVERIFY(error.contains("Uid=ann"_L1) && !error.contains("cret"_L1));
    QVERIFY(QDir().rmdir(settings));

    // Another operator, or a damaged file of settings: the database's own password file counts.
    QVERIFY(writeFile(settings, kept.left(kept.size() / 2)));
    QVERIFY(map.LoadFromWsp(path));
    QCOMPARE(map.GetGeoLayerList()->GetLayer(0)->GetDbFileName(), connection.section(u';', 0, 3));
}

/// A map in a window that isn't shown yet.
void WorkspacesTest::levelsOfAWindowWithoutSize()
{
    MapOnPaper map({});
    auto layer = std::make_unique<CGeoVectLayer>(map, u"town"_s);
    layer->ExpectBound({0, 0, 1000, 500});
    map.GetGeoLayerList()->AddLayer(std::move(layer));
    const QString path = folder.filePath(u"levels.wsp"_s);
    QVERIFY(map.SaveToWsp(path));
    QVERIFY(map.LoadFromWsp(path));
    map.ShowFullMap();
    map.SetClientBound({0, 0, 300, 200});
    QCOMPARE(map.GetLevelScale(1), 0.3);
    QCOMPARE(map.GetLevelScale(3), 1.2);
    QCOMPARE(map.GetViewBox().Width(), 1000);
    QCOMPARE(map.GetScreenCenter(), PointD(500, 250));

    map.ShowLevel(3, {500, 250});
    map.ShrinkLevel(4, {10, 10}); // which ends first
    QVERIFY(map.LoadFromWsp(path));
    map.Pass(1000);
    QCOMPARE(map.GetLevelScale(1), 0.3);

    // On a map of metres, small numbers are degrees.
    map.SetProject(u"+proj=merc +a=6378137 +b=6378137 +units=m +no_defs"_s);
    map.GetGeoLayerList()->GetLayer(0)->ExpectBound({10, 0, 11, 1});
    QVERIFY(map.SaveToWsp(path));
    QVERIFY(map.LoadFromWsp(path));
    QVERIFY2(std::abs(map.GetMapBound().Width() - 111319.5) < 1,
             qPrintable(QString::number(map.GetMapBound().Width())));
}

void WorkspacesTest::documentsOfPeople()
{
    const QString path = write(u"people.xml"_s, R"(<?xml version="1.0" encoding="utf-8"?>
<anything>
  <LAYERS>
    <Layer type="VectorLayer"><LayerName>ground</LayerName>
      <Property><Visible>true</Visible><MaxLevel>12 and more</MaxLevel></Property>
      <Symbol><LineStyle>none</LineStyle><LineWidth>nan</LineWidth><FrontColor>0xFF102030</FrontColor></Symbol>
    </Layer>
    <Layer type="Catalog"><LayerName>group</LayerName>
      <Layer type="catalog"><layer type="rasterlayer"><layername>photo</layername>
        <property><visible>no</visible></property></layer></Layer>
    </Layer>
    <Layer type="Sculpture"><LayerName>unknown</LayerName></Layer>
    <Layer><LayerName>of no kind</LayerName></Layer>
    <Layer type="ThemLayer"><ThemeType>Statistic</ThemeType><LayerName>chart</LayerName></Layer>
    <Layer type="TileLayer"><LayerName>tiles</LayerName><DataSource>tms</DataSource>
      <LayerBound><minx>0</minx><miny>0</miny><maxx>90</maxx><maxy>45</maxy></LayerBound>
      <FirstRows>2</FirstRows><FirstCols>4</FirstCols>
      <ServerList><Server>http://127.0.0.1:1/a</Server><Server>http://127.0.0.1:1/b</Server></ServerList></Layer>
    <Layer type="TileLayer"><LayerName>bing</LayerName><DataSource>BingMap</DataSource>
      <ServerList><Server>http://127.0.0.1:1</Server></ServerList></Layer>
    <Layer type="TileLayer"><LayerName>pyramid</LayerName><DataSource>IDB</DataSource></Layer>
    <Layer type="TileLayer"><LayerName>films</LayerName><DataSource>films</DataSource></Layer>
  </LAYERS>
  <Scale>
    <Level><ID>3</ID><ScaleX>40</ScaleX><ScaleY>40</ScaleY></Level>
    <Level><ID>2</ID><ScaleX>20</ScaleX></Level>
    <Level><ID>0</ID><ScaleX>5</ScaleX></Level><Level><ID>32</ID><ScaleX>5</ScaleX></Level>
    <Level><ScaleX>5</ScaleX></Level><Level><ID>4</ID><ScaleX>-1</ScaleX></Level>
  </Scale>
  <CenterX>7</CenterX><CenterY>-8.5</CenterY><DefaultLevel>9</DefaultLevel>
</anything>)");
    MapOnPaper map({300, 200});
    QString error;
    QVERIFY2(map.LoadMapFile(path, &error), qPrintable(error));
    QStringList loaded = names(map);
    loaded.removeLast(); // decoration
    QCOMPARE(loaded, QStringList({u"ground"_s, u"photo"_s, u"tiles"_s, u"bing"_s, u"pyramid"_s}));
    const CGeoLayerList& layers = *map.GetGeoLayerList();
    const CGeoLayer& ground = *layers.GetLayer(0);
    QCOMPARE(ground.visible, false);
    QCOMPARE(ground.maxLevel, 12);
    QCOMPARE(ground.layerStyle, (SYMBOL_STYLE{.LineStyle = -1, .FrontColor = 0xff102030}));
    QCOMPARE(layers.GetLayer(1)->visible, false);

    const auto tiles = [&](int index) {
        return static_cast<CGeoTileLayer*>(layers.GetLayer(index))->GetTileProvider();
    };
    const auto servers = [&](int index) {
        return static_cast<CTMSTileProvider*>(tiles(index))->GetHttpServers();
    };
    QCOMPARE(servers(2), QStringList({u"http://127.0.0.1:1/a"_s, u"http://127.0.0.1:1/b"_s}));
    QCOMPARE(tiles(2)->GetBound(1), RectB(0, 0, 90, 45));
    QCOMPARE(tiles(2)->GetLevelRowCols(1).endColumn, 4);
    QCOMPARE(servers(3), QStringList(u"http://127.0.0.1:1"_s));
    QCOMPARE(tiles(3)->GetTileType(), TileType::Bing);
    QCOMPARE(tiles(4)->GetTileType(), TileType::Pyramid);

    // Its levels are the map's only ones.
    QCOMPARE(map.GetMinVisibleLevel(), 2);
    QCOMPARE(map.GetLevelCount(), 3);
    QCOMPARE(map.GetCurLevel(), 3);
    QCOMPARE(map.GetLevelScale(2), 20);
    QCOMPARE(map.GetLevelScaleY(2), 1);
    QCOMPARE(map.GetScreenCenter(), PointD(7, -8.5));
}

QTEST_MAIN(WorkspacesTest)
#include "tst_workspaces.moc"

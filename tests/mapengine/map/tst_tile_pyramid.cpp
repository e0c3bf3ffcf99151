// Tiles that lie ready on a disk, in levels of their own sizes.

#include <sys/stat.h>

#include <QPainter>
#include <QTemporaryDir>
#include <QtEndian>

#include "mapengine/map/tiles/fstream_provider.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "support/base/files.h"
#include "support/http/http.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/map/tile_pyramid.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class TilePyramidTest : public Test
{
    Q_OBJECT

private slots:
    void unevenLevels();
    void onTheMap();
    void missingLevels();
    void levelsThatDontMatch();
    void namesAreNoPaths();
};

static const RectB bound(0, 0, 1000, 700);

/// A quarter of each colour.
static QImage quarters(const QSize& size)
{
    QImage picture(size, QImage::Format_RGB32);
    QPainter painter(&picture);
    const QSize half = size / 2;
    painter.fillRect(picture.rect(), Qt::red);
    painter.fillRect(half.width(), 0, size.width(), half.height(), Qt::green);
    painter.fillRect(0, half.height(), half.width(), size.height(), Qt::blue);
    return picture;
}

/// Nothing else is drawn on the map.
static CGeoTileLayer& addPyramid(CGeoMap& map)
{
    map.SetWaterPrintString({});
    auto* layer = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(map, u"pyramid"_s));
    layer->SetTileProvider(std::make_unique<CFstreamProvider>());
    return *layer;
}

void TilePyramidTest::unevenLevels()
{
    QTemporaryDir root;
    writePyramidLevel(root.path(), 1, quarters({400, 280}), 100, bound, "EPSG:4326");
    writePyramidLevel(root.path(), 2, quarters({1000, 700}), 256, bound, "");
    CFstreamProvider pyramid;
    HttpClient http{HttpOptions()};
    QVERIFY(!pyramid.Open(root.filePath(u"missing"_s), http));
    QVERIFY(!pyramid.GetBound(1).valid);
    QVERIFY(pyramid.Open(root.path(), http));
    QVERIFY(pyramid.GetSpatialRef());
    const TileRange all = pyramid.GetLevelRowCols(2);
    QCOMPARE(all.endRow, 3);
    QCOMPARE(all.endColumn, 4);
    QVERIFY(!pyramid.GetBound(3).valid);
    const TileId last{2, 2, 3};
    QVERIFY(pyramid.IsTileValid(last) && !pyramid.IsTileValid({2, 3, 0}));
    QCOMPARE(pyramid.GetTilePixels(last), QSize(232, 188));
    QCOMPARE(pyramid.GetTileBound(last), RectB(768, 0, 1000, 188));
    QString error;
    QCOMPARE(pyramid.Load(last, http, error).size(), QSize(232, 188));
    QCOMPARE(error, QString());
    QCOMPARE(pyramid.GetTilesIn(2, {999, 0, 1000, 1}).firstColumn, 3);
}

void TilePyramidTest::onTheMap()
{
    QTemporaryDir root;
    writePyramidLevel(root.path(), 1, quarters({150, 105}), 64, bound, "");
    writePyramidLevel(root.path(), 2, quarters({400, 280}), 100, bound, "");
    MapOnPaper map({400, 280});
    CGeoTileLayer& layer = addPyramid(map);
    QVERIFY(layer.Open(root.path(), {}));
    QTRY_VERIFY(layer.GetBound().valid);
    map.AdjustToTileLayer(layer);
    map.ShowLevel(2, {500, 350});
    const auto at = [&](double x, double y) {
        return map.Paint().pixel(map.PJtoDev(PointD(x, y)).toPoint());
    };
    QTRY_COMPARE(at(250, 500), 0xffff0000);
    QTRY_COMPARE(at(990, 690), 0xff00ff00);
    QTRY_COMPARE(at(10, 10), 0xff0000ff);
    // The edge between the quarters lies where it belongs, though the last tiles are narrower.
    QTRY_COMPARE(at(495, 690), 0xffff0000);
    QTRY_COMPARE(at(505, 690), 0xff00ff00);
}

/// An overview and streets: a map in between would need thousands of the finest tiles.
void TilePyramidTest::missingLevels()
{
    QTemporaryDir root;
    writePyramidLevel(root.path(), 1, quarters({64, 64}), 64, {0, 0, 1000, 1000}, "");
    writePyramidLevel(root.path(), 6, quarters({2048, 2048}), 32, {0, 0, 1000, 1000}, "");
    MapOnPaper map({700, 700});
    CGeoTileLayer& layer = addPyramid(map);
    QVERIFY(layer.Open(root.path(), {}));
    QTRY_VERIFY(layer.GetBound().valid);
    map.SetLevelScale(4, 0.6); // all 4,096 tiles of level 6 would show, a third as large as they are
    map.ShowLevel(4, {500, 500});
    map.Paint();
    QTRY_COMPARE(map.Paint().pixel(100, 100), 0xffff0000);
    QVERIFY(map.Paint().pixel(345, 100) != 0xffff0000); // stretched

    writePyramidLevel(root.path(), 1, quarters({64, 64}), 60'000, {0, 0, 1000, 1000}, "");
    HttpClient http{HttpOptions()};
    QVERIFY(!CFstreamProvider().Open(root.path(), http)); // no tile is so large

    // Nor is its picture, whatever the index says.
    const QString index = root.filePath(u"1/index.dat"_s);
    writePyramidLevel(root.path(), 1, QImage(4000, 4000, QImage::Format_Mono), 4000, {0, 0, 1000, 1000}, "");
    QByteArray bytes = readFile(index).value_or(QByteArray());
    for (const int side : {144, 210, 214}) // of the tile, and of the level
        qToLittleEndian(quint16(1000), bytes.data() + side);
    QVERIFY(writeFile(index, bytes));
    CFstreamProvider provider;
    QString error;
    QVERIFY(provider.Open(root.path(), http));
    QVERIFY(provider.Load({1, 0, 0}, http, error).isNull() && !error.isEmpty());
}

/// Where a tile is missing, a coarser one shows, though the level between lies elsewhere, and though the next
/// one has more tiles than memory holds.
void TilePyramidTest::levelsThatDontMatch()
{
    QTemporaryDir root;
    const RectB all(0, 0, 1000, 1000);
    writePyramidLevel(root.path(), 1, quarters({64, 64}), 64, all, "");
    writePyramidLevel(root.path(), 2, quarters({64, 64}), 64, {2000, 0, 2100, 100}, "");
    writePyramidLevel(root.path(), 3, quarters({256, 256}), 64, all, "");
    writePyramidLevel(root.path(), 4, quarters({64, 64}), 64, all, "");
    QVERIFY(QFile::remove(root.filePath(u"3/tiles.dat"_s)));
    const QString finest = root.filePath(u"4/index.dat"_s);
    QByteArray index = readFile(finest).value_or(QByteArray());
    constexpr quint32 tiles = 30'000'000;
    for (const int count : {132, 136})
        qToLittleEndian(tiles, index.data() + count);
    for (const int pixels : {210, 214})
        qToLittleEndian(tiles * 64, index.data() + pixels);
    QVERIFY(writeFile(finest, index));

    MapOnPaper map({256, 256});
    CGeoTileLayer& layer = addPyramid(map);
    QVERIFY(layer.Open(root.path(), {}));
    QTRY_VERIFY(layer.GetBound().valid);
    map.AdjustToTileLayer(layer);
    map.ShowLevel(1, {500, 500});
    const auto at = [&](double x, double y) {
        return map.Paint().pixel(map.PJtoDev(PointD(x, y)).toPoint());
    };
    QTRY_COMPARE(at(100, 900), 0xffff0000);
    map.ShowLevel(2, {2050, 50});
    QTRY_COMPARE(at(2010, 90), 0xffff0000);
    map.ShowLevel(3, {500, 500});
    QTRY_COMPARE(at(100, 900), 0xffff0000);
}

void TilePyramidTest::namesAreNoPaths()
{
    QTemporaryDir root;
    writePyramidLevel(root.path(), 1, quarters({64, 64}), 64, bound, "", u"t.dat"_s);
    QDir(root.path()).mkdir(u"x"_s);
    QVERIFY(QFile::rename(root.filePath(u"1/t.dat"_s), root.filePath(u"x/t"_s)));
    QFile index(root.filePath(u"1/index.dat"_s));
    QVERIFY(index.open(QIODevice::ReadWrite) && index.seek(256 + 8));
    const QString path = u"../x/t"_s;
    index.write(reinterpret_cast<const char*>(path.utf16()), 2 * (path.size() + 1));
    index.close();
    CFstreamProvider pyramid;
    HttpClient http{HttpOptions()};
    QVERIFY(pyramid.Open(root.path(), http));
    QString error;
    QVERIFY(pyramid.Load({1, 0, 0}, http, error).isNull());
    QVERIFY(!error.isEmpty());

    // Nor of pipes, which would never end.
    QVERIFY(index.remove());
    QCOMPARE(mkfifo(index.fileName().toUtf8().data(), 0600), 0);
    QVERIFY(!CFstreamProvider().Open(root.path(), http));
}

QTEST_MAIN(TilePyramidTest)
#include "tst_tile_pyramid.moc"

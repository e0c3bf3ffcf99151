#include "demo/map/map_picture.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "support/base/time.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/map/platform_tiles.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

constexpr QRgb background = qRgb(255, 0, 255);

/// A grid whose pictures are transparent but for a disc at one place.
class MarkedTiles : public CTileProvider
{
public:
    /// The place is told as parts of the whole grid, from its top left corner.
    MarkedTiles(std::unique_ptr<CTMSTileProvider> grid, const QPointF& place)
        : CTileProvider(grid->GetTileType(), grid->GetTileStyle()), grid(std::move(grid)), place(place)
    {
        SetMarsType(this->grid->GetMarsType());
    }
    const CProjection* GetSpatialRef() const override { return grid->GetSpatialRef(); }
    int GetTileSize() const override { return grid->GetTileSize(); }
    TileRange GetLevelRowCols(int level) const override { return grid->GetLevelRowCols(level); }
    RectB GetBound(int level) const override { return grid->GetBound(level); }

    QImage Load(const TileId& tile, HttpClient&, QString&) const override
    {
        const TileRange all = GetLevelRowCols(tile.level);
        QImage image(GetTileSize(), GetTileSize(), QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(Qt::black);
        painter.drawEllipse(QPointF((place.x() * double(all.endColumn) - double(tile.column)) * GetTileSize(),
                                    (place.y() * double(all.endRow) - double(tile.row)) * GetTileSize()),
                            8, 8);
        return image;
    }

private:
    std::unique_ptr<CTMSTileProvider> grid;
    QPointF place;
};

/// The middle of what is dark in a white picture.
QPointF darkPlace(const QImage& picture)
{
    double sum = 0, x = 0, y = 0;
    for (int row = 0; row < picture.height(); ++row) {
        for (int column = 0; column < picture.width(); ++column) {
            const double dark = 255 - qGray(picture.pixel(column, row));
            sum += dark;
            x += dark * (column + 0.5);
            y += dark * (row + 0.5);
        }
    }
    return sum > 0 ? QPointF(x / sum, y / sum) : QPointF();
}

// Where each grid has a position.

QPointF onMercator(const PointD& degrees)
{
    return {(degrees.x + 180) / 360, 0.5 - std::asinh(std::tan(degrees.y * M_PI / 180)) / (2 * M_PI)};
}

PointD onMercatorMetres(PointD degrees)
{
    CProjection::CreateProjection(900913)->BLtoPJ(degrees);
    return degrees;
}

QPointF onGcjMercator(const PointD& degrees)
{
    return onMercator(WgsToGcj(degrees));
}

QPointF onBaidu(const PointD& degrees)
{
    PointD point = GcjToBd(WgsToGcj(degrees));
    CProjection::CreateProjection(920001)->BLtoPJ(point);
    return {0.5 + point.x / 33554432, 0.5 - point.y / 33554432};
}

/// On level 11 the grid ends at 112.5 of its stretched degrees.
QPointF onMapbar(const PointD& degrees)
{
    return {0.5 + degrees.x / 360, 0.5 - degrees.y * 1.25 / 225};
}

QPointF onDegrees(const PointD& degrees)
{
    return {0.5 + degrees.x / 360, 0.5 - degrees.y / 180};
}

/// Whether a map shows what the map server would draw in one piece.
bool showsTown(MapOnPaper& map)
{
    const RectB view = map.GetViewBox();
    const QSize size = map.GetClientBound().size();
    const QImage wanted = demo::drawMap(QRectF(QPointF(view.minX, view.minY), QPointF(view.maxX, view.maxY)),
                                        false, size, demo::GroundLayer | demo::RoadLayer);
    const QImage seen = map.Paint();
    int different = 0;
    for (int y = 0; y < size.height() - 40; ++y) { // above the version
        for (int x = 0; x < size.width(); ++x)
            different += std::abs(qGray(seen.pixel(x, y)) - qGray(wanted.pixel(x, y))) > 8;
    }
    return different < 100;
}

} // namespace

class TestTileLayer : public Test
{
    Q_OBJECT

private slots:
    void liesUnderData_data();
    void liesUnderData();
    void staysBlankFromAfar();
    void growsWithTheResolution();
    void tellsWhenTilesComeAgain();
    void showsPlatformMap();

private:
    const Home home;
};

void TestTileLayer::liesUnderData_data()
{
    using Source = CTMSTileProvider;
    using Create = std::function<std::unique_ptr<Source>()>;
    using Place = std::function<QPointF(const PointD&)>;
    QTest::addColumn<Create>("create");
    QTest::addColumn<Place>("place");
    QTest::addColumn<int>("level");
    QTest::newRow("google map") << Create([] { return Source::CreateGoogleMap(); }) << Place(onGcjMercator)
                                << 18;
    QTest::newRow("google imagery") << Create(Source::CreateGoogleEearth) << Place(onMercator) << 20;
    QTest::newRow("tianditu") << Create(Source::CreateTiandiMap) << Place(onMercator) << 5;
    QTest::newRow("baidu") << Create(Source::CreateBaiduMap) << Place(onBaidu) << 16;
    QTest::newRow("bing map") << Create(Source::CreateBingMap) << Place(onGcjMercator) << 15;
    QTest::newRow("bing imagery") << Create(Source::CreateBingEarth) << Place(onMercator) << 15;
    QTest::newRow("amap") << Create(Source::CreateAMapStreet) << Place(onGcjMercator) << 19;
    QTest::newRow("51ditu") << Create(Source::Create51ditu) << Place(onGcjMercator) << 17;
    QTest::newRow("mapabc") << Create(Source::CreateMapabc) << Place(onGcjMercator) << 12;
    QTest::newRow("mapbar") << Create(Source::CreateMapbar) << Place(onMapbar) << 11;
    QTest::newRow("map server in degrees")
        << Create(CWMSTileProvider::CreateObject) << Place(onDegrees) << 14;
}

void TestTileLayer::liesUnderData()
{
    QFETCH(const std::function<std::unique_ptr<CTMSTileProvider>()>, create);
    QFETCH(const std::function<QPointF(const PointD&)>, place);
    QFETCH(const int, level);

    MapOnPaper map(QSize(601, 400));
    auto* tiles = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(map, u"tiles"_s));
    tiles->SetTileProvider(std::make_unique<MarkedTiles>(create(), place(townCenter)));
    map.AdjustToTileLayer(*tiles);
    auto* data = map.GetGeoLayerList()->AddLayer(
        CGeoVectLayer::CreateMemLayer(map, u"data"_s, CProjection::CreateProjection(4326)->GetDefinition()));
    map.SetWaterPrintString({});
    map.ShowLevelInBL(level, townCenter);

    // In pixels, without the version below.
    const auto distance = [&] {
        const QPointF way = darkPlace(map.Paint().copy(0, 0, 601, 350)) - data->Ds2Dev(townCenter);
        return std::hypot(way.x(), way.y());
    };
    QTRY_VERIFY2(distance() < 1, QByteArray::number(distance()));
}

/// A town's finely cut tiles are too many to count there.
void TestTileLayer::staysBlankFromAfar()
{
    constexpr double side = 0.1, tilesOfSide = 40, sharp = tilesOfSide * 256 / side;
    auto grid = CTMSTileProvider::CreateCommon();
    grid->SetProject(CProjection::CreateProjection(4326)->GetDefinition());
    grid->SetBound({townCenter.x, townCenter.y, townCenter.x + side, townCenter.y + side});
    grid->SetFirstLevelRowCols(tilesOfSide, tilesOfSide);
    MapOnPaper map(QSize(200, 200));
    map.versionMark = false;
    map.SetLevelScale(1, 1);
    map.SetLevelScale(2, sharp);
    map.GetGeoLayerList()
        ->AddLayer(std::make_unique<CGeoTileLayer>(map, u"tiles"_s))
        ->SetTileProvider(std::make_unique<MarkedTiles>(std::move(grid), QPointF(0.5, 0.5)));
    const PointD mark(townCenter.x + side / 2, townCenter.y + side / 2);
    map.ShowLevel(2, mark);
    QTRY_VERIFY(!darkPlace(map.Paint()).isNull());
    map.ShowLevel(1, mark);
    QVERIFY(darkPlace(map.Paint()).isNull());
}

/// A screen of twice the resolution shows the same, and names as large.
void TestTileLayer::growsWithTheResolution()
{
    const auto show = [](int dpi) {
        CRenderManager::SetDpi(dpi, dpi);
        MapOnPaper map(QSize(400, 300) * dpi / 96);
        map.SetWaterPrintString({});
        map.versionMark = false;
        auto* tiles = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(map, u"tiles"_s));
        tiles->SetTileProvider(std::make_unique<MarkedTiles>(CTMSTileProvider::CreateTiandiMap(),
                                                             onMercator({113.255, 25.352})));
        map.AdjustToTileLayer(*tiles);
        map.ShowLevelInBL(15, townCenter);
        const bool came = QTest::qWaitFor([&] { return !darkPlace(map.Paint()).isNull(); });
        return came ? map.Paint() : QImage();
    };
    const QImage common = show(96), fine = show(192).scaled(common.size(), {}, Qt::SmoothTransformation);
    CRenderManager::SetDpi(96, 96);
    QVERIFY(!common.isNull() && !fine.isNull());
    int different = 0;
    for (int y = 0; y < common.height(); ++y) {
        for (int x = 0; x < common.width(); ++x)
            different += std::abs(qGray(common.pixel(x, y)) - qGray(fine.pixel(x, y))) > 64;
    }
    QVERIFY2(different < 5, QByteArray::number(different));
}

/// Also when the layer has let go of its tiles meanwhile.
void TestTileLayer::tellsWhenTilesComeAgain()
{
    class Unreliable : public MarkedTiles
    {
    public:
        explicit Unreliable(std::shared_ptr<std::atomic<bool>> works)
            : MarkedTiles(CTMSTileProvider::CreateTiandiMap(), {}), works(std::move(works))
        {
        }
        QImage Load(const TileId& tile, HttpClient& http, QString& error) const override
        {
            return *works ? MarkedTiles::Load(tile, http, error) : QImage();
        }

    private:
        std::shared_ptr<std::atomic<bool>> works;
    };
    MapOnPaper map(QSize(1000, 800));
    auto* tiles = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(map, u"tiles"_s));
    bool failing = false;
    tiles->failingChanged = [&](bool now) { failing = now; };
    const auto works = std::make_shared<std::atomic<bool>>(false);
    tiles->SetTileProvider(std::make_unique<Unreliable>(works));
    map.AdjustToTileLayer(*tiles);
    map.ShowLevelInBL(15, townCenter);
    QTRY_VERIFY((map.Paint(), failing));
    tiles->ClearCache();
    *works = true;
    map.RedrawMap();
    QTRY_VERIFY((map.Paint(), !failing));
}

void TestTileLayer::showsPlatformMap()
{
    DemoPlatform platform;
    MapOnPaper map(QSize(800, 600));
    map.SetMapBkColor(background);
    map.SetWaterPrintString({});
    auto* tiles = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(map, u"maplayer"_s));
    auto source = PlatformTiles(platform);
    source->AddVisibleLayer(u"ground"_s);
    source->AddVisibleLayer(u"roads"_s);
    const PointD metres = onMercatorMetres(townCenter);
    // The corner of a tile in the middle of the window: pixels of tiles are pixels of the map.
    const PointD middle =
        source->GetTileBound(source->GetTilesIn(16, RectB(metres, metres)).OnLevel(16).front()).GetLeftTop();
    tiles->SetTileProvider(std::move(source));
    tiles->SetTimeOut(500ms);
    map.AdjustToTileLayer(*tiles);
    map.ShowLevel(16, middle);
    QTRY_VERIFY(showsTown(map));

    // While the server hangs, other levels are shown with what is there.
    platform.hang(true);
    map.SetLevel(17);
    QCOMPARE(CountPixels(map.Paint(), background), 0);
    QVERIFY(!showsTown(map));
    map.SetLevel(15);
    QCOMPARE(CountPixels(map.Paint().copy(200, 150, 400, 300), background), 0);
    platform.hang(false);
    QTRY_VERIFY_WITH_TIMEOUT((Clock::advance(1s), showsTown(map)), 20000);

    // What is on the disk shows before the server has said what it is.
    platform.hang(true);
    tiles->SetTimeOut(60s);
    QVERIFY(tiles->Open(u"http://127.0.0.1:%1/Hallowel.exe"_s.arg(platform.mapPort()), {}));
    map.RedrawMap();
    QVERIFY(!showsTown(map));
    QTRY_VERIFY(showsTown(map));
}

QTEST_MAIN(TestTileLayer)
#include "tst_tile_layer.moc"

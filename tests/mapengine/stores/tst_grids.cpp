// Photos and reliefs lie on the map where their files say, at every level.

#include <future>
#include <random>

#include <gdal_priv.h>

#include <QTemporaryDir>

#include "mapengine/map/themes/dem_layer.h"
#include "mapengine/map/themes/grid_view.h"
#include "mapengine/map/themes/raster_layer.h"
#include "mapengine/stores/ogr/gdal.h"
#include "support/base/files.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QRgb white = 0xffffffff;
const QString webMap = u"+proj=merc +a=6378137 +b=6378137 +lat_ts=0 +lon_0=0 +x_0=0 +y_0=0 +k=1 +units=m"_s;
const QString degrees = u"+proj=longlat +datum=WGS84"_s;

class Map : public MapOnPaper
{
public:
    explicit Map(const QString& system) : MapOnPaper({900, 700})
    {
        SetWaterPrintString({});
        SetProject(system);
    }

    QImage Redraw()
    {
        RedrawMap();
        for (QDeadlineTimer end(20000); timers.contains(DrawingTimer) && !end.hasExpired();) {
            Pass(10);
            QTest::qSleep(1); // other threads work
        }
        return Paint();
    }
    template <typename Layer>
    Layer& Open(const QString& path)
    {
        Layer* layer = GetGeoLayerList()->AddLayer(std::make_unique<Layer>(*this, u"grid"_s));
        layer->Open(path, {});
        return *layer;
    }

    std::optional<QString> answer;

private:
    void OnLayerOpen(CGeoLayer&, const QString& error) override { answer = error; }
};

/// The middle of what is darker than its surroundings near a pixel.
QPointF darkNear(const QImage& picture, const QPointF& pixel, int reach)
{
    QPointF sum;
    double all = 0;
    for (int y = int(pixel.y()) - reach; y <= int(pixel.y()) + reach; ++y) {
        for (int x = int(pixel.x()) - reach; x <= int(pixel.x()) + reach; ++x) {
            const double dark = 255 - qGray(picture.pixel(x, y));
            sum += dark * QPointF(x + 0.5, y + 0.5);
            all += dark;
        }
    }
    return sum / all;
}

} // namespace

class GridsTest : public Test
{
    Q_OBJECT

private slots:
    void photosLieInPlace_data();
    void photosLieInPlace();
    void reliefsLieInPlace();
    void theWholeWorld();
    void colorsOfPhotos_data();
    void colorsOfPhotos();
    void slopesInTheSun_data();
    void slopesInTheSun();
    void gapsAndWater();
    void readsOn();
    void colorFiles();
    void nothingToShow();
    void damagedFiles();
    void hugeFiles();

private:
    /// A file of one band of heights.
    QString makeRelief(const QString& name, const QSize& size, const GeoTransform& transform,
                       const QString& system, const std::function<float(int column, int row)>& height);
    /// What programs for pictures write beside them; GDAL reads it.
    void writeWorldFile(const QString& name, const GeoTransform& transform);
    QString path(const QString& name) const { return folder.filePath(name); }

    QTemporaryDir folder;
};

void GridsTest::writeWorldFile(const QString& name, const GeoTransform& transform)
{
    const auto& g = transform.values;
    const PointD first = transform.PixelToDs({0.5, 0.5});
    QString text;
    for (const double value : {g[1], g[4], g[2], g[5], first.x, first.y})
        text += QString::number(value, 'g', 17) + u'\n';
    QVERIFY(writeFile(path(name), text.toUtf8()));
}

QString GridsTest::makeRelief(const QString& name, const QSize& size, const GeoTransform& transform,
                              const QString& system, const std::function<float(int, int)>& height)
{
    QString error;
    const auto file = CRasterDataProvider::Create(path(name + u".tif"_s), size, 1,
                                                  CRasterDataProvider::Type::Float32, error);
    std::vector<float> row(size_t(size.width()));
    for (int y = 0; y < size.height(); ++y) {
        for (int x = 0; x < size.width(); ++x)
            row[size_t(x)] = height(x, y);
        if (!file->WriteRow(1, y,
                            QByteArrayView(reinterpret_cast<const char*>(row.data()), size.width() * 4)))
            return {};
    }
    file->SetSpatialRef(system);
    file->SetNoDataValue(1, -500);
    file->Flush();
    writeWorldFile(name + u".tfw"_s, transform);
    return path(name + u".tif"_s);
}

void GridsTest::photosLieInPlace_data()
{
    QTest::addColumn<bool>("overviews");
    QTest::newRow("plain") << false;
    QTest::newRow("with overviews") << true;
}

void GridsTest::photosLieInPlace()
{
    // A photo of 3000 x 2000 pixels of half a metre, turned by 20 degrees, in the metres of a zone; black
    // marks of 40 pixels on light ground.
    const double turn = 20 * M_PI / 180, side = 0.5;
    const GeoTransform transform{{500000, side * std::cos(turn), side * std::sin(turn), 2800000,
                                  side * std::sin(turn), -side * std::cos(turn)}};
    const QSize size(3007, 1999);
    const QList<QPointF> marks = {{400, 300}, {2600, 500}, {1500, 1000}, {600, 1700}, {2970, 1960}};
    QString error;
    {
        const auto file = CRasterDataProvider::Create(path(u"photo.tif"_s), size, 3,
                                                      CRasterDataProvider::Type::Byte, error);
        QVERIFY2(file, qPrintable(error));
        for (int y = 0; y < size.height(); ++y) {
            QByteArray row(size.width(), char(0xff));
            for (const QPointF& mark : marks) {
                if (std::abs(y + 0.5 - mark.y()) < 20)
                    std::fill_n(row.begin() + int(mark.x()) - 20, 40, 0);
            }
            for (int band = 1; band <= 3; ++band)
                QVERIFY(file->WriteRow(band, y, row));
        }
        QVERIFY(!file->WriteRow(1, 0, "too short"));
        QVERIFY(file->SetSpatialRef(u"+proj=utm +zone=49 +datum=WGS84 +units=m"_s));
        QVERIFY(file->Flush());
    }
    writeWorldFile(u"photo.tfw"_s, transform);
    QFETCH(const bool, overviews);
    if (overviews) {
        GDALDataset* file = GDALDataset::Open(path(u"photo.tif"_s).toUtf8().data(), GDAL_OF_UPDATE);
        int levels[] = {2, 4, 8, 16};
        QCOMPARE(file->BuildOverviews("AVERAGE", 4, levels, 0, nullptr, nullptr, nullptr), CE_None);
        GDALClose(file);
    }

    Map map(webMap);
    auto& photo = map.Open<CRasterLayer>(path(u"photo.tif"_s));
    QTRY_COMPARE(map.answer, QString());
    for (const double scale : {0.05, 0.15, 0.3, 0.45, 1.0, 3.0}) {
        map.SetLevelScale(1, scale);
        for (const QPointF& mark : marks) {
            const PointD place = photo.Ds2PJ(transform.PixelToDs(mark));
            map.ShowLevel(1, scale < 0.5 ? photo.Ds2PJ(transform.PixelToDs({1500, 1000})) : place);
            const QPointF wanted = map.PJtoDev(place);
            const QPointF off = darkNear(map.Redraw(), wanted, int(14 * scale) + 3) - wanted;
            QVERIFY2(std::hypot(off.x(), off.y()) < 1,
                     qPrintable(u"scale %1: %2, %3 off"_s.arg(scale).arg(off.x()).arg(off.y())));
        }
    }

    // Put elsewhere by two points, in its own system.
    QVERIFY(!photo.Rectifier({{0, 0}, {0, 9}}, {{0, 0}, {5, 5}}));
    QVERIFY(photo.Rectifier({{0, 0}, {3007, 1999}}, {{600000, 2802000}, {603007, 2800001}}));
    QCOMPARE(photo.GetBound(), RectB(600000, 2800001, 603007, 2802000));
}

void GridsTest::reliefsLieInPlace()
{
    // Five degrees of latitude: stretched between two corners, its middle would lie four kilometres off.
    const GeoTransform transform{{110, 0.005, 0, 30, 0, -0.005}};
    const QSize size(1000, 1000);
    const QPointF mark(500, 500);
    const QString file = makeRelief(u"marked"_s, size, transform, degrees, [&mark](int x, int y) {
        return std::abs(x + 0.5 - mark.x()) < 8 && std::abs(y + 0.5 - mark.y()) < 8 ? 12000.0f
                                                                                    : 10.0f; // feet
    });
    Map map(webMap);
    auto& relief = map.Open<CGeoDemLayer>(file);
    QTRY_COMPARE(map.answer, QString());
    relief.enableHillShade = false;
    relief.enableColorRelief = true;
    relief.GetColorRelief().Clear();
    for (const auto& [height, color] :
         {std::pair(0.0, white), {11000.0, white}, {11001.0, 0xff000000}, {20000.0, 0xff000000}})
        relief.GetColorRelief().AddElement(height, color);
    const PointD place = relief.Ds2PJ(transform.PixelToDs(mark));
    for (const double scale : {0.0012, 0.004, 0.02}) {
        map.SetLevelScale(1, scale);
        map.ShowLevel(1, place);
        const QPointF wanted = map.PJtoDev(place);
        const QPointF off = darkNear(map.Redraw(), wanted, int(6000 * scale) + 3) - wanted;
        QVERIFY2(std::hypot(off.x(), off.y()) < 1,
                 qPrintable(u"scale %1: %2, %3 off"_s.arg(scale).arg(off.x()).arg(off.y())));
    }
}

/// Zoomed out, a web map shows more than there is: not the world once more, and no grid as large as its file.
void GridsTest::theWholeWorld()
{
    const GeoTransform transform{{-180, 0.1, 0, 90, 0, -0.1}};
    const QSize size(3600, 1800);
    const QString file = makeRelief(u"world"_s, size, transform, degrees, [](int, int) { return 10.0f; });
    Map map(webMap);
    map.Open<CGeoDemLayer>(file);
    QTRY_COMPARE(map.answer, QString());
    for (const int side : {50, 256, 700}) {
        map.SetLevelScale(1, side / (2 * 20037508.342789244));
        map.ShowLevel(1, {0, 0});
        const QImage picture = map.Redraw();
        const int end = 450 + side / 2;
        QCOMPARE(picture.pixel(end - 4, 350), picture.pixel(450, 350));
        QCOMPARE(picture.pixel(900 - end + 4, 350), picture.pixel(450, 350));
        QCOMPARE(picture.pixel(end + 2, 350), white);
        QCOMPARE(picture.pixel(900 - end - 2, 350), white);

        const GridView view(map.GetPlace(), picture.size(), {{-180, 0.001, 0, 90, 0, -0.001}}, size * 100,
                            webMap, degrees);
        const double squares =
            double(view.GetGrid().width()) * view.GetGrid().height() / view.GetStep() / view.GetStep();
        QVERIFY(squares < 5.0 * picture.width() * picture.height());
    }
}

/// Files by other programs, with colours of every kind.
void GridsTest::colorsOfPhotos_data()
{
    QTest::addColumn<int>("type");
    QTest::addColumn<QList<int>>("samples"); // of each band, for one pixel
    QTest::addColumn<QByteArray>("photometric");
    QTest::addColumn<QRgb>("color"); // on white
    const auto row = [](const char* name, GDALDataType type, const QList<int>& samples,
                        const char* photometric, QRgb color) {
        QTest::newRow(name) << int(type) << samples << QByteArray(photometric) << color;
    };
    row("grey", GDT_Byte, {100}, "MINISBLACK", 0xff646464);
    row("colours", GDT_Byte, {10, 20, 30}, "RGB", 0xff0a141e);
    row("and an alpha", GDT_Byte, {0, 0, 255, 51}, "RGB", 0xffccccff);
    row("16 bits", GDT_UInt16, {0xffff, 0x8000, 0x0100}, "RGB", 0xffff8001);
    row("12 of 16 bits", GDT_UInt16, {0x0fff, 0x0800, 0x0010}, "RGB", 0xffff8001);
    row("8 of 16 bits", GDT_UInt16, {255, 128, 1}, "RGB", 0xffff8001);
    row("a palette", GDT_Byte, {7}, "PALETTE", 0xff010203);
}

void GridsTest::colorsOfPhotos()
{
    QFETCH(const int, type);
    QFETCH(const QList<int>, samples);
    QFETCH(const QByteArray, photometric);
    QFETCH(const QRgb, color);
    const QString file = path(QString::fromLatin1(QTest::currentDataTag()) + u".tif"_s);
    constexpr int side = 64;
    PrepareGdal();
    const QByteArray option = "PHOTOMETRIC=" + photometric;
    const char* const options[] = {option.data(), samples.size() == 4 ? "ALPHA=YES" : "ALPHA=NO",
                                   "COMPRESS=DEFLATE", nullptr};
    GDALDataset* photo = GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
        file.toUtf8().data(), side, side, int(samples.size()), GDALDataType(type), options);
    GDALColorTable table;
    const GDALColorEntry entry{1, 2, 3, 255};
    table.SetColorEntry(7, &entry);
    if (photometric == "PALETTE")
        photo->GetRasterBand(1)->SetColorTable(&table);
    for (int band = 0; band < samples.size(); ++band)
        photo->GetRasterBand(band + 1)->Fill(samples[band]);
    GDALClose(photo);

    Map map({});
    map.ShowLevel(1, {side / 2, -side / 2});
    map.Open<CRasterLayer>(file);
    QTRY_COMPARE(map.answer, QString());
    QCOMPARE(QString::number(map.Redraw().pixel(450, 350), 16), QString::number(color, 16));
}

void GridsTest::slopesInTheSun_data()
{
    // Planes of 45 degrees, worked out by hand: the sun stands in the north-west, 45 degrees high.
    const double half = std::sqrt(0.5);
    QTest::addColumn<QPointF>("rise"); // metres for a metre to the east and to the north
    QTest::addColumn<double>("light");
    QTest::newRow("flat") << QPointF(0, 0) << half;
    QTest::newRow("towards the sun") << QPointF(half, -half) << 1.0;
    QTest::newRow("away from it") << QPointF(-half, half) << 0.0;
    QTest::newRow("across") << QPointF(half, half) << 0.5;
    QTest::newRow("to the west") << QPointF(1, 0) << half * (half + 0.5);
}

void GridsTest::slopesInTheSun()
{
    QFETCH(QPointF, rise);
    QFETCH(double, light);
    for (const double turn : {0.0, 0.5}) { // also when the grid is turned
        const double side = 2;
        const GeoTransform transform{{0, side * std::cos(turn), side * std::sin(turn), 0,
                                      side * std::sin(turn), -side * std::cos(turn)}};
        const QString file =
            makeRelief(u"%1 %2"_s.arg(QString::fromLatin1(QTest::currentDataTag())).arg(turn), {600, 600},
                       transform, {}, [&](int x, int y) {
                           const PointD place = transform.PixelToDs({x + 0.5, y + 0.5});
                           return float(1000 + place.x * rise.x() + place.y * rise.y());
                       });
        Map map({});
        auto& relief = map.Open<CGeoDemLayer>(file);
        QTRY_COMPARE(map.answer, QString());
        relief.scale = 1;
        for (const double scale : {0.05, 0.2, 0.5, 4.0}) {
            map.SetLevelScale(1, scale);
            map.ShowLevel(1, transform.PixelToDs({300, 300}));
            const int shade = qRed(map.Redraw().pixel(450, 350));
            QVERIFY2(std::abs(shade - (1 + 254 * light)) <= 1.5,
                     qPrintable(u"scale %1: %2 instead of %3"_s.arg(scale).arg(shade).arg(1 + 254 * light)));
        }
    }
}

void GridsTest::gapsAndWater()
{
    // From the left: land, water, a gap.
    const QString file = makeRelief(u"coast"_s, {90, 90}, {}, {}, [](int x, int) {
        return x < 30 ? 50.0f : x < 60 ? -20.0f : -500.0f;
    });
    Map map({});
    map.SetLevelScale(1, 5);
    map.ShowLevel(1, {45, -45});
    auto& relief = map.Open<CGeoDemLayer>(file);
    QTRY_COMPARE(map.answer, QString());
    const auto shown = [&map] {
        const QImage picture = map.Redraw();
        QString text;
        for (const int x : {15, 45, 75}) {
            const QRgb color = picture.pixel(map.PJtoDev(PointD(x, -45)).toPoint());
            text += color == white ? u'-' : color == 0xff0000ff ? u'b' : color == 0xffb5b5b5 ? u'g' : u'x';
        }
        return text;
    };
    QCOMPARE(shown(), u"gg-"_s); // 1 + 254 x sin 45°
    relief.enableWaterTran = true;
    QCOMPARE(shown(), u"g--"_s);
    relief.enableHillShade = false;
    relief.enableColorRelief = true;
    QCOMPARE(shown(), u"x--"_s);
    relief.enableWaterTran = false;
    relief.enableLandTran = true;
    QCOMPARE(shown(), u"-b-"_s);
    // Only where it is wanted the map below shines through.
    relief.enableLandTran = false;
    const CColorRelief usual = std::exchange(relief.GetColorRelief(), CColorRelief());
    for (const double height : {-100, 100})
        relief.GetColorRelief().AddElement(height, 0x800000ff);
    QCOMPARE(shown(), u"bb-"_s);
    relief.enableAlpha = true;
    QCOMPARE(shown(), u"xx-"_s);
    relief.enableAlpha = false;
    relief.GetColorRelief() = usual;
    // A gap can count as a height; not as the one that means a gap.
    relief.srcNodataValue = -10;
    QCOMPARE(shown(), u"xbb"_s);
    relief.srcNodataValue = -500;
    QCOMPARE(shown(), u"xb-"_s);
}

/// The operator moves on while a large file is read: nothing is lost, and nobody waits for it.
void GridsTest::readsOn()
{
    const QSize size(4100, 4000);
    const QString file = makeRelief(u"large"_s, size, {}, {}, [](int x, int y) { return float(x - y); });
    QString error;
    const auto open = [&] { return CRasterDataProvider::Open(file, error); };
    const QRect all({0, 0}, size);
    const auto read = [&](CRasterDataProvider& grid, const std::atomic<bool>& unwanted) {
        return std::async(std::launch::async, [&] { return grid.ReadHeights(all, 10, unwanted).samples; });
    };
    std::atomic<bool> wanted = false;
    const std::vector<float> whole = read(*open(), wanted).get();
    QCOMPARE(whole.size(), size_t(410 * 400));

    const auto grid = open();
    std::vector<float> found;
    for (int tries = 0; found.empty(); ++tries) {
        std::atomic<bool> unwanted = false;
        auto reading = read(*grid, unwanted);
        reading.wait_for(std::chrono::milliseconds(5 * tries));
        std::atomic<bool> never = true;
        QVERIFY(read(*grid, never).get().empty());
        unwanted = true;
        found = reading.get();
    }
    QVERIFY(found == whole);
}

void GridsTest::colorFiles()
{
    const auto load = [this](CColorRelief& colors, const char* text) {
        return writeFile(path(u"colors.txt"_s), text) && colors.LoadFromColorFile(path(u"colors.txt"_s));
    };
    CColorRelief colors(0, 200);
    QVERIFY(
        load(colors,
             "# heights\r\n0 blue\r\n50% 1,2,3 # a hill\n150% red\nnv 0:0:0:0\n300 Aqua 128\n400 nocolour\n"
             "// 5 red\n7\nnan green\ndefault 9 9 9\n500 1 2\n600 red green blue\n% red\n"));
    const std::map<double, QRgb> wanted{{-9999, 0}, {0, 0xff0000ff}, {100, 0xff010203}, {300, 0x8000bfbf}};
    QCOMPARE(colors.GetColorSets(), wanted);
    QVERIFY(!colors.LoadFromColorFile(path(u"nothing.txt"_s)));
    QCOMPARE(colors.GetColorSets(), wanted);

    QVERIFY(load(colors, "# COLOR_MODEL = RGB\n0 1 2 3 10 4 5 6\n10 9 9 9 20 7 8 9\nN 1 1 1\nB 1 1 1\n"));
    QCOMPARE(
        colors.GetColorSets(),
        (std::map<double, QRgb>{{-9999, 0xff010101}, {0, 0xff010203}, {10, 0xff040506}, {20, 0xff070809}}));
    QVERIFY(!load(colors, "1 red\n# COLOR_MODEL = HSV\n2 red\n"));
    QCOMPARE(colors.GetColorSets().size(), size_t(1));
}

void GridsTest::nothingToShow()
{
    Map map({});
    QVERIFY(writeFile(path(u"damaged.tif"_s), "II*\0 no picture"));
    for (const QString& name : {u"missing.tif"_s, u"damaged.tif"_s}) {
        map.answer.reset();
        map.Open<CRasterLayer>(path(name));
        QTRY_VERIFY(map.answer);
        QVERIFY(!map.answer->isEmpty());
        QCOMPARE(map.Redraw().pixel(5, 5), white);
    }
}

/// Whatever is wrong in a file, what can be read is shown, and it is told that the rest is missing.
void GridsTest::damagedFiles()
{
    PrepareGdal();
    constexpr int side = 600;
    const char* const options[] = {"COMPRESS=DEFLATE", "TILED=YES", "BLOCKXSIZE=64", "BLOCKYSIZE=64",
                                   nullptr};
    const QString whole = path(u"whole.tif"_s), damaged = path(u"damaged.tif"_s);
    GDALDataset* file = GetGDALDriverManager()->GetDriverByName("GTiff")->Create(whole.toUtf8().data(), side,
                                                                                 side, 1, GDT_Byte, options);
    std::vector<uchar> pixels(side * side);
    std::mt19937 random(22);
    std::ranges::generate(pixels, [&random] { return uchar(random()); });
    QCOMPARE(file->GetRasterBand(1)->RasterIO(GF_Write, 0, 0, side, side, pixels.data(), side, side, GDT_Byte,
                                              0, 0, nullptr),
             CE_None);
    GDALClose(file);
    const QByteArray bytes = readFile(whole).value_or(QByteArray());
    int opened = 0, incomplete = 0;
    for (int i = 0; i < 30; ++i) {
        QByteArray altered = bytes;
        const size_t header = 1200, reach = i % 2 ? header : size_t(bytes.size());
        for (int k = 0; k < 3; ++k)
            altered[qsizetype(random() % reach)] = char(random());
        if (i % 3 == 0)
            altered.truncate(qsizetype(random() % size_t(bytes.size())));
        QVERIFY(writeFile(damaged, altered));
        QString error;
        const auto grid = CRasterDataProvider::Open(damaged, error);
        QCOMPARE(error.isEmpty(), grid != nullptr);
        if (!grid)
            continue;
        ++opened;
        for (const int step : {1, 7}) {
            const GridPart<QRgb> part = grid->ReadColors({0, 0, side, side}, step, false);
            const auto missing = std::ranges::count(part.samples, 0U);
            QVERIFY(missing == 0 || !part.error.isEmpty());
            incomplete += missing > 0 && missing < qsizetype(part.samples.size());
            grid->ReadHeights({0, 0, side, side}, step, false);
        }
    }
    QVERIFY(opened > 10 && incomplete > 5);
}

/// A few bytes may announce any size. Parts are shown, the whole is refused before it fills the memory.
void GridsTest::hugeFiles()
{
    const QString file = path(u"huge.tif"_s), whole = path(u"whole strip.tif"_s);
    const auto make = [](const QString& path, int side, GDALDataType type, const char* const* options) {
        PrepareGdal();
        GDALClose(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(path.toUtf8().data(), side, side,
                                                                           1, type, options));
    };
    QString error;
    for (const GDALDataType type : {GDT_Byte, GDT_UInt16}) {
        const char* const options[] = {"SPARSE_OK=YES",   "TILED=YES",   "BLOCKXSIZE=4096",
                                       "BLOCKYSIZE=4096", "BIGTIFF=YES", nullptr};
        make(file, 1'500'000, type, options);
        const auto grid = CRasterDataProvider::Open(file, error);
        QVERIFY2(grid, qPrintable(error));
        for (const int step : {1000, 30'000, 1'000'000}) {
            const GridPart<float> part = grid->ReadHeights({{0, 0}, grid->GetSize()}, step, false);
            QVERIFY(part.samples.empty() && !part.error.isEmpty());
        }
        QCOMPARE(grid->ReadHeights({5000, 5000, 100, 100}, 1, false).samples.size(), 10'000u);
    }
    // One that can only be read as a whole.
    constexpr int side = 30'000;
    const char* const options[] = {"COMPRESS=DEFLATE", "SPARSE_OK=YES",    "TILED=YES",
                                   "BLOCKXSIZE=30000", "BLOCKYSIZE=30000", nullptr};
    make(whole, side, GDT_Byte, options);
    QVERIFY(!CRasterDataProvider::Open(whole, error));
    QCOMPARE(error, u"too large"_s);
}

QTEST_MAIN(GridsTest)
#include "tst_grids.moc"

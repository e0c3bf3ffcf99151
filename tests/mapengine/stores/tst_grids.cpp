// Photos and reliefs lie on the map where their files say, at every level.

#include <QTemporaryDir>

#include "mapengine/map/themes/dem_layer.h"
#include "mapengine/map/themes/raster_layer.h"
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
    void photosLieInPlace();
    void reliefsLieInPlace();
    void slopesInTheSun_data();
    void slopesInTheSun();
    void gapsAndWater();
    void colorFiles();
    void nothingToShow();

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

void GridsTest::photosLieInPlace()
{
    // A photo of 3000 x 2000 pixels of half a metre, turned by 20 degrees, in the metres of a zone; black
    // marks of 40 pixels on light ground.
    const double turn = 20 * M_PI / 180, side = 0.5;
    const GeoTransform transform{{500000, side * std::cos(turn), side * std::sin(turn), 2800000,
                                  side * std::sin(turn), -side * std::cos(turn)}};
    const QSize size(3000, 2000);
    const QList<QPointF> marks = {{400, 300}, {2600, 500}, {1500, 1000}, {600, 1700}, {2700, 1800}};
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

    Map map(webMap);
    auto& photo = map.Open<CRasterLayer>(path(u"photo.tif"_s));
    QTRY_COMPARE(map.answer, QString());
    for (const double scale : {0.15, 0.3, 0.45, 1.0, 3.0}) {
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
    QVERIFY(photo.Rectifier({{0, 0}, {3000, 2000}}, {{600000, 2802000}, {603000, 2800000}}));
    QCOMPARE(photo.GetBound(), RectB(600000, 2800000, 603000, 2802000));
}

void GridsTest::reliefsLieInPlace()
{
    // Five degrees of latitude: stretched between two corners, its middle would lie four kilometres off.
    const GeoTransform transform{{110, 0.005, 0, 30, 0, -0.005}};
    const QSize size(1000, 1000);
    const QPointF mark(500, 500);
    const QString file = makeRelief(u"marked"_s, size, transform, degrees, [&mark](int x, int y) {
        return std::abs(x + 0.5 - mark.x()) < 8 && std::abs(y + 0.5 - mark.y()) < 8 ? 300.0f : 10.0f;
    });
    Map map(webMap);
    auto& relief = map.Open<CGeoDemLayer>(file);
    QTRY_COMPARE(map.answer, QString());
    relief.enableHillShade = false;
    relief.enableColorRelief = true;
    relief.GetColorRelief().Clear();
    for (const auto& [height, color] :
         {std::pair(0.0, white), {200.0, white}, {201.0, 0xff000000}, {999.0, 0xff000000}})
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
            text += color == white ? u'-' : color == 0xff0000ff ? u'b' : color == 0xffb5b5b5 ? u'g' : u'?';
        }
        return text;
    };
    QCOMPARE(shown(), u"gg-"_s); // 1 + 254 x sin 45°
    relief.enableWaterTran = true;
    QCOMPARE(shown(), u"g--"_s);
    relief.enableHillShade = false;
    relief.enableColorRelief = true;
    QCOMPARE(shown(), u"?--"_s);
    relief.enableWaterTran = false;
    relief.enableLandTran = true;
    QCOMPARE(shown(), u"-b-"_s);
}

void GridsTest::colorFiles()
{
    const auto load = [this](CColorRelief& colors, const char* text) {
        return writeFile(path(u"colors.txt"_s), text) && colors.LoadFromColorFile(path(u"colors.txt"_s));
    };
    CColorRelief colors(0, 200);
    QVERIFY(
        load(colors,
             "# heights\n0 blue\n50% 1,2,3\n150% red\nnv 0:0:0:0\n300 Aqua 128\n400 nocolour\n// 5 red\n7"));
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

QTEST_MAIN(GridsTest)
#include "tst_grids.moc"

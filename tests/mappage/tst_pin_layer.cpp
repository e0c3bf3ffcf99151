// The picture of all vehicles, in which only what changes is drawn, always looks as if it were drawn anew.

#include <random>

#include <QPainter>

#include "mapengine/map/core/map_context.h"
#include "mapengine/mapwindow/map_widget.h"
#include "mappage/pin_layer.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class PinLayerTest : public Test
{
    Q_OBJECT

private slots:
    void drawsWhatChanges();
    void drawsCrowds();
    void findsTheNearest();
    void tellsWhatIsDrawn();
};

namespace {

/// Has 100 pixels for a map unit.
class PinMap : public MapWidget
{
public:
    PinMap()
    {
        resize(500, 300);
        show();
        SetLevelScale(1, 100);
        ShowLevel(1, {0, 0});
    }
};

DeviceId idOf(int number)
{
    return DeviceId(u"44030001010000000000000%1"_s.arg(number, 5, 10, QChar(u'0')));
}

QImage pictureOf(PinLayer& layer, const QSize& size)
{
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(Qt::gray);
    QPainter painter(&picture);
    layer.Paint(painter);
    return picture;
}

} // namespace

void PinLayerTest::drawsWhatChanges()
{
    InitMapContext();
    MapWidget map;
    QVERIFY(map.SetSymbolLib(u"google"_s));
    map.resize(500, 300);
    map.show();
    map.ShowLevel(1, {0, 0});

    std::mt19937 random(1);
    const auto number = [&](int from, int to) { return from + int(random() % unsigned(to - from)); };
    std::map<DeviceId, PinLook> shown;
    PinLayer layer(map);
    for (int round = 0; round < 30; ++round) {
        for (int i = 0; i < 40; ++i) {
            const DeviceId vehicle = idOf(number(0, 120));
            if (number(0, 5) == 0) {
                layer.Remove(vehicle);
                shown.erase(vehicle);
                continue;
            }
            const PinLook look{.place = {number(-400, 400) / 100., number(-300, 300) / 100.},
                               .icon = uint32_t(number(0, 2) ? 9901201 : 9900001) + uint32_t(number(0, 12)),
                               .urgency = number(0, 4),
                               .label = u"岭A·%1"_s.arg(number(0, 99999))};
            layer.Set(vehicle, look);
            shown[vehicle] = look;
        }
        if (round % 3 == 1)
            map.OffsetMap(number(-200, 200), number(-200, 200));
        if (round % 10 == 9)
            map.SetLevelScale(1, number(50, 200));

        PinLayer fresh(map);
        for (const auto& [vehicle, look] : shown)
            fresh.Set(vehicle, look);
        QTRY_VERIFY2(pictureOf(layer, map.size()) == pictureOf(fresh, map.size()),
                     qPrintable(QString::number(round)));
    }
}

/// Thousands over each other come and go together: one by one it would take minutes.
void PinLayerTest::drawsCrowds()
{
    constexpr int many = 4000;
    PinMap map;
    PinLayer layer(map);
    const QImage empty = pictureOf(layer, map.size());
    for (int i = 0; i < many; ++i)
        layer.Set(idOf(i), {.place = {1e-4 * i, 0}, .label = QString::number(i)});
    QTRY_VERIFY(pictureOf(layer, map.size()) != empty);
    for (int i = 0; i < many; ++i)
        layer.Remove(idOf(i));
    QTRY_VERIFY(pictureOf(layer, map.size()) == empty);
}

void PinLayerTest::findsTheNearest()
{
    PinMap map;
    PinLayer layer(map);
    for (int i = 0; i < 4; ++i)
        layer.Set(idOf(i), {.place = {0.1 * i, 0}, .label = {}});
    const QPointF middle = map.PJtoDev(PointD(0.12, 0));
    QTRY_COMPARE(layer.Near(middle, 16), (std::vector{idOf(1), idOf(2), idOf(0)}));
    map.OffsetMap(30, 0);
    QCOMPARE(layer.Near(middle + QPointF(30, 0), 5), std::vector{idOf(1)});
}

/// Tracks end there, not where the vehicle is to be drawn next.
void PinLayerTest::tellsWhatIsDrawn()
{
    PinMap map;
    PinLayer layer(map);
    int told = 0;
    layer.drawn = [&told](const DeviceId& vehicle) { told += vehicle == idOf(1); };
    pictureOf(layer, map.size());
    layer.Set(idOf(1), {.place = {0, 0}, .time = 5, .label = {}});
    QVERIFY(!layer.GetDrawnTime(idOf(1)));
    QTRY_COMPARE(layer.GetDrawnTime(idOf(1)), 5);
    const int before = told;
    layer.Set(idOf(1), {.place = {1e-6, 0}, .time = 6, .label = {}}); // less than a pixel
    QCOMPARE(layer.GetDrawnTime(idOf(1)), 5);
    QTRY_COMPARE(layer.GetDrawnTime(idOf(1)), 6);
    QCOMPARE(told, before + 1);
}

QTEST_MAIN(PinLayerTest)
#include "tst_pin_layer.moc"

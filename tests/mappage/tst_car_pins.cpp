// Which positions and states of vehicles count, and what their pop-ups say.

#include "mapengine/mapwindow/map_text.h"
#include "mappage/car_pins.h"
#include "mappage/car_state.h"
#include "mappage/popup_text.h"
#include "support/base/files.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

const DeviceId vehicle(u"4403000101000000000000000001"_s);

/// Metres north of a village, seconds after noon.
GIS_CAR_PIN carAt(double metres, int seconds, int state = CarState::OnLine)
{
    GIS_CAR_PIN car;
    car.gps.PUID = vehicle;
    car.gps.status = 'A';
    car.gps.lng = 113.25;
    car.gps.lat = 25.35 + metres / 111319.5;
    car.gps.time = 1773806400'000000 + seconds * 1'000'000LL;
    car.state = state;
    return car;
}

} // namespace

class CarPinsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void keepsStateAndPlace();
    void dropsDrift_data();
    void dropsDrift();
    void believesWhatFits();
    void alarms();
    void icons();
    void popupOfVehicle();
    void popupOfTrackAlarm();
};

void CarPinsTest::initTestCase()
{
    QVERIFY(LoadMapTexts(Folders::data() + "/Language/CHS/VelmoraChs.xml"_L1));
}

void CarPinsTest::keepsStateAndPlace()
{
    CarPins pins;
    QVERIFY(pins.Add(carAt(0, 0), true, false));
    GIS_CAR_PIN next = carAt(10, 1, CarState::OffLine);
    next.gps.PUID = vehicle.channel("910");
    QVERIFY(!pins.Add(next, true, false));
    QVERIFY(pins.Add(next, true, true));
    const CarPin& pin = *pins.Find(vehicle);
    QCOMPARE(pin.car.gps.lat, next.gps.lat);
    QCOMPARE(pin.car.state, int(CarState::OnLine));

    QVERIFY(!pins.IsShown(pin));
    pins.followed = vehicle;
    QVERIFY(pins.IsShown(pin));
}

void CarPinsTest::dropsDrift_data()
{
    QTest::addColumn<int>("state");
    QTest::addColumn<double>("metres");
    QTest::addColumn<int>("seconds");
    QTest::addColumn<bool>("counts");
    QTest::newRow("slow") << int(CarState::OnLine) << 60. << 1 << true;
    QTest::newRow("too fast") << int(CarState::OnLine) << 1000. << 1 << false;
    QTest::newRow("too fast with the engine on") << 51 << 1000. << 1 << false;
    QTest::newRow("as far, but later") << int(CarState::OnLine) << 1000. << 20 << true;
    QTest::newRow("off line until now") << int(CarState::OffLine) << 1000. << 1 << true;
}

void CarPinsTest::dropsDrift()
{
    QFETCH(const int, state);
    QFETCH(const double, metres);
    QFETCH(const int, seconds);
    QFETCH(const bool, counts);
    CarPins pins;
    pins.Add(carAt(0, 0, state), true, true);
    QCOMPARE(pins.Add(carAt(metres, seconds), true, true) != nullptr, counts);
    QVERIFY(pins.Add(carAt(metres, seconds), false, true));
}

/// One false position must not hold a vehicle until it could have driven back from there.
void CarPinsTest::believesWhatFits()
{
    CarPins pins;
    pins.Add(carAt(500'000, 0), true, true);
    QVERIFY(!pins.Add(carAt(0, 1), true, true));
    QVERIFY(!pins.Add(carAt(20, 2), true, true));
    QVERIFY(!pins.Add(carAt(9000, 3), true, true)); // fits neither
    QVERIFY(!pins.Add(carAt(9020, 4), true, true));
    QVERIFY(!pins.Add(carAt(9020, 4), true, true)); // told twice
    QVERIFY(pins.Add(carAt(9040, 5), true, true));
    QVERIFY(pins.Add(carAt(9060, 6), true, true));
}

void CarPinsTest::alarms()
{
    CarPins pins;
    QVERIFY(!pins.SetState(vehicle, CarState::Alarm, {}));
    pins.Add(carAt(0, 0), true, true);
    const CarPin* pin = pins.SetState(vehicle, CarState::Alarm, u"超速"_s);
    QVERIFY(pin && pin->blinking);
    QCOMPARE(pin->alarmText, u"超速"_s);
    pins.SetState(vehicle, CarState::Alarm, u"超时停车"_s);
    QVERIFY(pin->blinking);
    QCOMPARE(pin->car.state, int(CarState::ParkedTooLong));
    pins.SetState(vehicle, CarState::OnLine, {});
    QVERIFY(!pin->blinking);
}

void CarPinsTest::icons()
{
    QCOMPARE(CarIconId(CarState::OffLine, 0), 9902001u);
    QCOMPARE(CarIconId(65, 344), 9900812u + 11);
    QCOMPARE(CarIconId(73, 345), 9403812u);
    QCOMPARE(CarIconId(1234, 30), 9901002u);
    GIS_CAR_PIN car = carAt(0, 0);
    QCOMPARE(ShownCarState(car), 50);
    car.gps.acc = '1';
    QCOMPARE(ShownCarState(car), 51);
    QCOMPARE(HeadingText(338), 37);
    QCOMPARE(HeadingText(90), 39);
}

void CarPinsTest::popupOfVehicle()
{
    CarPins pins;
    GIS_CAR_PIN car = carAt(0, 0);
    car.label = u"岭A·21623"_s;
    car.address = u"<a href=x>人民路"_s;
    car.gps.mileage = 48213640;
    pins.Add(car, true, true);
    const CarPin& pin = *pins.SetState(vehicle, CarState::Alarm, u"<b>超速"_s);

    const PopupText popup = CarPopup(pin, false, false);
    QVERIFY(popup.alarm && popup.video);
    QCOMPARE(popup.time, u"2026-03-18 12:00:00"_s);
    for (const QString& part : {u"岭A·21623"_s, u"48213.640\u00A0Km"_s, u"&lt;b&gt;超速"_s,
                                u"&lt;a href=x&gt;人民路"_s, u"E113.25000000"_s})
        QVERIFY2(popup.rows.contains(part), qPrintable(part));
    QVERIFY(!CarPopup(pin, false, true).rows.contains(u"人民路"_s));

    const PopupText played = CarPopup(pin, true, false);
    QVERIFY(!played.video && !played.rows.contains(u"超速"_s));
    pins.SetState(vehicle, CarState::OffLine, {});
    QVERIFY(!CarPopup(pin, false, false).video);
}

void CarPinsTest::popupOfTrackAlarm()
{
    GIS_FIXED_POINT station;
    station.SpecialityName = u"和平加油站"_s;
    station.Identifier = u"0007"_s;
    const std::vector stations{station};
    TrackAlarm alarm;
    alarm.kind = 7;
    alarm.subType = 11;
    alarm.cardNumber = u"100382716"_s;
    alarm.stationCode = station.Identifier;
    const QString rows = AlarmPopup(carAt(0, 0), alarm, stations).rows;
    QVERIFY(rows.contains(u"刷卡报警"_s) && rows.contains(u"100382716(施封卡)"_s) &&
            rows.contains(u"和平加油站"_s));
    alarm.cardNumber.chop(1);
    QVERIFY(!AlarmPopup(carAt(0, 0), alarm, stations).rows.contains(u"和平加油站"_s));
    alarm.kind = 4;
    alarm.subType = 14;
    alarm.duration = u"35"_s;
    QVERIFY(AlarmPopup(carAt(0, 0), alarm, stations).rows.contains(u"停车超时报警(时长：35 分钟)"_s));
}

QTEST_GUILESS_MAIN(CarPinsTest)
#include "tst_car_pins.moc"

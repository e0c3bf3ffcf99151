// Recorded tracks: which frames count, and how a vehicle goes along them.

#include <QSignalSpy>

#include "mappage/tamsel_app.h"
#include "mappage/track_drawing.h"
#include "mappage/track_player.h"
#include "tests/mappage/track_frames.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class TrackTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void dropsPositions_data();
    void dropsPositions();
    void readsAlarms_data();
    void readsAlarms();
    void checksAlarmLengths_data();
    void checksAlarmLengths();
    void gathersFrames();
    void seeks_data();
    void seeks();
    void plays();
    void playsAgain();
    void colorsSpeeds();
};

namespace {

constexpr qint64 second = 1'000'000;
const PointD town(113.25, 25.35);

PuGpsInfo_t positionAt(double seconds, double metres = 0)
{
    PuGpsInfo_t gps;
    gps.time = driveBegin + qint64(seconds * second);
    gps.lng = town.x;
    gps.lat = town.y + metres / 111319.5;
    gps.status = 'A';
    return gps;
}

GIS_CAR_PIN car()
{
    GIS_CAR_PIN pin;
    pin.gps.PUID = DeviceId(u"4403000101000000000000000001"_s);
    return pin;
}

void feed(TrackPlayer& player, const std::vector<PuGpsInfo_t>& positions)
{
    for (const PuGpsInfo_t& gps : positions)
        player.Input(positionFrame(gps));
    player.Input({});
}

const QByteArray place = "113.25,25.35,0,0,N,E,A,0";

} // namespace

void TrackTest::initTestCase()
{
    CTamselApp::GetInstance().SetOptions({.addressMode = GIS_LIB_OPTION::coordinatesOnly});
}

void TrackTest::dropsPositions_data()
{
    QTest::addColumn<PuGpsInfo_t>("gps");
    const auto row = [](const char* name, auto change) {
        PuGpsInfo_t gps = positionAt(0);
        change(gps);
        QTest::newRow(name) << gps;
    };
    row("no fix", [](PuGpsInfo_t& gps) { gps.status = 'V'; });
    row("nowhere", [](PuGpsInfo_t& gps) { gps.lng = gps.lat = 0; });
    row("not a number", [](PuGpsInfo_t& gps) { gps.lat = qQNaN(); });
    row("beyond the earth", [](PuGpsInfo_t& gps) { gps.lng = 181; });
    row("no time", [](PuGpsInfo_t& gps) { gps.time = std::numeric_limits<qint64>::max(); });
}

void TrackTest::dropsPositions()
{
    QFETCH(PuGpsInfo_t, gps);
    QVERIFY(ReadTrackPosition(positionFrame(positionAt(0))));
    QVERIFY(!ReadTrackPosition(positionFrame(positionAt(0)).chopped(1)));
    QVERIFY(!ReadTrackPosition(positionFrame(gps)));
}

void TrackTest::readsAlarms_data()
{
    QTest::addColumn<QByteArray>("text");
    QTest::addColumn<QString>("card");
    QTest::addColumn<QString>("duration");
    QTest::addColumn<bool>("shown");
    QTest::newRow("lock") << "a=7&b=5&c=100382716&d=" + place << u"100382716"_s << QString() << true;
    QTest::newRow("card") << "a=7&b=11&c=1&d=0&e=07&f=&g=&h=0&i=" + place << u"1"_s << QString() << true;
    QTest::newRow("outside") << "a=7&b=12&c=&d=&e=&f=0&g=25.35,113.25,0,0,N,E,A,0"_ba << QString()
                             << QString() << true;
    QTest::newRow("parked") << "a=4&b=14&c=35&d=" + place << QString() << u"35"_s << true;
    QTest::newRow("other kind") << "a=4&b=13&c=35&d=" + place << QString() << QString() << false;
    QTest::newRow("no place") << "a=4&b=14&c=35&d=113.25,25.35"_ba << QString() << QString() << false;
}

void TrackTest::readsAlarms()
{
    QFETCH(QByteArray, text);
    QFETCH(QString, card);
    QFETCH(QString, duration);
    QFETCH(bool, shown);
    const auto alarm = ReadTrackAlarm(alarmFrame(driveBegin, block(103, text.toBase64())));
    QCOMPARE(alarm.has_value(), shown);
    if (!shown)
        return;
    QCOMPARE(alarm->time, driveBegin);
    QCOMPARE(alarm->place.Distance(town), 0.);
    QCOMPARE(alarm->cardNumber, card);
    QCOMPARE(alarm->duration, duration);
}

void TrackTest::checksAlarmLengths_data()
{
    QTest::addColumn<QByteArray>("blocks");
    QTest::addColumn<int>("missing"); ///< bytes at the end
    QTest::addColumn<bool>("shown");
    const QByteArray alarm = "a=4&b=14&c=35&d=" + place, text = block(103, alarm.toBase64());
    const QByteArray position = block(108, QByteArray(72, 'x'));
    QTest::newRow("text, position") << text + position << 0 << true;
    QTest::newRow("position, text") << position + text << 0 << true;
    QTest::newRow("short position") << text + block(108, QByteArray(71, 'x')) << 0 << false;
    QTest::newRow("longest text") << block(103, alarm.toBase64().leftJustified(511, '*')) << 0 << true;
    QTest::newRow("too long text") << block(103, alarm.toBase64().leftJustified(512, '*')) << 0 << false;
    QTest::newRow("cut frame") << text << 1 << false;
    QTest::newRow("block beyond its frame")
        << text + QByteArray("\xff\xff\xff\x7f\x67\0\0\0", 8) << 0 << false;
}

void TrackTest::checksAlarmLengths()
{
    QFETCH(QByteArray, blocks);
    QFETCH(int, missing);
    QFETCH(bool, shown);
    QCOMPARE(ReadTrackAlarm(alarmFrame(driveBegin, blocks).chopped(missing)).has_value(), shown);
}

void TrackTest::gathersFrames()
{
    TrackPlayer player;
    QSignalSpy arrived(&player, &TrackPlayer::arrived);
    player.Input(positionFrame(positionAt(0)));
    player.Open(car());
    for (int i = 0; i < 499; ++i)
        player.Input(positionFrame(positionAt(i)));
    player.Input(positionFrame(positionAt(498)));
    QVERIFY(player.GetLine().positions.empty());
    player.Input(positionFrame(positionAt(499)));
    QCOMPARE(player.GetLine().positions.size(), 500u);
    QCOMPARE(player.GetTime(), driveBegin);

    // 10 km in 10 seconds; but what then fits it thrice is where the vehicle is.
    feed(player, {positionAt(509, 10'000), positionAt(510)});
    QCOMPARE(player.GetLine().positions.size(), 501u);
    feed(player, {positionAt(520, 10'000), positionAt(521, 10'000), positionAt(522, 10'000)});
    QCOMPARE(player.GetLine().positions.size(), 502u);
    QCOMPARE(arrived.size(), 3);
    QVERIFY(arrived[0][0].toBool() && !arrived[1][0].toBool());
}

void TrackTest::seeks_data()
{
    QTest::addColumn<double>("wanted"); ///< seconds
    QTest::addColumn<double>("shown");  ///< -1: the end
    QTest::newRow("before it") << -5. << 0.;
    QTest::newRow("within a second") << 1.7 << 1.;
    QTest::newRow("a position between seconds") << 10. << 10.4;
    QTest::newRow("in a gap") << 9.9 << 2.;
    QTest::newRow("last one") << 20.9 << 20.5;
    QTest::newRow("after it") << 21. << -1.;
}

void TrackTest::seeks()
{
    QFETCH(double, wanted);
    QFETCH(double, shown);
    TrackPlayer player;
    QSignalSpy ended(&player, &TrackPlayer::ended);
    QVERIFY(!player.Seek(driveBegin));
    player.Open(car());
    feed(player, {positionAt(0), positionAt(1), positionAt(2), positionAt(10.4), positionAt(20.5)});
    player.Seek(driveBegin + 2 * second);
    QVERIFY(player.ShowsVehicle() && player.ShowsAll());
    QVERIFY(player.Seek(driveBegin + qint64(wanted * second)));
    QCOMPARE(ended.size(), shown < 0 ? 1 : 0);
    QCOMPARE(player.GetTime(), driveBegin + qint64(qMax(shown, 0.) * second));
    QCOMPARE(player.ShowsVehicle(), shown >= 0);
}

/// From the first position to the last, in an alarm on the way; 32 positions at a time.
void TrackTest::plays()
{
    TrackPlayer player;
    QSignalSpy ended(&player, &TrackPlayer::ended);
    std::vector<std::pair<qint64, int>> way;
    connect(&player, &TrackPlayer::moved, this, [&] {
        way.emplace_back((player.GetTime() - driveBegin) / second, player.GetVehicle().car.state);
    });
    player.Open(car());
    std::vector<PuGpsInfo_t> positions;
    for (int i = 0; i < 50; ++i) {
        positions.push_back(positionAt(i));
        player.Input(positionFrame(positions.back()));
        if (i == 32)
            player.Input(parkedFrame(positions.back()));
    }
    player.Input({});
    way.clear();
    player.Play();
    player.SetMode(20);
    QVERIFY(!player.ShowsAll());
    QTRY_COMPARE(ended.size(), 1);
    const std::vector<std::pair<qint64, int>> expected{
        {0, CarState::OnLine}, {32, CarState::Alarm}, {49, CarState::OnLine}};
    QVERIFY(way == expected);
    QCOMPARE(player.GetMode(), 2);
    QCOMPARE(player.GetTime(), driveBegin);
    QVERIFY(!player.ShowsVehicle() && player.ShowsAll());
    QCOMPARE(player.GetVehicle().car.gps.PUID, car().gps.PUID);
}

/// A second track begins without the first one, and plays.
void TrackTest::playsAgain()
{
    TrackPlayer player;
    player.Open(car());
    feed(player, {positionAt(0), positionAt(1)});
    player.Play();
    player.Open(car());
    QVERIFY(player.GetLine().positions.empty() && !player.ShowsVehicle());
    feed(player, {positionAt(100), positionAt(101)});
    player.Play();
    player.SetMode(16);
    QTRY_COMPARE(player.GetTime(), driveBegin + 101 * second);
}

void TrackTest::colorsSpeeds()
{
    GIS_TRACK_SEGMENT colors;
    const QRgb other = colors.bands.back().color = 0xFF123456;
    QCOMPARE(SpeedColor(colors, 9.9), colors.bands[0].color);
    QCOMPARE(SpeedColor(colors, 10), colors.bands[1].color);
    QCOMPARE(SpeedColor(colors, 200), other);
    QCOMPARE(SpeedColor(colors, qQNaN()), other);
    colors.bands[1].enabled = false;
    QCOMPARE(SpeedColor(colors, 10), other);
    colors.bySpeed = false;
    QCOMPARE(SpeedColor(colors, 5), other);
}

QTEST_GUILESS_MAIN(TrackTest)
#include "tst_track.moc"

// Recorded tracks: which frames count, and how a vehicle goes along them.

#include <QSignalSpy>

#include "mappage/tamsel_app.h"
#include "mappage/track_drawing.h"
#include "mappage/track_player.h"
#include "tests/support/records/track_frames.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class TrackTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void gathersFrames();
    void survivesWrongClocks_data();
    void survivesWrongClocks();
    void seeks_data();
    void seeks();
    void plays();
    void playsAgain();
    void waitsForWhatIsStillToCome();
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

} // namespace

void TrackTest::initTestCase()
{
    CTamselApp::GetInstance().SetOptions({.addressMode = GIS_LIB_OPTION::coordinatesOnly});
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

    // 10 km in 10 seconds; but what then fits it thrice is where the vehicle is, and was.
    feed(player, {positionAt(509, 10'000), positionAt(510)});
    QCOMPARE(player.GetLine().positions.size(), 501u);
    feed(player, {positionAt(520, 10'000), positionAt(521, 10'000), positionAt(522, 10'000)});
    QCOMPARE(player.GetLine().positions.size(), 504u);
    QCOMPARE(arrived.size(), 3);
    QVERIFY(arrived[0][0].toBool() && !arrived[1][0].toBool());
}

void TrackTest::survivesWrongClocks_data()
{
    QTest::addColumn<int>("wrong"); ///< position
    QTest::addColumn<qint64>("time");
    constexpr qint64 in1970 = 5 * second, in2096 = 4'000'000'000 * second;
    QTest::newRow("at first in 1970") << 0 << in1970;
    QTest::newRow("later in 1970") << 5 << in1970;
    QTest::newRow("at first in 2096") << 0 << in2096;
    QTest::newRow("later in 2096") << 5 << in2096;
}

/// One position is lost, and no other.
void TrackTest::survivesWrongClocks()
{
    QFETCH(const int, wrong);
    QFETCH(const qint64, time);
    std::vector<PuGpsInfo_t> positions;
    for (int i = 0; i < 10; ++i)
        positions.push_back(positionAt(i));
    positions[size_t(wrong)].time = time;
    TrackPlayer player;
    player.Open(car());
    feed(player, positions);
    QCOMPARE(player.GetLine().positions.size(), 9u);
    QCOMPARE(player.GetLine().positions.begin()->first, positionAt(wrong == 0).time);
    QCOMPARE(player.GetLine().positions.rbegin()->first, positionAt(9).time);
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

/// Playing faster than the track arrives does not end it, nor does a click on what has not come yet.
void TrackTest::waitsForWhatIsStillToCome()
{
    TrackPlayer player;
    QSignalSpy ended(&player, &TrackPlayer::ended);
    player.Open(car());
    for (int i = 0; i < 500; ++i)
        player.Input(positionFrame(positionAt(i)));
    player.Play();
    player.SetMode(20);
    player.Seek(driveBegin + 499 * second);
    QTest::qWait(1100); // a step
    QVERIFY(player.ShowsVehicle() && ended.isEmpty());
    const auto arrive = [&player](int from, int to) {
        for (int i = from; i < to; ++i)
            player.Input(positionFrame(positionAt(i)));
    };
    player.Seek(driveBegin + 700 * second);
    QCOMPARE(player.GetTime(), driveBegin + 499 * second);
    arrive(500, 1000);
    QCOMPARE(player.GetTime(), driveBegin + 700 * second);
    arrive(1000, 1100); // few, but enough
    player.Seek(driveBegin + 1050 * second);
    QCOMPARE(player.GetTime(), driveBegin + 1050 * second);

    // A track that was stopped stays where it is.
    player.Seek(driveBegin + 1200 * second);
    player.Stop();
    arrive(1100, 1500);
    QVERIFY(!player.ShowsVehicle());

    // Whoever only follows something else waits at the end, too.
    player.Follow(driveBegin + 1700 * second);
    QVERIFY(!player.ShowsVehicle());
    arrive(1500, 2000);
    player.Input({});
    QCOMPARE(player.GetTime(), driveBegin + 1700 * second);
    QVERIFY(player.Follow(driveBegin + 3000 * second));
    QCOMPARE(player.GetTime(), driveBegin + 1999 * second);
    QVERIFY(player.ShowsVehicle() && ended.isEmpty());
    player.Seek(driveBegin + 3000 * second);
    QCOMPARE(ended.size(), 1);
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

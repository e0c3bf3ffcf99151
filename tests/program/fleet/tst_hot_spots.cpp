#include "program/fleet/hot_spots.h"
#include "tests/testing/test.h"

class HotSpotsTest : public Test
{
    Q_OBJECT

private slots:
    void takesOnlyFuelTheftSomewhere();
    void gathersWhatLiesTogether();
};

void HotSpotsTest::takesOnlyFuelTheftSomewhere()
{
    AlarmEventLogRow row;
    row.AlarmType = 4;
    row.AlarmSubType = 14;
    QVERIFY(!hotOilAlarm(row));
    row.position = {
        .Status = 'A', .Latitude = 25.5, .Longitude = 113.5, .LatitudeDir = 'S', .LongitudeDir = 'W'};
    QCOMPARE(hotOilAlarm(row)->lat, -25.5);
    QCOMPARE(hotOilAlarm(row)->lng, -113.5);
    row.AlarmSubType = 13;
    QVERIFY(!hotOilAlarm(row));
}

void HotSpotsTest::gathersWhatLiesTogether()
{
    constexpr double metre = 1 / 111'194.0; // of latitude
    const auto at = [](double metres) { return HotOilAlarm{{}, 113.5, 25 + metres * metre}; };
    // Four within 100 m of the first; the one at 180 m is near another of them only.
    const std::vector<HotOilAlarm> alarms{at(0), at(90), at(-90), at(5000), at(50), at(180)};
    const std::vector<HotOilSpot> spots = findHotSpots(alarms, 100, 3);
    QCOMPARE(spots.size(), 1u);
    QCOMPARE(spots[0].count, 3); // without the first
    QCOMPARE(spots[0].first.lat, 25.0);
    QVERIFY(findHotSpots(alarms, 100, 4).empty());
    QVERIFY(findHotSpots(alarms, 80, 3).empty());
    QVERIFY(findHotSpots({}, 100, 3).empty());
}

QTEST_GUILESS_MAIN(HotSpotsTest)
#include "tst_hot_spots.moc"

// Records of tracks as recorders and storage servers send them.

#include "support/records/track_frame.h"
#include "tests/support/records/track_frames.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class RecordsTest : public Test
{
    Q_OBJECT

private slots:
    void readsPositions();
    void readsAlarms_data();
    void readsAlarms();
    void checksAlarmLengths_data();
    void checksAlarmLengths();
};

namespace {
const QByteArray place = "113.25,25.35,0,0,N,E,A,0";
}

void RecordsTest::readsPositions()
{
    PuGpsInfo_t gps;
    gps.time = driveBegin;
    gps.lng = 113.25;
    gps.lat = 25.35;
    gps.speed = 46.5;
    gps.status = 'A';
    const auto read = ReadTrackPosition(positionFrame(gps));
    QVERIFY(read && read->isValid());
    QCOMPARE(read->lng, gps.lng);
    QCOMPARE(read->speed, gps.speed);
    QVERIFY(!ReadTrackPosition(positionFrame(gps).chopped(1)));

    // Without a fix the rest still counts; a place that is none is no fix either.
    gps.status = 'V';
    QVERIFY(!ReadTrackPosition(positionFrame(gps))->isValid());
    gps.status = 'A';
    for (const double nowhere : {qQNaN(), qInf(), 91.}) {
        gps.lat = nowhere;
        const auto lost = ReadTrackPosition(positionFrame(gps));
        QVERIFY(lost && !lost->isValid());
        QCOMPARE(lost->lat, 0.);
        QCOMPARE(lost->speed, gps.speed);
    }
    gps.time = std::numeric_limits<qint64>::max();
    QVERIFY(!ReadTrackPosition(positionFrame(gps)));
}

void RecordsTest::readsAlarms_data()
{
    QTest::addColumn<QByteArray>("text");
    QTest::addColumn<QString>("card");
    QTest::addColumn<QString>("duration");
    QTest::addColumn<bool>("hasPlace");
    QTest::newRow("lock") << "a=7&b=5&c=100382716&d=" + place << u"100382716"_s << QString() << true;
    QTest::newRow("card") << "a=7&b=11&c=1&d=0&e=07&f=&g=&h=0&i=" + place << u"1"_s << QString() << true;
    QTest::newRow("outside") << "a=7&b=12&c=&d=&e=&f=0&g=25.35,113.25,0,0,N,E,A,0"_ba << QString()
                             << QString() << true;
    QTest::newRow("parked") << "a=4&b=14&c=35&d=" + place << QString() << u"35"_s << true;
    QTest::newRow("other kind") << "a=4&b=13&c=35&d=" + place << QString() << QString() << false;
    const QByteArray values = "<subType>14</subType><time>35</time><place>" + place + "</place>";
    QTest::newRow("document") << "<alarm><kind>4</kind>" + values + "</alarm>" << QString() << u"35"_s
                              << true;
    QTest::newRow("document without a kind")
        << "<?xml version=\"1.0\" encoding=\"UTF-8\"?><alarm>" + values + "</alarm>" << QString() << u"35"_s
        << true;
    QTest::newRow("no place") << "a=4&b=14&c=35&d=113.25,25.35"_ba << QString() << u"35"_s << false;
}

void RecordsTest::readsAlarms()
{
    QFETCH(QByteArray, text);
    QFETCH(QString, card);
    QFETCH(QString, duration);
    QFETCH(bool, hasPlace);
    const auto alarm = ReadTrackAlarm(alarmFrame(driveBegin, block(103, text.toBase64())));
    QVERIFY(alarm);
    QCOMPARE(alarm->time, driveBegin);
    QCOMPARE(alarm->hasPlace, hasPlace);
    if (hasPlace) {
        QCOMPARE(alarm->lng, 113.25);
        QCOMPARE(alarm->lat, 25.35);
    }
    QCOMPARE(alarm->cardNumber, card);
    QCOMPARE(alarm->duration, duration);
}

void RecordsTest::checksAlarmLengths_data()
{
    QTest::addColumn<QByteArray>("blocks");
    QTest::addColumn<int>("missing"); ///< bytes at the end
    QTest::addColumn<bool>("read");
    const QByteArray alarm = "a=4&b=14&c=35&d=" + place, text = block(103, alarm.toBase64());
    const QByteArray position = block(108, QByteArray(72, 'x'));
    QTest::newRow("text, position") << text + position << 0 << true;
    QTest::newRow("position, text") << position + text << 0 << true;
    QTest::newRow("position alone") << position << 0 << true;
    QTest::newRow("short position") << text + block(108, QByteArray(71, 'x')) << 0 << false;
    QTest::newRow("longest text") << block(103, alarm.toBase64().leftJustified(511, '*')) << 0 << true;
    QTest::newRow("too long text") << block(103, alarm.toBase64().leftJustified(512, '*')) << 0 << false;
    QTest::newRow("cut frame") << text << 1 << false;
    QTest::newRow("block beyond its frame")
        << text + QByteArray("\xff\xff\xff\x7f\x67\0\0\0", 8) << 0 << false;
}

void RecordsTest::checksAlarmLengths()
{
    QFETCH(QByteArray, blocks);
    QFETCH(int, missing);
    QFETCH(bool, read);
    QCOMPARE(ReadTrackAlarm(alarmFrame(driveBegin, blocks).chopped(missing)).has_value(), read);
}

QTEST_GUILESS_MAIN(RecordsTest)
#include "tst_records.moc"

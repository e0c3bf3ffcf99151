// A vehicle's recorded positions, from the platform's storage to whoever shows or analyses them.

#include <QSignalSpy>

#include "program/state/track_reader.h"
#include "support/geometry/sphere.h"
#include "support/records/drift_filter.h"
#include "support/records/track_frame.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using End = TrackReader::End;

namespace {

constexpr int longest = 60'000; ///< on a busy machine

QDateTime at(const QString& time)
{
    return PlatformTime::parse(PlatformTime::fromUtc(Clock::now().addDays(-1)).toString(u"yyyy-MM-dd "_s) +
                               time);
}

struct Reading : Client
{
    Reading() : Client({.vehicles = 12})
    {
        const auto servers = VodServerQuery(app.library, vehicle(0));
        if (servers && !servers->empty())
            storage = servers->front();
        QObject::connect(&reader, &TrackReader::arrived, &reader, [this](const auto& records) {
            for (const QByteArray& record : records) {
                if (const auto position = ReadTrackPosition(record))
                    positions.push_back(*position);
                else if (const auto alarm = ReadTrackAlarm(record))
                    alarms.push_back(*alarm);
            }
        });
        QObject::connect(&reader, &TrackReader::ended, &reader, [this](End how, VodResult) { end = how; });
    }

    void read(size_t index, const RecordPlace& place, const QDateTime& from, const QDateTime& to)
    {
        positions.clear();
        alarms.clear();
        end.reset();
        reader.start(vehicle(index), place, from, to);
    }

    TrackReader reader{app.library};
    RecordPlace storage;
    std::vector<PuGpsInfo_t> positions;
    std::vector<TrackAlarm> alarms;
    std::optional<End> end;
};

} // namespace

class TrackReaderTest : public Test
{
    Q_OBJECT

private slots:
    void readsAWholeDay();
    void losesNothing();
    void tellsWhyThereIsNothing_data();
    void tellsWhyThereIsNothing();
    void givesUpOnSilence();
};

/// A position for each second; what a map keeps of them is as long as the odometer says.
void TrackReaderTest::readsAWholeDay()
{
    Reading client;
    client.read(0, client.storage, at(u"00:00:00"_s), at(u"00:00:00"_s).addDays(1));
    QTRY_VERIFY_WITH_TIMEOUT(client.end, longest);
    QVERIFY(client.end == End::Complete);
    QCOMPARE(client.positions.size(), 86400u);
    double metres = 0;
    std::optional<PuGpsInfo_t> last;
    DriftFilter drift(true);
    for (const PuGpsInfo_t& gps : client.positions) {
        if (!HasPlace(gps) || (last && !drift.Accepts(*last, gps)))
            continue;
        if (last)
            metres += Sphere::Distance({last->lng, last->lat}, {gps.lng, gps.lat});
        last = gps;
        drift = DriftFilter(true);
    }
    const double driven = client.positions.back().mileage - client.positions.front().mileage;
    QVERIFY2(std::abs(metres / driven - 1) < 0.01, qPrintable(u"%1 %2"_s.arg(metres).arg(driven)));
}

void TrackReaderTest::losesNothing()
{
    Reading client;
    client.platform.slowRecordings(200'000);
    client.read(0, client.storage, at(u"08:00:00"_s), at(u"09:00:00"_s));
    QTRY_VERIFY(client.positions.size() > 300);
    client.platform.reply("VodOpenReq", {.code = 6}, 3); // it is gone for some seconds
    client.platform.cutRecordings();
    QTRY_VERIFY_WITH_TIMEOUT(client.end, longest);
    QVERIFY(client.end == End::Complete);
    QCOMPARE(client.positions.size(), 3600u);

    // Whoever asks anew gets nothing of the track before.
    client.read(0, client.storage, at(u"08:00:00"_s), at(u"09:00:00"_s));
    QTRY_VERIFY(!client.positions.empty());
    client.read(0, client.storage, at(u"10:00:00"_s), at(u"10:01:00"_s));
    QTRY_VERIFY_WITH_TIMEOUT(client.end, longest);
    QCOMPARE(client.positions.size(), 60u);
}

void TrackReaderTest::tellsWhyThereIsNothing_data()
{
    QTest::addColumn<size_t>("vehicle");
    QTest::addColumn<bool>("fromStorage");
    QTest::addColumn<End>("end");
    QTest::newRow("storage") << size_t(0) << true << End::Complete;
    QTest::newRow("recorder") << size_t(0) << false << End::Complete;
    QTest::newRow("no positions") << size_t(8) << true << End::NothingRecorded;
    QTest::newRow("no positions in the vehicle") << size_t(8) << false << End::NothingRecorded;
    QTest::newRow("broken recorder") << size_t(10) << false << End::Failed;
}

void TrackReaderTest::tellsWhyThereIsNothing()
{
    QFETCH(const size_t, vehicle);
    QFETCH(const bool, fromStorage);
    QFETCH(const End, end);
    Reading client;
    client.read(vehicle, fromStorage ? client.storage : RecordPlace(), at(u"08:00:00"_s), at(u"08:10:00"_s));
    QTRY_VERIFY_WITH_TIMEOUT(client.end, longest);
    QCOMPARE(int(*client.end), int(end));
    QCOMPARE(client.positions.size(), end == End::Complete ? 600u : 0u);
}

void TrackReaderTest::givesUpOnSilence()
{
    Reading client;
    client.platform.stallRecordings(true);
    client.read(0, client.storage, at(u"08:00:00"_s), at(u"09:00:00"_s));
    QTRY_COMPARE_WITH_TIMEOUT(client.platform.recordedStreamCount(), 1, longest);
    Clock::advance(61s);
    QTRY_VERIFY_WITH_TIMEOUT(client.end == End::Failed, longest);
}

QTEST_MAIN(TrackReaderTest)
#include "tst_track_reader.moc"

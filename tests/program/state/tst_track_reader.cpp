// A vehicle's recorded positions, from the platform's storage to whoever shows or analyses them.

#include <QSignalSpy>

#include "demo/demo_platform.h"
#include "program/state/track_reader.h"
#include "support/geometry/sphere.h"
#include "support/records/drift_filter.h"
#include "support/records/track_frame.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using End = TrackReader::End;

namespace {

QDateTime at(const QString& time)
{
    return PlatformTime::parse(PlatformTime::fromUtc(Clock::now().addDays(-1)).toString(u"yyyy-MM-dd "_s) +
                               time);
}

struct Client
{
    Client()
    {
        RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), u"operator"_s,
                     QString::fromLatin1(DemoPlatform::Password));
        const auto servers = VodServerQuery(*instance, vehicle(0));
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

    VideoRequest vehicle(size_t index) const
    {
        VideoRequest request;
        request.PUID = DeviceId(platform.devices()[index].PUID);
        request.GUID = request.PUID.channel(DeviceId::Node);
        request.DomainID = u"d"_s;
        return request;
    }

    void read(size_t index, const RecordPlace& place, const QDateTime& from, const QDateTime& to)
    {
        positions.clear();
        alarms.clear();
        end.reset();
        reader.start(vehicle(index), place, from, to);
    }

    DemoPlatform platform;
    const std::unique_ptr<LibInstance> instance = InitilLibInstance();
    TrackReader reader{*instance};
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
};

/// A position for each second; what a map keeps of them is as long as the odometer says.
void TrackReaderTest::readsAWholeDay()
{
    Client client;
    client.read(1, client.storage, at(u"00:00:00"_s), at(u"00:00:00"_s).addDays(1));
    QTRY_VERIFY(client.end);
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
    QVERIFY(!client.alarms.empty() || client.platform.devices()[1].hasLocks == false);
}

void TrackReaderTest::losesNothing()
{
    Client client;
    client.platform.slowRecordings(200'000);
    client.read(0, client.storage, at(u"08:00:00"_s), at(u"09:00:00"_s));
    QTRY_VERIFY(client.positions.size() > 300);
    client.platform.cutRecordings();
    QTRY_VERIFY(client.end);
    QVERIFY(client.end == End::Complete);
    QCOMPARE(client.positions.size(), 3600u);

    // Whoever asks anew gets nothing of the track before.
    client.read(0, client.storage, at(u"08:00:00"_s), at(u"09:00:00"_s));
    QTRY_VERIFY(!client.positions.empty());
    client.read(1, client.storage, at(u"10:00:00"_s), at(u"10:01:00"_s));
    QTRY_VERIFY(client.end);
    QCOMPARE(client.positions.size(), 60u);

    // A connection that stays silent is given up.
    client.platform.stallRecordings(true);
    client.read(0, client.storage, at(u"08:00:00"_s), at(u"09:00:00"_s));
    QTRY_COMPARE(client.platform.recordedStreamCount(), 1);
    Clock::advance(61s);
    QTRY_VERIFY(client.end == End::Failed);
}

void TrackReaderTest::tellsWhyThereIsNothing_data()
{
    QTest::addColumn<size_t>("vehicle");
    QTest::addColumn<bool>("fromStorage");
    QTest::addColumn<End>("end");
    QTest::newRow("storage") << size_t(3) << true << End::Complete;
    QTest::newRow("recorder") << size_t(3) << false << End::Complete;
    QTest::newRow("no positions") << size_t(8) << true << End::NothingRecorded;
    QTest::newRow("no positions in the vehicle") << size_t(8) << false << End::NothingRecorded;
    QTest::newRow("broken recorder") << size_t(10) << false << End::Failed;
}

void TrackReaderTest::tellsWhyThereIsNothing()
{
    QFETCH(const size_t, vehicle);
    QFETCH(const bool, fromStorage);
    QFETCH(const End, end);
    Client client;
    client.read(vehicle, fromStorage ? client.storage : RecordPlace(), at(u"08:00:00"_s), at(u"08:10:00"_s));
    QTRY_VERIFY(client.end);
    QVERIFY(client.end == end);
    QCOMPARE(client.positions.size(), end == End::Complete ? 600u : 0u);
}

QTEST_GUILESS_MAIN(TrackReaderTest)
#include "tst_track_reader.moc"

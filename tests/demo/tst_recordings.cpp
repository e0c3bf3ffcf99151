#include <cmath>

#include <QDateTime>
#include <QImage>
#include <QRegularExpression>
#include <QtEndian>

#include "demo/past/past.h"
#include "tests/demo/plain_client.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

struct Frame
{
    char letter = 0;
    qint64 time = 0;
    QByteArray payload;
    bool operator==(const Frame&) const = default;
};

/// Reads the header by hand: the platform must not be alone with its idea of it.
Frame read(const QByteArray& bytes)
{
    if (bytes.size() < 40 || !bytes.startsWith("VxFm"))
        return {};
    return {bytes[4], qFromLittleEndian<qint64>(bytes.data() + 16), bytes.sliced(40)};
}

double real(const QByteArray& record, int offset)
{
    return qFromLittleEndian<double>(record.data() + offset);
}

/// Yesterday at a time of the platform's calendar.
QByteArray yesterday(const char* time)
{
    return QDateTime::currentDateTimeUtc()
               .addSecs(8 * 3600)
               .addDays(-1)
               .toString(u"yyyy-MM-dd:"_s)
               .toLatin1() +
           time;
}
qint64 micros(const QByteArray& time)
{
    QDateTime moment = QDateTime::fromString(QString::fromLatin1(time), u"yyyy-MM-dd:HH-mm-ss"_s);
    moment.setOffsetFromUtc(8 * 3600);
    return moment.toMSecsSinceEpoch() * 1000;
}

/// A connection about recordings of a camera.
class Recordings : public PlainClient
{
public:
    Recordings(const DemoPlatform& platform, const QByteArray& session, const QString& GUID,
               bool fromRecorder = false)
        : PlainClient(platform, 4),
          head("SessionID=" + session + "&DomainID=d&SourceKind=" + (fromRecorder ? "0" : "1") + "&Source=" +
               (fromRecorder ? GUID.first(28).toLatin1() : "1") + "&VodDomainID=&GUID=" + GUID.toLatin1())
    {
    }

    QByteArray open(const char* from, const char* to, const QByteArray& more = {})
    {
        return ask("VodOpenReq?" + head + "&Type=7&StartTime=" + yesterday(from) +
                   "&EndTime=" + yesterday(to) + more);
    }
    QByteArray list(int type, const char* from, const char* to)
    {
        return ask("VodFileListReq?" + head + "&Type=" + QByteArray::number(type) +
                   "&StartTime=" + yesterday(from) + "&EndTime=" + yesterday(to));
    }
    void play(const char* position)
    {
        send("GET /VodPlayReq?Position=" + yesterday(position) + " HTTP/1.0\r\nSeq:8\r\n\r\n");
    }
    Frame next() { return read(receiveFrame()); }
    /// Up to and with a frame of this kind.
    std::vector<Frame> until(char letter)
    {
        std::vector<Frame> frames;
        do
            frames.push_back(next());
        while (frames.back().letter != letter && frames.back().letter != 0);
        return frames;
    }

    QByteArray head;
};

/// An operator signed in, and a camera that is recorded every day.
struct Visit
{
    DemoPlatform platform{{.alarmsADay = 0}};
    PlainClient client{platform};
    QByteArray session = (client.login(), client.session);
    QString camera = platform.devices()[0].channels[0].GUID;
};

} // namespace

class RecordingsTest : public Test
{
    Q_OBJECT

private slots:
    void playsTheSameEachTime();
    void goesOnAfterACut();
    void jumps();
    void heedsRights();
    void keepsPictures();
    void knowsWhereVehiclesWere();
    void recordsWhatWasSeenLive();
    void canBeHeldUp();
};

void RecordingsTest::playsTheSameEachTime()
{
    Visit visit;
    Recordings first(visit.platform, visit.session, visit.camera),
        other(visit.platform, visit.session, visit.camera),
        recorder(visit.platform, visit.session, visit.camera, true);
    QVERIFY(first.open("10-00-00", "10-00-03").contains("code=\"0\""));
    const std::vector<Frame> frames = first.until('E');
    QCOMPARE(frames.size(), size_t(3 * (25 + 25 + 1) + 1)); // pictures, sound, positions
    const qint64 start = micros(yesterday("10-00-00"));
    qint64 before = 0;
    for (size_t i = 0; i + 1 < frames.size(); ++i) {
        const Frame& frame = frames[i];
        QVERIFY(frame.time >= before && frame.time < start + 3'000'000);
        if (frame.letter == 'I' || frame.letter == 'P') {
            QCOMPARE(frame.letter, frame.time % 1'000'000 == 0 ? 'I' : 'P');
            QVERIFY(frame.payload.startsWith(QByteArray("\0\0\0\1", 4)));
        }
        before = frame.time;
    }
    QCOMPARE(frames.front().time, start);

    // Whatever was asked for before.
    QVERIFY(other.open("15-30-07", "15-30-08").contains("code=\"0\""));
    other.until('E');
    QVERIFY(recorder.open("10-00-01", "10-00-03").contains("code=\"0\""));
    const std::vector<Frame> again = recorder.until('E');
    QVERIFY(std::equal(again.begin(), again.end() - 1, frames.begin() + 51));
}

void RecordingsTest::goesOnAfterACut()
{
    Visit visit;
    Recordings whole(visit.platform, visit.session, visit.camera);
    QVERIFY(whole.open("10-00-00", "10-00-04").contains("code=\"0\""));
    const std::vector<Frame> frames = whole.until('E');
    std::vector<Frame> parts;
    QByteArray after;
    for (const size_t wanted : {60, 2, 1, 70, 1000}) {
        Recordings part(visit.platform, visit.session, visit.camera);
        QVERIFY(part.open("10-00-00", "10-00-04", after).contains("code=\"0\""));
        for (size_t i = 0; i < wanted && (parts.empty() || parts.back().letter != 'E'); ++i)
            parts.push_back(part.next());
        after = "&After=" + QByteArray::number(parts.back().time) + parts.back().letter;
    }
    QVERIFY(parts == frames);
}

void RecordingsTest::jumps()
{
    Visit visit;
    Recordings stream(visit.platform, visit.session, visit.camera);
    QVERIFY(stream.open("09-00-00", "21-00-00", "&Position=" + yesterday("10-15-05")).contains("code=\"0\""));
    const auto arrivesAt = [&](const char* position, const char* picture) {
        const Frame jump = stream.until('R').back();
        QCOMPARE(jump.time, micros(yesterday(position)));
        QCOMPARE(jump.payload.size(), 0);
        const Frame next = stream.next();
        QCOMPARE(next.letter, 'I');
        QCOMPARE(next.time, micros(yesterday(picture)));
    };
    arrivesAt("10-15-05", "10-15-05");
    stream.play("12-45-00");
    arrivesAt("12-45-00", "13-00-00"); // nothing was recorded between
    stream.play("14-00-00");
    stream.play("20-59-59");
    QCOMPARE(stream.until('R').back().time, micros(yesterday("14-00-00"))); // each is answered
    arrivesAt("20-59-59", "20-59-59");
    QCOMPARE(stream.until('E').size(), size_t(50 + 1)); // the end is no end of the connection
    stream.play("09-00-00");
    arrivesAt("09-00-00", "09-00-00");
}

void RecordingsTest::heedsRights()
{
    Visit visit;
    PlainClient guest(visit.platform);
    guest.login("guest");
    Recordings silent(visit.platform, guest.session, visit.camera);
    QVERIFY(silent.list(112, "00-00-00", "23-59-59").contains("code=\"4\""));
    QVERIFY(silent.open("10-00-00", "10-00-01").contains("code=\"0\""));
    for (const Frame& frame : silent.until('E'))
        QVERIFY(frame.letter != 'A');

    QVERIFY(
        Recordings(visit.platform, "0123", visit.camera).open("10-00-00", "10-00-01").contains("code=\"2\""));
    visit.platform.raiseAlarm(0, 1);
    QVERIFY(Recordings(visit.platform, guest.session, visit.camera, true)
                .open("10-00-00", "10-00-01")
                .contains("code=\"6\""));

    guest.ask("CU_Logout?User=guest");
    QTRY_COMPARE(silent.socket.state(), QAbstractSocket::UnconnectedState);
}

void RecordingsTest::keepsPictures()
{
    Visit visit;
    const auto pictures = [&](const QByteArray& wanted) {
        Recordings client(visit.platform, visit.session, visit.camera);
        QByteArray form = client.head + wanted;
        const QByteArray answer = client.post("VodPictureReq", form);
        return answer.contains("code=\"0\"") ? client.until('E') : std::vector<Frame>();
    };
    Recordings lists(visit.platform, visit.session, visit.camera);
    QCOMPARE(lists.list(112, "08-00-00", "08-59-59").count("<File>"), 6);
    QCOMPARE(lists.list(368, "00-00-00", "23-59-59").count("<File>"), 1);

    const std::vector<Frame> some =
        pictures("&Picture=" + yesterday("08-10-00.1") + "&Picture=" + yesterday("08-10-01.1") +
                 "&Picture=" + yesterday("08-20-00.1"));
    QCOMPARE(some.size(), size_t(3)); // the second is gone
    QCOMPARE(some[1].time, micros(yesterday("08-20-00")));
    QCOMPARE(QImage::fromData(some[0].payload, "JPEG").size(), QSize(640, 360));
    QCOMPARE(pictures("&After=" + yesterday("08-10-00.1"))[0].time, some[1].time);

    QVERIFY(PlainClient(visit.platform, 1)
                .ask("RemoteRetCapPic?CUID=operator&PUID=" + visit.camera.first(28).toLatin1() +
                     "&videoId=1&guType=0&VodServerID=1")
                .contains("code=\"0\""));
    const Frame newest = pictures("&After=")[0];
    QCOMPARE(newest.letter, 'J');
    QVERIFY(QDateTime::currentSecsSinceEpoch() - newest.time / 1'000'000 < 30);
}

void RecordingsTest::knowsWhereVehiclesWere()
{
    Visit visit{.platform = DemoPlatform()}; // with tunnels, and satellites that are misunderstood
    constexpr double radius = 6371000, degree = M_PI / 180;
    for (const int vehicle : {0, 1, 2}) {
        const QString PUID = visit.platform.devices()[size_t(vehicle)].PUID;
        Recordings track(visit.platform, visit.session, PUID + u"910"_s);
        QVERIFY(track.open("09-00-00", "12-00-00").contains("code=\"0\""));
        double metres = 0, lng = 0, lat = 0;
        quint32 odometer = 0, driven = 0;
        int positions = 0, jumps = 0, locks = 0;
        for (const Frame& frame : track.until('E')) {
            locks += frame.letter == 'L' && frame.payload.size() == 88;
            if (frame.letter != 'G')
                continue;
            ++positions;
            const QByteArray& record = frame.payload;
            QCOMPARE(record.first(8).toHex(), "0000004740000000");
            QCOMPARE(record.size(), 80);
            if (record[59] != 'A') {
                lat = 0; // in a tunnel, which may have bends
                continue;
            }
            const double x = real(record, 16), y = real(record, 24);
            const double step =
                lat == 0 ? 0 : std::hypot((x - lng) * std::cos(y * degree), y - lat) * degree * radius;
            if (step > 10'000) {
                ++jumps; // a single false position
                continue;
            }
            const quint32 before = std::exchange(odometer, qFromLittleEndian<quint32>(record.data() + 48));
            if (lat != 0)
                driven += odometer - before;
            metres += step;
            lng = x;
            lat = y;
        }
        QCOMPARE(positions, 3 * 3600);
        QVERIFY2(jumps < 6 && driven > 10'000 && std::abs(metres / driven - 1) < 0.01,
                 qPrintable(u"%1 jumps, %2 m of %3"_s.arg(jumps).arg(metres).arg(driven)));
        QCOMPARE(locks > 0, visit.platform.devices()[size_t(vehicle)].hasLocks);
    }
}

void RecordingsTest::recordsWhatWasSeenLive()
{
    // Of twelve vehicles, all may stand for some minutes.
    const DemoPlatform platform({.vehicles = 30, .lively = true});
    PlainClient client(platform);
    client.login();
    client.ask("SubNotifyInfo?User=operator&AlarmType=2");
    // Of any vehicle on its way whose positions are kept.
    const auto isKept = [&platform](const QString& PUID) {
        const auto& devices = platform.devices();
        const auto device = std::ranges::find(devices, PUID, &demo::Device::PUID);
        const int index = int(device - devices.begin());
        return demo::Past::hasPositions(index) && !demo::Past::isRecorderBroken(index);
    };
    const QRegularExpression position(
        u"PUID=\"(\\w+)\" Time=\"(\\d+)\" lng=\"([\\d.]+)\" lat=\"([\\d.]+)\" [^>]*Speed=\"[2-9]\\d\\."_s);
    QRegularExpressionMatch live;
    while (!live.hasMatch() || !isKept(live.captured(1))) {
        const QByteArray push = client.receive();
        QVERIFY(!push.isEmpty());
        live = position.match(QString::fromUtf8(push));
    }

    const qint64 second = live.captured(2).toLongLong() / 1'000'000;
    const auto text = [](qint64 time) {
        return QDateTime::fromSecsSinceEpoch(time, Qt::OffsetFromUTC, 8 * 3600)
            .toString(u"yyyy-MM-dd:HH-mm-ss"_s)
            .toLatin1();
    };
    Recordings track(platform, client.session, live.captured(1) + u"910"_s);
    QTRY_VERIFY(QDateTime::currentSecsSinceEpoch() > second + 1);
    track.ask("VodOpenReq?" + track.head + "&Type=7&StartTime=" + text(second) +
              "&EndTime=" + text(second + 1));
    const Frame recorded = track.next();
    QCOMPARE(recorded.letter, 'G');
    QCOMPARE(recorded.time, second * 1'000'000);
    QCOMPARE(QString::number(real(recorded.payload, 16), 'f', 7), live.captured(3));
    QCOMPARE(QString::number(real(recorded.payload, 24), 'f', 7), live.captured(4));
}

void RecordingsTest::canBeHeldUp()
{
    Visit visit;
    Recordings stream(visit.platform, visit.session, visit.camera);
    visit.platform.stallRecordings(true, visit.camera);
    QVERIFY(stream.open("10-00-00", "11-00-00").contains("code=\"0\""));
    QVERIFY(!stream.socket.waitForReadyRead(100));
    visit.platform.stallRecordings(false, visit.camera);
    QCOMPARE(stream.next().letter, 'I');
    QCOMPARE(visit.platform.recordedStreamCount(), 1);
    visit.platform.cutRecordings();
    while (stream.next().letter != 0) {
    }
    QCOMPARE(stream.socket.state(), QAbstractSocket::UnconnectedState);
    QCOMPARE(visit.platform.received("VodOpenReq").size(), 1);
}

QTEST_MAIN(RecordingsTest)
#include "tst_recordings.moc"

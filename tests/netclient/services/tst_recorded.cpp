// Recordings and pictures from the platform's storage servers and recorders, whatever happens on the way.

#include <condition_variable>

#include <QTcpServer>
#include <QTcpSocket>

#include "demo/demo_platform.h"
#include "netclient/services/recordings.h"
#include "support/base/background.h"
#include "support/base/time.h"
#include "support/records/media_frame.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

/// Yesterday at a time of the platform's calendar.
QDateTime at(const char* time)
{
    // The day is worked out at each call from Clock and turned into the platform's time. Being
    // yesterday, it lies wholly in the past, up to 23:59:59.
    const QString day = PlatformTime::fromUtc(Clock::now().addDays(-1)).toString(u"yyyy-MM-dd "_s);
    return PlatformTime::parse(day + QString::fromLatin1(time));
}

qint64 micros(const QDateTime& time)
{
    return PlatformTime::toMicroseconds(time);
}

// Signs in to a demo platform of its own and prepares two sources for one camera: storage from the
// first server that the platform names, recorder without such an entry. If the query fails or
// names no server, storage stays default-constructed.
struct Client
{
    explicit Client(const QString& user = u"operator"_s)
    {
        RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), user,
                     QString::fromLatin1(DemoPlatform::Password));
        const demo::Device& vehicle = platform.devices().front();
        camera.PUID = DeviceId(vehicle.PUID);
        camera.GUID = camera.PUID.channel("001");
        camera.DomainID = u"d"_s;
        const auto servers = VodServerQuery(*instance, camera);
        if (servers && !servers->empty())
            storage = MakeVodServer(*instance, camera, servers->front());
        recorder = MakeVodServer(*instance, camera);
    }

    DemoPlatform platform{{.alarmsADay = 0}};
    const std::unique_ptr<LibInstance> instance = InitilLibInstance();
    VideoRequest camera;
    VodServer storage, recorder;
};

/// Everything that a session says, in order.
class Listener
{
public:
    struct Frame
    {
        VxFrameHeader header;
        QByteArray payload;
    };

    // The callbacks keep a bare pointer to this listener, so it must stay in place until the
    // session has reported its end; Session sees to that.
    VodCallbacks callbacks()
    {
        return {.frame = [this](const QByteArray& frame) { return take(frame); },
                .connection =
                    [this](bool connected) {
                        const std::lock_guard lock(mutex);
                        connections.push_back(connected);
                        changed.notify_all();
                    },
                .finished =
                    [this](VodResult how) {
                        const std::lock_guard lock(mutex);
                        result = how;
                        changed.notify_all();
                    }};
    }

    // The condition runs with the mutex held, so it may read the fields but must not lock again.
    // It is tested before the first wait, so something that happened earlier is not missed. After
    // 60 seconds without it the answer is false.
    template <typename Condition>
    bool waitUntil(Condition condition)
    {
        std::unique_lock lock(mutex);
        return changed.wait_for(lock, 60s, condition);
    }
    bool waitForFrames(size_t count)
    {
        return waitUntil([this, count] { return frames.size() >= count; });
    }
    // Looks at the newest frame only. A letter followed at once by another frame can slip past, so
    // this suits a type after which nothing comes, as the tests use it for 'E'.
    bool waitFor(char letter)
    {
        return waitUntil(
            [this, letter] { return !frames.empty() && char(frames.back().header.type) == letter; });
    }
    bool waitForEnd()
    {
        return waitUntil([this] { return result.has_value(); });
    }

    std::mutex mutex;
    std::condition_variable changed;
    std::vector<Frame> frames;
    std::vector<bool> connections;
    std::optional<VodResult> result;
    size_t limit = SIZE_MAX; ///< frames after so many are refused

private:
    // A limit of 100 leaves exactly 100 frames stored. Refusal loses nothing: cutsLeaveNoTrace
    // relies on the session offering the same frame again once the limit has risen.
    bool take(const QByteArray& frame)
    {
        const std::lock_guard lock(mutex);
        if (frames.size() >= limit)
            return false;
        frames.push_back({*VxFrameHeader::read(frame), frame.sliced(VxFrameHeader::Size)});
        changed.notify_all();
        return true;
    }
};

/// A session that is over, with all its callbacks, when this is.
struct Session
{
    Session(Listener& listener, VodHandle handle) : listener(listener), handle(std::move(handle)) {}
    // The finished callback also comes for a session destroyed early, and only then is the
    // listener out of use. So the wait follows the destroy call, and a listener has to be declared
    // before its Session.
    ~Session()
    {
        vod_destroySession(handle);
        listener.waitForEnd();
    }
    Listener& listener;
    const VodHandle handle;
};

} // namespace

class RecordedTest : public Test
{
    Q_OBJECT

private slots:
    void listsWhatTouchesASpan();
    void tellsWhyThereIsNothing();
    void cutsLeaveNoTrace();
    void jumps();
    void goesOnAfterThePlatformWasGone();
    void fetchesPictures();
    void takesNoOtherPictures_data();
    void takesNoOtherPictures();

private:
    const Home home;
};

void RecordedTest::listsWhatTouchesASpan()
{
    const Client client;
    const WakeEvent stop;
    for (const VodServer& server : {client.storage, client.recorder}) {
        const auto list = vod_getFileList(server, client.camera.GUID, VodType::Recordings, at("08:10:00"),
                                          at("08:50:00"), stop);
        QCOMPARE(list.result, VodResult::Ok);
        QVERIFY(!list.files.empty());
        QVERIFY(list.files.front().start <= at("08:10:00"));
        // Days are asked for by PUID, from three days before yesterday until its last second. With
        // yesterday the 10th that is the 7th to the 10th, four calendar days, so more than four
        // would be wrong.
        const auto days = vod_getFileList(server, client.camera.PUID, VodType::Recordings | VodType::Days,
                                          at("00:00:00").addDays(-3), at("23:59:59"), stop);
        QVERIFY(days.files.size() >= 2 && days.files.size() <= 4);
    }
}

// Tells three cases apart: nothing recorded is Ok with an empty list, a refused opening ends the
// session with the reason, and a platform out of reach is not Ok.
void RecordedTest::tellsWhyThereIsNothing()
{
    Client client;
    const WakeEvent stop;
    const auto list = [&](const QDateTime& from) {
        return vod_getFileList(client.storage, client.camera.GUID, VodType::Recordings, from,
                               from.addSecs(60), stop);
    };
    const auto none = list(at("03:00:00").addYears(-1));
    QCOMPARE(none.result, VodResult::Ok);
    QVERIFY(none.files.empty());

    Listener listener;
    // Set before the session opens, as opening sends the request. Code 4 must reach the finished
    // callback as NoRight.
    client.platform.reply("VodOpenReq", {.code = 4}, 1);
    const VodSpan span{client.camera.GUID, VodType::Recordings, at("08:00:00"), at("09:00:00")};
    const Session session(listener, vod_openVideo(client.storage, span, {}, listener.callbacks()));
    QVERIFY(listener.waitForEnd());
    QCOMPARE(*listener.result, VodResult::NoRight);

    client.platform.stop();
    QVERIFY(list(at("08:00:00")).result != VodResult::Ok);
}

void RecordedTest::cutsLeaveNoTrace()
{
    Client client;
    const VodSpan span{client.camera.GUID, VodType::Recordings, at("08:00:00"), at("08:01:00")};
    Listener whole, cut;
    {
        const Session session(whole, vod_openVideo(client.storage, span, span.start, whole.callbacks()));
        QVERIFY(whole.waitFor('E'));
    }
    QCOMPARE(whole.frames.front().header.type, VxFrameType::Repositioned);
    QCOMPARE(whole.frames.front().header.time, micros(span.start));
    // The last cut below comes at 1500 frames, so the minute must hold more than that for it to
    // fall inside.
    QVERIFY(whole.frames.size() > 1500);

    // Held up and cut again and again, each time in the middle of a frame.
    cut.limit = 0;
    const Session session(cut, vod_openVideo(client.storage, span, span.start, cut.callbacks()));
    // Goes through 100, 300 and so on up to 1500 frames, eight cuts. With the limit equal to the
    // number awaited, the session stands at a refused frame when the connection goes.
    for (size_t taken = 100; taken <= 1500; taken += 200) {
        {
            const std::lock_guard lock(cut.mutex);
            cut.limit = taken;
        }
        QVERIFY(cut.waitForFrames(taken));
        client.platform.cutRecordings();
    }
    cut.limit = SIZE_MAX;
    QVERIFY(cut.waitFor('E'));
    // Without a reported change of connection the cuts would have gone unnoticed and the
    // comparison below would prove little.
    QVERIFY(!cut.connections.empty());
    QCOMPARE(cut.frames.size(), whole.frames.size());
    for (size_t i = 0; i < whole.frames.size(); ++i) {
        QCOMPARE(cut.frames[i].header.time, whole.frames[i].header.time);
        QVERIFY(cut.frames[i].payload == whole.frames[i].payload);
    }
}

void RecordedTest::jumps()
{
    Client client;
    const VodSpan span{client.camera.GUID, VodType::Recordings, at("08:00:00"), at("09:00:00")};
    Listener listener;
    listener.limit = 50;
    const Session session(listener, vod_openVideo(client.storage, span, span.start, listener.callbacks()));
    QVERIFY(listener.waitForFrames(50));
    // While a frame is refused; and only the last one counts.
    vod_play(session.handle, at("08:20:00"));
    vod_play(session.handle, at("08:59:58"));
    {
        // Emptying the list and lifting the limit under one lock keeps frames from coming in
        // between. What is stored from here on was taken after both jumps were asked for.
        const std::lock_guard lock(listener.mutex);
        listener.frames.clear();
        listener.limit = SIZE_MAX;
    }
    QVERIFY(listener.waitFor('E'));
    const auto isJump = [](const auto& frame) { return frame.header.type == VxFrameType::Repositioned; };
    const auto last = std::ranges::find_if(listener.frames, [](const auto& frame) {
        return frame.header.type == VxFrameType::Repositioned && frame.header.time == micros(at("08:59:58"));
    });
    QVERIFY(last != listener.frames.end());
    // Counting starts at the marker found, so 1 means no jump after it. A marker for 08:20 before
    // it is allowed.
    QVERIFY(std::count_if(last, listener.frames.end(), isJump) == 1);
    // Decoding can start only at a key picture, so one at or before the target has to follow the
    // marker.
    QCOMPARE((last + 1)->header.type, VxFrameType::KeyPicture);
    QVERIFY((last + 1)->header.time <= micros(at("08:59:58")));

    // Back from the end, also when the connection has gone meanwhile.
    client.platform.cutRecordings();
    vod_play(session.handle, at("08:30:00"));
    QVERIFY(listener.waitUntil([&] {
        // Searches all frames instead of the newest, because playing goes on and the key picture
        // may no longer be last when the test wakes.
        return std::ranges::any_of(listener.frames, [](const auto& frame) {
            return frame.header.type == VxFrameType::KeyPicture &&
                   frame.header.time == micros(at("08:30:00"));
        });
    }));
}

void RecordedTest::goesOnAfterThePlatformWasGone()
{
    Client client;
    const VodSpan span{client.camera.GUID, VodType::Recordings, at("08:00:00"), at("08:00:20")};
    Listener listener;
    listener.limit = 100;
    const Session session(listener, vod_openVideo(client.storage, span, span.start, listener.callbacks()));
    QVERIFY(listener.waitForFrames(100));
    client.platform.stop();
    {
        const std::lock_guard lock(listener.mutex);
        listener.limit = SIZE_MAX;
    }
    // Exactly one false: the loss is reported once, and attempts that fail while the platform is
    // away are not reported again.
    QVERIFY(listener.waitUntil([&] { return listener.connections == std::vector{false}; }));
    // The next connection needs the id of the next login.
    client.platform.start();
    QVERIFY(listener.waitFor('E'));
    QCOMPARE(listener.connections, (std::vector{false, true}));
    // Times may repeat but not go back, which would show frames played twice after the break. The
    // end marker is not compared.
    qint64 before = 0;
    for (const auto& frame : listener.frames) {
        if (frame.header.type == VxFrameType::End)
            break;
        QVERIFY(frame.header.time >= before);
        before = frame.header.time;
    }
}

void RecordedTest::fetchesPictures()
{
    Client client;
    const WakeEvent stop;
    const auto list = vod_getFileList(client.storage, client.camera.GUID, VodType::Pictures, at("00:00:00"),
                                      at("23:59:59"), stop);
    QVERIFY(list.files.size() > 20);
    std::vector<VodPicture> wanted;
    // For a listed picture the type field holds the number that, with its time, names it in a
    // request.
    for (const RecordFileInfo& file : list.files)
        wanted.push_back({file.start, file.type});
    // Newest first is not the order of the list, so the result shows that the order asked for is
    // kept.
    std::ranges::reverse(wanted);
    Listener listener;
    listener.limit = 10;
    const Session session(listener,
                          vod_openPictures(client.storage, client.camera.GUID, wanted, listener.callbacks()));
    // Ten are taken and the next is refused, so the cut comes while pictures are still owed.
    QVERIFY(listener.waitForFrames(10));
    client.platform.cutRecordings();
    {
        const std::lock_guard lock(listener.mutex);
        listener.limit = SIZE_MAX;
    }
    QVERIFY(listener.waitForEnd());
    QCOMPARE(*listener.result, VodResult::Ok);
    QCOMPARE(listener.frames.size(), wanted.size() + 1); // each once, in the order asked for, and the end
    for (size_t i = 0; i < wanted.size(); ++i) {
        QCOMPARE(listener.frames[i].header.time, micros(wanted[i].time));
        QCOMPARE(int(listener.frames[i].header.number), wanted[i].number);
        QVERIFY(listener.frames[i].payload.startsWith("\xFF\xD8"));
    }

    // One after the other; and after the newest there is none.
    const auto next = [&](const VodPicture& after) {
        Listener one;
        const Session asked(one,
                            vod_openNextPicture(client.storage, client.camera.GUID, after, one.callbacks()));
        one.waitForEnd();
        return one.frames.size() > 1 ? VodPicture{PlatformTime::fromMicroseconds(one.frames[0].header.time),
                                                  int(one.frames[0].header.number)}
                                     : VodPicture();
    };
    // The list wanted runs from new to old, so the picture after index 5 is at index 4.
    QCOMPARE(next(wanted[5]).time, wanted[4].time);
    const VodPicture newest = next({});
    QVERIFY(newest.time >= wanted[0].time); // just after midnight it may be yesterday's last
    QVERIFY(!next(newest).time.isValid());
}

void RecordedTest::takesNoOtherPictures_data()
{
    QTest::addColumn<QList<int>>("sent"); // seconds after eight; 0 and 1 are asked for
    QTest::addColumn<QList<int>>("taken");
    QTest::addColumn<VodResult>("result");
    // 5 and 6 were not asked for and the second 0 and 1 are repeats. In the other row picture 1
    // never comes, and the session must end as Refused instead of reading on without end.
    QTest::newRow("twice, and others") << QList{5, 0, 0, 6, 1, 1} << QList{0, 1} << VodResult::Ok;
    QTest::newRow("one is gone") << QList{0} << QList{0} << VodResult::Refused;
}

/// The server never stops sending others.
void RecordedTest::takesNoOtherPictures()
{
    QFETCH(QList<int>, sent);
    QFETCH(QList<int>, taken);
    QFETCH(VodResult, result);
    QTcpServer server;
    QVERIFY(server.listen(QHostAddress::LocalHost));
    const VodServer source{[port = server.serverPort()](const WakeEvent&) {
                               return VodServerAddress{{u"127.0.0.1"_s, port}, u"1"_s, u"d"_s};
                           },
                           {}};
    const QDateTime begin = at("08:00:00");
    Listener listener;
    const Session session(listener,
                          vod_openPictures(source, DeviceId(u"440300010100000000000001001"_s),
                                           {{begin, 1}, {begin.addSecs(1), 1}}, listener.callbacks()));
    QVERIFY(server.waitForNewConnection(10'000));
    const std::unique_ptr<QTcpSocket> socket(server.nextPendingConnection());
    QVERIFY(socket->waitForReadyRead(10'000));
    const QByteArray document = "<response><result code=\"0\"/></response>";
    socket->write("HTTP/1.0 200 OK\r\nContent-Length: " + QByteArray::number(document.size()) + "\r\n\r\n" +
                  document);
    // 300 further pictures, from second 100 to 399, none of them asked for.
    for (int second = 100; second < 400; ++second)
        sent << second;
    for (const int second : std::as_const(sent)) {
        VxFrameHeader header;
        header.type = VxFrameType::Snapshot;
        header.number = 1;
        // Number and type fit what was asked for, so the time alone tells the pictures apart. The
        // payload length must be that of the four letters written after the header.
        header.time = micros(begin.addSecs(second));
        header.payloadLength = 4;
        socket->write(header.bytes() + "JPEG");
    }
    socket->waitForBytesWritten(10'000);
    QVERIFY(listener.waitForEnd());
    QCOMPARE(*listener.result, result);
    QList<int> arrived;
    // Times go back to seconds after eight: 5,000,000 microseconds after begin give 5. This server
    // sends no end frame, so the list holds pictures only.
    for (const Listener::Frame& frame : listener.frames)
        arrived << int((frame.header.time - micros(begin)) / 1'000'000);
    QCOMPARE(arrived, taken);
}

QTEST_GUILESS_MAIN(RecordedTest)
#include "tst_recorded.moc"

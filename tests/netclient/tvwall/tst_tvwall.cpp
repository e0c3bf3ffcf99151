#include <future>

#include "demo/demo_platform.h"
#include "netclient/tvwall/doors.h"
#include "netclient/tvwall/walls.h"
#include "netclient/tvwall/zones.h"
#include "support/base/time.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
using Call = std::function<KestriloResult(LibInstance&)>;

const QString display = u"44990002000000000000000000015001"_s;
const QString camera = u"4499000101000000000000000001001"_s;
const QString depot = u"4499000100000000000000000001"_s;
const QString zone = u"4499000700000001"_s;
const QString gateInput = depot + u"201"_s;

std::unique_ptr<LibInstance> signIn(const DemoPlatform& platform, const QString& user = u"operator"_s)
{
    auto instance = InitilLibInstance();
    const QString password = QString::fromLatin1(DemoPlatform::Password);
    if (!RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), user, password).signedIn)
        qWarning("not signed in");
    return instance;
}

/// The results of a request to which something happens on the way.
struct Results
{
    KestriloResult refused;    ///< with code 3
    KestriloResult unreadable; ///< the answer
};
constexpr Results ofSession{KestriloResult::Failed, KestriloResult::UnreadableAnswer};
constexpr Results ofDevice{KestriloResult::Failed, KestriloResult::Failed};
constexpr Results ownCode{KestriloResult(3), KestriloResult::UnreadableAnswer};
constexpr Results asItIs{KestriloResult::Ok, KestriloResult::Ok};
constexpr Results answered{KestriloResult::Ok, KestriloResult::Failed};
} // namespace

class TvWallTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Clock::advance(1ms); } // threads look at the clock often from now on
    void requestsFollowTheProtocol_data();
    void requestsFollowTheProtocol();
    void wrongArgumentsAreNotSent();
    void answersAreReadWhole();
    void eachCameraGetsItsOwnAnswer();
    void toursAreStoredOrStayAsTheyWere();
    void theGateOpensOnlyForThoseWhoMay();
    void zonesDecideWhoseAlarmsAreTold();

private:
    const Home home;
};

void TvWallTest::requestsFollowTheProtocol_data()
{
    QTest::addColumn<QByteArray>("line");
    QTest::addColumn<Call>("call");
    QTest::addColumn<KestriloResult>("refused");
    QTest::addColumn<KestriloResult>("unreadable");
    const auto row = [](const char* line, const Results& results, Call call) {
        QTest::newRow(line) << QByteArray(line) << std::move(call) << results.refused << results.unreadable;
    };
    using Lib = LibInstance;
    row("GET /TWConfig?AreaID=a&DomainID=d&Name=车%201", ofSession,
        [](Lib& l) { return GetTVID(l, u"d"_s, u"a"_s, u"车 1"_s).result; });
    row("GET /TWTourConfig?AreaID=a&DomainID=d&Name=n%26m&TourNo=7&AutoJump=1", ofSession,
        [](Lib& l) { return GetTourID(l, u"d"_s, u"a"_s, u"n&m"_s, 7, true).result; });
    row("GET /TWGroupConfig?AreaID=a&DomainID=d&Name=n&GroupNo=7", ofSession,
        [](Lib& l) { return GetGroupID(l, u"d"_s, u"a"_s, u"n"_s, 7).result; });
    row("GET /TourConfigModify?AreaID=a&DomainID=d&TourID=t&Name=n&TourNo=7&AutoJump=0", ofSession,
        [](Lib& l) {
            return TourConfigSet(l, {u"d"_s, u"a"_s, u"t"_s, u"n"_s, 7, false, {}});
        });
    row("GET /TWConfigDelete?TVID=i", ofSession,
        [](Lib& l) { return DeleteConfig(l, TwConfigKind::Wall, u"i"_s); });
    row("GET /TourConfigDelete?TourID=i", ofSession,
        [](Lib& l) { return DeleteConfig(l, TwConfigKind::Tour, u"i"_s); });
    row("GET /GroupConfigDelete?GroupID=i", ofSession,
        [](Lib& l) { return DeleteConfig(l, TwConfigKind::Group, u"i"_s); });
    row("GET /QueryTWList?AreaID=a&DomainID=d&User=operator", ofSession,
        [](Lib& l) { return QueryList(l, TwConfigKind::Wall, u"d"_s, u"a"_s).result; });
    row("GET /QueryTourList?AreaID=a&DomainID=d&User=operator", ofSession,
        [](Lib& l) { return QueryList(l, TwConfigKind::Tour, u"d"_s, u"a"_s).result; });
    row("GET /QueryGroupList?AreaID=a&DomainID=d&User=operator", ofSession,
        [](Lib& l) { return QueryList(l, TwConfigKind::Group, u"d"_s, u"a"_s).result; });
    row("GET /QueryTWConfig?TVID=i", ofSession, [](Lib& l) { return QueryTWConfig(l, u"i"_s).result; });
    row("GET /QueryTourConfig?TourID=i", ofSession, [](Lib& l) { return QueryTourConfig(l, u"i"_s).result; });
    row("GET /QueryGroupConfig?GroupID=i", ofSession,
        [](Lib& l) { return QueryGroupConfig(l, u"i"_s).result; });
    row("GET /QueryGroupStepInfo?StepID=i", ofSession,
        [](Lib& l) { return QueryGroupStepInfo(l, u"i"_s).result; });
    row("GET /QueryWndModeInfoList?User=operator", ofSession,
        [](Lib& l) { return QuerySepScreenMode(l).result; });
    row("GET /QueryWndModeInfo?WndModeID=4", ofSession,
        [](Lib& l) { return QuerySepScreenInfo(l, u"4"_s).result; });
    row("GET /SetDisGuidSepMode?CUID=operator&CSGIP=NULL&CSGPORT=0&PUID=4499000200000000000000000001"
        "&Displayid=44990002000000000000000000015001&WndModeID=4",
        ofDevice, [](Lib& l) { return SetDisGuidSepMode(l, display, u"4"_s); });

    // The refusals of a test name no camera.
    row("GET /TWPlay?User=operator&TVID=i&EncoderGUID=12345678&DisplayGUID=g&WndModeID=4&WindowNo=2"
        "&DomainID=123456",
        {KestriloResult::UnreadableAnswer, KestriloResult::UnreadableAnswer},
        [](Lib& l) { return StepRun(l, u"i"_s, u"12345678"_s, u"g"_s, u"4"_s, 2); });
    row("GET /TWPlayTour?User=operator&TourID=t&TVID=i&DisplayGUID=g&WndModeID=4&WindowNo=2", ownCode,
        [](Lib& l) { return TourRun(l, u"t"_s, u"i"_s, u"g"_s, u"4"_s, 2); });
    row("GET /TWCHStop?TVID=i&DisplayGUID=g&DecoderGUID=d&MonitorNo=1&WindowNo=2", ownCode,
        [](Lib& l) { return CHRunStop(l, u"i"_s, u"g"_s, u"d"_s, 1, 2); });
    row("GET /TWStopTourRun?TourID=t", ofSession, [](Lib& l) { return TourRunAllStop(l, u"t"_s); });
    const std::pair<const char*, GroupAction> actions[] = {
        {"GET /TWStopGroupRun?User=operator&GroupID=g&TVID=i", GroupAction::Stop},
        {"GET /TWPlayGroup?User=operator&GroupID=g&TVID=i", GroupAction::Start},
        {"GET /TWGroupPause?User=operator&GroupID=g&TVID=i", GroupAction::Pause},
        {"GET /TWGroupReplay?User=operator&GroupID=g&TVID=i", GroupAction::Resume}};
    for (const auto& [line, action] : actions)
        row(line, ofSession, [action = action](Lib& l) { return GroupRun(l, action, u"g"_s, u"i"_s); });
    row("GET /TWQueryTourState?TourID=t&TVID=i", ofSession,
        [](Lib& l) { return QueryRunStatus(l, TwConfigKind::Tour, u"t"_s, u"i"_s).result; });
    row("GET /TWQueryGroupState?GroupID=t&TVID=i", ofSession,
        [](Lib& l) { return QueryRunStatus(l, TwConfigKind::Group, u"t"_s, u"i"_s).result; });

#define WINDOW                                                                                               \
    "?CUID=operator&CSGIP=172.0.0.1&PUID=4499000200000000000000000001"                                       \
    "&Displayid=44990002000000000000000000015001&MonitorNo=1&WindowNo=2"
    row("GET /TVStop" WINDOW, ofDevice, [](Lib& l) { return TvDisStop(l, display, 1, 2); });
    const std::pair<const char*, TwWindowSize> sizes[] = {
        {"GET /TW_WINDOWFULL" WINDOW, TwWindowSize::Full},
        {"GET /TW_WINDOWRESTORE" WINDOW, TwWindowSize::Restore},
        {"GET /TW_EXPAND" WINDOW, TwWindowSize::Expand},
        {"GET /TW_EXPANDRESTORE" WINDOW, TwWindowSize::Shrink}};
    for (const auto& [line, size] : sizes)
        row(line, ofDevice, [size = size](Lib& l) { return TWWindowIsFull(l, size, display, 1, 2); });
    row("GET /TW_AUDIOPLAY" WINDOW "&AudioFlag=5", ofDevice,
        [](Lib& l) { return TWAudioPlay(l, 5, display, 1, 2); });
    row("GET /TW_LOCK" WINDOW "&Flag=1", ofDevice, [](Lib& l) { return TWWindowLock(l, 1, display, 1, 2); });
#undef WINDOW
    row("GET /TW_DEFCONNECT?CUID=operator&CSGIP=172.0.0.1&PUID=4499000200000000000000000001&DecoderGuid=d"
        "&Displayid=44990002000000000000000000015001&MonitorNo=1&WindowNo=2",
        ofDevice, [](Lib& l) { return TWDefaultConnect(l, u"d"_s, display, 1, 2); });
    row("GET /TW_GETINFO?CUID=operator&CSGIP=172.0.0.1&PUID=p&Displayid=g&WindowNo=2", ofSession,
        [](Lib& l) { return GetTWWindowState(l, u"p"_s, u"g"_s, 2).result; });
    row("GET "
        "/MatrixStepStart?CUID=operator&CSGIP=172.0.0.1&PUID=p&videoId=12&CameraNo=3&MonitorNo=4&GUID=x112"
        "&guType=1",
        ofDevice, [](Lib& l) { return MatrixStepRun(l, u"p"_s, 3, 4, u"x112"_s); });
    row("GET /MatrixTourStart?CUID=operator&CSGIP=172.0.0.1&PUID=p&videoId=5&MonitorNo=4&TourNo=3&GUID=xA05"
        "&guType=17",
        ofDevice, [](Lib& l) { return MatrixTourRun(l, u"p"_s, 4, 3, u"xA05"_s); });
    row("GET /MatrixGroupStart?CUID=operator&CSGIP=172.0.0.1&PUID=p&videoId=0&GroupNo=3&guType=0", ofDevice,
        [](Lib& l) { return MatrixGroupRun(l, u"p"_s, 3, u"x"_s); });

    row("GET /QueryDoorSysList?User=operator", ofSession, [](Lib& l) { return GetDoorSysInfo(l).result; });
    row("GET /QueryDoorServerList?User=operator&DoorSysID=s", ofSession,
        [](Lib& l) { return GetDoorServerInfo(l, u"s"_s).result; });
    row("GET /QueryDoorAreaList?User=operator&QueryType=2&QueryID=q", ofSession,
        [](Lib& l) { return GetDoorAreaInfo(l, u"q"_s, 2).result; });
    row("GET /QueryDoorVideoList?User=operator&DoorID=d", ofSession,
        [](Lib& l) { return GetDoorVideoList(l, u"d"_s).result; });
    row("GET "
        "/ControlDoor?CUID=operator&CSGIP=&CSGPORT=0&PUID=12345678901&DoorNo=1&Operate=2&SysID=y&ServerID=s"
        "&ServerName=n&AcceMode=1&ServerAddr=a&ServerPort=2&Baud=5&DataBit=6&ServerType=3&Stopbit=7&SubType=4"
        "&Verify=8&DomainID=123456",
        ofDevice, [](Lib& l) {
            const DOOR_SERVER_INFO server{u"s"_s, u"n"_s, u"y"_s, 1, u"a"_s, 2, 3, 4, 5, 6, 7, 8};
            return ControlDoor(l, u"12345678901"_s, server, u"1"_s, 2);
        });
    const std::pair<const char*, decltype(&DoorRemoteOpen)> doorCommands[] = {
        {"POST /DoorRemoteOpen?CUID=operator&DomainID=d&ChannelMask=5&PUID=p", DoorRemoteOpen},
        {"POST /EnableDoorCriticalPass?CUID=operator&DomainID=d&ChannelMask=5&PUID=p",
         EnableDoorCriticalPass},
        {"POST /DisableDoorCriticalPass?CUID=operator&DomainID=d&ChannelMask=5&PUID=p",
         DisableDoorCriticalPass},
        {"POST /EnableDoorCriticalBlock?CUID=operator&DomainID=d&ChannelMask=5&PUID=p",
         EnableDoorCriticalBlock},
        {"POST /DisableDoorCriticalBlock?CUID=operator&DomainID=d&ChannelMask=5&PUID=p",
         DisableDoorCriticalBlock}};
    for (const auto& [line, command] : doorCommands)
        row(line, answered, [command = command](Lib& l) { return command(l, u"d"_s, u"p"_s, 5).result; });

    row("GET /QueryAreaInfo?User=u&AreaID=a", asItIs,
        [](Lib& l) { return QueryAreaInfo(l, u"u"_s, u"a"_s).result; });
    row("GET /QueryAreaInfo?User=u&DomainID=4499000000", asItIs,
        [](Lib& l) { return QueryAreaInfo(l, u"u"_s, u"0"_s).result; });
    row("GET /QueryDefenseInfo?DefenseID=z&DomainID=d", asItIs,
        [](Lib& l) { return QueryDefensInfo(l, u"d"_s, u"z"_s).result; });
    row("GET /QueryMap?DefenseID=z&DomainID=d", asItIs,
        [](Lib& l) { return QueryMap(l, u"d"_s, u"z"_s).result; });
    row("GET /QueryActionLinkCfg?DefenseID=z&GUID=g&DomainID=d", asItIs,
        [](Lib& l) { return QueryActionLinkCfg(l, u"d"_s, u"z"_s, u"g"_s).result; });
    row("GET /GetGUPos?DefenseID=z&GUID=g&DomainID=d", asItIs,
        [](Lib& l) { return GetGUPos(l, u"d"_s, u"z"_s, u"g"_s).result; });
    row("GET /GetGUType?DefenseID=z&GUID=g&DomainID=d", asItIs,
        [](Lib& l) { return GetGUType(l, u"d"_s, u"z"_s, u"g"_s).result; });
    row("GET /GetGUByPass?DefenseID=z&GUID=g&DomainID=d", asItIs,
        [](Lib& l) { return GetGUByPass(l, u"d"_s, u"z"_s, u"g"_s).result; });
    row("GET /SetGUByPass?DefenseID=z&GUID=g&bypass=-1&DomainID=d", asItIs,
        [](Lib& l) { return SetGUByPass(l, u"d"_s, u"z"_s, u"g"_s, -1).result; });
    row("POST /VistaCMDArming?CUID=operator&DomainID=d&PUID=p&CMDCode=1", asItIs,
        [](Lib& l) { return VistaCMDArming(l, u"d"_s, u"p"_s, 1).result; });
    row("POST /VistaCMDBypass?CUID=operator&DomainID=d&Channel=2&PUID=p", asItIs,
        [](Lib& l) { return VistaCMDBypass(l, u"d"_s, u"p"_s, 2).result; });
}

void TvWallTest::requestsFollowTheProtocol()
{
    QFETCH(QByteArray, line);
    QFETCH(Call, call);
    QFETCH(KestriloResult, refused);
    QFETCH(KestriloResult, unreadable);
    const QByteArray command = line.sliced(line.indexOf('/') + 1).split('?').front();
    DemoPlatform platform;
    const auto instance = signIn(platform);
    const auto requests = [&] { return platform.received(command); };

    platform.reply(command, {.code = 3}, 1);
    QCOMPARE(call(*instance), refused);
    QVERIFY(requests().back().bytes.startsWith(line + " HTTP/1.0\r\n"));
    platform.reply(command, {.document = "<open"}, 1);
    QCOMPARE(call(*instance), unreadable);

    // Silence is waited for as long as the command time-out says, and no longer.
    platform.reply(command, {.silent = true}, 1);
    const auto begin = Clock::steady();
    auto silent = std::async(std::launch::async, [&] { return call(*instance); });
    QTRY_COMPARE(requests().size(), 3);
    QTest::qWait(5);
    QCOMPARE(silent.wait_for(0s), std::future_status::timeout);
    Clock::advance(2s);
    QCOMPARE(silent.get(), KestriloResult::NoAnswer);
    QVERIFY(Clock::steady() - begin < 10s); // a busy machine takes its time, too

    platform.reply(command, {.cutAfter = 20}, 1);
    QCOMPARE(call(*instance), KestriloResult::NoAnswer);
    RequestLogout(*instance);
    const size_t before = requests().size();
    QCOMPARE(call(*instance), KestriloResult::Failed);
    QCOMPARE(requests().size(), before);
}

void TvWallTest::wrongArgumentsAreNotSent()
{
    DemoPlatform platform;
    const auto instance = signIn(platform);
    const size_t before = platform.received().size();
    QCOMPARE(DeleteConfig(*instance, TwConfigKind(3), u"i"_s), KestriloResult::Failed);
    QCOMPARE(QueryList(*instance, TwConfigKind(-1), {}, {}).result, KestriloResult::Failed);
    QCOMPARE(GroupRun(*instance, GroupAction(4), u"g"_s, u"i"_s), KestriloResult::Failed);
    QCOMPARE(QueryRunStatus(*instance, TwConfigKind::Wall, u"g"_s, u"i"_s).result, KestriloResult::Failed);
    QCOMPARE(DoorRemoteOpen(*instance, {}, depot, 1).result, KestriloResult::Failed);
    QCOMPARE(VistaCMDBypass(*instance, u"d"_s, {}, 1).result, KestriloResult::Failed);
    QCOMPARE(platform.received().size(), before);
}

void TvWallTest::answersAreReadWhole()
{
    DemoPlatform platform;
    const auto instance = signIn(platform);

    // Rows are the elements named, and all of them.
    platform.reply("QueryTWList",
                   {.document = "<TWList><Other/>" +
                                QByteArray("<TW><TVID>i</TVID><Name>n</Name></TW>").repeated(200) +
                                "</TWList>"});
    const auto walls = QueryList(*instance, TwConfigKind::Wall, {}, {});
    QCOMPARE(walls->size(), 200);
    QCOMPARE(walls->back().ID, u"i"_s);
    platform.reply("QueryTWList", {.document = "<TWList><TW><TVID>i</TVID></TW></TWList>"});
    QCOMPARE(QueryList(*instance, TwConfigKind::Wall, {}, {}).result, KestriloResult::UnreadableAnswer);

    // The monitors of a step have any name.
    platform.reply("QueryGroupStepInfo",
                   {.document = "<MonitorList><MonitorInfo MonitorNo=\"3\" WndModeID=\"4\"><Wnd WndNo=\"1\" "
                                "EncoderGUID=\"449900\" GUName=\"n\"/></MonitorInfo></MonitorList>"});
    const auto monitors = QueryGroupStepInfo(*instance, u"s"_s);
    QCOMPARE(monitors->size(), 1);
    QCOMPARE(monitors->front().Windows.size(), 1);

    // A list that is shorter than it says.
    const QByteArray channel =
        "<CH><lock>1</lock><audioopen>0</audioopen><fullscreen>1</fullscreen><Expand>1"
        "</Expand><switchtype>2</switchtype><state>1</state><encodername>e</encodername></CH>";
    const auto state = [&](int announced) {
        platform.reply("TW_GETINFO",
                       {.document = "<CHNUM>" + QByteArray::number(announced) +
                                    "</CHNUM><WndModeID>4</WndModeID><CHList>" + channel + "</CHList>"});
        return GetTWWindowState(*instance, u"p"_s, u"g"_s, 1);
    };
    QCOMPARE(state(2).result, KestriloResult::UnreadableAnswer);
    QCOMPARE(state(1)->Channels.front().expand, 1);

    // Another wall than the one asked for.
    platform.reply("QueryTWConfig", {.document = "<TVID>other</TVID>"});
    QCOMPARE(QueryTWConfig(*instance, u"i"_s).result, KestriloResult::Failed);

    platform.reply("QueryDoorSysList", {.code = 4});
    QCOMPARE(GetDoorSysInfo(*instance).result, KestriloResult::Refused);
    platform.reply("DoorRemoteOpen", {.code = 7});
    QCOMPARE(*DoorRemoteOpen(*instance, u"d"_s, u"p"_s, 1), 7);
    QCOMPARE(*GetGUType(*instance, {}, u"unknown"_s, {}), QByteArray("-1\0", 3));
    QVERIFY(VistaCMDArming(*instance, u"d"_s, u"p"_s, 1)->startsWith("HTTP/1.0 200 OK\r\n"));
}

void TvWallTest::eachCameraGetsItsOwnAnswer()
{
    DemoPlatform platform;
    const auto instance = signIn(platform);
    platform.reply("TWPlay", {.delay = 300ms}, 1);
    auto played = std::async(std::launch::async,
                             [&] { return StepRun(*instance, u"i"_s, u"unknown"_s, display, u"4"_s, 1); });
    QTRY_COMPARE(platform.received("TWPlay").size(), 1);
    const QByteArray request = platform.received("TWPlay").front().bytes;
    const QByteArray seq = request.sliced(request.indexOf("Seq:")).trimmed();
    const QByteArray body = "<response><result code=\"0\" encode_guid=\"another\"/></response>";
    platform.sendRaw("HTTP/1.0 200 OK\r\nCommand:TWPlay\r\n" + seq +
                     "\r\nContent-Length:" + QByteArray::number(body.size()) + "\r\n\r\n" + body);
    QCOMPARE(played.get(), KestriloResult(1)); // it knows no such camera
    QCOMPARE(StepRun(*instance, u"i"_s, camera, display, u"4"_s, 1), KestriloResult::Ok);
    QCOMPARE(platform.wallWindow(1, 1).camera, camera);
}

void TvWallTest::toursAreStoredOrStayAsTheyWere()
{
    constexpr int threads = 8, toursEach = 25;
    DemoPlatform platform;
    const auto instance = signIn(platform);
    std::mutex mutex;
    QHash<QString, KestriloResult> results;
    std::vector<std::future<void>> storing;
    for (int thread = 0; thread < threads; ++thread) {
        storing.push_back(std::async(std::launch::async, [&] {
            for (int i = 0; i < toursEach; ++i) {
                QString id;
                while (id.isEmpty()) // time flies
                    id = *GetTourID(*instance, u"4499000000"_s, u"a"_s, u"n"_s, i, true);
                const KestriloResult result = TourConfigSet(
                    *instance,
                    {u"4499000000"_s, u"a"_s, id, u"n"_s, i, true, {{5, {}, id, {}}, TW_TOUR_STEP()}});
                std::lock_guard lock(mutex);
                results[id] = result;
            }
        }));
    }
    // The platform's questions come, come twice, too late or not at all, and time flies.
    const DemoReply ways[] = {{}, {.twice = true}, {.delay = 1s}, {.silent = true}};
    for (int i = 0;
         std::ranges::any_of(storing, [](auto& s) { return s.wait_for(0s) != std::future_status::ready; });
         ++i) {
        platform.reply("TourModifyQuery", ways[i % std::size(ways)]);
        Clock::advance(20ms);
        QTest::qWait(10);
    }
    QTest::qWait(1200); // the last late question
    QCOMPARE(results.size(), threads * toursEach);
    int stored = 0;
    for (auto result = results.begin(); result != results.end(); ++result) {
        const bool isStored = result.value() == KestriloResult::Ok;
        stored += isStored;
        QCOMPARE(platform.tourCameras(result.key()),
                 isStored ? QStringList({result.key(), QString()}) : QStringList());
    }
    QVERIFY(stored > 0 && stored < results.size());

    // A question about another tour, or without a call, is refused at once.
    platform.reply("TourModifyQuery", {});
    const QString id = *GetTourID(*instance, u"4499000000"_s, u"a"_s, u"n"_s, 1, true);
    QCOMPARE(TourConfigSet(*instance, {{}, {}, id, {}, 1, true, {{7, {}, camera, {}}}}), KestriloResult::Ok);
    QTRY_COMPARE(platform.tourCameras(id), QStringList(camera));
    const auto tour = QueryTourConfig(*instance, id);
    QCOMPARE(tour->StepList, std::vector<TW_TOUR_STEP>({{7, u"449900"_s, camera, u"前视"_s}}));
    QCOMPARE(tour->DomainID, u"4499000000"_s);
}

void TvWallTest::theGateOpensOnlyForThoseWhoMay()
{
    DemoPlatform platform;
    const auto instance = signIn(platform);
    const auto guest = signIn(platform, u"guest"_s);
    const int depotNumber = int(platform.devices().size()) - 1;
    const QString domain = GetLoginDomainID(*instance);

    const DOOR_SYS_INFO system = GetDoorSysInfo(*guest)->front();
    const DOOR_SERVER_INFO server = GetDoorServerInfo(*guest, system.DoorSysID)->front();
    const auto nodes = GetDoorAreaInfo(*guest, {}, 0);
    QCOMPARE(nodes->areas.size(), 1);
    const DOOR& gate = nodes->doors.front();
    QCOMPARE(GetDoorVideoList(*guest, gate.DoorID)->front().GUID, depot + u"001"_s);
    const auto open = [&](LibInstance& client) {
        return DoorRemoteOpen(client, domain, system.DoorSysPUID, 1);
    };

    QCOMPARE(*open(*guest), 4);
    platform.raiseAlarm(depotNumber, 1);
    QCOMPARE(*open(*instance), 3);
    platform.raiseAlarm(depotNumber, 0);
    QCOMPARE(*EnableDoorCriticalBlock(*instance, domain, depot, 1), 0);
    QCOMPARE(*open(*instance), 2);
    QVERIFY(!platform.isBarrierUp());
    QCOMPARE(*DisableDoorCriticalBlock(*instance, domain, depot, 1), 0);
    QCOMPARE(*open(*instance), 0);
    QVERIFY(platform.isBarrierUp());

    constexpr int keepClosed = 4, endKeepClosed = 5, openDoor = 1;
    QCOMPARE(ControlDoor(*instance, depot, server, gate.DoorIndex, keepClosed), KestriloResult::Ok);
    QVERIFY(!platform.isBarrierUp());
    QCOMPARE(ControlDoor(*instance, depot, server, gate.DoorIndex, openDoor), KestriloResult::Failed);
    QCOMPARE(ControlDoor(*instance, depot, server, gate.DoorIndex, endKeepClosed), KestriloResult::Ok);
    RequestLogout(*instance);
    QCOMPARE(open(*instance).result, KestriloResult::Failed);
    QVERIFY(!platform.isBarrierUp());
}

void TvWallTest::zonesDecideWhoseAlarmsAreTold()
{
    DemoPlatform platform;
    const auto instance = signIn(platform);
    const auto guest = signIn(platform, u"guest"_s);
    const QString domain = GetLoginDomainID(*instance);
    QCOMPARE(SubNotifyInfo(*instance, NotifyAlarms), KestriloResult::Ok);
    const int depotNumber = int(platform.devices().size()) - 1;
    const auto isTold = [&] {
        platform.raiseAlarm(depotNumber, 256, true, "201");
        platform.raiseAlarm(depotNumber, 256, false, "201");
        platform.raiseAlarm(0, 257); // comes in any case, and behind them
        int told = 0;
        std::optional<AlarmInfo> alarm;
        while (!alarm || alarm->kind != 257) {
            alarm = GetAlarmInfo(*instance);
            told += alarm && alarm->kind == 256;
            QTest::qWait(1);
        }
        return told == 2;
    };
    const QByteArray done("0\0\0", 3), on("1\0\0", 3), noRight("4\0\0", 3);
    QVERIFY(isTold());
    QCOMPARE(*SetDefensState(*guest, domain, zone, 0), noRight);
    QCOMPARE(*GetDefensState(*guest, domain, zone), on);
    QCOMPARE(*SetDefensState(*instance, domain, zone, 0), done);
    QVERIFY(!isTold());
    QVERIFY(VistaCMDArming(*instance, domain, depot, 1)->contains("code=\"0\""));
    QVERIFY(isTold());
    QCOMPARE(*SetGUByPass(*instance, domain, zone, gateInput, 1), done);
    QCOMPARE(*GetGUByPass(*instance, domain, zone, gateInput), QByteArray("1"));
    QVERIFY(!isTold());
    QCOMPARE(*SetGUByPass(*instance, domain, zone, gateInput, 0), done);
    QVERIFY(isTold());
    QVERIFY(VistaCMDBypass(*instance, domain, depot, 1)->contains("code=\"0\""));
    QVERIFY(!isTold());
    QVERIFY(QueryDefensInfo(*instance, domain, zone)->contains(u"停车场防区"_s));
    QVERIFY(QueryAreaInfo(*instance, u"operator"_s, u"0"_s)->contains(zone));
    QVERIFY(!QueryAreaInfo(*instance, u"admin"_s, u"0"_s)->contains(zone)); // nobody asks for another
}

QTEST_GUILESS_MAIN(TvWallTest)
#include "tst_tvwall.moc"

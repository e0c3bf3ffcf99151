// Puts cameras on a TV wall as another program would, and looks after each step whether a second client and
// the platform see the same.

#include <cstdio>
#include <thread>

#include <QCoreApplication>
#include <QTemporaryDir>

#include "demo/demo_platform.h"
#include "netclient/tvwall/walls.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
int failures = 0;

void check(const char* step, bool isRight)
{
    std::printf("%-44s %s\n", step, isRight ? "yes" : "NO");
    failures += !isRight;
}

bool waitFor(const std::function<bool()>& happened)
{
    for (int i = 0; i < 1000 && !happened(); ++i)
        std::this_thread::sleep_for(20ms);
    return happened();
}

std::unique_ptr<LibInstance> signIn(const DemoPlatform& platform, const QString& user)
{
    auto instance = InitilLibInstance();
    check("signed in", RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), user, u"demo"_s).signedIn);
    return instance;
}

/// One wall, as its own client, a second client and the platform see it.
class Wall
{
public:
    explicit Wall(DemoPlatform& platform) : platform(platform)
    {
        const auto list = QueryList(*client, TwConfigKind::Wall, GetLoginDomainID(*client), {});
        check("the platform has walls", list && !list->empty());
        id = list->front().ID;
        const auto config = QueryTWConfig(*client, id);
        for (const TW_MONITOR_INFO& monitor : config->Monitors)
            displays << monitor.DisplayGUID;
        check("four monitors", displays.size() == 4);
    }

    /// Whether all see the same of a window, and it is what was wanted.
    bool agree(int monitor, int window, const std::function<bool(const demo::WallWindow&)>& isWanted) const
    {
        const demo::WallWindow real = platform.wallWindow(monitor, window);
        const QString& display = displays[monitor - 1];
        const auto seen = GetTWWindowState(*second, display.left(28), display, window);
        if (!seen || seen->Channels.size() != 1)
            return false;
        const TW_WINDOW_INFO& channel = seen->Channels.front();
        return isWanted(real) && channel.state == !real.camera.isEmpty() && channel.lock == real.locked &&
               channel.audioopen == real.sound && channel.fullscreen == real.full &&
               channel.expand == real.expanded && channel.switchtype == real.source;
    }
    bool shows(int monitor, int window, const QString& camera) const
    {
        return agree(monitor, window, [&](const demo::WallWindow& real) { return real.camera == camera; });
    }

    DemoPlatform& platform;
    const std::unique_ptr<LibInstance> client = signIn(platform, u"operator"_s);
    const std::unique_ptr<LibInstance> second = signIn(platform, u"admin"_s);
    QString id;
    QStringList displays;
};

void runTour(const Wall& wall, const QStringList& cameras)
{
    LibInstance& client = *wall.client;
    const QString domain = GetLoginDomainID(client), area = GetLoginAreaID(client);
    const auto tour = GetTourID(client, domain, area, u"巡视"_s, 7, true);
    check("a tour is made", bool(tour));
    TW_TOUR_CONFIG config{domain, area, *tour, u"巡视"_s, 7, true, {}};
    for (const QString& camera : cameras.first(3))
        config.StepList.push_back({1, {}, camera, {}});
    check("its steps are stored", TourConfigSet(client, config) == KestriloResult::Ok && waitFor([&] {
                                      return QueryTourConfig(*wall.second, *tour)->StepList.size() == 3;
                                  }));
    check("it runs", TourRun(client, *tour, wall.id, wall.displays[0], u"4"_s, 1) == KestriloResult::Ok &&
                         *QueryRunStatus(*wall.second, TwConfigKind::Tour, *tour, wall.id));
    for (const QString& camera : cameras.first(3))
        check("it shows its next camera", waitFor([&] { return wall.shows(1, 1, camera); }));
    check("it stops", TourRunAllStop(client, *tour) == KestriloResult::Ok &&
                          !*QueryRunStatus(*wall.second, TwConfigKind::Tour, *tour, wall.id));
    check("it is deleted", DeleteConfig(client, TwConfigKind::Tour, *tour) == KestriloResult::Ok &&
                               !QueryTourConfig(*wall.second, *tour));
}

void fillWall(const Wall& wall, const QStringList& cameras)
{
    LibInstance& client = *wall.client;
    check("a display is split", SetDisGuidSepMode(client, wall.displays[1], u"9"_s) == KestriloResult::Ok &&
                                    wall.agree(2, 9, [](const auto&) { return true; }));
    for (int monitor = 1; monitor <= 4; ++monitor) {
        const QString& camera = cameras[monitor];
        check("a camera is shown",
              StepRun(client, wall.id, camera, wall.displays[monitor - 1], u"4"_s, 1) == KestriloResult::Ok &&
                  wall.shows(monitor, 1, camera));
    }
    const QString& display = wall.displays[0];
    using Window = demo::WallWindow;
    check("enlarged", TWWindowIsFull(client, TwWindowSize::Expand, display, 1, 1) == KestriloResult::Ok &&
                          wall.agree(1, 1, [](const Window& window) { return window.expanded; }));
    check("full", TWWindowIsFull(client, TwWindowSize::Full, display, 1, 1) == KestriloResult::Ok &&
                      wall.agree(1, 1, [](const Window& window) { return window.full; }));
    check("with sound", TWAudioPlay(client, 1, display, 1, 1) == KestriloResult::Ok &&
                            wall.agree(1, 1, [](const Window& window) { return window.sound; }));
    check("locked", TWWindowLock(client, 1, display, 1, 1) == KestriloResult::Ok &&
                        wall.agree(1, 1, [](const Window& window) { return window.locked; }));
    check("a locked window keeps its camera",
          StepRun(client, wall.id, cameras[0], display, u"4"_s, 1) != KestriloResult::Ok &&
              wall.shows(1, 1, cameras[1]));
}

void runGroup(const Wall& wall)
{
    LibInstance& client = *wall.client;
    const auto groups = QueryList(client, TwConfigKind::Group, {}, {});
    const QString group = groups->front().ID;
    const auto run = [&](GroupAction action) {
        return GroupRun(client, action, group, wall.id) == KestriloResult::Ok;
    };
    const auto runs = [&] { return *QueryRunStatus(*wall.second, TwConfigKind::Group, group, wall.id); };
    const auto ofGroup = [](const demo::WallWindow& window) { return window.source == 2; };
    check("a group runs", run(GroupAction::Start) && runs() && wall.agree(2, 1, ofGroup));
    check("it pauses", run(GroupAction::Pause) && !runs());
    check("it goes on", run(GroupAction::Resume) && runs());
    check("it stops", run(GroupAction::Stop) && !runs());
}
} // namespace

int main(int argc, char* argv[])
{
    const QCoreApplication application(argc, argv);
    const QTemporaryDir home;
    qputenv("XDG_DATA_HOME", home.path().toUtf8());

    DemoPlatform platform;
    const Wall wall(platform);
    QStringList cameras;
    for (const demo::Device& device : platform.devices())
        cameras << device.channels.front().GUID;

    runTour(wall, cameras);
    fillWall(wall, cameras);
    runGroup(wall);

    const demo::WallWindow before = platform.wallWindow(1, 1);
    platform.stop();
    std::this_thread::sleep_for(10s);
    platform.start();
    check("all is as before after an outage", waitFor([&] {
              return wall.agree(1, 1, [&](const demo::WallWindow& window) { return window == before; });
          }));
    check("a window is cleared", waitFor([&] {
              return TvDisStop(*wall.client, wall.displays[0], 1, 1) == KestriloResult::Ok &&
                     wall.shows(1, 1, {});
          }));
    return failures > 0;
}

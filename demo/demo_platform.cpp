#include "demo/demo_platform.h"

#include <future>
#include <mutex>
#include <thread>

#include <QCoreApplication>
#include <QEventLoop>
#include <QLocalServer>
#include <QRandomGenerator>
#include <QTimer>

#include "demo/central/device_commands.h"
#include "demo/central/liveliness.h"
#include "demo/central/map_objects.h"
#include "demo/firmware/file_server.h"
#include "demo/map/map_server.h"
#include "demo/media/media_server.h"
#include "demo/settings/device_settings.h"
#include "demo/storage/storage_server.h"

using namespace demo;
using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

/// Everything that makes up the platform: made, used and destroyed on its own thread.
class DemoPlatform::Servers : public QObject
{
public:
    explicit Servers(const DemoOptions& options)
        : fleet(options.vehicles, options.seed, options.tankers),
          drives(fleet, options.seed),
          past(fleet, drives, options),
          history(fleet, past),
          mapObjects(fleet),
          wall(fleet),
          depot(fleet),
          locks(fleet, options.tankers),
          firmware(fleet),
          settings(fleet, firmware),
          cameras(options.pictureHeight),
          liveCameras(fleet, depot, settings, domes, cameras),
          queries(fleet, settings, mapObjects, history, wall, depot, locks, ports),
          central(queries, history, script),
          alarms(fleet, central, past, depot),
          upgrades(fleet, firmware, central, alarms, ports),
          commands(fleet, central, alarms, past, settings, domes, liveCameras, wall, depot, locks, upgrades,
                   script),
          media(fleet, central, liveCameras, script, ports),
          storage(fleet, past, central, cameras, script),
          map(script)
    {
        drives.spread(fleet);
        locks.changed = [this](int vehicle) { alarms.raise(vehicle, AlarmTypes::lockState, true, "400"); };
        queries.bringOnLine = [this](int device) { alarms.raise(device, AlarmTypes::onLine, true, "000"); };
        if (options.lively)
            liveliness.emplace(fleet, settings, drives, central, alarms, options.alarmPace, options.seed);
        if (options.firmwareServer && files.start())
            ports.files = files.port();
        connect(&cards, &QTimer::timeout, this, [this] { presentCard(); });
        if (options.lively && options.tankers)
            cards.start(45s);
        if (options.port != 0) {
            ports.session = options.port;
            listening = listen();
            return;
        }
        // Below the ports that the system gives to clients.
        constexpr int first = 10'000, last = 32'000;
        owned.setSocketOptions(QLocalServer::AbstractNamespaceOption);
        for (int tries = 0; tries < 100 && !listening; ++tries) {
            ports.session = quint16(
                first + QRandomGenerator::global()->bounded((last - first) / Ports::Count) * Ports::Count);
            owned.close();
            listening = owned.listen(u"demo-platform-%1"_s.arg(ports.session)) && listen();
        }
    }

    bool listen()
    {
        const bool all = central.listen(ports.session) && commands.listen(ports.commands()) &&
                         media.listen() && storage.listen(ports.recordings()) && map.listen(ports.map());
        if (!all)
            close();
        return all;
    }
    void close()
    {
        central.close();
        commands.close();
        media.close();
        storage.close();
        map.close();
    }

    /// A driver holds a card to sealed locks and waits for the platform.
    void presentCard()
    {
        for (int i = 0; i < fleet.vehicleCount(); ++i) {
            nextCard = (nextCard + 1) % fleet.vehicleCount();
            if (fleet.state(nextCard).onLine && fleet.state(nextCard).sealed[0])
                return alarms.raise(nextCard, AlarmTypes::cardPresented, true, "000");
        }
    }

    /// Has a call made on the platform's thread.
    void post(std::function<void()> call)
    {
        {
            std::lock_guard lock(mutex);
            calls.push_back(std::move(call));
        }
        QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    }

    bool listening = false;
    Ports ports;
    QLocalServer owned; ///< named after its ports: no other platform takes them while it is stopped
    Script script;
    Fleet fleet;
    Drives drives;
    Past past;
    History history;
    MapObjects mapObjects;
    TvWall wall;
    Depot depot;
    Locks locks;
    Firmware firmware;
    DeviceSettings settings;
    Domes domes;
    Cameras cameras;
    LiveCameras liveCameras;
    Queries queries;
    Central central;
    Alarms alarms;
    FileServer files;
    Upgrades upgrades;
    DeviceCommands commands;
    MediaServer media;
    StorageServer storage;
    MapServer map;
    std::optional<Liveliness> liveliness;
    QTimer cards;
    int nextCard = 0;

protected:
    bool event(QEvent* event) override
    {
        if (event->type() != QEvent::User)
            return QObject::event(event);
        std::vector<std::function<void()>> ready;
        {
            std::lock_guard lock(mutex);
            ready.swap(calls);
        }
        for (const std::function<void()>& call : ready)
            call();
        return true;
    }

private:
    std::mutex mutex;
    std::vector<std::function<void()>> calls;
};

class DemoPlatform::Thread
{
public:
    explicit Thread(const DemoOptions& options)
    {
        std::promise<Servers*> started;
        thread = std::jthread([this, &options, &started] {
            QEventLoop eventLoop; // first: timers need it
            loop = &eventLoop;
            Servers platform(options);
            started.set_value(&platform);
            eventLoop.exec();
            ended.get_future().wait(); // whoever ends it still wakes this thread's event loop
        });
        servers = started.get_future().get();
    }
    ~Thread()
    {
        servers->post([this] { loop->quit(); });
        ended.set_value();
    }

    /// Runs a function on the platform's thread and waits for its result.
    template <typename Function>
    auto run(Function function)
    {
        std::packaged_task<decltype(function(*servers))()> task([&] { return function(*servers); });
        servers->post([&task] { task(); });
        return task.get_future().get();
    }

    Servers* servers = nullptr;

private:
    QEventLoop* loop = nullptr;
    std::promise<void> ended;
    std::jthread thread;
};

DemoPlatform::DemoPlatform(const DemoOptions& options) : thread(std::make_unique<Thread>(options)) {}

DemoPlatform::~DemoPlatform() = default;

quint16 DemoPlatform::port() const
{
    return thread->run([](Servers& platform) { return platform.listening ? platform.ports.session : 0; });
}

quint16 DemoPlatform::mapPort() const
{
    return thread->run([](Servers& platform) { return platform.ports.map(); });
}

const std::vector<Device>& DemoPlatform::devices() const
{
    return thread->servers->fleet.devices();
}

void DemoPlatform::reply(const QByteArray& command, const DemoReply& reply, int times)
{
    thread->run([&](Servers& platform) { platform.script.set(command, reply, times); });
}

std::vector<DemoRequest> DemoPlatform::received(const QByteArray& command) const
{
    std::vector<DemoRequest> requests =
        thread->run([](Servers& platform) { return platform.script.received(); });
    if (!command.isEmpty())
        std::erase_if(requests, [&](const DemoRequest& request) { return request.command != command; });
    return requests;
}

qint64 DemoPlatform::acknowledged() const
{
    return thread->run([](Servers& platform) { return platform.central.acknowledged(); });
}

int DemoPlatform::signedIn() const
{
    return thread->run([](Servers& platform) { return platform.central.signedIn(); });
}

void DemoPlatform::moveVehicle(int vehicle, double lng, double lat, double speed, double heading)
{
    thread->run([=](Servers& platform) {
        DeviceState& state = platform.fleet.state(vehicle);
        platform.past.vehicleMoved(vehicle, state);
        state.lng = lng;
        state.lat = lat;
        state.speed = speed;
        state.heading = heading;
        state.engine = speed > 0;
        platform.central.push("GPSInfoNotify", platform.fleet.gpsInfo(vehicle), NotifyPositions);
    });
}

void DemoPlatform::pushPositions()
{
    thread->run([](Servers& platform) {
        constexpr int mostInPush = 1000;
        const Fleet& fleet = platform.fleet;
        QByteArray positions;
        int count = 0;
        for (int i = 0; i < fleet.vehicleCount(); ++i) {
            if (!fleet.state(i).onLine)
                continue;
            positions += fleet.gpsInfo(i);
            if (++count % mostInPush == 0)
                platform.central.push("GPSInfoNotify", std::exchange(positions, {}), NotifyPositions);
        }
        if (!positions.isEmpty())
            platform.central.push("GPSInfoNotify", positions, NotifyPositions);
    });
}

void DemoPlatform::raiseAlarm(int device, int alarmType, bool begins, const QByteArray& channel)
{
    thread->run([&](Servers& platform) { platform.alarms.raise(device, alarmType, begins, channel); });
}

void DemoPlatform::pushUpgrade(int device, int result, int percent)
{
    thread->run([&](Servers& platform) {
        const XmlText upgrade = XmlText()
                                    .element("GUID", platform.fleet.devices()[size_t(device)].PUID)
                                    .element("UpgradeResult", result)
                                    .element("UpgradeSchedule", percent);
        platform.central.push("UpgradeInfoNotify", upgrade.text(), NotifyUpgrades);
    });
}

void DemoPlatform::changeStations()
{
    thread->run([&](Servers& platform) {
        platform.mapObjects.changeStations();
        platform.central.push("FixedPointNotify", {}, 0);
    });
}

void DemoPlatform::push(const QByteArray& command, const QByteArray& content)
{
    thread->run([&](Servers& platform) { platform.central.push(command, content, 0); });
}

void DemoPlatform::sendRaw(const QByteArray& bytes)
{
    thread->run([&](Servers& platform) { platform.central.sendRaw(bytes); });
}

void DemoPlatform::endSessions(const QString& why)
{
    thread->run([&](Servers& platform) { platform.central.dismissAll(why); });
}

int DemoPlatform::streamCount() const
{
    return thread->run([](Servers& platform) { return platform.media.streamCount(); });
}

void DemoPlatform::endStreams()
{
    thread->run([](Servers& platform) { platform.media.endStreams(); });
}

void DemoPlatform::cutStreams()
{
    thread->run([](Servers& platform) { platform.media.cutStreams(); });
}

void DemoPlatform::stallStreams(bool stalled)
{
    thread->run([=](Servers& platform) { platform.media.stalled = stalled; });
}

QStringList DemoPlatform::movingCameras() const
{
    return thread->run([](Servers& platform) { return platform.domes.moving(); });
}

QRectF DemoPlatform::cameraView(const QString& GUID) const
{
    return thread->run(
        [&](Servers& platform) { return platform.domes.motionOf(GUID).at(Motion::Clock::now()).part(); });
}

void DemoPlatform::sendRawMedia(const QByteArray& bytes)
{
    thread->run([&](Servers& platform) { platform.media.sendRaw(bytes); });
}

void DemoPlatform::stopMedia()
{
    thread->run([](Servers& platform) { platform.media.close(); });
}

void DemoPlatform::startMedia()
{
    thread->run([](Servers& platform) { platform.listening = platform.media.listen(); });
}

int DemoPlatform::recordedStreamCount() const
{
    return thread->run([](Servers& platform) { return platform.storage.streamCount(); });
}

void DemoPlatform::slowRecordings(int bytesPerSecond)
{
    thread->run([=](Servers& platform) { platform.storage.bytesPerSecond = bytesPerSecond; });
}

void DemoPlatform::stallRecordings(bool stalled, const QString& GUID)
{
    thread->run([&](Servers& platform) { platform.storage.stall(GUID, stalled); });
}

void DemoPlatform::cutRecordings()
{
    thread->run([](Servers& platform) { platform.storage.cut(); });
}

QString DemoPlatform::firmwareVersion(int device) const
{
    return thread->run([=](Servers& platform) { return platform.firmware.version(device); });
}

QString DemoPlatform::firmwareType(int device) const
{
    return thread->run([=](Servers& platform) { return platform.firmware.type(device); });
}

void DemoPlatform::setFirmwarePace(int bytesPerSecond)
{
    thread->run([=](Servers& platform) { platform.upgrades.bytesPerSecond = bytesPerSecond; });
}

void DemoPlatform::stopFirmwareServer()
{
    thread->run([](Servers& platform) { platform.files.stop(); });
}

demo::WallWindow DemoPlatform::wallWindow(int monitor, int window) const
{
    return thread->run([=](Servers& platform) { return platform.wall.window(monitor, window); });
}

int DemoPlatform::matrixCamera(int monitor) const
{
    return thread->run([=](Servers& platform) { return platform.wall.matrixCamera(monitor); });
}

QStringList DemoPlatform::tourCameras(const QString& TourID) const
{
    return thread->run([&](Servers& platform) { return platform.wall.tourCameras(TourID); });
}

bool DemoPlatform::isBarrierUp() const
{
    return thread->run([](Servers& platform) { return platform.depot.isBarrierUp(); });
}

void DemoPlatform::stop()
{
    thread->run([](Servers& platform) {
        platform.close();
        platform.listening = false;
    });
}

void DemoPlatform::start()
{
    thread->run([](Servers& platform) { platform.listening = platform.listening || platform.listen(); });
}

void DemoPlatform::hang(bool hanging)
{
    thread->run([=](Servers& platform) { platform.script.hanging = hanging; });
}

std::shared_ptr<void> DemoPlatform::standStill()
{
    const auto end = std::make_shared<std::promise<void>>();
    thread->servers->post([goesOn = end->get_future().share()] { goesOn.wait(); });
    return end;
}

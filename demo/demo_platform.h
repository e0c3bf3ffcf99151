#pragma once

#include <memory>

#include "demo/central/tv_wall.h"
#include "demo/fleet/fleet.h"
#include "demo/wire/script.h"

struct DemoOptions
{
    int vehicles = 12;
    quint32 seed = 1;        ///< the same seed makes the same fleet
    quint16 port = 0;        ///< of the session; the five ports after it are used too. 0: any that are free
    bool lively = false;     ///< the fleet drives and raises alarms by itself
    bool tankers = false;    ///< every vehicle has electronic locks; else one area's have
    int pictureHeight = 360; ///< of live and recorded video at 16:9, 360 or 720
    /// In the two weeks before the platform started, besides those that come from driving; 0: no alarm at
    /// all, recordings in files of whole hours, and positions without gaps or mistakes.
    int alarmsADay = 200;
    int alarmPace = 1;           ///< times as many alarms as usual while it is lively
    int snapshotSeconds = 600;   ///< between the pictures that each camera takes by schedule
    bool firmwareServer = false; ///< devices can fetch firmware; takes a moment to start
};

/// A whole platform: central, media, storage and map server with a fleet and its past, on a thread of its
/// own. It talks as docs/protocol.md says and is at work when the constructor returns. Tests start one each:
///
///     DemoPlatform platform;
///     RequestLogin(*instance, "127.0.0.1", platform.port(), "operator", DemoPlatform::Password);
///     platform.reply("GetUserRight", {.delay = 2s});
///     platform.raiseAlarm(0, AlarmKind::DeviceOffLine);
///
/// Without being asked to it pushes nothing. Users are "admin", "operator" and "guest"; "locked", "crowded",
/// "expired", "elsewhere" and "unlicensed" are refused for what their names say.
class DEMO_EXPORT DemoPlatform
{
public:
    static constexpr char Password[] = "demo";

    explicit DemoPlatform(const DemoOptions& options = {});
    ~DemoPlatform();

    /// Of the session; 0 when the ports asked for are taken. Device commands have the next one.
    quint16 port() const;
    quint16 mapPort() const;

    /// Vehicles first, in the order that the functions below count them in.
    const std::vector<demo::Device>& devices() const;

    // --- What it answers ---

    /// What happens to the next requests of this name.
    void reply(const QByteArray& command, const DemoReply& reply, int times = INT_MAX);
    /// The requests that came in, in order, of one name or of all; of very many the latest 10,000 at least.
    /// Acknowledgements of pushes are only counted.
    std::vector<DemoRequest> received(const QByteArray& command = {}) const;
    qint64 acknowledged() const;
    int signedIn() const;

    // --- What it pushes, to the sessions that chose to be told ---

    /// Moves a vehicle and tells its new position, in signed degrees.
    void moveVehicle(int vehicle, double lng, double lat, double speed = 0, double heading = 0);
    /// Tells the present position of every vehicle that is on line, at most 1,000 in a push.
    void pushPositions();
    /// An alarm or change of state by its AlarmType, of the whole device or of a channel by its three
    /// characters. On line and off line (0, 1) also change the device tree.
    void raiseAlarm(int device, int alarmType, bool begins = true, const QByteArray& channel = "000");
    void pushUpgrade(int device, int result, int percent);
    /// Opens or closes a petrol station, and tells that something changed.
    void changeStations();
    /// Any push with the content given, to every session; malformed content goes out as it is.
    void push(const QByteArray& command, const QByteArray& content);
    /// Bytes in the middle of every session.
    void sendRaw(const QByteArray& bytes);
    /// Ends every session for good, as an administrator would.
    void endSessions(const QString& why);

    // --- Live video and talk ---

    int streamCount() const;
    /// The media server takes its leave of every stream.
    void endStreams();
    /// The media connections end in the middle of a frame; the signalling stays.
    void cutStreams();
    /// Streams stay open, but no frame comes.
    void stallStreams(bool stalled);
    /// The ids of cameras that go on turning, or looking nearer, until a client stops them.
    QStringList movingCameras() const;
    /// The part of its scene that a camera shows; at home 640 x 360.
    QRectF cameraView(const QString& GUID) const;
    /// Bytes between the frames of every stream over TCP.
    void sendRawMedia(const QByteArray& bytes);
    /// The media server closes every connection and refuses new ones, until startMedia().
    void stopMedia();
    void startMedia();

    // --- Recordings ---

    int recordedStreamCount() const;
    /// Of each stream; 0: as fast as clients take it.
    void slowRecordings(int bytesPerSecond);
    /// Streams stay open, but no frame comes: of one channel or of all.
    void stallRecordings(bool stalled, const QString& GUID = {});
    /// The connections of all streams end in the middle of a frame.
    void cutRecordings();

    // --- Firmware ---

    /// That a device has, and the folder of the firmware server with files for it.
    QString firmwareVersion(int device) const;
    QString firmwareType(int device) const;
    /// At which devices fetch firmware from now on.
    void setFirmwarePace(int bytesPerSecond);
    void stopFirmwareServer();

    // --- TV walls and the depot's gate ---

    /// What a window shows; monitors and windows are counted from 1.
    demo::WallWindow wallWindow(int monitor, int window) const;
    int matrixCamera(int monitor) const;
    QStringList tourCameras(const QString& TourID) const;
    bool isBarrierUp() const;

    // --- What happens to the platform ---

    /// Every connection is closed and no new one accepted, until start().
    void stop();
    void start();
    /// Connections stay open and new ones are accepted, but nothing is answered or pushed.
    void hang(bool hanging);
    /// It does nothing at all as long as somebody keeps this, and reads afterwards what came meanwhile. Until
    /// then no other function returns.
    [[nodiscard]] std::shared_ptr<void> standStill();

private:
    class Servers;
    class Thread;
    std::unique_ptr<Thread> thread;
};

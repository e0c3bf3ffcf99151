#pragma once

#include <QTranslator>

#include "netclient/services/servers.h"
#include "program/state/address_finder.h"
#include "program/state/alarm_linkage.h"
#include "program/state/alarm_recorder.h"
#include "program/state/camera_control.h"
#include "program/state/deliveries.h"
#include "program/state/device_tree.h"
#include "program/state/editions.h"
#include "program/state/event_dispatcher.h"
#include "program/state/failures.h"
#include "program/state/fleet_state.h"
#include "program/state/initial_query.h"
#include "program/state/lock_orders.h"
#include "program/state/map_choice.h"
#include "program/state/notification_intake.h"
#include "program/state/operation_log.h"
#include "program/state/orders.h"
#include "program/state/preview_plans.h"
#include "program/state/station_tree.h"
#include "program/state/sys_config.h"
#include "program/state/vehicle_locks.h"
#include "program/state/video_instance.h"

/// Who is signed in, and where.
struct LoginRecord
{
    QString server; ///< dotted address of the central server
    quint16 port = 0;
    QString user;
    int userRight = 0; ///< 1 administrator, 2 operator, 3 guest; 0 when the platform did not tell
    QString DomainID;
    quint16 FtpPort = 21;

    bool isAdministrator() const { return userRight == 1; }
};

/// What a note in the corner of the screen is about.
enum class NoteKind
{
    Notice,
    Snapshot, ///< the text is the path of a picture, which is shown
    Talk,
    Alarm
};

/// The state and the services that the windows share: every window gets it. It has no window itself and lives
/// on the GUI thread.
class CDunmarrowApp : public QObject
{
    Q_OBJECT

    /// Ends the client library when nobody uses it any more.
    struct LibraryEnd
    {
        void operator()(LibInstance* library) const;
    };
    const std::unique_ptr<LibInstance, LibraryEnd> client;
    /// Also of lookups that outlive the program's windows.
    const std::shared_ptr<AddressFinder> addresses;

public:
    /// Reads the settings and loads the interface language.
    CDunmarrowApp();
    /// Ends everything within two seconds, whatever the platform does.
    ~CDunmarrowApp() override;

    // Each uses those above it.
    LibInstance& library;
    SysConfig settings; ///< whoever changes them emits settingsChanged
    LoginRecord login;
    OperationLog log;
    Failures failures{log};
    Deliveries deliveries;
    Orders orders{deliveries};

    CManageList devices;
    DeviceTree deviceTree;
    CManageStationList stations; ///< only of the edition with locks
    StationTree stationTree;
    std::vector<MediaServer> distributionServers;
    std::vector<MediaServer> storageServers;
    SpecialityList specialities;

    FleetState fleet;       ///< tells where the vehicles are
    AlarmLinkage linkage;   ///< tells what blinks and what is to be recorded
    EventDispatcher events; ///< tells of alarms, states and the connection
    NotificationIntake intake;
    CVideoManage videos; ///< live streams
    AlarmRecorder recorder;
    CameraControl cameras; ///< steers them
    PreviewPlans plans;
    VehicleLocks locks;
    WaitingDrivers drivers; ///< at locks
    LockOrders lockOrders;
    MapChoice map;
    InitialQuery initialQuery;

    /// Finds the address of a place, in signed degrees; empty when there is none. It blocks, and outlives the
    /// program's windows.
    std::function<QString(double lng, double lat)> addressLookup() const;

    /// The languages that this edition of the client offers.
    std::vector<EditionLanguageEntry> languages() const;
    /// The edition in the language chosen.
    const EditionLanguageEntry& edition() const { return current; }
    /// Chooses a language by its index (as SysConfig::languageIndex); every window labels itself anew.
    void LoadLanguage(int languageIndex);

    /// Brings the petrol stations up to date; with anew set, without asking whether they changed.
    void LoadStations(bool anew = false);

    /// Shows a note in the corner of the screen.
    void ShowNote(NoteKind kind, const QString& text) { emit note(kind, text); }
    /// An order to a vehicle or camera was not done, or nobody knows, and no window tells it.
    void tellFailure(const Words& subject, const OrderResult& order, quint32 notDone);

    /// Shows cameras 1 to 4 of a vehicle, as bits, in a window of their own.
    void ShowPopupVideo(const DeviceId& vehicle, int channels) { emit popupVideo(vehicle, channels); }

    /// Opens the settings of a device.
    void SetUpDevice(const VideoRequest& device) { emit deviceSetUp(device); }

    /// Back to the login window.
    void SwitchUser() { emit userSwitched(); }
    /// Ends the session and forgets everything that came with it; the windows empty themselves. Cameras are
    /// stopped first.
    void SignOut();

signals:
    void note(NoteKind kind, const QString& text);
    void popupVideo(const DeviceId& vehicle, int channels);
    void deviceSetUp(const VideoRequest& device);
    void userSwitched();
    void signedOut();
    /// Everything that depends on them follows by itself.
    void settingsChanged();

private:
    void loadQtTexts();
    void endSession();

    std::vector<EditionLanguageEntry> editions;
    EditionLanguageEntry current;
    QTranslator qtTexts; ///< menus of text fields, the list of files
    BackgroundRequest logout;
};

#pragma once

#include <QAbstractTableModel>
#include <QTimer>

#include "netclient/devcontrol/upgrade.h"
#include "program/state/dunmarrow_app.h"
#include "program/state/group_requests.h"

/// What a device does about its firmware: the number of the text that says so.
enum class UpgradeStep : quint32
{
    Upgraded = 596, ///< from here on in the order of PuUpgradeInfo_t::UpgradeResult
    Failed,
    WrongFirmware,
    DownloadFailed,
    Upgrading,
    Restarting,
    Cancelled,

    Ready = 605,
    Querying = 607,
    NoServer = 608,
    NoAnswer = 2100,
    Refused = 2101,
    Waiting = 2102, ///< for its turn to be told

    Other = 0 ///< a state that only the device knows
};

/// What a device is told about its firmware.
struct UpgradeOrder
{
    SendingPermit permit;
    std::shared_ptr<void> delivery; ///< until it was answered, or taken back; GUI thread
};

struct UpgradeDeviceStatus
{
    VideoRequest device;
    QString DeviceType{};
    QString SoftVer{};
    QString PacketType{}; ///< the firmware server's folder for it; empty until the device has told
    UpgradeStep step = UpgradeStep::Querying;
    int percent = 0; ///< while upgrading
    /// The last one: answers from before it say nothing about its upgrade.
    std::shared_ptr<UpgradeOrder> order{};
    bool isAwaited = false;        ///< was ordered, and it is not known yet how that ended
    std::shared_ptr<void> meant{}; ///< until it told its type: if it is the firmware's, it gets it
    /// When a restart takes too long, by Clock::steady().
    std::chrono::milliseconds restartEnds{0};

    /// Who may not see its settings never learns which firmware it is for.
    bool mayUpgrade() const { return device.may(DeviceRight::SetUp) && device.may(DeviceRight::ChangeSetUp); }
    bool isUnderWay() const { return step == UpgradeStep::Upgrading || step == UpgradeStep::Restarting; }
    bool hasFailed() const;
    /// Until its order is sent, all that is heard of an upgrade is about an earlier one.
    bool isUnsent() const { return step == UpgradeStep::Waiting && !order->permit.isTaken(); }
    /// Not while the order is just being sent.
    bool mayCancel() const { return step == UpgradeStep::Upgrading || isUnsent(); }
};

/// Firmware on the server: of one type of device, and one file of it. Without a file devices choose
/// themselves.
struct FirmwareChoice
{
    QString folder;
    QString file;
    bool operator==(const FirmwareChoice&) const = default;
};

/// The devices whose firmware the operator looks after, a row each: asks them what they have, has them
/// upgraded, and follows how that goes.
class UpgradeList : public QAbstractTableModel
{
    Q_OBJECT

public:
    explicit UpgradeList(CDunmarrowApp& app);

    /// Adds devices, and asks them.
    void add(const std::vector<DeviceId>& devices);
    /// Orders that were not sent yet never are.
    void remove(const std::vector<DeviceId>& devices);
    void clear();
    /// Asks all of them again.
    void refresh();

    void choose(const FirmwareChoice& choice);
    /// The chosen firmware is for another type of device, as far as this one has told its own.
    bool isOther(int row) const;
    /// Whether the user may upgrade any of them; true without any.
    bool mayUpgradeAny() const;
    /// Sends the chosen firmware to all that it is for.
    void upgradeAll();
    void upgrade(int row);
    void cancel(int row);

    const UpgradeDeviceStatus& at(int row) const { return rows[size_t(row)]; }
    int rowOf(const DeviceId& device) const; ///< -1 when it has none
    QString statusText(int row) const;

    /// Whether somebody looks: only then, and while an upgrade runs, the platform tells how upgrades go.
    void setShown(bool shown);
    void ReloadTexts();

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& = {}) const override { return 4; }
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

private:
    UpgradeDeviceStatus* find(const DeviceId& device);
    void ask(const UpgradeDeviceStatus& status);
    void take(UpgradeDeviceStatus& status, const Answer<PuUpgradeQuery_t>& answer, bool isRecent);
    void order(UpgradeDeviceStatus& status);
    /// False when its order was already sent, or there is none. The end of the session waits for the answer
    /// to one that is just being sent.
    bool withdraw(UpgradeDeviceStatus& status);
    void withdrawAll();
    void setOnLine(const std::vector<DEVICE_NODE>& nodes, bool onLine);
    void followTree();
    void showProgress(const PuUpgradeInfo_t& progress);
    void followRestart(UpgradeDeviceStatus& status);
    void changed();
    void tellChanges();
    /// Failures that no open window shows.
    void tellFailures();

    CDunmarrowApp& app;
    std::vector<UpgradeDeviceStatus> rows;
    std::unordered_map<DeviceId, int> byId;
    FirmwareChoice firmware;
    QStringList headings;
    GroupRequests requests;
    QTimer changes; ///< runs while something changed that the views don't know
    bool isShown = false;
};

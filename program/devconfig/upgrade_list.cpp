#include "program/devconfig/upgrade_list.h"

#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/state/firmware_account.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "support/http/ftp.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// A vehicle's recorder needs a minute or two.
constexpr auto longestRestart = 5min;

constexpr quint32 notSent = 2576, mayBeDone = 2760;

/// Tells a device where its firmware is.
UpgradeStep sendAddress(LibInstance& library, const VideoRequest& device, const FirmwareChoice& firmware,
                        SendingPermit& permit)
{
    const Answer<QString> server = GetFtpIP(library, device);
    if (!server || server->isEmpty())
        return UpgradeStep::NoServer;
    const FirmwareAccount account = ReadFirmwareAccount();
    const QString path =
        firmware.folder.isEmpty() ? QString() : "Vx/"_L1 + firmware.folder + u'/' + firmware.file;
    const QString address =
        ftpAddress({.server = *server, .user = account.user, .password = account.password}, path);
    switch (SetPuUpgrade(library, device, address, [&permit] { return permit.take(); })) {
    case KestriloResult::Ok:
        return UpgradeStep::Upgrading;
    case KestriloResult::RefusedByDevice:
        return UpgradeStep::Refused;
    default:
        return UpgradeStep::NoAnswer;
    }
}

/// For questions and notes outside the list.
Words nameOfUpgrade(const VideoRequest& device)
{
    return [name = device.PUName] { return fillText(LoadText(2744), {name}); };
}
} // namespace

bool UpgradeDeviceStatus::hasFailed() const
{
    switch (step) {
    case UpgradeStep::Failed:
    case UpgradeStep::WrongFirmware:
    case UpgradeStep::DownloadFailed:
    case UpgradeStep::NoServer:
    case UpgradeStep::NoAnswer:
    case UpgradeStep::Refused:
        return true;
    default:
        return false;
    }
}

UpgradeList::UpgradeList(CDunmarrowApp& app) : app(app)
{
    // Devices push every percent: the views hear of all together, often enough for the eye.
    changes.setSingleShot(true);
    changes.setInterval(50ms);
    connect(&changes, &QTimer::timeout, this, &UpgradeList::tellChanges);

    connect(&app.intake, &NotificationIntake::upgradeProgress, this, &UpgradeList::showProgress);
    connect(&app.events, &EventDispatcher::deviceStateChanged, this, &UpgradeList::setOnLine);
    connect(&app.events, &EventDispatcher::connectionLost, this,
            [this](const std::vector<DEVICE_NODE>& nodes) { setOnLine(nodes, false); });
    connect(&app.deviceTree, &DeviceTree::loaded, this, &UpgradeList::followTree);
    connect(&app.deliveries, &Deliveries::withdrawn, this, &UpgradeList::withdrawAll);
    // What was pushed until now is lost.
    connect(&app.intake, &NotificationIntake::subscribed, this, [this] {
        for (const UpgradeDeviceStatus& row : rows) {
            if (row.device.State && row.isUnderWay())
                ask(row);
        }
    });
    ReloadTexts();
}

// --- Which devices ---

void UpgradeList::add(const std::vector<DeviceId>& devices)
{
    std::vector<UpgradeDeviceStatus> added;
    for (const DeviceId& id : devices) {
        const auto node = app.devices.GetDeviceNode(id);
        if (node && byId.try_emplace(id.device(), int(rows.size() + added.size())).second)
            added.push_back({.device = node->device, .DeviceType = u"-"_s, .SoftVer = u"-"_s});
    }
    if (added.empty())
        return;
    const size_t first = rows.size();
    beginInsertRows({}, int(first), int(first + added.size()) - 1);
    std::ranges::move(added, std::back_inserter(rows));
    endInsertRows();
    for (size_t i = first; i < rows.size(); ++i)
        ask(rows[i]);
}

void UpgradeList::remove(const std::vector<DeviceId>& devices)
{
    beginResetModel();
    for (const DeviceId& id : devices) {
        if (UpgradeDeviceStatus* row = find(id))
            withdraw(*row);
        byId.erase(id.device());
    }
    std::erase_if(rows, [this](const UpgradeDeviceStatus& row) { return !byId.contains(row.device.PUID); });
    for (size_t i = 0; i < rows.size(); ++i)
        byId[rows[i].device.PUID] = int(i);
    endResetModel();
    changed();
}

void UpgradeList::clear()
{
    withdrawAll();
    tellFailures();
    for (const UpgradeDeviceStatus& row : rows) {
        if (row.step == UpgradeStep::Waiting)
            app.failures.tell(nameOfUpgrade(row.device), mayBeDone);
    }
    requests.cancel();
    beginResetModel();
    rows.clear();
    byId.clear();
    endResetModel();
}

int UpgradeList::rowOf(const DeviceId& device) const
{
    const auto found = byId.find(device.device());
    return found == byId.end() ? -1 : found->second;
}

UpgradeDeviceStatus* UpgradeList::find(const DeviceId& device)
{
    const int row = rowOf(device);
    return row < 0 ? nullptr : &rows[size_t(row)];
}

void UpgradeList::setOnLine(const std::vector<DEVICE_NODE>& nodes, bool onLine)
{
    for (const DEVICE_NODE& node : nodes) {
        UpgradeDeviceStatus* row = node.kind == DeviceNodeKind::Device ? find(node.device.PUID) : nullptr;
        if (!row || row->device.State == onLine)
            continue;
        row->device.State = onLine;
        if (onLine)
            ask(*row);
    }
    changed();
}

/// The tree was loaded anew: devices may be gone, or back.
void UpgradeList::followTree()
{
    std::vector<DeviceId> gone;
    std::vector<DEVICE_NODE> onLine;
    for (UpgradeDeviceStatus& row : rows) {
        const auto node = app.devices.GetDeviceNode(row.device.PUID);
        if (node && node->device.State)
            onLine.push_back(*node);
        if (node)
            continue;
        gone.push_back(row.device.PUID);
        if (row.meant || row.step == UpgradeStep::Waiting)
            app.failures.tell(nameOfUpgrade(row.device), withdraw(row) ? notSent : mayBeDone);
    }
    if (!gone.empty())
        remove(gone);
    setOnLine(onLine, true);
}

// --- What they have ---

void UpgradeList::ask(const UpgradeDeviceStatus& status)
{
    if (!status.device.may(DeviceRight::SetUp))
        return;
    requests.add(
        [&library = app.library, device = status.device] { return GetPuUpgradeInfo(library, device); },
        [this, id = status.device.PUID, order = status.order](const auto& answer) {
            if (UpgradeDeviceStatus* row = find(id))
                take(*row, answer, row->order == order);
        });
}

void UpgradeList::refresh()
{
    for (UpgradeDeviceStatus& row : rows) {
        if (!row.device.State || row.step == UpgradeStep::Querying || row.step == UpgradeStep::Waiting)
            continue;
        if (!row.isUnderWay())
            row.step = UpgradeStep::Querying;
        ask(row);
    }
    changed();
}

void UpgradeList::take(UpgradeDeviceStatus& status, const Answer<PuUpgradeQuery_t>& answer, bool isRecent)
{
    changed();
    const bool isMeant = isRecent && std::exchange(status.meant, nullptr);
    if (!answer) {
        status.isAwaited |= isMeant;
        if (isRecent && (status.isUnderWay() || status.step == UpgradeStep::Querying))
            status.step = UpgradeStep::NoAnswer;
        return;
    }
    const bool isOtherVersion = answer->SoftVer != status.SoftVer;
    status.DeviceType = answer->DeviceType;
    status.SoftVer = answer->SoftVer;
    status.PacketType = answer->PacketType;
    if (!isRecent || status.isUnsent())
        return;

    constexpr int idle = 0, upgrading = 1;
    if (answer->UpgradeState == upgrading) {
        if (!status.isUnderWay())
            status.percent = 0;
        status.step = UpgradeStep::Upgrading;
    } else if (status.isUnderWay()) {
        // It ended while nobody heard of it.
        status.step = isOtherVersion                           ? UpgradeStep::Upgraded
                      : status.step == UpgradeStep::Restarting ? UpgradeStep::Ready
                                                               : UpgradeStep::Failed;
    } else if (status.step == UpgradeStep::Querying || status.step == UpgradeStep::NoAnswer) {
        status.step = answer->UpgradeState == idle ? UpgradeStep::Ready : UpgradeStep::Other;
    }
    if (isMeant && status.PacketType == firmware.folder)
        order(status);
}

// --- What they get ---

void UpgradeList::choose(const FirmwareChoice& choice)
{
    if (firmware == choice)
        return;
    firmware = choice;
    for (UpgradeDeviceStatus& row : rows)
        row.meant.reset();
    changed();
}

bool UpgradeList::isOther(int row) const
{
    return !firmware.folder.isEmpty() && at(row).PacketType != firmware.folder;
}

bool UpgradeList::mayUpgradeAny() const
{
    return rows.empty() || std::ranges::any_of(rows, &UpgradeDeviceStatus::mayUpgrade);
}

void UpgradeList::upgradeAll()
{
    for (size_t i = 0; i < rows.size(); ++i) {
        UpgradeDeviceStatus& row = rows[i];
        if (!isOther(int(i)))
            order(row);
        else if (row.PacketType.isEmpty() && row.step == UpgradeStep::Querying && row.mayUpgrade())
            row.meant = app.deliveries.begin(nameOfUpgrade(row.device)());
    }
}

void UpgradeList::upgrade(int row)
{
    if (!isOther(row))
        order(rows[size_t(row)]);
}

void UpgradeList::order(UpgradeDeviceStatus& status)
{
    if (!status.device.State || !status.mayUpgrade() || status.isUnderWay() ||
        status.step == UpgradeStep::Waiting)
        return;
    status.meant.reset();
    status.step = UpgradeStep::Waiting;
    status.percent = 0;
    status.isAwaited = true;
    status.order = std::make_shared<UpgradeOrder>();
    status.order->delivery = app.deliveries.begin(nameOfUpgrade(status.device)());
    requests.add(
        [&library = app.library, device = status.device, choice = firmware, order = status.order] {
            return order->permit.isTaken() ? UpgradeStep::Cancelled
                                           : sendAddress(library, device, choice, order->permit);
        },
        [this, id = status.device.PUID, order = status.order](UpgradeStep step) {
            order->delivery.reset();
            UpgradeDeviceStatus* row = find(id);
            if (!row || row->order != order)
                return;
            if (row->step == UpgradeStep::Waiting) // else the device has told more already
                row->step = step;
            changed();
        });
    changed();
}

bool UpgradeList::withdraw(UpgradeDeviceStatus& status)
{
    if (std::exchange(status.meant, nullptr))
        return true;
    if (status.step != UpgradeStep::Waiting)
        return false;
    if (!status.order->permit.take()) {
        status.order->delivery = app.deliveries.begin();
        return false;
    }
    status.order->delivery.reset();
    status.step = UpgradeStep::Cancelled;
    return true;
}

/// The session ends.
void UpgradeList::withdrawAll()
{
    for (UpgradeDeviceStatus& row : rows) {
        if (withdraw(row))
            app.failures.tell(nameOfUpgrade(row.device), notSent);
    }
    changed();
}

void UpgradeList::cancel(int row)
{
    UpgradeDeviceStatus& status = rows[size_t(row)];
    if (withdraw(status))
        changed();
    if (status.step != UpgradeStep::Upgrading)
        return;
    status.order = std::make_shared<UpgradeOrder>();
    status.order->delivery = app.deliveries.begin();
    requests.add(
        [&library = app.library, device = status.device] { return SetPuUpgrade(library, device, {}); },
        [this, id = status.device.PUID, order = status.order](KestriloResult result) {
            order->delivery.reset();
            UpgradeDeviceStatus* row = find(id);
            if (!row || row->order != order || row->step != UpgradeStep::Upgrading)
                return;
            if (result == KestriloResult::Ok)
                row->step = UpgradeStep::Cancelled;
            else
                ask(*row); // it may have ended while nobody heard of it
            changed();
        });
}

void UpgradeList::showProgress(const PuUpgradeInfo_t& progress)
{
    constexpr int lastResult = int(UpgradeStep::Cancelled) - int(UpgradeStep::Upgraded);
    UpgradeDeviceStatus* row = find(progress.GUID);
    if (!row || row->isUnsent() || progress.UpgradeResult < 0 || progress.UpgradeResult > lastResult)
        return;
    row->step = UpgradeStep(int(UpgradeStep::Upgraded) + progress.UpgradeResult);
    row->percent = std::clamp(progress.UpgradeSchedule, 0, 100);
    if (row->step == UpgradeStep::Upgraded)
        ask(*row); // for its version
    if (row->step == UpgradeStep::Restarting)
        followRestart(*row);
    changed();
}

/// Some never return, or never leave.
void UpgradeList::followRestart(UpgradeDeviceStatus& status)
{
    status.restartEnds = Clock::steady() + longestRestart;
    QTimer::singleShot(longestRestart, this, [this, id = status.device.PUID] {
        const UpgradeDeviceStatus* row = find(id);
        if (row && row->device.State && row->step == UpgradeStep::Restarting)
            ask(*row);
        changed();
    });
}

// --- What views see ---

void UpgradeList::setShown(bool shown)
{
    tellFailures(); // those until now were seen, or not
    isShown = shown;
    tellChanges();
}

void UpgradeList::changed()
{
    if (!changes.isActive())
        changes.start();
}

void UpgradeList::tellFailures()
{
    for (size_t i = 0; i < rows.size(); ++i) {
        UpgradeDeviceStatus& row = rows[i];
        if (row.step == UpgradeStep::Waiting || row.isUnderWay() || !std::exchange(row.isAwaited, false))
            continue;
        if (row.hasFailed() && !isShown)
            app.failures.tell(nameOfUpgrade(row.device), quint32(row.step));
    }
}

void UpgradeList::tellChanges()
{
    tellFailures();
    app.intake.setUpgradesWanted(isShown || std::ranges::any_of(rows, &UpgradeDeviceStatus::isUnderWay));
    if (!rows.empty())
        emit dataChanged(index(0, 0), index(int(rows.size()) - 1, columnCount() - 1));
}

void UpgradeList::ReloadTexts()
{
    headings.clear();
    for (const ListColumn& column : readListColumns(LoadText(590)))
        headings.append(column.title);
    emit headerDataChanged(Qt::Horizontal, 0, columnCount() - 1);
    tellChanges();
}

int UpgradeList::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(rows.size());
}

QString UpgradeList::statusText(int row) const
{
    constexpr quint32 offLine = 606, noRight = 2617;
    const UpgradeDeviceStatus& status = at(row);
    const bool isRestarting = status.step == UpgradeStep::Restarting && Clock::steady() < status.restartEnds;
    if (!status.device.State && !isRestarting)
        return LoadText(offLine);
    if (!status.mayUpgrade() && !status.isUnderWay()) // somebody else may upgrade it
        return LoadText(noRight);
    if (status.step == UpgradeStep::Other)
        return {};
    const QString text = LoadText(quint32(status.step));
    return status.step == UpgradeStep::Upgrading ? text + u"%1%"_s.arg(status.percent) : text;
}

QVariant UpgradeList::data(const QModelIndex& index, int role) const
{
    const UpgradeDeviceStatus& status = at(index.row());
    if (role == Qt::ForegroundRole && isOther(index.row()))
        return QColor(Theme::disabled);
    if (role != Qt::DisplayRole)
        return {};
    switch (index.column()) {
    case 0:
        return status.device.PUName;
    case 1:
        return status.DeviceType;
    case 2:
        return status.SoftVer;
    default:
        return statusText(index.row());
    }
}

QVariant UpgradeList::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return {};
    return headings.value(section);
}

Qt::ItemFlags UpgradeList::flags(const QModelIndex& index) const
{
    return index.isValid() ? Qt::ItemIsEnabled | Qt::ItemIsSelectable : Qt::NoItemFlags;
}

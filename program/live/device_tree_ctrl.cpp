#include "program/live/device_tree_ctrl.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QPainter>

#include "netclient/devcontrol/device_control.h"
#include "netclient/services/recordings.h"
#include "program/controls/foot_note.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/state/helpers.h"
#include "program/state/rights.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

namespace {
constexpr quint32 noRightToSwitch = 2619;

/// A command without anything to run is disabled.
QAction* add(QMenu& menu, quint32 text, const std::function<void()>& run = {})
{
    QAction* command = menu.addAction(LoadText(text));
    command->setEnabled(bool(run));
    QObject::connect(command, &QAction::triggered, command, [run] { run(); });
    return command;
}

QAction* addSwitch(QMenu& menu, quint32 text, bool on, const std::function<void()>& run)
{
    QAction* command = add(menu, text, run);
    command->setCheckable(true);
    command->setChecked(on);
    return command;
}

/// Why a command for several vehicles does nothing.
void tellNone(quint32 text)
{
    showMessage(LoadText(text), LoadText(1209), MessageKind::Notice);
}

/// Has each of these channels leave a picture on a storage server, and tells of the first that didn't.
OrderResult takeSnapshots(LibInstance& library, const std::vector<VideoRequest>& channels)
{
    OrderResult all{OrderEnd::Done, KestriloResult::Ok};
    for (const VideoRequest& channel : channels) {
        const auto servers = VodServerQuery(library, channel);
        OrderResult one{OrderEnd::NotDone, servers ? KestriloResult::NoMediaServer : servers.result};
        if (servers && !servers->empty())
            one = giveOrder([&] { return RemoteRetCapPic(library, servers->front(), channel); });
        if (all.isDone())
            all = one;
    }
    return all;
}
} // namespace

CDeviceTreeCtrl::CDeviceTreeCtrl(CDunmarrowApp& app)
    : DeviceTreeView(app), loading(new FootNote(this)), talk(app)
{
    connect(&app.deviceTree, &DeviceTree::began, this, [this] { loading->tell(LoadText(1424)); });
    connect(&app.deviceTree, &DeviceTree::loaded, this, [this] { loading->tell({}); });
    connect(&app.deviceTree, &DeviceTree::failed, this, [this](KestriloResult result) {
        loading->tell(GetErrorText(quint32(result), this->app.edition().ErrorReport));
    });
    connect(&app.events, &EventDispatcher::connectionLost, this, [this] { loading->tell({}); });
    connect(&model, &DeviceModel::vehiclesChecked, this,
            [this](const std::vector<DeviceId>& vehicles, bool checked) {
                checkedByClick = checked;
                if (!isCheckingAgain())
                    emit vehiclesTicked(vehicles, checked);
            });
    connect(this, &QTreeView::clicked, this, &CDeviceTreeCtrl::onClicked);
    connect(this, &QTreeView::doubleClicked, this, &CDeviceTreeCtrl::Open);
    connect(&app.fleet, &FleetState::positionShown, this,
            [this](const GIS_CAR_PIN& pin) { model.setPositionKnown(pin.gps.PUID, pin.gps.isValid()); });
}

void CDeviceTreeCtrl::ResetContent()
{
    talk.end();
    snapshots.clear();
    followed = tracked = {};
    DeviceTreeView::ResetContent();
    loading->tell({});
}

void CDeviceTreeCtrl::Open(const QModelIndex& index)
{
    if (const auto node = model.node(index); node && node->device.isVideo() && node->device.State)
        emit channelOpened(node->device);
}

// --- The tree is loaded anew ---

void CDeviceTreeCtrl::restorePlace()
{
    DeviceTreeView::restorePlace();
    if (!app.deviceTree.isComplete())
        return; // they may be in what is missing
    if (!model.find(tracked.channel(DeviceId::Node)).isValid())
        TrackVehicle(tracked, false);
    if (!model.find(followed.channel(DeviceId::Node)).isValid())
        FollowVehicle(followed, false);
}

// --- Vehicles on the map ---

void CDeviceTreeCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    checkedByClick.reset();
    QTreeView::mouseReleaseEvent(event);
}

/// On a device, or on a check box by which one vehicle was chosen: its own, or one below it.
void CDeviceTreeCtrl::onClicked(const QModelIndex& index)
{
    const auto node = model.node(index);
    if (node && node->kind < DeviceNodeKind::Device)
        return;
    if (checkedByClick.value_or(node && node->kind == DeviceNodeKind::Device))
        emit deviceClicked(model.id(index).device());
}

void CDeviceTreeCtrl::FollowVehicle(DeviceId vehicle, bool follow)
{
    if (vehicle.isEmpty())
        return;
    followed = follow ? vehicle : DeviceId();
    viewport()->update();
    emit followVehicle(vehicle, follow);
}

/// The map follows a vehicle for as long as it draws its way.
void CDeviceTreeCtrl::TrackVehicle(DeviceId vehicle, bool track)
{
    if (vehicle.isEmpty())
        return;
    tracked = track ? vehicle : DeviceId();
    if (track)
        followed = vehicle;
    else if (followed == vehicle)
        followed = {};
    viewport()->update();
    emit trackVehicle(vehicle, track);
}

/// The vehicle that the map follows has its ring here, too: at the left edge, where no name can cover it.
void CDeviceTreeCtrl::drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const
{
    DeviceTreeView::drawRow(painter, option, index);
    if (followed.isEmpty() || model.id(index) != followed.channel(DeviceId::Node))
        return;
    constexpr double middle = 8, radius = 4, width = 2;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(QColor(Theme::accentText), width));
    painter->setBrush(Qt::NoBrush);
    painter->drawEllipse(QPointF(middle, QRectF(option.rect).center().y()), radius, radius);
    painter->restore();
}

// --- Commands ---

void CDeviceTreeCtrl::contextMenuEvent(QContextMenuEvent* event)
{
    const QModelIndex index =
        event->reason() == QContextMenuEvent::Keyboard ? currentIndex() : indexAt(event->pos());
    if (!index.isValid())
        return;
    setCurrentIndex(index);

    auto menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto node = model.node(index);
    if (node && node->kind == DeviceNodeKind::Device)
        addDeviceCommands(*menu, node->device);
    else if (node && node->kind == DeviceNodeKind::Channel)
        addChannelCommands(*menu, node->device);
    else
        addGroupCommands(*menu, index);
    menu->popup(event->globalPos());
}

void CDeviceTreeCtrl::addGroupCommands(QMenu& menu, const QModelIndex& index)
{
    // By its id: the tree may be loaded anew while the menu is open.
    const DeviceId group = model.id(index);
    add(menu, 36, [this, group] {
        if (const QModelIndex item = model.find(group); item.isValid())
            expandRecursively(item);
    });
    add(menu, 204, [this] { app.deviceTree.load(); });

    if (const auto first = model.node(model.index(0, 0, index)); first && first->device.isVideo()) {
        std::vector<VideoRequest> channels = model.videoChannels(index);
        std::erase_if(channels, [](const VideoRequest& channel) { return !channel.State; });
        const bool any = !channels.empty();
        add(menu, 202, [this, channels] { emit openChannels(channels); })->setEnabled(any);
        add(menu, 203, [this, channels] { emit fillWindows(channels); })->setEnabled(any);
    }
    if (const auto node = model.node(index);
        node && node->kind == DeviceNodeKind::Area && model.hasVehicleBelow(index)) {
        const auto addForChecked = [&](quint32 text, auto command) {
            add(menu, text, [this, group, command] {
                const std::vector<VideoRequest> vehicles = checkedVehicles(group);
                vehicles.empty() ? tellNone(1075) : emit(this->*command)(vehicles);
            });
        };
        add(menu, 252, [this, group] { writeToChecked(group); });
        addForChecked(1350, &CDeviceTreeCtrl::showVehicleInfo);
        if (app.settings.clientMode == ClientMode::Locks)
            addForChecked(1284, &CDeviceTreeCtrl::sealVehicles);
    }
}

std::vector<VideoRequest> CDeviceTreeCtrl::checkedVehicles(const DeviceId& area) const
{
    const QModelIndex index = model.find(area);
    if (!index.isValid())
        return {}; // gone since the menu was opened
    std::vector<VideoRequest> vehicles = model.checkedDevices(index);
    std::erase_if(vehicles, [](const VideoRequest& device) { return !device.isVehicle(); });
    return vehicles;
}

void CDeviceTreeCtrl::writeToChecked(const DeviceId& area)
{
    std::vector<VideoRequest> vehicles = checkedVehicles(area);
    std::erase_if(vehicles, [](const VideoRequest& vehicle) { return !vehicle.State; });
    const bool isChecked = model.find(area).data(Qt::CheckStateRole).value<Qt::CheckState>() == Qt::Checked;
    if (vehicles.empty())
        tellNone(isChecked ? 1068 : 1061);
    else
        emit writeToVehicles(vehicles);
}

void CDeviceTreeCtrl::addDeviceCommands(QMenu& menu, const VideoRequest& device)
{
    if (device.may(DeviceRight::SetUp))
        add(menu, 219, [this, device] { app.SetUpDevice(device); });
    if (device.may(DeviceRight::Talk)) {
        const bool isTalking = talk.partner().PUID == device.PUID;
        addSwitch(menu, 212, isTalking,
                  [this, device, isTalking] { isTalking ? talk.end() : talk.start(device); });
    }
    add(menu, 250, [this, device] { takeSnapshots(device); });

    if (!device.isVehicle())
        return;
    const bool isFollowed = followed == device.PUID, isTracked = tracked == device.PUID;
    add(menu, 249, [this, id = device.GUID] {
        const auto vehicle = app.devices.FindNodeById(id); // as it is now
        if (vehicle && vehicle->device.State)
            emit writeToVehicle(vehicle->device);
        else if (vehicle)
            showMessage(vehicle->device.PUName + LoadText(1062), LoadText(1209), MessageKind::Notice);
    });
    add(menu, isFollowed ? 1074 : 1073,
        [this, device, isFollowed] { FollowVehicle(device.PUID, !isFollowed); });
    add(menu, isTracked ? 1076 : 1077, [this, device, isTracked] { TrackVehicle(device.PUID, !isTracked); });
    add(menu, 1350, [this, device] { emit showVehicleInfo({device}); });
    if (app.settings.clientMode == ClientMode::Locks) {
        if (app.devices.HasLocks(device.PUID))
            add(menu, 1284, [this, device] { emit sealVehicles({device}); });
        if (app.login.isAdministrator())
            add(menu, 1324, [this, device] { emit assignStations(device); });
    }
}

void CDeviceTreeCtrl::addChannelCommands(QMenu& menu, const VideoRequest& channel)
{
    if (!channel.State) {
        add(menu, 220);
    } else if (channel.isVideo()) {
        add(menu, 210, [this, channel] { emit openChannel(channel); });
        addSwitch(menu, 211, app.settings.StreamType, [this] {
            app.settings.StreamType = !app.settings.StreamType;
            emit app.settingsChanged();
        });
    } else if (channel.GUType == ChannelType::AlarmInput) {
        for (const quint32 text : {205, 206, 207})
            add(menu, text);
    } else if (mayActOnDevices(app)) {
        add(menu, 208, [this, channel] { switchOutput(channel, true); });
        add(menu, 209, [this, channel] { switchOutput(channel, false); });
    } else {
        add(menu, noRightToSwitch);
    }
}

void CDeviceTreeCtrl::switchOutput(const VideoRequest& output, bool on)
{
    app.orders.give(
        output.GUID,
        [&library = app.library, output, on] {
            return giveOrder([&] { return IoControl(library, output, on); });
        },
        this,
        [this, name = output.PUName + u' ' + output.GUName](const OrderResult& order) {
            constexpr quint32 notSwitched = 1904;
            if (order.result == KestriloResult::Refused)
                app.failures.tell(name, noRightToSwitch);
            else if (!order.isDone())
                app.tellFailure(name, order, notSwitched);
        });
}

void CDeviceTreeCtrl::takeSnapshots(const VideoRequest& device)
{
    const QModelIndex index = model.find(device.GUID);
    if (!index.isValid())
        return; // gone since the menu was opened
    const std::vector<VideoRequest> channels = model.videoChannels(index, true);
    if (channels.empty()) {
        tellNone(253);
        return;
    }
    const auto request = snapshots.emplace(snapshots.end());
    request->start([&library = app.library, channels] { return ::takeSnapshots(library, channels); },
                   [this, request, name = device.PUName](const OrderResult& order) {
                       snapshots.erase(request);
                       emit snapshotTaken(name, order);
                   });
}

#include "program/views/device_model.h"

#include <tuple>

#include "program/controls/pinyin.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/views/dragged_node.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// Cells of ImageList.bmp. Off line, the next one is shown.
namespace Image {
enum : int
{
    Domain = 0,
    Area = 1,
    Device = 2,
    DeviceAlarm = 4,
    Vehicle = 11,
    VehicleAlarm = 13,
    Camera = 14,
    CameraAlarm = 16,
    AlarmOutput = 20,
    AlarmInput = 26,
    VehicleSomewhere = 45
};
}

/// Rows move only so often, however many devices change their states.
constexpr auto sortPause = 500ms;

/// Qt keeps open items in a hash of 16 * row + id, in which plain numbers of items collide in masses: then
/// opening 20,000 devices takes seconds. So an index has the number times the first one, and the second one
/// takes it back.
constexpr quint64 scatter = 0x9e3779b97f4a7c15, gather = 0xf1de83e19937733d;
static_assert(scatter * gather == 1 && sizeof(quintptr) == sizeof(quint64));
} // namespace

DeviceModel::DeviceModel(const CManageList& devices, const DeviceTree& tree, const EventDispatcher& events,
                         Contents contents)
    : devices(devices), tree(tree), contents(contents), images(LoadSkinIcons(u"ImageList.bmp"_s, 18))
{
    sorting.setSingleShot(true);
    sorting.setInterval(sortPause);
    connect(&sorting, &QTimer::timeout, this, &DeviceModel::sortNow);
    connect(&tree, &DeviceTree::loaded, this, &DeviceModel::rebuild);
    connect(&events, &EventDispatcher::deviceStateChanged, this, &DeviceModel::setState);
    connect(&events, &EventDispatcher::connectionLost, this, &DeviceModel::setAllOffLine);
    rebuild();
}

// --- The items ---

void DeviceModel::rebuild()
{
    beginResetModel();
    items.assign(1, Item());
    byId.clear();
    unsorted.clear();
    sorting.stop();

    std::vector<int> places; // item of each node
    places.reserve(tree.nodes().size());
    for (const DeviceTree::Node& shown : tree.nodes()) {
        const DEVICE_NODE node = devices.GetNodeAt(shown.position).value_or(DEVICE_NODE());
        int parent = shown.parent < 0 ? 0 : places[size_t(shown.parent)];
        if (!holds(node)) {
            places.push_back(parent);
            continue;
        }
        Item item;
        item.position = shown.position;
        item.kind = node.kind;
        switch (node.kind) {
        case DeviceNodeKind::Domain:
            item.id = DeviceId(node.DomainID);
            item.name = node.DomainName;
            break;
        case DeviceNodeKind::Area:
            item.id = DeviceId(u'@' + node.AreaID.right(30)); // it may have the id of a domain
            item.name = node.AreaName;
            break;
        case DeviceNodeKind::Device:
            item.id = node.device.GUID;
            item.name = node.device.PUName;
            item.isVehicle = node.device.isVehicle();
            item.onLine = node.device.State;
            item.devices = 1;
            item.devicesOnLine = item.onLine;
            break;
        case DeviceNodeKind::Channel:
            item.id = node.device.GUID;
            item.name = node.device.GUName;
            item.type = node.device.GUType;
            item.onLine = node.device.State;
            if (contents == Contents::Everything)
                parent = folderOf(parent, item);
            break;
        }
        places.push_back(add(std::move(item), parent));
    }

    for (size_t i = items.size() - 1; i > 0; --i) { // children stand behind their parents
        Item& parent = items[size_t(items[i].parent)];
        parent.devices += items[i].devices;
        parent.devicesOnLine += items[i].devicesOnLine;
    }
    for (size_t i = 0; i < items.size(); ++i)
        sortChildren(int(i));
    endResetModel();
}

bool DeviceModel::holds(const DEVICE_NODE& node) const
{
    switch (node.kind) {
    case DeviceNodeKind::Device:
        return contents != Contents::Vehicles || node.device.isVehicle();
    case DeviceNodeKind::Channel:
        return contents == Contents::Everything || (contents == Contents::Cameras && node.device.isVideo());
    default:
        return true;
    }
}

int DeviceModel::add(Item item, int parent)
{
    const int number = int(items.size());
    std::vector<int>& siblings = items[size_t(parent)].children;
    item.parent = parent;
    item.row = int(siblings.size());
    siblings.push_back(number);
    item.initials = GetPinyinInitials(item.name);
    byId.emplace(item.id, number); // the first of an id stays
    items.push_back(std::move(item));
    return number;
}

int DeviceModel::folderOf(int device, const Item& channel)
{
    const ChannelType type = channel.type == ChannelType::SubStream ? ChannelType::Video : channel.type;
    for (const int folder : items[size_t(device)].children) {
        if (items[size_t(folder)].type == type)
            return folder;
    }
    Item folder;
    folder.id = channel.id.channel(type == ChannelType::Video        ? "VID"
                                   : type == ChannelType::AlarmInput ? "AIN"
                                                                     : "OUT");
    folder.kind = DeviceNodeKind::Channel;
    folder.type = type;
    folder.onLine = channel.onLine;
    return add(std::move(folder), device);
}

void DeviceModel::sortChildren(int parent)
{
    std::vector<int>& children = items[size_t(parent)].children;
    if (items[size_t(parent)].kind > DeviceNodeKind::Area)
        return; // channels keep the order of their numbers
    std::ranges::stable_sort(children, {}, [this](int child) {
        const Item& item = items[size_t(child)];
        return std::tuple(item.kind == DeviceNodeKind::Device, !item.onLine, QStringView(item.initials));
    });
    for (size_t row = 0; row < children.size(); ++row)
        items[size_t(children[row])].row = int(row);
}

void DeviceModel::sortLater(int parent)
{
    if (std::ranges::find(unsorted, parent) == unsorted.end())
        unsorted.push_back(parent);
    if (!sorting.isActive())
        sorting.start();
}

void DeviceModel::holdOrder(bool held)
{
    isOrderHeld = held;
    if (!held && !unsorted.empty())
        sorting.start();
}

void DeviceModel::sortNow()
{
    emit layoutAboutToBeChanged(); // also while the order is held: channels may look different now
    const QModelIndexList before = persistentIndexList();
    if (!isOrderHeld) {
        for (const int parent : std::exchange(unsorted, {}))
            sortChildren(parent);
    }
    QModelIndexList after;
    for (const QModelIndex& index : before)
        after.append(indexOf(itemOf(index)));
    changePersistentIndexList(before, after);
    emit layoutChanged();
}

// --- States ---

void DeviceModel::setState(const std::vector<DEVICE_NODE>& nodes)
{
    std::vector<DeviceId> checked;
    for (const DEVICE_NODE& node : nodes) {
        const auto found = byId.find(node.device.GUID);
        if (found == byId.end())
            continue;
        Item& item = items[size_t(found->second)];
        const int change = int(node.device.State) - int(item.onLine);
        item.onLine = node.device.State;
        if (item.kind == DeviceNodeKind::Channel) {
            Item& folder = items[size_t(item.parent)];
            if (item.row == 0 && contents == Contents::Everything)
                folder.onLine = item.onLine;
            continue;
        }
        if (contents == Contents::DevicesToCheck && change < 0) {
            clearOffLine(found->second);
        } else if (contents == Contents::DevicesToCheck && change > 0 &&
                   items[size_t(item.parent)].check == Qt::Checked) {
            item.check = Qt::Checked;
            checked.push_back(item.id.device());
        }
        for (int above = found->second; above; above = items[size_t(above)].parent) {
            items[size_t(above)].devicesOnLine += change;
            changed(above);
        }
        sortLater(item.parent);
    }
    if (!checked.empty())
        emit devicesChecked(checked, true);
}

/// Areas that are checked stay so.
void DeviceModel::clearOffLine(int device)
{
    items[size_t(device)].check = Qt::Unchecked;
    for (int above = items[size_t(device)].parent; above; above = items[size_t(above)].parent) {
        Item& group = items[size_t(above)];
        const bool isEmpty = std::ranges::all_of(
            group.children, [this](int child) { return items[size_t(child)].check == Qt::Unchecked; });
        if (group.check != Qt::PartiallyChecked || !isEmpty)
            return;
        group.check = Qt::Unchecked;
    }
}

void DeviceModel::setAllOffLine()
{
    unsorted.clear();
    for (size_t i = 0; i < items.size(); ++i) {
        Item& item = items[i];
        item.devicesOnLine = 0;
        item.alarm = false;
        if (contents == Contents::DevicesToCheck &&
            (item.kind == DeviceNodeKind::Device || item.check == Qt::PartiallyChecked))
            item.check = Qt::Unchecked;
        if (item.kind > DeviceNodeKind::Area)
            item.onLine = false;
        else
            unsorted.push_back(int(i));
    }
    sortNow();
}

void DeviceModel::setAlarm(const DeviceId& device, const DeviceId& channel, bool alarm)
{
    for (const DeviceId& id : {device.channel(DeviceId::Node), channel}) {
        const auto found = byId.find(id);
        if (found == byId.end())
            continue;
        items[size_t(found->second)].alarm = alarm;
        changed(found->second);
    }
}

void DeviceModel::setPositionKnown(const DeviceId& vehicle, bool known)
{
    const auto found = byId.find(vehicle.channel(DeviceId::Node));
    if (found != byId.end() && std::exchange(items[size_t(found->second)].positionKnown, known) != known)
        changed(found->second);
}

/// Only the map has a use for what is off line.
bool DeviceModel::mayCheck(const Item& item) const
{
    return contents == Contents::Everything ||
           (contents == Contents::DevicesToCheck && (item.kind != DeviceNodeKind::Device || item.onLine));
}

void DeviceModel::setChecked(int item, Qt::CheckState state)
{
    const bool checked = state == Qt::Checked, isMap = contents == Contents::Everything;
    std::vector<DeviceId> told; // now checked, or no more
    const auto check = [this, &told, isMap, checked](Item& changed, Qt::CheckState next) {
        if (!mayCheck(changed))
            next = Qt::Unchecked;
        const bool counts = isMap ? changed.isVehicle : changed.kind == DeviceNodeKind::Device;
        const bool isClearedOffLine = !isMap && !checked && !changed.onLine;
        if (counts && (isClearedOffLine || (changed.check == Qt::Checked) != (next == Qt::Checked)))
            told.push_back(changed.id.device());
        changed.check = next;
    };
    std::vector<int> below{item};
    while (!below.empty()) {
        Item& next = items[size_t(below.back())];
        below.pop_back();
        check(next, state);
        below.insert(below.end(), next.children.begin(), next.children.end());
    }
    for (int above = items[size_t(item)].parent; above; above = items[size_t(above)].parent) {
        const bool isCommon = std::ranges::all_of(items[size_t(above)].children, [this, state](int child) {
            return items[size_t(child)].check == state;
        });
        state = isCommon ? state : Qt::PartiallyChecked;
        check(items[size_t(above)], state);
    }
    // Any row may look different now: one notice instead of perhaps 100,000.
    emit layoutAboutToBeChanged();
    emit layoutChanged();
    if (!told.empty())
        emit(this->*(isMap ? &DeviceModel::vehiclesChecked : &DeviceModel::devicesChecked))(told, checked);
}

// --- Questions ---

std::optional<DEVICE_NODE> DeviceModel::node(const QModelIndex& index) const
{
    return devices.GetNodeAt(at(index).position);
}

DeviceId DeviceModel::id(const QModelIndex& index) const
{
    return at(index).id;
}

QModelIndex DeviceModel::find(const DeviceId& id) const
{
    const auto found = byId.find(id);
    return found == byId.end() ? QModelIndex() : indexOf(found->second);
}

QModelIndexList DeviceModel::search(const QString& text, int most) const
{
    QModelIndexList matches;
    std::vector<int> next{0};
    while (!next.empty() && matches.size() < most) {
        const int number = next.back();
        const Item& item = items[size_t(number)];
        next.pop_back();
        next.insert(next.end(), item.children.rbegin(), item.children.rend());
        if (item.name.contains(text, Qt::CaseInsensitive) ||
            item.initials.contains(text, Qt::CaseInsensitive))
            matches.append(indexOf(number));
    }
    return matches;
}

bool DeviceModel::hasVehicleBelow(const QModelIndex& index) const
{
    return std::ranges::any_of(at(index).children, [this](int child) {
        return items[size_t(child)].isVehicle || hasVehicleBelow(indexOf(child));
    });
}

std::vector<VideoRequest> DeviceModel::videoChannels(const QModelIndex& index, bool checkedOnly) const
{
    std::vector<VideoRequest> channels;
    for (const int child : at(index).children) {
        const Item& item = items[size_t(child)];
        const auto node = devices.GetNodeAt(item.position);
        if (node && node->device.isVideo() && (!checkedOnly || item.check == Qt::Checked))
            channels.push_back(node->device);
        std::ranges::move(videoChannels(indexOf(child), checkedOnly), std::back_inserter(channels));
    }
    return channels;
}

std::vector<VideoRequest> DeviceModel::checkedDevices(const QModelIndex& index) const
{
    std::vector<VideoRequest> checked;
    for (const int child : at(index).children) {
        const Item& item = items[size_t(child)];
        if (item.kind != DeviceNodeKind::Device)
            std::ranges::move(checkedDevices(indexOf(child)), std::back_inserter(checked));
        else if (const auto node = devices.GetNodeAt(item.position); node && item.check == Qt::Checked)
            checked.push_back(node->device);
    }
    return checked;
}

// --- What views ask ---

int DeviceModel::itemOf(const QModelIndex& index)
{
    return index.isValid() ? int(index.internalId() * gather) : 0;
}

QModelIndex DeviceModel::indexOf(int item) const
{
    return item ? createIndex(items[size_t(item)].row, 0, quintptr(item) * scatter) : QModelIndex();
}

void DeviceModel::changed(int item)
{
    emit dataChanged(indexOf(item), indexOf(item));
}

QModelIndex DeviceModel::index(int row, int column, const QModelIndex& parent) const
{
    const std::vector<int>& children = at(parent).children;
    if (column != 0 || row < 0 || row >= int(children.size()))
        return {};
    return indexOf(children[size_t(row)]);
}

QModelIndex DeviceModel::parent(const QModelIndex& child) const
{
    return indexOf(at(child).parent);
}

int DeviceModel::rowCount(const QModelIndex& parent) const
{
    return int(at(parent).children.size());
}

QString DeviceModel::text(const Item& item) const
{
    if (contents == Contents::DevicesToCheck || contents == Contents::Vehicles)
        return item.name;
    if (item.kind < DeviceNodeKind::Device)
        return item.name + u" [%1/%2]"_s.arg(item.devicesOnLine).arg(item.devices);
    if (item.kind == DeviceNodeKind::Device && !item.onLine)
        return item.name + u' ' + LoadText(257);
    if (item.position)
        return item.name;
    return LoadText(item.type == ChannelType::Video ? 28 : item.type == ChannelType::AlarmInput ? 29 : 30);
}

int DeviceModel::image(const Item& item) const
{
    switch (item.kind) {
    case DeviceNodeKind::Domain:
        return Image::Domain;
    case DeviceNodeKind::Area:
        return Image::Area;
    case DeviceNodeKind::Device:
        if (item.alarm)
            return item.isVehicle ? Image::VehicleAlarm : Image::DeviceAlarm;
        if (item.isVehicle && item.onLine && !item.positionKnown)
            return Image::VehicleSomewhere;
        return (item.isVehicle ? Image::Vehicle : Image::Device) + !item.onLine;
    case DeviceNodeKind::Channel:
        break;
    }
    if (item.alarm)
        return Image::CameraAlarm;
    return (item.type == ChannelType::AlarmInput    ? Image::AlarmInput
            : item.type == ChannelType::AlarmOutput ? Image::AlarmOutput
                                                    : Image::Camera) +
           !item.onLine;
}

QVariant DeviceModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    const Item& item = at(index);
    switch (role) {
    case Qt::DisplayRole:
        return text(item);
    case Qt::DecorationRole:
        return images.value(image(item));
    case Qt::CheckStateRole:
        return contents == Contents::Everything || contents == Contents::DevicesToCheck ? item.check
                                                                                        : QVariant();
    case Qt::ForegroundRole:
        if (item.alarm)
            return QColor(Theme::alarmText);
        return item.onLine ? QVariant() : QColor(Theme::offLine);
    case Qt::ToolTipRole:
        return image(item) == Image::VehicleSomewhere ? LoadText(42) : QString();
    default:
        return {};
    }
}

bool DeviceModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != Qt::CheckStateRole || !index.isValid() || !mayCheck(at(index)))
        return false;
    setChecked(itemOf(index), value.value<Qt::CheckState>());
    return true;
}

Qt::ItemFlags DeviceModel::flags(const QModelIndex& index) const
{
    if (!index.isValid())
        return {};
    const Item& item = at(index);
    if (contents == Contents::DevicesToCheck)
        return Qt::ItemIsEnabled | Qt::ItemIsSelectable |
               (mayCheck(item) ? Qt::ItemIsUserCheckable : Qt::NoItemFlags);
    if (contents != Contents::Everything) // recordings are there of what is off line, too
        return Qt::ItemIsEnabled | Qt::ItemIsSelectable |
               (item.kind >= DeviceNodeKind::Device ? Qt::ItemIsDragEnabled : Qt::NoItemFlags);
    const bool isVideo = item.type == ChannelType::Video || item.type == ChannelType::SubStream;
    const bool hasPlace = item.isVehicle || (item.position && isVideo && item.onLine); // to be dropped at
    return Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable |
           (hasPlace ? Qt::ItemIsDragEnabled : Qt::NoItemFlags);
}

QMimeData* DeviceModel::mimeData(const QModelIndexList& indexes) const
{
    return indexes.isEmpty() ? nullptr : dragNode(at(indexes.first()).id);
}

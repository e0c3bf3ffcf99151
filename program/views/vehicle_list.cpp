#include "program/views/vehicle_list.h"

#include <cmath>

#include "program/controls/skin.h"
#include "program/controls/sort_key.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/state/fleet_state.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
/// Cells of carlist.bmp.
namespace Image {
enum : int
{
    OffLine = 7,
    OnLine = 8,
    Alarm = 10
};
}
} // namespace

QString headingText(float degrees)
{
    constexpr quint32 north = 81;
    if (!(degrees >= 0 && degrees <= 360))
        return LoadText(north);
    return LoadText(north + quint32(std::lround(degrees / 45)) % 8);
}

QString addressText(const GIS_CAR_PIN& vehicle)
{
    return vehicle.address.isEmpty() && !vehicle.address.isNull() ? LoadText(41) : vehicle.address;
}

VehicleList::VehicleList() : images(LoadSkinIcons(u"carlist.bmp"_s, 18)) {}

void VehicleList::setHeadings(const QString& headings, bool addresses)
{
    beginResetModel();
    columns = readListColumns(headings);
    hasAddresses = addresses;
    endResetModel();
}

void VehicleList::set(const std::vector<GIS_CAR_PIN>& pins)
{
    beginResetModel();
    rows.clear();
    byId.clear();
    for (const GIS_CAR_PIN& pin : pins) {
        const DeviceId id = pin.gps.PUID.device();
        byId[id] = int(rows.size());
        rows.push_back({id, pin});
    }
    endResetModel();
    setSortedBy(-1);
}

void VehicleList::update(const GIS_CAR_PIN& pin)
{
    const DeviceId id = pin.gps.PUID.device();
    const auto [found, isNew] = byId.try_emplace(id, int(rows.size()));
    if (isNew) {
        beginInsertRows({}, int(rows.size()), int(rows.size()));
        rows.push_back({id, pin});
        endInsertRows();
        checkOrder(rowCount() - 1);
    } else {
        rows[size_t(found->second)].pin = pin;
        changed(found->second);
    }
}

void VehicleList::setOnLine(const DeviceId& vehicle, bool onLine)
{
    if (const QModelIndex index = find(vehicle); index.isValid()) {
        rows[size_t(index.row())].pin.state = onLine ? CarState::OnLine : CarState::OffLine;
        changed(index.row());
    }
}

void VehicleList::setAllOffLine()
{
    for (Row& row : rows) {
        row.pin.state = CarState::OffLine;
        row.alarm = false;
    }
    if (!rows.empty())
        emit dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
}

void VehicleList::setAlarm(const DeviceId& vehicle, bool alarm)
{
    if (const QModelIndex index = find(vehicle); index.isValid()) {
        rows[size_t(index.row())].alarm = alarm;
        changed(index.row());
    }
}

QModelIndex VehicleList::find(const DeviceId& vehicle) const
{
    const auto found = byId.find(vehicle.device());
    return found == byId.end() ? QModelIndex() : index(found->second, 0);
}

void VehicleList::changed(int row)
{
    emit dataChanged(index(row, 0), index(row, columnCount() - 1));
    checkOrder(row);
}

/// Whether a row still stands right between its neighbours.
void VehicleList::checkOrder(int row)
{
    if (sortedBy < 0)
        return;
    const auto key = [this](int its) { return SortKey(text(its, field(sortedBy))); };
    const auto isBefore = [&](int one, int other) {
        return sortOrder == Qt::AscendingOrder ? key(one) < key(other) : key(other) < key(one);
    };
    if ((row > 0 && isBefore(row, row - 1)) || (row + 1 < rowCount() && isBefore(row + 1, row)))
        setSortedBy(-1);
}

void VehicleList::setSortedBy(int column)
{
    sortedBy = column;
    emit sortedChanged(sortedBy >= 0);
}

// --- For other lists ---

VehicleList::SearchRow VehicleList::searchRow(int row) const
{
    SearchRow shown{rows[size_t(row)].id, {}};
    for (int column = Name; column < columnCount(); ++column) {
        if (!hasAddresses || field(column) != Position)
            shown.texts.append(text(row, field(column)));
    }
    return shown;
}

std::vector<VehicleList::SearchRow>
VehicleList::FillVehicleList(const std::vector<VideoRequest>& vehicles) const
{
    std::vector<SearchRow> found;
    for (const VideoRequest& vehicle : vehicles) {
        const QModelIndex index = find(vehicle.PUID);
        found.push_back(index.isValid() ? searchRow(index.row())
                                        : SearchRow{vehicle.PUID.device(), {vehicle.PUName}});
    }
    return found;
}

std::vector<VehicleList::SearchRow>
VehicleList::search(const std::function<bool(const PuGpsInfo_t& place)>& isMeant) const
{
    std::vector<SearchRow> found;
    for (int row = 0; row < rowCount(); ++row) {
        if (const PuGpsInfo_t& place = rows[size_t(row)].pin.gps; place.time != 0 && isMeant(place))
            found.push_back(searchRow(row));
    }
    return found;
}

std::array<QString, 3> VehicleList::GetVehicleLockText(const DeviceId& vehicle) const
{
    const QModelIndex index = find(vehicle);
    if (!index.isValid())
        return {};
    return {text(index.row(), Driver), text(index.row(), Phone), text(index.row(), Plate)};
}

// --- What views ask ---

int VehicleList::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(rows.size());
}

int VehicleList::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(columns.size());
}

VehicleList::Field VehicleList::field(int column) const
{
    return Field(column + (!hasAddresses && column >= Address));
}

int VehicleList::alignment(Field field)
{
    return columnAlignment(field == Number || field == Speed || field == Mileage);
}

QString VehicleList::text(int row, Field field) const
{
    const GIS_CAR_PIN& pin = rows[size_t(row)].pin;
    const bool isPlaced = pin.gps.time != 0;
    switch (field) {
    case Number:
        return QString::number(row + 1);
    case State:
        return LoadText(rows[size_t(row)].alarm ? 93 : rows[size_t(row)].isOnLine() ? 460 : 257);
    case Name:
        return pin.label;
    case Organisation:
        return pin.base.AreaName;
    case Position:
        return isPlaced ? positionText(pin.gps) : QString();
    case Address:
        return isPlaced ? addressText(pin) : QString();
    case Heading:
        return isPlaced ? headingText(pin.gps.heading) : QString();
    case Speed:
        return isPlaced ? QString::number(pin.gps.speed, 'f', 1) : QString();
    case Mileage:
        return isPlaced ? QString::number(pin.gps.mileage / 1000.0, 'f', 3) : QString();
    case Driver:
        return pin.base.driver;
    case Phone:
        return pin.base.telephone;
    case Plate:
        return pin.base.plate;
    case Time:
        return isPlaced ? PlatformTime::format(PlatformTime::fromMicroseconds(pin.gps.time)) : QString();
    }
    return {};
}

QVariant VehicleList::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    const Row& row = rows[size_t(index.row())];
    const Field shown = field(index.column());
    switch (role) {
    case Qt::DisplayRole:
        return shown == State ? QString() : text(index.row(), shown); // it has a picture
    case Qt::AccessibleTextRole:
    case Qt::ToolTipRole:
        return shown == State ? text(index.row(), shown) : QVariant();
    case Qt::DecorationRole:
        if (shown != State)
            return {};
        return images.value(row.alarm ? Image::Alarm : row.isOnLine() ? Image::OnLine : Image::OffLine);
    case Qt::ForegroundRole:
        if (row.alarm)
            return QColor(Theme::alarmText);
        return row.isOnLine() ? QVariant() : QColor(Theme::offLine);
    case Qt::TextAlignmentRole:
        return alignment(shown);
    default:
        return {};
    }
}

QVariant VehicleList::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Vertical)
        return {};
    if (role == Qt::TextAlignmentRole)
        return alignment(field(section));
    return role == Qt::DisplayRole ? columns[size_t(section)].title : QVariant();
}

void VehicleList::sort(int column, Qt::SortOrder order)
{
    if (column <= Number)
        return setSortedBy(-1);
    std::vector<std::pair<SortKey, int>> keys;
    for (int row = 0; row < rowCount(); ++row)
        keys.emplace_back(SortKey(text(row, field(column))), row);
    std::ranges::stable_sort(keys, [order](const auto& one, const auto& other) {
        return order == Qt::AscendingOrder ? one.first < other.first : other.first < one.first;
    });

    emit layoutAboutToBeChanged();
    const QModelIndexList before = persistentIndexList();
    std::vector<DeviceId> ids;
    for (const QModelIndex& index : before)
        ids.push_back(rows[size_t(index.row())].id);
    std::vector<Row> sorted;
    for (const auto& [key, row] : keys)
        sorted.push_back(std::move(rows[size_t(row)]));
    rows = std::move(sorted);
    for (size_t row = 0; row < rows.size(); ++row)
        byId[rows[row].id] = int(row);
    QModelIndexList after;
    for (qsizetype i = 0; i < before.size(); ++i)
        after.append(index(byId.at(ids[size_t(i)]), before[i].column()));
    changePersistentIndexList(before, after);
    emit layoutChanged();
    sortOrder = order;
    setSortedBy(column);
}

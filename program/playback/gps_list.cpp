#include "program/playback/gps_list.h"

#include "program/state/fleet_state.h"
#include "program/views/vehicle_list.h"
#include "support/base/time.h"

namespace {
constexpr qint64 second = 1'000'000;
}

GpsList::GpsList(TrackAddresses::Find find) : track(std::move(find))
{
    connect(&track, &TrackAddresses::found, this,
            [this](int first, int last) { emit dataChanged(index(first, Address), index(last, Address)); });
}

void GpsList::setHeadings(const QString& headings)
{
    beginResetModel();
    columns = readListColumns(headings);
    endResetModel();
}

void GpsList::add(const std::vector<PuGpsInfo_t>& more)
{
    if (more.empty())
        return;
    std::vector<TrackAddresses::Position> places;
    for (const PuGpsInfo_t& position : more)
        places.push_back({position.time, position.signedLng(), position.signedLat(), position.isValid()});
    beginInsertRows({}, int(positions.size()), int(positions.size() + more.size()) - 1);
    positions.insert(positions.end(), more.begin(), more.end());
    findOrder(positions.size() - more.size());
    track.add(places);
    endInsertRows();
}

void GpsList::findOrder(size_t firstNew)
{
    const auto timeOf = [this](int row) { return positions[size_t(row)].time; };
    for (size_t row = firstNew; row < positions.size(); ++row) {
        const auto place = std::ranges::upper_bound(runEnds, positions[row].time, {}, timeOf);
        before.push_back(place == runEnds.begin() ? -1 : *(place - 1));
        if (place == runEnds.end())
            runEnds.push_back(int(row));
        else
            *place = int(row);
    }
    inOrder.resize(runEnds.size());
    int row = runEnds.back();
    for (auto place = inOrder.rbegin(); place != inOrder.rend(); ++place)
        row = before[size_t(*place = row)];
}

void GpsList::clear()
{
    beginResetModel();
    positions.clear();
    inOrder.clear();
    runEnds.clear();
    before.clear();
    track.clear();
    endResetModel();
}

int GpsList::rowAt(const QDateTime& time) const
{
    const qint64 end = (PlatformTime::toMicroseconds(time) / second + 1) * second;
    const auto after =
        std::ranges::lower_bound(inOrder, end, {}, [this](int row) { return positions[size_t(row)].time; });
    return after == inOrder.begin() ? -1 : *(after - 1);
}

QDateTime GpsList::time(int row) const
{
    return PlatformTime::fromMicroseconds(positions.at(size_t(row)).time);
}

int GpsList::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(positions.size());
}

int GpsList::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(columns.size());
}

QString GpsList::text(int row, Field field) const
{
    const PuGpsInfo_t& position = positions[size_t(row)];
    switch (field) {
    case Number:
        return QString::number(row + 1);
    case Time:
        return PlatformTime::format(time(row));
    case Heading:
        return headingText(position.heading);
    case Speed:
        return QString::number(position.speed, 'f', 2);
    case Place:
        return positionText(position);
    case Mileage:
        return QString::number(position.mileage / 1000.0, 'f', 3);
    case Address:
        return track.address(row);
    }
    return {};
}

int GpsList::alignment(Field field)
{
    return columnAlignment(field == Number || field == Speed || field == Mileage);
}

QVariant GpsList::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    const Field field = Field(index.column());
    if (role == Qt::DisplayRole)
        return text(index.row(), field);
    return role == Qt::TextAlignmentRole ? alignment(field) : QVariant();
}

QVariant GpsList::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal)
        return {};
    if (role == Qt::TextAlignmentRole)
        return alignment(Field(section));
    return role == Qt::DisplayRole ? columns[size_t(section)].title : QVariant();
}

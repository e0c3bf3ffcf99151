/*
 * Serves a growing list of track positions as a flat table. add() stores a step in kilometres and
 * a position for each row, so steps and track keep the same length and share the row number. The
 * text of a cell is made on demand from the two, and addresses that are found later refresh their
 * cells.
 */
#include "program/fleet/fuel_samples.h"

#include "program/state/fleet_state.h"
#include "support/base/time.h"

namespace {
QString coordinates(const TrackAddresses::Position& place)
{
    PuGpsInfo_t gps;
    // The signed degrees become a size and a letter: -10.5 gives 10.5 and 'W', while 0 counts as
    // east or north.
    gps.lng = std::abs(place.lng);
    gps.lat = std::abs(place.lat);
    gps.lngDir = place.lng < 0 ? 'W' : 'E';
    gps.latDir = place.lat < 0 ? 'S' : 'N';
    gps.status = place.isValid ? 'A' : 'V';
    return positionText(gps);
}
} // namespace

FuelSamples::FuelSamples(TrackAddresses::Find find) : track(std::move(find))
{
    // Redraws just the place cells of the rows whose addresses came.
    connect(&track, &TrackAddresses::found, this,
            [this](int first, int last) { emit dataChanged(index(first, Place), index(last, Place)); });
}

void FuelSamples::setHeadings(const QString& headings, bool withAddresses)
{
    // A full reset, because the number of columns may change with the headings.
    beginResetModel();
    columns = readListColumns(headings);
    hasAddresses = withAddresses;
    endResetModel();
}

void FuelSamples::add(const std::vector<PuGpsInfo_t>& more)
{
    // Without rows the range below would end before it starts, which Qt does not allow.
    if (more.empty())
        return;
    std::vector<TrackAddresses::Position> places;
    // The last row is included: 5 more after 10 rows are rows 10 to 14.
    beginInsertRows({}, int(steps.size()), int(steps.size() + more.size()) - 1);
    for (const PuGpsInfo_t& position : more) {
        // A position that does not count still gets a row, with a step of 0. The total comes from
        // mileage, not from these rounded steps.
        steps.push_back(float(mileage.add(position)));
        places.push_back({position.time, position.signedLng(), position.signedLat(), HasPlace(position)});
    }
    // Before endInsertRows(), as views may ask for the new rows from then on.
    track.add(places);
    endInsertRows();
}

void FuelSamples::clear()
{
    beginResetModel();
    steps.clear();
    // Forgets the last position too, so the next drive does not begin with a jump from this one.
    mileage = {};
    track.clear();
    endResetModel();
}

int FuelSamples::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(steps.size());
}

int FuelSamples::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(columns.size());
}

QString FuelSamples::text(int row, Field field) const
{
    const TrackAddresses::Position& position = track.positions()[size_t(row)];
    switch (field) {
    case Number:
        return QString::number(row + 1);
    case Time: {
        // Added so that seconds are rounded once the fraction is dropped: 12.6 s becomes 13.1 s.
        constexpr qint64 halfSecond = 500'000;
        return PlatformTime::format(PlatformTime::fromMicroseconds(position.time + halfSecond));
    }
    case Distance:
        return QString::number(steps[size_t(row)], 'f', 2);
    case Place:
        return hasAddresses ? track.address(row) : coordinates(position);
    }
    return {};
}

int FuelSamples::alignment(Field field)
{
    return columnAlignment(field == Number || field == Distance);
}

QVariant FuelSamples::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    const auto field = Field(index.column());
    if (role == Qt::DisplayRole)
        return text(index.row(), field);
    return role == Qt::TextAlignmentRole ? alignment(field) : QVariant();
}

QVariant FuelSamples::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal)
        return {};
    if (role == Qt::TextAlignmentRole)
        return alignment(Field(section));
    return role == Qt::DisplayRole ? columns[size_t(section)].title : QVariant();
}

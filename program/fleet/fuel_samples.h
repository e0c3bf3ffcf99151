#pragma once

#include <QAbstractTableModel>

#include "program/controls/sort_list.h"
#include "program/fleet/mileage.h"
#include "program/state/track_addresses.h"

/// The recorded positions of a drive, each with the way since the one before,
/// and with its address once that was looked up.
class FuelSamples : public QAbstractTableModel
{
    Q_OBJECT

public:
    explicit FuelSamples(TrackAddresses::Find find);

    /// Number, time, distance, place. Without addresses, places are told by their
    /// coordinates.
    void setHeadings(const QString& headings, bool withAddresses);
    const std::vector<ListColumn>& headings() const { return columns; }

    /// More of the drive, in the order of time.
    void add(const std::vector<PuGpsInfo_t>& more);
    void clear();
    double km() const { return mileage.total(); }
    TrackAddresses& addresses() { return track; }

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    enum Field
    {
        Number,
        Time,
        Distance,
        Place
    };
    static int alignment(Field field);
    QString text(int row, Field field) const;

    std::vector<ListColumn> columns;
    bool hasAddresses = true;
    std::vector<float> steps; ///< km, one for each position
    Mileage mileage;
    TrackAddresses track; ///< the positions
};

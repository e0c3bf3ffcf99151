#pragma once

#include <QAbstractTableModel>

#include "program/controls/sort_list.h"
#include "program/state/track_addresses.h"
#include "support/records/gps_info.h"

/// The positions of the drive that is played, each with its address once that was looked up.
class GpsList : public QAbstractTableModel
{
    Q_OBJECT

public:
    explicit GpsList(TrackAddresses::Find find);

    /// Columns as the language file has them, text 1500.
    void setHeadings(const QString& headings);
    const std::vector<ListColumn>& headings() const { return columns; }

    /// More of the drive, in the order of time.
    void add(const std::vector<PuGpsInfo_t>& more);
    void clear();
    /// The last position that is not after this second; -1 when all are. Positions whose clock was wrong do
    /// not count.
    int rowAt(const QDateTime& time) const;
    QDateTime time(int row) const;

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
        Heading,
        Speed,
        Place,
        Mileage,
        Address
    };
    static int alignment(Field field);
    QString text(int row, Field field) const;
    void findOrder(size_t firstNew);

    std::vector<ListColumn> columns;
    std::vector<PuGpsInfo_t> positions;
    std::vector<int> inOrder; ///< rows of the longest run of times that never go back: the others are wrong
    std::vector<int> runEnds; ///< for each length of a run, the row with the earliest time that ends one
    std::vector<int> before;  ///< for each row the one before it in its run; -1 for none
    TrackAddresses track;
};

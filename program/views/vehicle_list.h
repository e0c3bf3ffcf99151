#pragma once

#include <array>
#include <functional>
#include <unordered_map>
#include <vector>

#include <QAbstractTableModel>
#include <QIcon>

#include "program/controls/sort_list.h"
#include "support/records/car_pin.h"
#include "support/records/device_node.h"

/// One of the eight directions of the compass.
QString headingText(float degrees);
/// Where a vehicle is; nothing as long as that is being looked up.
QString addressText(const GIS_CAR_PIN& vehicle);

/// The vehicles below the live page, each with what it last told. A click on a heading sorts them once;
/// vehicles that come later stand at the end.
class VehicleList : public QAbstractTableModel
{
    Q_OBJECT

public:
    VehicleList();

    /// Columns as the language file has them: text 69, or 116 without addresses.
    void setHeadings(const QString& headings, bool addresses);
    const std::vector<ListColumn>& headings() const { return columns; }

    /// Lists these instead of those before. Of some nothing but the name may be known.
    void set(const std::vector<GIS_CAR_PIN>& pins);
    /// What a vehicle tells now. Lists it when it is new.
    void update(const GIS_CAR_PIN& pin);
    void setOnLine(const DeviceId& vehicle, bool onLine);
    void setAllOffLine();
    void setAlarm(const DeviceId& vehicle, bool alarm);

    /// A vehicle with what lists of vehicles show of it: text 1072 without the number.
    struct SearchRow
    {
        DeviceId vehicle;
        QStringList texts;
    };
    /// The rows of these vehicles. Of one that is not listed only its name is known.
    std::vector<SearchRow> FillVehicleList(const std::vector<VideoRequest>& vehicles) const;
    /// Those whose last place is one of these.
    std::vector<SearchRow> search(const std::function<bool(const PuGpsInfo_t& place)>& isMeant) const;
    /// Driver, telephone and plate.
    std::array<QString, 3> GetVehicleLockText(const DeviceId& vehicle) const;

    QModelIndex find(const DeviceId& vehicle) const;
    const DeviceId& vehicle(const QModelIndex& index) const { return rows.at(size_t(index.row())).id; }

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    void sort(int column, Qt::SortOrder order) override;

signals:
    /// A heading has sorted them, or what they told since has put an end to that order.
    void sortedChanged(bool sorted);

private:
    enum Field
    {
        Number,
        State,
        Name,
        Organisation,
        Position,
        Address,
        Heading,
        Speed,
        Mileage,
        Driver,
        Phone,
        Plate,
        Time
    };
    struct Row
    {
        DeviceId id;
        GIS_CAR_PIN pin;
        bool alarm = false;

        bool isOnLine() const { return pin.state != CarState::OffLine; }
    };
    Field field(int column) const;
    static int alignment(Field field);
    QString text(int row, Field field) const;
    SearchRow searchRow(int row) const;
    void changed(int row);
    void checkOrder(int row);
    void setSortedBy(int column);

    const QList<QIcon> images;
    std::vector<ListColumn> columns;
    bool hasAddresses = true;
    std::vector<Row> rows;
    std::unordered_map<DeviceId, int> byId;
    int sortedBy = -1; ///< the column; -1 when they have no order
    Qt::SortOrder sortOrder = Qt::AscendingOrder;
};

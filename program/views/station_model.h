#pragma once

#include <unordered_map>

#include <QAbstractItemModel>
#include <QIcon>

#include "program/state/station_tree.h"

/// The platform's petrol stations for a view, below the domains and areas that they lie in: areas first, each
/// by the initials of its name. It follows the station list by itself.
///
/// With check boxes, what is checked takes along what is below it, and stays so when the stations change.
class StationModel : public QAbstractItemModel
{
    Q_OBJECT

public:
    StationModel(const CManageStationList& stations, const StationTree& tree, bool hasChecks = false);

    /// A domain, area or station; null for no item.
    const StationNode* node(const QModelIndex& index) const;
    /// Names an item also after the stations were loaded anew.
    QString id(const QModelIndex& index) const;
    QModelIndex find(const QString& id) const;
    /// Everything whose name contains the text, at most so many.
    QModelIndexList search(const QString& text, int most) const;

    struct Row
    {
        QString place; ///< the area, or else the domain, that it lies in
        GIS_FIXED_POINT station;
    };
    /// The stations in use below an item: area after area, each by code.
    std::vector<Row> stationsBelow(const QModelIndex& index) const;

    /// The codes of those that are checked, in the order of the tree.
    std::vector<QString> checked() const;
    /// Checks these and no others. Those that are not known yet follow when they come.
    void setChecked(const std::vector<QString>& codes);

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& child) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& = {}) const override { return 1; }
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

private:
    struct Item
    {
        StationNode node;
        QString name;
        int parent = 0;
        int row = 0; ///< among the parent's children
        std::vector<int> children;
        Qt::CheckState check = Qt::Unchecked;
    };
    void rebuild();
    void sortAll();
    void checkOnly(const std::vector<QString>& codes);
    void updateChecks();
    template <typename Visit>
    void visitBelow(int item, Visit visit) const;

    const Item& at(const QModelIndex& index) const { return items[index.isValid() ? index.internalId() : 0]; }
    QModelIndex indexOf(int item) const;

    const CManageStationList& stations;
    const bool hasChecks;
    const QList<QIcon> images;
    std::vector<Item> items; ///< parents before children; the first one holds the top and is not shown
    std::unordered_map<QString, int> byId;
    std::vector<QString> awaited; ///< codes to be checked that no item has
};

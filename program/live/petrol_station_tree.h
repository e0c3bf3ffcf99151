#pragma once

#include "program/views/station_tree_view.h"
#include "program/views/tree_search.h"

class CGasStaion;

/// The petrol stations in the left pane of the live page. A click on one shows it on the map.
class CPetrolStationTree : public StationTreeView
{
    Q_OBJECT

public:
    explicit CPetrolStationTree(CDunmarrowApp& app);

    /// For a search above it.
    TreeSearch::Tree searched();
    /// Closes the window that lists the stations.
    void CloseList();

signals:
    /// The map is to show a station; at its own level, or at the present one.
    void locate(const GIS_FIXED_POINT& station, bool ownLevel);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void onClicked(const QModelIndex& index, bool twice);
    void ShowStationDialog(const QModelIndex& index);

    CGasStaion* dialog = nullptr;
};

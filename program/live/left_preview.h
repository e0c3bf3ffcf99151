#pragma once

#include "program/controls/cu_dialog.h"
#include "program/live/device_tree_ctrl.h"
#include "program/live/petrol_station_tree.h"

class CPngButton;
class QStackedWidget;

/// The pane left of the live windows: the device tree or the petrol stations, each with its search, and the
/// pad for moving cameras.
class CLeftPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CLeftPreview(CDunmarrowApp& app);

    CDeviceTreeCtrl& tree() { return *devices; }
    CPetrolStationTree& stationTree() { return *stations; }

    void ReloadTexts() override;
    void ResetContent() override;
    bool PreTranslateMessage(QKeyEvent* key) override;

private:
    struct Tab
    {
        CPngButton* button;
        quint32 text;
        QWidget* page; ///< null while it is still to come
    };
    QWidget* makeTabs(const std::vector<Tab>& row);
    QWidget* makePage(TreeSearch* search, QWidget* tree);
    void choose(QWidget* page);

    CDunmarrowApp& app;
    CDeviceTreeCtrl* devices;
    CPetrolStationTree* stations;
    std::vector<TreeSearch*> searches;
    QStackedWidget* pages;
    std::vector<Tab> tabs;
};

#pragma once

#include "program/controls/cu_dialog.h"
#include "program/live/camera_pane.h"
#include "program/live/device_tree_ctrl.h"
#include "program/live/petrol_station_tree.h"
#include "program/live/project_tree.h"

class CPngButton;
class QStackedWidget;

/// The pane left of the live windows: the device tree, the preview plans or the petrol stations, and what can
/// be done with a camera.
class CLeftPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CLeftPreview(CDunmarrowApp& app);

    CDeviceTreeCtrl& tree() { return *devices; }
    CProjectTree& plans() { return *planTree; }
    CameraPane& camera() { return *cameraPane; }
    CPetrolStationTree& stationTree() { return *stations; }

    void ReloadTexts() override;
    void ResetContent() override;
    bool PreTranslateMessage(QKeyEvent* key) override;

private:
    struct Tab
    {
        CPngButton* button;
        quint32 text;
        QWidget* page;
    };
    QWidget* makeTabs(const std::vector<Tab>& row);
    QWidget* makePage(TreeSearch* search, QWidget* tree);
    void choose(QWidget* page);

    CDunmarrowApp& app;
    CDeviceTreeCtrl* devices;
    CProjectTree* planTree;
    CPetrolStationTree* stations;
    std::vector<TreeSearch*> searches;
    QStackedWidget* pages;
    std::vector<Tab> tabs;
    CameraPane* cameraPane;
};

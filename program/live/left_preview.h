#pragma once

#include "program/controls/cu_dialog.h"
#include "program/live/camera_pane.h"
#include "program/live/device_tree_ctrl.h"
#include "program/live/project_tree.h"

class CPngButton;
class DeviceSearch;

/// The pane left of the live windows: the device tree with its search or the preview
/// plans, and what can be done with a camera.
class CLeftPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CLeftPreview(CDunmarrowApp& app);

    CDeviceTreeCtrl& tree() { return *devices; }
    CProjectTree& plans() { return *planTree; }
    CameraPane& camera() { return *cameraPane; }

    void ReloadTexts() override;
    void ResetContent() override;
    bool PreTranslateMessage(QKeyEvent* key) override;

private:
    struct Tab
    {
        CPngButton* button;
        quint32 text;
    };
    void choose(QWidget* tree);
    QWidget* makeTabs(std::initializer_list<std::pair<const char*, quint32>> descriptions);

    CDunmarrowApp& app;
    std::vector<Tab> tabs;
    CDeviceTreeCtrl* devices;
    DeviceSearch* search;
    CProjectTree* planTree;
    CameraPane* cameraPane;
};

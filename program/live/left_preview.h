#pragma once

#include "program/controls/cu_dialog.h"
#include "program/live/device_tree_ctrl.h"

class CPngButton;
class DeviceSearch;

/// The pane left of the live windows: the device tree with its search, and the pad for moving cameras.
class CLeftPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CLeftPreview(CDunmarrowApp& app);

    CDeviceTreeCtrl& tree() { return *devices; }

    void ReloadTexts() override;
    void ResetContent() override;
    bool PreTranslateMessage(QKeyEvent* key) override;

private:
    struct Tab
    {
        CPngButton* button;
        quint32 text;
    };
    QWidget* makeTabs(std::initializer_list<std::pair<const char*, quint32>> descriptions);

    CDunmarrowApp& app;
    std::vector<Tab> tabs;
    CDeviceTreeCtrl* devices;
    DeviceSearch* search;
};

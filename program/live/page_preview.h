#pragma once

#include "program/live/bottom_preview.h"
#include "program/live/child_preview.h"
#include "program/live/left_preview.h"
#include "program/live/tree_blinker.h"
#include "program/live/vehicle_windows.h"
#include "program/views/left_splitter.h"
#include "program/views/page.h"

class CVehicleRoutingTable;

/// The live page: the device tree at the left, live windows and map beside it, lists below.
class CPagePreview : public CPage
{
    Q_OBJECT

public:
    explicit CPagePreview(CDunmarrowApp& app);

    CLeftPreview& left() { return *leftPane; }
    CChildPreview& middle() { return *frame; }
    CBottomPreview& bottom() { return *bottomPane; }
    /// Shows the vehicles that wait to be unsealed, or hides them.
    void ToggleLockControl() { windows->lockControl().toggle(); }

    bool HasOpenVideo() const override { return frame->grid().HasIdleVideo(); }
    void StopAllVideo() override { frame->grid().StopIdleVideo(); }
    void ClosePage() override;
    void SetFullView(bool full) override;
    void OnShowPage(bool shown) override;
    void ResetContent() override;

signals:
    /// So many vehicles wait to be unsealed now.
    void unsealingAwaited(int vehicles);

private:
    void connectTree();
    void connectMap();
    void connectAlarms();
    void connectPlans();
    void connectStations();
    void RefreshVehicleFixes();

    CDunmarrowApp& app;
    CLeftPreview* leftPane;
    CDlgLeftSplliter* splitter;
    CChildPreview* frame;
    CBottomPreview* bottomPane;
    CVehicleRoutingTable* stationTable = nullptr; ///< once it was wanted
    VehicleWindows* windows;
    TreeBlinker blinker;
    BackgroundRequest lastPositions;
};

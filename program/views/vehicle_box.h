#pragma once

#include "program/controls/combo_box_ext.h"
#include "program/state/dunmarrow_app.h"

/// Lets the operator choose one of the platform's devices, or all of them. It follows the device list, but
/// never takes away what was chosen or typed.
class VehicleBox : public CComboBoxExt
{
    Q_OBJECT

public:
    explicit VehicleBox(CDunmarrowApp& app, bool offersAll = false);

    bool isAll() const { return offersAll && chosen() == 0; }
    /// The device; nothing when none, or all, are chosen.
    std::optional<VideoRequest> device() const;

    void ReloadTexts();

protected:
    void showEvent(QShowEvent* event) override;

private:
    void FillDeviceCombo();

    CDunmarrowApp& app;
    const bool offersAll;
    QStringList names;
    std::vector<DeviceId> ids; ///< of each entry; empty: all
};

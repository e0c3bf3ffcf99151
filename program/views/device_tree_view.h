#pragma once

#include <QTreeView>

#include "program/state/dunmarrow_app.h"
#include "program/views/device_model.h"
#include "program/views/tree_place.h"

class EmptyNote;

/// A view of the device tree. What is open, selected and in view stays so when the tree is loaded anew.
class DeviceTreeView : public QTreeView
{
    Q_OBJECT

public:
    explicit DeviceTreeView(CDunmarrowApp& app,
                            DeviceModel::Contents contents = DeviceModel::Contents::Everything);

    DeviceModel& devices() { return model; }
    /// Selects a device or channel and brings it into view; one that the tree lacks changes nothing.
    void select(const DeviceId& id);

    void ReloadTexts();

protected:
    virtual void keepPlace() { place.keep(*this, model); }
    virtual void restorePlace() { place.restore(*this, model); }

    CDunmarrowApp& app;
    DeviceModel model;

private:
    EmptyNote* emptyNote;
    TreePlace<DeviceModel> place;
};

#pragma once

#include <QTimer>
#include <QTreeView>

#include "program/state/dunmarrow_app.h"
#include "program/views/device_model.h"
#include "program/views/tree_place.h"

class EmptyNote;

/// A view of the device tree. What is open, selected and in view stays so when the tree is loaded anew.
/// Devices that come and go are put in order once the mouse has left, or has rested for a while.
class DeviceTreeView : public QTreeView
{
    Q_OBJECT

public:
    explicit DeviceTreeView(CDunmarrowApp& app,
                            DeviceModel::Contents contents = DeviceModel::Contents::Everything);

    DeviceModel& devices() { return model; }
    /// Selects a device or channel and brings it into view; one that the tree lacks changes nothing.
    void select(const DeviceId& id);

    /// After the devices were loaded anew: what was checked before is checked, and told of, once more.
    void CheckAgain();

    void ReloadTexts();
    /// The user signed out.
    void ResetContent();

protected:
    bool viewportEvent(QEvent* event) override;
    virtual void keepPlace();
    virtual void restorePlace() { place.restore(*this, model); }
    /// Check boxes change now because the tree was loaded anew, not by the operator.
    bool isCheckingAgain() const { return checkingAgain; }

    CDunmarrowApp& app;
    DeviceModel model;

private:
    void keepChecked(const QModelIndex& parent);

    EmptyNote* emptyNote;
    QTimer* mouseRest = new QTimer(this); ///< runs while the order is held
    TreePlace<DeviceModel> place;
    std::vector<DeviceId> checkedItems; ///< without those below them, until they are checked again
    bool checkingAgain = false;
};

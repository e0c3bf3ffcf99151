#pragma once

#include <functional>

#include "program/controls/cu_dialog.h"
#include "program/state/alarm_project.h"

class QCheckBox;
class QLineEdit;

/// Asks for the name and the reactions of an alarm project.
class CAlarmProj : public CCuDialog
{
    Q_OBJECT

public:
    CAlarmProj(const ALARM_PROJECT& project, QWidget* parent);

    /// The name is to stay as it is.
    void LockName();
    /// Names for which this is true cannot be chosen.
    void refuse(std::function<bool(const QString& name)> isTaken) { isNameTaken = std::move(isTaken); }
    /// As it was confirmed.
    const ALARM_PROJECT& project() const { return edited; }

private:
    void confirm();

    ALARM_PROJECT edited;
    std::function<bool(const QString& name)> isNameTaken;
    QLineEdit* name;
    QCheckBox* onMap;
    QCheckBox* sound;
    QCheckBox* notice;
    QCheckBox* openVideo;
    QCheckBox* record;
    std::array<QCheckBox*, 4> channels;
};

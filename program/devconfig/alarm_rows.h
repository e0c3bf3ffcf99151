#pragma once

#include "netclient/devcontrol/parameter_values.h"
#include "program/devconfig/tick_boxes.h"

/// Rows that pages about alarms have in common.

/// Whether cameras are recorded when something happens, for how long, and which.
class RecordingRows : public QObject
{
    Q_OBJECT

public:
    struct Texts
    {
        quint32 record;
        quint32 delay;
        quint32 allCameras;
    };
    struct Places
    {
        Place<qint64> record;
        Place<qint64> delay;
        Place<qint64> cameras; ///< bit n - 1 for camera n
    };
    /// The cameras are numbers, asked for each time the values are shown.
    RecordingRows(ValueForm& form, const Texts& texts, const Places& places,
                  std::function<std::vector<int>()> cameras);

    void setEnabled(bool enabled);

private:
    void enableRows();

    QCheckBox* record;
    QComboBox* delay;
    TickBoxes* boxes;
    bool isEnabled = true;
};

/// Adds the alarm outputs that are switched when something happens. A device with only one has nothing to
/// choose.
TickBoxes* addAlarmOutputs(ValueForm& form, std::function<int()> count,
                           std::function<AlarmOutputs&()> outputs);

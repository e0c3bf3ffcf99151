#pragma once

#include <array>
#include <optional>
#include <vector>

#include <QString>

/// What the program does when an alarm comes. These are the values of a new project.
struct ALARM_PROJECT
{
    QString ProName;
    bool Locked = false;                                 ///< shows the vehicle on the map
    bool nSound = true;                                  ///< plays the alarm sound
    bool nOpenVideo = false;                             ///< opens the video of the channels below
    bool nRecord = false;                                ///< records them
    std::array<bool, 4> WndShow{true, true, true, true}; ///< channels 1 to 4
    bool nAlarm = false;                                 ///< shows a notice

    /// Channels 1 to 4 as bits.
    int channels() const;

    /// For alarms to which nothing was assigned.
    static ALARM_PROJECT standard();
};

/// The alarm projects and which alarm has which of them (AlarmSet.db).
struct AlarmSet
{
    std::vector<ALARM_PROJECT> projects; ///< the first is the default, never empty
    std::vector<int> assigned; ///< project of each row of AlarmRow; the default where rows are missing
};

/// The rows of the alarm page, in their order.
namespace AlarmRow {
/// Row that stands for an alarm; nothing for alarms that have none.
std::optional<int> of(int alarmKind, int clientMode);
int count(int clientMode);
} // namespace AlarmRow

/// The operator's file, or else the one that the program brings along, or else one default project.
AlarmSet ReadAlarmSet();

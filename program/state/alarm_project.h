#pragma once

#include <array>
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
};

/// The alarm projects, and which alarm has which of them.
struct AlarmSet
{
    std::vector<ALARM_PROJECT> projects; ///< the first is the default
    std::vector<int> assigned; ///< project of each row of the alarm page; missing rows have the default

    /// The project of an alarm (AlarmKind). Alarms without a row show the vehicle and sound.
    ALARM_PROJECT projectOf(int alarmKind, int clientMode) const;
};

/// From the operator's AlarmSet.db, else from the one that the program brings along, else one default
/// project.
AlarmSet ReadAlarmSet();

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

/// A row of the alarm page: an alarm to which a project is given.
struct AlarmRow
{
    int kind;     ///< AlarmKind; some kinds share a row
    quint32 name; ///< number of the text
};
/// The rows that an edition has, in their order.
std::vector<AlarmRow> alarmRows(int clientMode);

/// The alarm projects, and which alarm has which of them.
struct AlarmSet
{
    std::vector<ALARM_PROJECT> projects; ///< the first is the default
    std::vector<int>
        assigned; ///< project of each alarm row; missing rows, and wrong numbers, have the default

    /// The project of an alarm (AlarmKind). Alarms without a row show the vehicle and sound.
    ALARM_PROJECT projectOf(int alarmKind, int clientMode) const;

    int projectOfRow(size_t row) const;
    void assign(size_t row, int project);
    /// Its alarms get the default, which itself cannot be removed.
    void remove(int project);
    /// Whether a new project may not have this name.
    bool isNameTaken(const QString& name) const;
    /// Names must fit into this many bytes of the Chinese code page.
    static constexpr int LongestName = 63;
};

/// From the operator's AlarmSet.db, else from the one that the program brings along, else one default
/// project.
AlarmSet ReadAlarmSet();
/// Writes the operator's AlarmSet.db. On failure the old one stays, and error says why.
bool WriteAlarmSet(const AlarmSet& set, int clientMode, QString* error = nullptr);

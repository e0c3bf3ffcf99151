#pragma once

#include <QString>

#include "support/base/files.h"

/// Edition of the client. Any other number is the ordinary client too.
namespace ClientMode {
enum : int
{
    Ordinary = 1,
    Locks = 3,    ///< with electronic locks and petrol stations
    SingleMap = 4 ///< one language, one map, coordinates instead of addresses
};
} // namespace ClientMode

/// Format of the recordings made here.
enum class RecordFileType
{
    H264 = 1,
    Avi = 2
};

/// Bits of SysConfig::AlarmSound. The sounds of devices going on and off line need both.
enum SoundBit : int
{
    AlarmSoundOn = 1,
    OnLineSoundOn = 2
};

/// The operator's settings. The program holds one; it is read at the start and written at the end.
struct SysConfig
{
    int clientMode = ClientMode::Ordinary;
    int languageIndex = 0; ///< counted from 0

    // Folders, made when they are read.
    QString Capture;     ///< snapshots
    QString Record;      ///< recordings of live video
    QString DownRecord;  ///< downloaded recordings
    QString DownPicture; ///< downloaded pictures
    QString CutRecord;   ///< clips cut from playback
    QString ExportExcel; ///< spreadsheets

    bool ShowCaption = true; ///< of live windows; not written back
    bool RealSize = true;    ///< video keeps its proportions
    int StreamType = 1;      ///< preferred stream: 0 main, 1 sub-stream
    int SwitchMap = 0;       ///< map type, 7 the platform's own map
    bool ShowBottom = true;  ///< lists below the live page
    RecordFileType FileType = RecordFileType::H264;
    bool PreviewVideoText = true; ///< state of the locks over live video
    int AlarmSound = 0;           ///< see SoundBit
    bool AutoCloseVideo = false;  ///< asks before a change of page closes video
    int AutoCloseTime = 3;        ///< minutes after which a window closes its video; 0 never

    bool operator==(const SysConfig&) const = default;
};

/// Reads the settings. Before that, makes them from the template that the program brings along, or takes them
/// over into a newer one.
SysConfig ReadSysConfig(const QString& templatePath = Folders::data() + QStringLiteral("/SysConfig.xml"));
/// False when they could not be written; the old ones stay.
bool WriteSysConfig(const SysConfig& settings, QString* error = nullptr);

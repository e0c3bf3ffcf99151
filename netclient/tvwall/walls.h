#pragma once

#include <vector>

#include "netclient/session/session.h"

/// TV walls, and what runs on them. A wall has monitors, each the display of a decoder and split into
/// windows. A tour shows one camera after the other in a window; a group has steps that fill monitors at
/// once. All of it is kept by the platform, so every client sees and changes the same.
///
/// Answers that hold less than they announce are KestriloResult::UnreadableAnswer. Displays are named by
/// texts of up to 32 characters that begin with the id of their decoder.

// --- What the platform keeps ---

enum class TwConfigKind
{
    Wall = 0,
    Tour = 1,
    Group = 2
};

/// Makes a wall and returns its id.
KESTRILO_EXPORT Answer<QString> GetTVID(LibInstance& instance, const QString& DomainID, const QString& AreaID,
                                        const QString& Name);
/// Makes a tour without steps and returns its id; TourConfigSet gives it steps.
KESTRILO_EXPORT Answer<QString> GetTourID(LibInstance& instance, const QString& DomainID,
                                          const QString& AreaID, const QString& Name, int TourNo,
                                          bool AutoJump);
/// Makes a group and returns its id.
KESTRILO_EXPORT Answer<QString> GetGroupID(LibInstance& instance, const QString& DomainID,
                                           const QString& AreaID, const QString& Name, int GroupNo);
KESTRILO_EXPORT KestriloResult DeleteConfig(LibInstance& instance, TwConfigKind kind, const QString& id);

struct TW_TOUR_STEP
{
    int Inter = 0; ///< seconds
    QString DomainID;
    QString EncoderGUID; ///< the camera; empty for a pause
    QString EncoderName;

    bool operator==(const TW_TOUR_STEP&) const = default;
};

struct TW_TOUR_CONFIG
{
    QString DomainID;
    QString AreaID;
    QString TourID;
    QString Name;
    int TourNo = 0;
    bool AutoJump = false;
    std::vector<TW_TOUR_STEP> StepList;
};

/// Stores a tour with its steps. The platform asks back for them, each for at most the command time-out: the
/// call succeeds once they have been sent. Of a tour that several store at once, one of them stays.
KESTRILO_EXPORT KestriloResult TourConfigSet(LibInstance& instance, const TW_TOUR_CONFIG& tour);
KESTRILO_EXPORT Answer<TW_TOUR_CONFIG> QueryTourConfig(LibInstance& instance, const QString& TourID);

/// A wall, tour or group of an area.
struct TW_LIST_ITEM
{
    QString Name;
    QString ID;
    QString No;
    // Of groups alone:
    QString TVID;
    QString TVName;
    int MonitorCount = 0;
};
KESTRILO_EXPORT Answer<std::vector<TW_LIST_ITEM>> QueryList(LibInstance& instance, TwConfigKind kind,
                                                            const QString& DomainID, const QString& AreaID);

struct TW_MONITOR_INFO
{
    int No = 0;
    int Index = 0;
    int Left = 0; ///< in cells of the wall, as the three after it
    int Top = 0;
    int Right = 0;
    int Bottom = 0;
    QString DisplayName; ///< empty without a decoder, as DisplayGUID
    QString DisplayGUID;
};
struct TW_WALL_CONFIG
{
    int SplitX = 0; ///< cells of the wall
    int SplitY = 0;
    std::vector<TW_MONITOR_INFO> Monitors;
};
KESTRILO_EXPORT Answer<TW_WALL_CONFIG> QueryTWConfig(LibInstance& instance, const QString& TVID);

struct TW_GROUP_STEP
{
    int Inter = 0; ///< seconds
    QString StepID;
};
KESTRILO_EXPORT Answer<std::vector<TW_GROUP_STEP>> QueryGroupConfig(LibInstance& instance,
                                                                    const QString& GroupID);

struct TW_GROUP_WND
{
    int WndNo = 0;
    QString DomainID;
    QString EncoderGUID;
    QString GUName;
};
struct TW_GROUP_MONITOR
{
    int MonitorNo = 0;
    QString WndModeID;
    std::vector<TW_GROUP_WND> Windows;
};
KESTRILO_EXPORT Answer<std::vector<TW_GROUP_MONITOR>> QueryGroupStepInfo(LibInstance& instance,
                                                                         const QString& StepID);

// --- Split modes: how a display is divided into windows ---

struct TW_WND_MODE
{
    QString WndModeID;
    QString WndModeNo;
    QString WndModeName;
};
KESTRILO_EXPORT Answer<std::vector<TW_WND_MODE>> QuerySepScreenMode(LibInstance& instance);

/// A window in the platform's own units.
struct TW_WND_RECT
{
    int Left = 0;
    int Top = 0;
    int Right = 0;
    int Bottom = 0;
};
KESTRILO_EXPORT Answer<std::vector<TW_WND_RECT>> QuerySepScreenInfo(LibInstance& instance,
                                                                    const QString& WndModeID);
KESTRILO_EXPORT KestriloResult SetDisGuidSepMode(LibInstance& instance, const QString& Displayid,
                                                 const QString& WndModeID);

// --- What runs ---

/// Shows a camera in a window. StepRun, TourRun and CHRunStop return a refusal with the platform's own code.
KESTRILO_EXPORT KestriloResult StepRun(LibInstance& instance, const QString& TVID, const QString& EncoderGUID,
                                       const QString& DisplayGUID, const QString& WndModeID, int WindowNo);
KESTRILO_EXPORT KestriloResult TourRun(LibInstance& instance, const QString& TourID, const QString& TVID,
                                       const QString& DisplayGUID, const QString& WndModeID, int WindowNo);
/// Ends what runs in a window.
KESTRILO_EXPORT KestriloResult CHRunStop(LibInstance& instance, const QString& TVID,
                                         const QString& DisplayGUID, const QString& DecoderGUID,
                                         int MonitorNo, int WindowNo);
/// Ends a tour wherever it runs.
KESTRILO_EXPORT KestriloResult TourRunAllStop(LibInstance& instance, const QString& TourID);

enum class GroupAction
{
    Stop = 0,
    Start = 1,
    Pause = 2,
    Resume = 3
};
KESTRILO_EXPORT KestriloResult GroupRun(LibInstance& instance, GroupAction action, const QString& GroupID,
                                        const QString& TVID);
/// Whether a tour or a group runs.
KESTRILO_EXPORT Answer<bool> QueryRunStatus(LibInstance& instance, TwConfigKind kind, const QString& id,
                                            const QString& TVID);

// --- One window of a display ---

/// Clears a window.
KESTRILO_EXPORT KestriloResult TvDisStop(LibInstance& instance, const QString& Displayid, int MonitorNo,
                                         int WindowNo);

enum class TwWindowSize
{
    Restore = 0, ///< from Full
    Full = 1,    ///< fills the display
    Shrink = 2,  ///< from Expand
    Expand = 3   ///< larger
};
KESTRILO_EXPORT KestriloResult TWWindowIsFull(LibInstance& instance, TwWindowSize size,
                                              const QString& Displayid, int MonitorNo, int WindowNo);
/// AudioFlag 1: sound on.
KESTRILO_EXPORT KestriloResult TWAudioPlay(LibInstance& instance, int AudioFlag, const QString& Displayid,
                                           int MonitorNo, int WindowNo);
/// Flag 1: the window keeps its camera.
KESTRILO_EXPORT KestriloResult TWWindowLock(LibInstance& instance, int Flag, const QString& Displayid,
                                            int MonitorNo, int WindowNo);
KESTRILO_EXPORT KestriloResult TWDefaultConnect(LibInstance& instance, const QString& DecoderGuid,
                                                const QString& Displayid, int MonitorNo, int WindowNo);

/// One channel of a window.
struct TW_WINDOW_INFO
{
    int fullscreen = 0; ///< 1 when it is so, as the three after it
    int expand = 0;
    int lock = 0;
    int audioopen = 0;
    int switchtype = 0; ///< 0 a camera, 1 a tour, 2 a group
    int state = 0;      ///< 1 shows pictures
    QString encodername;
};
struct TW_WINDOW_STATE
{
    QString WndModeID;
    std::vector<TW_WINDOW_INFO> Channels;
};
KESTRILO_EXPORT Answer<TW_WINDOW_STATE> GetTWWindowState(LibInstance& instance, const QString& PUID,
                                                         const QString& Displayid, int WindowNo);

// --- Matrices: they switch cameras onto monitors; GUID is the matrix output ---

KESTRILO_EXPORT KestriloResult MatrixStepRun(LibInstance& instance, const QString& PUID, int CameraNo,
                                             int MonitorNo, const QString& GUID);
KESTRILO_EXPORT KestriloResult MatrixTourRun(LibInstance& instance, const QString& PUID, int MonitorNo,
                                             int TourNo, const QString& GUID);
KESTRILO_EXPORT KestriloResult MatrixGroupRun(LibInstance& instance, const QString& PUID, int GroupNo,
                                              const QString& GUID);

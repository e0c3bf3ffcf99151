#pragma once

#include <vector>

#include "netclient/session/session.h"

/// Door access control: door systems have servers, servers have doors, and doors stand in door areas.
/// KestriloResult::Refused tells that the user has no right to ask.

struct DOOR_SYS_INFO
{
    QString DoorSysPUID;
    QString DoorSysID;
    QString DoorSysName;
    int SysMode = 0;
    int HeartFreq = 0;
    bool State = false; ///< on line
};
KESTRILO_EXPORT Answer<std::vector<DOOR_SYS_INFO>> GetDoorSysInfo(LibInstance& instance);

/// A door server, and how its doors are wired to it.
struct DOOR_SERVER_INFO
{
    QString DoorServerID;
    QString DoorServerName;
    QString SysID; ///< its door system
    int AccessMode = 0;
    QString DoorServerAddr;
    int Port = 0;
    int DoorServerType = 0;
    int SubType = 0;
    int Baud = 0;
    int Databit = 0;
    int Stopbit = 0;
    int Verify = 0;
};
KESTRILO_EXPORT Answer<std::vector<DOOR_SERVER_INFO>> GetDoorServerInfo(LibInstance& instance,
                                                                        const QString& doorSysID);

struct DOOR_AREA
{
    QString DoorAreaID;
    QString UpDoorAreaID; ///< the area above
    QString DoorSysID;
    QString DoorAreaName;
};
struct DOOR
{
    QString DoorID;
    QString DoorName;
    QString DoorSysID;
    QString DoorServerID;
    QString DoorAreaID;
    QString DoorIndex;
    int DoorRight = 0; ///< what the user may do with it
};
struct DOOR_AREA_NODES
{
    std::vector<DOOR_AREA> areas;
    std::vector<DOOR> doors;
};
/// The areas and doors below queryID. With queryType 1 the areas alone.
KESTRILO_EXPORT Answer<DOOR_AREA_NODES> GetDoorAreaInfo(LibInstance& instance, const QString& queryID,
                                                        int queryType);

/// A camera that sees a door.
struct DOOR_VIDEO_INFO
{
    QString DoorID;
    QString GUID;
    QString GUName;
    int State = 0;
};
KESTRILO_EXPORT Answer<std::vector<DOOR_VIDEO_INFO>> GetDoorVideoList(LibInstance& instance,
                                                                      const QString& doorID);

/// Has a door server operate one of its doors; the values of operate are the server's.
KESTRILO_EXPORT KestriloResult ControlDoor(LibInstance& instance, const QString& puid,
                                           const DOOR_SERVER_INFO& server, const QString& doorNo,
                                           int operate);

/// Commands to the doors of channelMask (bit n is door n + 1) of one door system. Ok tells that it answered;
/// the value is its own code: 0 when the command was carried out.
KESTRILO_EXPORT Answer<int> DoorRemoteOpen(LibInstance& instance, const QString& domainID,
                                           const QString& puid, int channelMask);
/// The door stays open for everybody.
KESTRILO_EXPORT Answer<int> EnableDoorCriticalPass(LibInstance& instance, const QString& domainID,
                                                   const QString& puid, int channelMask);
KESTRILO_EXPORT Answer<int> DisableDoorCriticalPass(LibInstance& instance, const QString& domainID,
                                                    const QString& puid, int channelMask);
/// The door stays closed for everybody.
KESTRILO_EXPORT Answer<int> EnableDoorCriticalBlock(LibInstance& instance, const QString& domainID,
                                                    const QString& puid, int channelMask);
KESTRILO_EXPORT Answer<int> DisableDoorCriticalBlock(LibInstance& instance, const QString& domainID,
                                                     const QString& puid, int channelMask);

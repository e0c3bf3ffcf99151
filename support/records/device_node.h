#pragma once

#include "support/records/device_id.h"

/// What a user may do with a device or channel: bits of UserRight.
enum class DeviceRight
{
    SetUp = 0x1,
    ChangeSetUp = 0x2,
    Talk = 0x4,
    Alarms = 0x8,
    Playback = 0x10,
    Pictures = 0x20,
    Record = 0x40,
    Steer = 0x80, ///< a camera that can be moved
    Seal = 0x100,
    Unseal = 0x200,
    Sound = 0x400
};

/// GUType: what a channel is. A device itself has 0.
enum class ChannelType
{
    Device = 0,
    Video = 1,
    AlarmInput = 2,
    AlarmOutput = 3,
    Locks = 4,
    Matrix = 5,
    SubStream = 6,
    Position = 91
};

enum class MediaTransport
{
    Udp = 0,
    Tcp = 1
};

/// Names one device or channel wherever the platform is asked for something about it: a stream, a recording,
/// a setting, a lock. Always taken as a copy from the device tree.
struct VideoRequest
{
    QString DomainID;
    int DomainType = 0; ///< 0 the platform's own domain, 1 behind a gateway, 2 another platform
    DeviceId GUID;      ///< the channel; the device's own node ends in "000"
    QString GUName;
    DeviceId PUID; ///< the device alone
    QString PUName;
    ChannelType GUType = ChannelType::Device;
    bool HasDome = false; ///< the camera can be moved
    int UserRight = 0;    ///< see may()
    int Reserve1 = 0;     ///< the user's level among those who may move the camera
    QString WndModeID;
    int PuCategoryGroup = 0;
    int PuCategory = 0; ///< 1 vehicle recorder; 0 and 3 other devices; any other value is not shown in trees
    MediaTransport Transport = MediaTransport::Tcp;
    bool State = false; ///< on line

    bool may(DeviceRight right) const { return UserRight & int(right); }
    bool isVehicle() const { return PuCategory == 1; }
    bool isVideo() const { return GUType == ChannelType::Video || GUType == ChannelType::SubStream; }
};

enum class DeviceNodeKind
{
    Domain = 0,
    Area = 1,
    Device = 2,
    Channel = 3
};

/// A node of the platform's device tree.
struct DEVICE_NODE
{
    DeviceNodeKind kind = DeviceNodeKind::Domain;
    QString DomainName;
    QString DomainID; ///< of a domain: what its children are asked by
    QString AreaName; ///< of a device or channel: the area that it belongs to
    QString AreaID;   ///< of an area: what its children are asked by
    VideoRequest device;
};

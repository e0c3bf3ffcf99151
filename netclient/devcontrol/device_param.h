#pragma once

#include "netclient/devcontrol/parameter_values.h"

/// What a device is.
struct SystemBaseInfo
{
    QString PuID;
    quint8 TvSystem = 0; ///< 0 PAL, else NTSC
    QString DeviceType;
    QString MacAddr;
    QString SoftwareVer;
    QString HardwareVer;
    QString IEVer;
    QString IpAddr;
    int MobilePort = 0;
    int Port = 0;
    int WebPort = 0;

    bool operator==(const SystemBaseInfo&) const = default;
};
KESTRILO_EXPORT Answer<SystemBaseInfo> GetSystemBaseInfoParam(LibInstance& instance,
                                                              const VideoRequest& device);

/// A disk of a recorder. A million units of its sizes are a gigabyte.
struct VxPlat_SoleHddInfo_t
{
    int Id = 0; ///< from 0
    quint32 HddState = 0;
    quint32 HddTotalSize = 0;
    quint32 HddFreeSize = 0;
    quint32 HddFreeRecord = 0; ///< how long it can still record

    bool operator==(const VxPlat_SoleHddInfo_t&) const = default;
};
struct HddParam
{
    quint8 OverWrite = 0;                    ///< what happens when the disks are full
    std::vector<VxPlat_SoleHddInfo_t> disks; ///< read only, at most 16

    bool operator==(const HddParam&) const = default;
    static auto parts(auto& r) { return apart(r.OverWrite); }
};
KESTRILO_EXPORT Answer<HddParam> GetHddParam(LibInstance& instance, const VideoRequest& device,
                                             const std::vector<int>& channels);
KESTRILO_EXPORT KestriloResult SetHddParam(LibInstance& instance, const VideoRequest& device,
                                           const HddParam& param);

/// The serial line through which a device moves a camera.
struct VxPlat_SolePTZSet_t
{
    int channel = 0;
    quint8 Baudrate = 0;
    quint8 Protocol = 0;
    quint8 StopBit = 0;
    quint8 Check = 0;
    quint8 DataBit = 0;
    quint8 EnablePtzCruise = 0;
    quint32 Number = 0; ///< address of the camera on the line

    bool operator==(const VxPlat_SolePTZSet_t&) const = default;
    static auto parts(auto& r)
    {
        return apart(r.Baudrate, r.Protocol, r.StopBit, r.Check, r.DataBit, r.EnablePtzCruise, r.Number);
    }
};
struct PTZParam
{
    std::vector<VxPlat_SolePTZSet_t> channels;

    bool operator==(const PTZParam&) const = default;
    static auto parts(auto& r) { return apart(r.channels); }
};
KESTRILO_EXPORT Answer<PTZParam> GetPTZParam(LibInstance& instance, const VideoRequest& device,
                                             const std::vector<int>& channels);
KESTRILO_EXPORT KestriloResult SetPTZParam(LibInstance& instance, const VideoRequest& device,
                                           const PTZParam& param);

/// When a device restarts by itself.
struct MaintainSet
{
    quint8 automaintain = 0;
    quint8 maintainperiod1 = 0;   ///< 0 daily, 1 weekly, 2 monthly
    quint8 maintainperiod2 = 0;   ///< weekly: the day, 0 to 6; monthly: the day of the month + 6
    std::array<quint8, 4> time{}; ///< hour and minute, then two that belong to the device

    bool operator==(const MaintainSet&) const = default;
    static auto parts(auto& r)
    {
        return apart(r.automaintain, r.maintainperiod1, r.maintainperiod2, std::tie(r.time[0], r.time[1]));
    }
};
KESTRILO_EXPORT Answer<MaintainSet> GetMaintainParam(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetMaintainParam(LibInstance& instance, const VideoRequest& device,
                                                const MaintainSet& maintain);

/// Groups of settings that go back to what the device came with.
struct DefaultSetFlags
{
    bool DisplaySet_flag = false;
    bool RecordSet_flag = false;
    bool NetworkSet_flag = false;
    bool AlarmSet_flag = false;
    bool DeviceSet_flag = false;
    bool SystemSet_flag = false;
    bool AdvanceSet_flag = false;

    bool operator==(const DefaultSetFlags&) const = default;
};
KESTRILO_EXPORT KestriloResult SetDefaultParam(LibInstance& instance, const VideoRequest& device,
                                               const DefaultSetFlags& flags);

/// What a device does when something is wrong with itself.
struct VxPlat_SoleAbnormalSet_t
{
    int Id = 0; ///< what is wrong, as the device counts it
    quint8 Enable = 0;
    quint8 BuzzerMooTime = 0;
    quint8 ShowMessage = 0;
    quint8 SendEmail = 0;
    quint8 AlarmOut = 0;
    quint8 AlarmOutTime = 0;
    AlarmOutputs AlarmOutManager{};

    bool operator==(const VxPlat_SoleAbnormalSet_t&) const = default;
    static auto parts(auto& r)
    {
        return apart(r.Enable, r.BuzzerMooTime, r.ShowMessage, r.SendEmail, r.AlarmOut, r.AlarmOutTime,
                     r.AlarmOutManager);
    }
};
struct AbnormalParam
{
    int AlarmOutNum = 0; ///< read only
    std::vector<VxPlat_SoleAbnormalSet_t> events;

    bool operator==(const AbnormalParam&) const = default;
    static auto parts(auto& r) { return apart(r.events); }
};
KESTRILO_EXPORT Answer<AbnormalParam> GetAbnormalParam(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetAbnormalParam(LibInstance& instance, const VideoRequest& device,
                                                const AbnormalParam& param);

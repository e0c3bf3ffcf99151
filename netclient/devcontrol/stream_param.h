#pragma once

#include "netclient/devcontrol/parameter_values.h"

/// A camera's smaller stream, for networks that carry little.
struct VxPlat_SoleSubStreamSet_t
{
    int channel = 0;
    quint32 SubBitrate = 0;
    quint8 SubVideo = 0;
    quint8 SubResolution = 0;
    quint8 SubFps = 0; ///< frames a second
    quint8 SubAudio = 0;

    bool operator==(const VxPlat_SoleSubStreamSet_t&) const = default;
    static auto parts(auto& r)
    {
        return apart(r.SubBitrate, r.SubVideo, r.SubResolution, r.SubFps, r.SubAudio);
    }
};
struct SubStreamParam
{
    std::vector<VxPlat_SoleSubStreamSet_t> channels;

    bool operator==(const SubStreamParam&) const = default;
    static auto parts(auto& r) { return apart(r.channels); }
};
KESTRILO_EXPORT Answer<SubStreamParam> GetSubStreamParam(LibInstance& instance, const VideoRequest& device,
                                                         const std::vector<int>& channels);
KESTRILO_EXPORT KestriloResult SetSubStreamParam(LibInstance& instance, const VideoRequest& device,
                                                 const SubStreamParam& param);

/// A camera's stream as it is recorded.
struct VxPlat_SoleMainStreamSet_t
{
    int channel = 0;
    quint32 MainBitrate = 0;
    qint8 MainResolution = 0;
    qint8 MainFps = 0; ///< frames a second
    qint8 MainAudio = 0;

    bool operator==(const VxPlat_SoleMainStreamSet_t&) const = default;
    static auto parts(auto& r) { return apart(r.MainBitrate, r.MainResolution, r.MainFps, r.MainAudio); }
};
struct MainStreamParam
{
    quint64 DeviceType = 0; ///< read only, as the next two
    int VideoFormat = 0;    ///< 0 PAL, 1 NTSC
    int TotalFps = 0;       ///< of all cameras together
    std::vector<VxPlat_SoleMainStreamSet_t> channels;

    bool operator==(const MainStreamParam&) const = default;
    static auto parts(auto& r) { return apart(r.channels); }
};
KESTRILO_EXPORT Answer<MainStreamParam> GetMainStreamParam(LibInstance& instance, const VideoRequest& device,
                                                           const std::vector<int>& channels);
KESTRILO_EXPORT KestriloResult SetMainStreamParam(LibInstance& instance, const VideoRequest& device,
                                                  const MainStreamParam& param);

/// Whether a camera is recorded.
struct VxPlat_SoleRecordSet_t
{
    int channel = 0;
    qint8 ChnCloseOrOpen = 0;

    bool operator==(const VxPlat_SoleRecordSet_t&) const = default;
    static auto parts(auto& r) { return apart(r.ChnCloseOrOpen); }
};
struct RecordParam
{
    qint8 PackTime = 0;      ///< length of a file
    qint8 PreRecordTime = 0; ///< what is kept of the time before an alarm
    std::vector<VxPlat_SoleRecordSet_t> channels;

    bool operator==(const RecordParam&) const = default;
    static auto parts(auto& r) { return apart(r.PackTime, r.PreRecordTime, r.channels); }
};
KESTRILO_EXPORT Answer<RecordParam> GetRecordParam(LibInstance& instance, const VideoRequest& device,
                                                   const std::vector<int>& channels);
KESTRILO_EXPORT KestriloResult SetRecordParam(LibInstance& instance, const VideoRequest& device,
                                              const RecordParam& param);

/// Hours of a week: a word for each day, in which bit h stands for the hour from h:00. The eighth word and
/// the bits above 23 belong to the device.
using WeekHours = std::array<quint32, 8>;
/// When a camera is recorded, and why.
struct VxPlat_SoleScheduleSet_t
{
    int channel = 0;
    WeekHours NormalHour{};
    WeekHours MotionHour{};
    WeekHours AlarmHour{};
    WeekHours IntelligentHour{};

    bool operator==(const VxPlat_SoleScheduleSet_t&) const = default;
    static auto parts(auto& r) { return bits(r.NormalHour, r.MotionHour, r.AlarmHour, r.IntelligentHour); }
};
struct ScheduleParam
{
    std::vector<VxPlat_SoleScheduleSet_t> channels;

    bool operator==(const ScheduleParam&) const = default;
    static auto parts(auto& r) { return apart(r.channels); }
};
KESTRILO_EXPORT Answer<ScheduleParam> GetScheduleParam(LibInstance& instance, const VideoRequest& device,
                                                       const std::vector<int>& channels);
KESTRILO_EXPORT KestriloResult SetScheduleParam(LibInstance& instance, const VideoRequest& device,
                                                const ScheduleParam& param);

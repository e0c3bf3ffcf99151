#pragma once

#include "netclient/devcontrol/parameter_values.h"

/// The cells of a picture in which movement counts, 15 in a row: cell (row, column) is bit row * 15 + column,
/// the lowest bit of a byte first.
using MotionGrid = std::array<quint8, 32>;
/// What a device does when something moves before a camera.
struct VxPlat_SoleMotionSet_t
{
    int channel = 0;
    qint8 Sensitivity = 0;
    qint8 ChnSwitch = 0;
    qint8 RecordDelayTime = 0;
    qint8 FullScreen = 0;
    qint8 Record = 0;
    quint32 RecordChannel = 0; ///< bit n - 1 for each camera n that is recorded
    qint8 BuzzerMooTime = 0;
    qint8 ShowMessage = 0;
    qint8 SendEmail = 0;
    qint8 AlarmOut = 0;
    qint8 AlarmOutTime = 0;
    MotionGrid RegionSetting{};
    AlarmOutputs AlarmOutManager{};

    bool operator==(const VxPlat_SoleMotionSet_t&) const = default;
    static auto parts(auto& r)
    {
        return std::tuple_cat(apart(r.Sensitivity, r.ChnSwitch, r.RecordDelayTime, r.FullScreen, r.Record,
                                    r.BuzzerMooTime, r.ShowMessage, r.SendEmail, r.AlarmOut, r.AlarmOutTime,
                                    r.AlarmOutManager),
                              bits(r.RecordChannel, r.RegionSetting));
    }
};
struct MotionParam
{
    int VideoFormat = 0; ///< read only: 0 PAL with 12 rows of cells, 1 NTSC with 10
    int AlarmOutNum = 0; ///< read only
    std::vector<VxPlat_SoleMotionSet_t> channels;

    bool operator==(const MotionParam&) const = default;
    static auto parts(auto& r) { return apart(r.channels); }
};
KESTRILO_EXPORT Answer<MotionParam> GetMotionParam(LibInstance& instance, const VideoRequest& device,
                                                   const std::vector<int>& channels);
KESTRILO_EXPORT KestriloResult SetMotionParam(LibInstance& instance, const VideoRequest& device,
                                              const MotionParam& param);

/// What a device does when one of its alarm inputs reports.
struct VxPlat_SoleIOAlarmSet_t
{
    int channel = 0; ///< number of the input, from 1
    qint8 IoAlarmSet = 0;
    qint8 AlarmOut = 0;
    qint8 AlarmOutTime = 0;
    qint8 BuzzerMooTime = 0;
    quint32 RecordChannel = 0; ///< bit n - 1 for each camera n that is recorded
    qint8 RecordDelayTime = 0;
    qint8 ShowMessage = 0;
    qint8 SendEmail = 0;
    qint8 FullScreen = 0;
    qint8 Record = 0;
    AlarmOutputs AlarmOutManager{};

    bool operator==(const VxPlat_SoleIOAlarmSet_t&) const = default;
    static auto parts(auto& r)
    {
        return std::tuple_cat(apart(r.IoAlarmSet, r.AlarmOut, r.AlarmOutTime, r.BuzzerMooTime,
                                    r.RecordDelayTime, r.ShowMessage, r.SendEmail, r.FullScreen, r.Record,
                                    r.AlarmOutManager),
                              bits(r.RecordChannel));
    }
};
struct IOAlarmParam
{
    int AlarmInNum = 0; ///< read only, as the next
    int AlarmOutNum = 0;
    std::vector<VxPlat_SoleIOAlarmSet_t> channels; ///< the inputs

    bool operator==(const IOAlarmParam&) const = default;
    static auto parts(auto& r) { return apart(r.channels); }
};
KESTRILO_EXPORT Answer<IOAlarmParam> GetIOAlarmParam(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetIOAlarmParam(LibInstance& instance, const VideoRequest& device,
                                               const IOAlarmParam& param);

enum class AIRuleType
{
    Unknown = 0,
    TriWire = 1,  ///< a line, the first two points
    Perimeter = 2 ///< an area of eight points
};
/// What a camera looks for in its picture.
struct AIRuleRecord
{
    struct Point
    {
        int x = 0;
        int y = 0;

        bool operator==(const Point&) const = default;
    };

    int No = 0;
    AIRuleType type = AIRuleType::Unknown;
    std::array<Point, 8> points{};

    bool operator==(const AIRuleRecord&) const = default;
};
/// Fails when the camera has no rule.
KESTRILO_EXPORT Answer<std::vector<AIRuleRecord>> GetAIRule(LibInstance& instance,
                                                            const VideoRequest& camera);

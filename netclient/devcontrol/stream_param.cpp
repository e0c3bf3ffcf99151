#include "netclient/devcontrol/stream_param.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

namespace {
using SubStream = VxPlat_SoleSubStreamSet_t;
constexpr Field<SubStream> subStreamFields[] = {
    {u"SubBitrate", &SubStream::SubBitrate},       {u"SubVideo", &SubStream::SubVideo},
    {u"SubResolution", &SubStream::SubResolution}, {u"SubFps", &SubStream::SubFps},
    {u"SubAudio", &SubStream::SubAudio},
};
constexpr ListFamily<SubStreamParam, SubStream> subStreamFamily{
    .getCommand = "GetSubStreamSet",
    .setCommand = "SetSubStreamSet",
    .age = CommandAge::Older,
    .items = &SubStreamParam::channels,
    .number = &SubStream::channel,
    .itemFields = subStreamFields,
};

using MainStream = VxPlat_SoleMainStreamSet_t;
constexpr Field<MainStreamParam> mainStreamFields[] = {
    {u"DeviceType", &MainStreamParam::DeviceType, ReadOnly},
    {u"VideoFormat", &MainStreamParam::VideoFormat, ReadOnly},
    {u"TotalFps", &MainStreamParam::TotalFps, ReadOnly},
};
constexpr Field<MainStream> mainStreamChannelFields[] = {
    {u"MainBitrate", &MainStream::MainBitrate},
    {u"MainResolution", &MainStream::MainResolution},
    {u"MainFps", &MainStream::MainFps},
    {u"MainAudio", &MainStream::MainAudio},
};
constexpr ListFamily<MainStreamParam, MainStream> mainStreamFamily{
    .getCommand = "GetMainStreamSet",
    .setCommand = "SetMainStreamSet",
    .fields = mainStreamFields,
    .items = &MainStreamParam::channels,
    .number = &MainStream::channel,
    .itemFields = mainStreamChannelFields,
};

using Record = VxPlat_SoleRecordSet_t;
constexpr Field<RecordParam> recordFields[] = {
    {u"PackTime", &RecordParam::PackTime},
    {u"PreRecordTime", &RecordParam::PreRecordTime},
};
constexpr Field<Record> recordChannelFields[] = {{u"ChnCloseOrOpen", &Record::ChnCloseOrOpen}};
constexpr ListFamily<RecordParam, Record> recordFamily{
    .getCommand = "GetRecordSet",
    .setCommand = "SetRecordSet",
    .fields = recordFields,
    .items = &RecordParam::channels,
    .number = &Record::channel,
    .itemFields = recordChannelFields,
};

using Schedule = VxPlat_SoleScheduleSet_t;
constexpr Field<Schedule> scheduleFields[] = {
    {u"NormalHour", &Schedule::NormalHour},
    {u"MotionHour", &Schedule::MotionHour},
    {u"AlarmHour", &Schedule::AlarmHour},
    {u"IntelligentHour", &Schedule::IntelligentHour},
};
constexpr ListFamily<ScheduleParam, Schedule> scheduleFamily{
    .getCommand = "GetScheduleSet",
    .setCommand = "SetScheduleSet",
    .items = &ScheduleParam::channels,
    .number = &Schedule::channel,
    .itemFields = scheduleFields,
};
} // namespace

Answer<SubStreamParam> GetSubStreamParam(LibInstance& instance, const VideoRequest& device,
                                         const std::vector<int>& channels)
{
    return subStreamFamily.get(instance, device, channels);
}

KestriloResult SetSubStreamParam(LibInstance& instance, const VideoRequest& device,
                                 const SubStreamParam& param)
{
    return subStreamFamily.set(instance, device, param);
}

Answer<MainStreamParam> GetMainStreamParam(LibInstance& instance, const VideoRequest& device,
                                           const std::vector<int>& channels)
{
    return mainStreamFamily.get(instance, device, channels);
}

KestriloResult SetMainStreamParam(LibInstance& instance, const VideoRequest& device,
                                  const MainStreamParam& param)
{
    return mainStreamFamily.set(instance, device, param);
}

Answer<RecordParam> GetRecordParam(LibInstance& instance, const VideoRequest& device,
                                   const std::vector<int>& channels)
{
    return recordFamily.get(instance, device, channels);
}

KestriloResult SetRecordParam(LibInstance& instance, const VideoRequest& device, const RecordParam& param)
{
    return recordFamily.set(instance, device, param);
}

Answer<ScheduleParam> GetScheduleParam(LibInstance& instance, const VideoRequest& device,
                                       const std::vector<int>& channels)
{
    return scheduleFamily.get(instance, device, channels);
}

KestriloResult SetScheduleParam(LibInstance& instance, const VideoRequest& device, const ScheduleParam& param)
{
    return scheduleFamily.set(instance, device, param);
}

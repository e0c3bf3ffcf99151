#include "netclient/devcontrol/device_param.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

namespace {
using Info = SystemBaseInfo;
constexpr Field<Info> infoFields[] = {
    {u"PuID", &Info::PuID},       {u"TvSystem", &Info::TvSystem},       {u"DeviceType", &Info::DeviceType},
    {u"MacAddr", &Info::MacAddr}, {u"SoftwareVer", &Info::SoftwareVer}, {u"HardwareVer", &Info::HardwareVer},
    {u"IEVer", &Info::IEVer},     {u"IpAddr", &Info::IpAddr},           {u"MobilePort", &Info::MobilePort},
    {u"Port", &Info::Port},       {u"WebPort", &Info::WebPort},
};

using Disk = VxPlat_SoleHddInfo_t;
constexpr Field<HddParam> hddFields[] = {{u"OverWrite", &HddParam::OverWrite}};
constexpr Field<Disk> diskFields[] = {
    {u"HddState", &Disk::HddState},
    {u"HddFreeRecord", &Disk::HddFreeRecord},
    {u"HddTotalSize", &Disk::HddTotalSize},
    {u"HddFreeSize", &Disk::HddFreeSize},
};
constexpr ListFamily<HddParam, Disk> hddFamily{
    .getCommand = "GetHddSet",
    .age = CommandAge::Older,
    .fields = hddFields,
    .items = &HddParam::disks,
    .number = &Disk::Id,
    .itemFields = diskFields,
    .mayBeEmpty = true,
};

using Ptz = VxPlat_SolePTZSet_t;
constexpr Field<Ptz> ptzFields[] = {
    {u"Baudrate", &Ptz::Baudrate}, {u"Protocol", &Ptz::Protocol}, {u"StopBit", &Ptz::StopBit},
    {u"Check", &Ptz::Check},       {u"DataBit", &Ptz::DataBit},   {u"EnablePtzCruise", &Ptz::EnablePtzCruise},
    {u"Number", &Ptz::Number},
};
constexpr ListFamily<PTZParam, Ptz> ptzFamily{
    .getCommand = "GetPTZSet",
    .setCommand = "SetPTZSet",
    .age = CommandAge::Older,
    .items = &PTZParam::channels,
    .number = &Ptz::channel,
    .itemFields = ptzFields,
};

constexpr Field<MaintainSet> maintainFields[] = {
    {u"automaintain", &MaintainSet::automaintain},
    {u"maintainperiod1", &MaintainSet::maintainperiod1},
    {u"maintainperiod2", &MaintainSet::maintainperiod2},
};

using Event = VxPlat_SoleAbnormalSet_t;
constexpr Field<AbnormalParam> abnormalFields[] = {{u"AlarmOutNum", &AbnormalParam::AlarmOutNum, ReadOnly}};
constexpr Field<Event> eventFields[] = {
    {u"Enable", &Event::Enable},           {u"BuzzerMooTime", &Event::BuzzerMooTime},
    {u"ShowMessage", &Event::ShowMessage}, {u"SendEmail", &Event::SendEmail},
    {u"AlarmOut", &Event::AlarmOut},       {u"AlarmOutTime", &Event::AlarmOutTime},
};
constexpr ListFamily<AbnormalParam, Event> abnormalFamily{
    .getCommand = "GetAbnormalSet",
    .setCommand = "SetAbnormalSet",
    .fields = abnormalFields,
    .items = &AbnormalParam::events,
    .number = &Event::Id,
    .itemFields = eventFields,
    .mayBeEmpty = true,
    .readMore = [](const XmlElement& element,
                   Event& event) { return readAlarmOutputs(element, event.AlarmOutManager); },
    .addMore =
        [](XmlElement& element, const Event& event, const AbnormalParam& param) {
            addAlarmOutputs(element, event.AlarmOutManager, param.AlarmOutNum);
        },
};
} // namespace

Answer<SystemBaseInfo> GetSystemBaseInfoParam(LibInstance& instance, const VideoRequest& device)
{
    return getRecord(instance, device, "GetSystemBaseInfo", CommandAge::Older, infoFields);
}

Answer<HddParam> GetHddParam(LibInstance& instance, const VideoRequest& device,
                             const std::vector<int>& channels)
{
    constexpr size_t most = 16;
    Answer<HddParam> answer = hddFamily.get(instance, device, channelMask(channels));
    if (answer->disks.size() > most)
        answer.value.disks.resize(most);
    return answer;
}

KestriloResult SetHddParam(LibInstance& instance, const VideoRequest& device, const HddParam& param)
{
    return setRecord(instance, device, "SetHddSet", hddFields, param);
}

Answer<PTZParam> GetPTZParam(LibInstance& instance, const VideoRequest& device,
                             const std::vector<int>& channels)
{
    return ptzFamily.get(instance, device, channels);
}

KestriloResult SetPTZParam(LibInstance& instance, const VideoRequest& device, const PTZParam& param)
{
    return ptzFamily.set(instance, device, param);
}

Answer<MaintainSet> GetMaintainParam(LibInstance& instance, const VideoRequest& device)
{
    const Answer<XmlElement> answer = askParameters(instance, device, "GetMaintainSet", CommandAge::Newer);
    if (!answer)
        return answer.result;
    MaintainSet maintain;
    const XmlElement* time = answer->find(u"time");
    if (!time || !readFields(*answer, maintainFields, maintain))
        return KestriloResult::Failed;
    for (size_t i = 0; i < std::min(maintain.time.size(), time->children.size()); ++i)
        readValue(time->children[i].text, maintain.time[i], NumberRule::Lenient);
    return maintain;
}

KestriloResult SetMaintainParam(LibInstance& instance, const VideoRequest& device,
                                const MaintainSet& maintain)
{
    ParameterPost post(instance, device, "SetMaintainSet");
    addFields(post.parameters(), maintainFields, maintain);
    XmlElement& time = post.parameters().add(u"time"_s);
    for (size_t i = 0; i < maintain.time.size(); ++i)
        time.add(u"ARRAY"_s, valueText(maintain.time[i])).setAttribute(u"Id"_s, valueText(i));
    return post.send();
}

KestriloResult SetDefaultParam(LibInstance& instance, const VideoRequest& device,
                               const DefaultSetFlags& flags)
{
    ParameterPost post(instance, device, "SetDefaultSet", "SetMaintainSet");
    const std::pair<QString, bool> groups[] = {
        {u"DisplaySet_flag"_s, flags.DisplaySet_flag}, {u"RecordSet_flag"_s, flags.RecordSet_flag},
        {u"NetworkSet_flag"_s, flags.NetworkSet_flag}, {u"AlarmSet_flag"_s, flags.AlarmSet_flag},
        {u"DeviceSet_flag"_s, flags.DeviceSet_flag},   {u"SystemSet_flag"_s, flags.SystemSet_flag},
        {u"AdvanceSet_flag"_s, flags.AdvanceSet_flag},
    };
    for (const auto& [element, isRestored] : groups)
        post.parameters().add(element, isRestored ? u"1"_s : u"0"_s);
    return post.send();
}

Answer<AbnormalParam> GetAbnormalParam(LibInstance& instance, const VideoRequest& device)
{
    constexpr int all = 255;
    return abnormalFamily.get(instance, device, all);
}

KestriloResult SetAbnormalParam(LibInstance& instance, const VideoRequest& device, const AbnormalParam& param)
{
    return abnormalFamily.set(instance, device, param);
}

#include "demo/settings/families.h"

#include <algorithm>

namespace demo {

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 largest = 0xffffffff;

Setting number(const char* name, qint64 least, qint64 most, const QString& usual)
{
    return {name, Form::Number, least, most, usual};
}
/// An index of a list, a switch, a small number.
Setting byte(const char* name, const QString& usual = u"0"_s)
{
    return number(name, 0, 255, usual);
}
Setting text(const char* name, int longest, const QString& usual = {})
{
    return {name, Form::Text, 0, longest, usual};
}
Setting address(const char* name, const QString& usual)
{
    return {name, Form::Address, 0, 0, usual};
}
Setting bits(const char* name, int digits, const QString& usual = {})
{
    return {name, Form::Bits, digits, digits, usual.isEmpty() ? QString(digits, u'0') : usual};
}
/// The alarm outputs that something switches on; how many there are depends on the device.
Setting outputs()
{
    return {"AlarmOutManager", Form::List, 0, 1, {}};
}
Setting told(Setting setting)
{
    setting.isTold = true;
    return setting;
}

/// Every hour of the seven days, and nothing on the eighth, which no week has.
const QString always = u"00ffffff"_s.repeated(7) + u"00000000"_s;

std::vector<Family> makeFamilies()
{
    using enum SettingGroup;
    const Setting outputCount = told(number("AlarmOutNum", 0, 16, u"0"_s));
    const Setting videoFormat = told(number("VideoFormat", 0, 1, u"0"_s));
    return {
        {"NetworkSet",
         Network,
         {byte("NetworkMode"), byte("UseUPNP"), number("Port", 0, 65535, u"8000"_s),
          number("WebPort", 0, 65535, u"80"_s), text("PPPOEuser", 35), text("Password", 35),
          text("APN", 31, u"CMNET"_s), text("DialCode", 15, u"*99***1#"_s), text("WirelessUser", 31),
          text("WirelessPwd", 31), text("RouterName", 31), text("RouterPwd", 31),
          address("IPAddr", u"192.168.1.88"_s), address("NetMask", u"255.255.255.0"_s),
          address("GateWay", u"192.168.1.1"_s), address("Dns1", u"192.168.1.1"_s),
          address("Dns2", u"0.0.0.0"_s), told(number("NetworkModeMask", 0, 65535, u"31"_s)),
          told(address("WirelessIPaddr", u"10.64.0.17"_s))}},
        {"EmailSet",
         Network,
         {text("SMTP", 35, u"smtp.example.com"_s), text("SendEmail", 35), text("SendEmailPW", 35),
          text("RecvEmail", 35), number("Port", 0, 65535, u"25"_s), byte("EmailSwitch"), byte("SSLSwitch"),
          byte("intervaltime", u"3"_s)}},
        {"MobileSet",
         Network,
         {text("MobileUserName", 35, u"mobile"_s), text("MobileUserPwd", 35, u"1234"_s),
          number("MobilePort", 0, 65535, u"8900"_s)}},
        {"PlatformSet",
         Network,
         {text("PuID", 35), text("PlatformAddr", 35, u"127.0.0.1"_s),
          number("PlatformPort", 0, 65535, u"9000"_s), byte("PlatformEnable", u"1"_s), byte("PlatformSelect"),
          byte("MediaConType", u"1"_s), byte("CompressFlag")}},
        {"DDNSSet",
         Network,
         {text("HostName", 35), text("UserName", 35), text("UserPW", 35),
          number("DDNSUseFlag", 0, largest, u"0"_s), byte("ServerAddr"), byte("UseDDNS")}},
        {"ICCardSet",
         Network,
         {},
         Rows::Cards,
         {text("ICCardID", 11, u"00000000"_s), text("ICCardLockList", 23, u"000000000000"_s)},
         "SetELockSet"},
        {"OsdSet",
         Display,
         {byte("PreviewTimeSet", u"1"_s), byte("RecordTimeSet", u"1"_s)},
         Rows::Cameras,
         {byte("Position", u"3"_s), byte("Preview", u"1"_s), text("ChnName", 19)}},
        {"VideoCoverSet",
         Display,
         {},
         Rows::Cameras,
         {byte("VideoCoverSwitch"), {"VideoCoverArea", Form::Areas, 0, 704, u"0 "_s.repeated(20).trimmed()}}},
        {"ColorSet",
         Display,
         {},
         Rows::Cameras,
         {byte("Brightness", u"28"_s), byte("Chroma", u"31"_s), byte("contrast", u"24"_s),
          byte("saturation", u"31"_s)}},
        {"SubStreamSet",
         Network,
         {},
         Rows::SubStreams,
         {number("SubBitrate", 0, largest, u"8"_s), byte("SubVideo", u"1"_s), byte("SubResolution", u"2"_s),
          byte("SubFps", u"12"_s), byte("SubAudio", u"1"_s)}},
        {"MainStreamSet",
         Record,
         {told({"DeviceType", Form::Text, 0, 20, u"4660"_s}), videoFormat,
          told(number("TotalFps", 0, 480, u"0"_s))},
         Rows::Cameras,
         {number("MainBitrate", 0, largest, u"17"_s), number("MainResolution", -128, 127, u"0"_s),
          number("MainFps", -128, 127, u"25"_s), number("MainAudio", -128, 127, u"1"_s)}},
        {"RecordSet",
         Record,
         {number("PackTime", -128, 127, u"1"_s), number("PreRecordTime", -128, 127, u"1"_s)},
         Rows::Cameras,
         {number("ChnCloseOrOpen", -128, 127, u"1"_s)}},
        {"ScheduleSet",
         Record,
         {},
         Rows::Cameras,
         {bits("NormalHour", 64, always), bits("MotionHour", 64), bits("AlarmHour", 64, always),
          bits("IntelligentHour", 64)}},
        {"MotionSet",
         Alarm,
         {videoFormat, outputCount},
         Rows::Cameras,
         {byte("Sensitivity", u"2"_s), byte("ChnSwitch"), byte("RecordDelayTime"), byte("FullScreen"),
          byte("Record", u"1"_s), number("RecordChannel", 0, largest, u"1"_s), byte("BuzzerMooTime"),
          byte("ShowMessage"), byte("SendEmail"), byte("AlarmOut"), byte("AlarmOutTime"),
          bits("RegionSetting", 64), outputs()}},
        {"IOAlarmSet",
         Alarm,
         {told(number("AlarmInNum", 0, 16, u"0"_s)), outputCount},
         Rows::Inputs,
         {byte("IoAlarmSet"), byte("AlarmOut"), byte("AlarmOutTime"), byte("BuzzerMooTime"),
          number("RecordChannel", 0, largest, u"1"_s), byte("RecordDelayTime", u"1"_s), byte("ShowMessage"),
          byte("SendEmail"), byte("FullScreen"), byte("Record", u"1"_s), outputs()}},
        {"HddSet",
         Device,
         {byte("OverWrite", u"1"_s)},
         Rows::Disks,
         {told(number("HddState", 0, 6, u"1"_s)), told(number("HddTotalSize", 0, largest, u"1000204886"_s)),
          told(number("HddFreeSize", 0, largest, u"312571224"_s)),
          told(number("HddFreeRecord", 0, largest, u"96"_s))}},
        {"PTZSet",
         Device,
         {},
         Rows::Cameras,
         {byte("Baudrate", u"1"_s), byte("Protocol"), byte("StopBit"), byte("Check"), byte("DataBit"),
          byte("EnablePtzCruise"), number("Number", 0, largest, u"1"_s)}},
        {"MaintainSet",
         Advanced,
         {byte("automaintain"),
          number("maintainperiod1", 0, 2, u"1"_s),
          number("maintainperiod2", 0, 37, u"0"_s),
          {"time", Form::List, 0, 59, u"3 30 0 0"_s}}},
        {"AbnormalSet",
         Advanced,
         {outputCount},
         Rows::Events,
         {byte("Enable", u"1"_s), byte("BuzzerMooTime"), byte("ShowMessage", u"1"_s), byte("SendEmail"),
          byte("AlarmOut"), byte("AlarmOutTime"), outputs()}},
        {"CarFunSet",
         System,
         {{"MaxSpeed", Form::Speed, 0, 1000, u"120.00"_s},
          number("MaxSpeedSecond", 0, 3600, u"5"_s),
          text("MaxSpeedPromptContent", 127),
          text("CarNumber", 19),
          number("Pulse", 0, 600000, u"20000"_s),
          number("TireMinute", 0, largest, u"240"_s),
          number("TireRestMinute", 0, largest, u"20"_s),
          byte("RecordCarNumber", u"1"_s),
          byte("PreviewCarNumber", u"1"_s),
          byte("RecordGps", u"1"_s),
          number("DelayTime", 0, 12, u"3"_s),
          number("SpeedSource", 0, 1, u"0"_s),
          number("ScramAcceleration", 0, largest, u"0"_s),
          number("TireAlarmFrequencyMinute", 0, largest, u"15"_s),
          number("OverParkTimeMinute", 0, largest, u"15"_s),
          number("GpsUpdataTime", 0, largest, u"1"_s),
          number("LockStateUpdatetime", 0, largest, u"30"_s),
          bits("ParkPeriod_StartHour", 8),
          bits("ParkPeriod_StartMin", 8),
          bits("ParkPeriod_EndHour", 8),
          bits("ParkPeriod_EndMin", 8),
          number("RecordLockState", 0, largest, u"0"_s)}},
    };
}

} // namespace

const std::vector<Family>& Family::all()
{
    static const std::vector<Family> families = makeFamilies();
    return families;
}

const Family& Family::of(QByteArrayView name)
{
    return *std::ranges::find(all(), name, &Family::name);
}

} // namespace demo

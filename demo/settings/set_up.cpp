#include "demo/settings/device_settings.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

/// What devices of one platform differ in.
struct Build
{
    explicit Build(int device)
        : isNtsc(device % 4 == 1),
          inputs(4 + device % 3 * 6),
          outputs(std::array{4, 1, 2, 8}[size_t(device % 4)]),
          disks(1 + (device + 1) % 3)
    {
    }

    bool isNtsc;
    int inputs; ///< of alarms: more than cameras, mostly
    int outputs;
    int disks;
};

QString bit(int n)
{
    return QString::number(1U << n);
}

std::vector<int> rowsOf(const Device& device, int index, Rows kind)
{
    const Build build(index);
    std::vector<int> ids;
    const auto count = [&ids](int from, int to) {
        for (int id = from; id <= to; ++id)
            ids.push_back(id);
    };
    const auto channels = [&](int type) {
        for (const Channel& channel : device.channels) {
            if (channel.GUType == type)
                ids.push_back(channel.number());
        }
    };
    switch (kind) {
    case Rows::None:
        break;
    case Rows::Cameras:
        channels(1);
        break;
    case Rows::SubStreams:
        channels(6);
        break;
    case Rows::Inputs:
        count(1, build.inputs);
        break;
    case Rows::Events:
        // Disk fault, disk full, network lost: makers number them as they like.
        return index % 2 == 0 ? std::vector{0, 1, 2} : std::vector{4, 2, 1};
    case Rows::Cards:
        count(0, 4);
        break;
    case Rows::Disks:
        count(0, build.disks - 1);
        break;
    }
    return ids;
}

} // namespace

StoredSettings DeviceSettings::delivered(int index, const Family& family) const
{
    const Device& device = fleet.devices()[size_t(index)];
    const Build build(index);
    const QString outputs = u"0 "_s.repeated(build.outputs).trimmed();
    const auto usual = [&](const std::vector<Setting>& settings) {
        SettingValues values;
        for (const Setting& setting : settings)
            values[setting.name] = setting.name == "AlarmOutManager" ? outputs : setting.usual;
        return values;
    };
    StoredSettings settings{usual(family.ofDevice), {}};
    for (const int id : rowsOf(device, index, family.rows))
        settings.rows.push_back({id, usual(family.ofRow)});

    const auto tell = [&settings](const char* name, const QString& value) {
        if (settings.ofDevice.contains(name))
            settings.ofDevice[name] = value;
    };
    tell("VideoFormat", QString::number(build.isNtsc));
    tell("AlarmInNum", QString::number(build.inputs));
    tell("AlarmOutNum", QString::number(build.outputs));
    tell("PuID", device.PUID); // without it the platform would not know the device again
    if (family.name == "MainStreamSet") {
        // One kind of recorder knows a single frame rate.
        tell("DeviceType", QString::number(index % 6 == 5 ? 0x5678000000010300 : 0x5678000000010200));
        tell("TotalFps", QString::number(settings.rows.size() * (build.isNtsc ? 30 : 25)));
    }
    for (StoredSettings::Row& row : settings.rows) {
        if (family.name == "OsdSet")
            row.values["ChnName"] = u"CH%1"_s.arg(row.id);
        else if (family.name == "MainStreamSet")
            row.values["MainFps"] = build.isNtsc ? u"30"_s : u"25"_s;
        else if (family.name == "PTZSet")
            row.values["Number"] = QString::number(row.id);
        else if (family.name == "MotionSet")
            row.values["RecordChannel"] = bit(row.id - 1);
    }
    // Recorders of the first years know neither mobile networks nor routers.
    if (family.name == "NetworkSet" && index % 12 == 6) {
        for (const char* name : {"NetworkModeMask", "APN", "DialCode", "WirelessUser", "WirelessPwd",
                                 "WirelessIPaddr", "RouterName", "RouterPwd"})
            settings.ofDevice.remove(name);
    }
    return settings;
}

StoredSettings DeviceSettings::setUp(int index, const Family& family) const
{
    const Device& device = fleet.devices()[size_t(index)];
    const Build build(index);
    const QByteArray& name = family.name;
    StoredSettings settings = delivered(index, family);
    SettingValues& values = settings.ofDevice;
    const QString number = QString::number(index + 1);

    if (name == "NetworkSet") {
        values["IPAddr"] =
            u"10.%1.%2.%3"_s.arg(20 + index / 62500).arg(index / 250 % 250).arg(1 + index % 250);
        values["GateWay"] = u"10.20.0.254"_s;
        // 5 is a mode that lists don't offer.
        values["NetworkMode"] = values.contains("NetworkModeMask") ? QString::number(index % 6) : u"1"_s;
        values["PPPOEuser"] = u"fleet%1"_s.arg(number);
        values["Password"] = u"p&p<%1>"_s.arg(number);
        if (values.contains("RouterName")) {
            values["RouterName"] = u"车队路由 "_s + number;
            values["RouterPwd"] = u"router-"_s + number;
        }
    } else if (name == "EmailSet") {
        values["SendEmail"] = u"recorder%1@example.com"_s.arg(number);
        values["RecvEmail"] = u"fleet@example.com"_s;
        values["EmailSwitch"] = QString::number(index % 2);
    } else if (name == "PlatformSet") {
        values["PlatformSelect"] = QString::number(index % 3);
        values["CompressFlag"] = index % 5 == 4 ? u"2"_s : u"1"_s;
    } else if (name == "DDNSSet") {
        values["HostName"] = u"recorder%1.example.com"_s.arg(number);
        values["DDNSUseFlag"] = QString::number(1 + index % 2);
        values["ServerAddr"] = QString::number(index % 4);
    } else if (name == "HddSet") {
        values["OverWrite"] = QString::number(1 + index % 7);
    } else if (name == "MaintainSet") {
        values["automaintain"] = QString::number(index % 2);
        values["maintainperiod1"] = QString::number(index % 3);
        values["maintainperiod2"] = std::array{u"0"_s, u"3"_s, u"21"_s}[size_t(index % 3)];
    } else if (name == "CarFunSet") {
        values["CarNumber"] = device.isVehicle ? device.name : QString();
        values["MaxSpeedPromptContent"] = u"您已超速,请减速行驶"_s;
        values["DelayTime"] = QString::number(index % 13);
        values["ParkPeriod_StartHour"] = u"0c160000"_s;
        values["ParkPeriod_EndHour"] = u"0e170000"_s;
        values["ParkPeriod_EndMin"] = u"1e3b0000"_s;
    }

    for (size_t i = 0; i < settings.rows.size(); ++i) {
        const int id = settings.rows[i].id;
        SettingValues& row = settings.rows[i].values;
        const auto first = [&row](const char* list) { row[list] = u"1"_s + row[list].mid(1); };
        if (name == "OsdSet") {
            const auto camera = std::ranges::find_if(device.channels, [&](const Channel& channel) {
                return channel.GUType == 1 && channel.number() == id;
            });
            row["ChnName"] = camera->name;
        } else if (name == "ICCardSet" && device.hasLocks && i < 2) {
            row["ICCardID"] = u"77%1%2"_s.arg(device.PUID.right(5)).arg(i + 1);
            row["ICCardLockList"] = i == 0 ? u"111100000000"_s : u"110000000000"_s;
        } else if (name == "SubStreamSet") {
            row["SubBitrate"] = i == 0 ? u"14"_s : u"9"_s; // 14 is more than lists offer
            row["SubResolution"] = u"3"_s;
        } else if (name == "MainStreamSet" && i % 2 == 1) {
            row["MainResolution"] = u"2"_s;
            row["MainBitrate"] = i == 1 ? u"21"_s : u"12"_s; // 21 is more than goes with the resolution
            row["MainFps"] = u"15"_s;
        } else if (name == "ScheduleSet") {
            row["MotionHour"] = u"0000003f"_s.repeated(6) + u"00ffffff00000000"_s;
            row["IntelligentHour"] = u"00000f00"_s.repeated(7) + u"0000000%1"_s.arg(i % 10);
        } else if (name == "MotionSet") {
            row["ChnSwitch"] = QString::number(i % 2 == 0);
            // Two rows in the middle of the picture.
            row["RegionSetting"] = u"0"_s.repeated(18) + u"f8ffffff01"_s + u"0"_s.repeated(36);
            row["AlarmOut"] = u"1"_s;
            first("AlarmOutManager");
        } else if (name == "IOAlarmSet") {
            row["IoAlarmSet"] = QString::number(i % 3);
            row["AlarmOut"] = QString::number(i % 2);
            row["AlarmOutTime"] = QString::number(i % 4);
            row["BuzzerMooTime"] = u"2"_s;
            first("AlarmOutManager");
        } else if (name == "HddSet" && i > 0) {
            row["HddState"] = i == 1 ? u"4"_s : u"5"_s; // full, faulty
            row["HddTotalSize"] = u"500107862"_s;
            row["HddFreeSize"] = i == 1 ? u"812000"_s : u"0"_s;
            row["HddFreeRecord"] = u"0"_s;
        } else if (name == "PTZSet" && i == 1) {
            row["Protocol"] = u"4"_s; // more than lists offer
        } else if (name == "AbnormalSet") {
            row["AlarmOut"] = QString::number(i == 0);
            row["BuzzerMooTime"] = QString::number(i + 1);
            first("AlarmOutManager");
        }
    }
    // Some cabins' cameras would see into houses.
    if (name == "VideoCoverSet" && index % 12 == 2) {
        settings.rows.back().values["VideoCoverSwitch"] = u"1"_s;
        settings.rows.back().values["VideoCoverArea"] = u"1 464 60 230 230"_s + u" 0"_s.repeated(15);
    }
    return settings;
}

} // namespace demo

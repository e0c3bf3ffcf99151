#include "program/state/alarm_project.h"

#include <algorithm>
#include <optional>

#include "program/controls/texts.h"
#include "program/state/alarm_family.h"
#include "program/state/sys_config.h"
#include "support/base/files.h"
#include "support/base/text.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {
ALARM_PROJECT standardProject()
{
    ALARM_PROJECT project;
    project.Locked = true;
    return project;
}

/// Rows of the alarm page: vehicle alarms, then alarms of any device, driver's cards and two vehicles; in the
/// edition with locks the lock alarms from the second on; last the covered camera.
std::optional<int> rowOf(int alarmKind, int clientMode)
{
    constexpr int motion = 30, driverCard = 34, twoVehicles = 39, lockAlarms = 40, lockAlarmRows = 12;
    const bool locks = clientMode == ClientMode::Locks;
    const int kind = withoutGateway(alarmKind);

    switch (familyOf(kind)) {
    case AlarmFamily::Vehicle: {
        const int number = kind - AlarmKind::VehicleAlarm;
        return number / 16 * 10 + number % 16;
    }
    case AlarmFamily::Camera:
    case AlarmFamily::Device:
        switch (kind) {
        case AlarmKind::Motion:
            return motion;
        case AlarmKind::AlarmInput:
            return motion + 1;
        case AlarmKind::VideoLoss:
            return motion + 2;
        case AlarmKind::DiskFault:
            return motion + 3;
        default: // a covered camera
            return lockAlarms + (locks ? lockAlarmRows : 0);
        }
    case AlarmFamily::DriverCard:
        return driverCard + kind - AlarmKind::DriverCard;
    case AlarmFamily::TwoVehicles:
        return twoVehicles;
    case AlarmFamily::Lock:
        if (!locks || kind <= AlarmKind::LockAlarm)
            return {};
        return lockAlarms + (kind < AlarmKind::LockCardUsed ? kind - AlarmKind::LockAlarm - 1
                                                            : kind - AlarmKind::LockCardUsed + 9);
    default:
        return {};
    }
}

int number(const XmlElement& element, QStringView child)
{
    return element.childText(child).toInt();
}
} // namespace

int ALARM_PROJECT::channels() const
{
    int bits = 0;
    for (size_t i = 0; i < WndShow.size(); ++i)
        bits |= int(WndShow[i]) << i;
    return bits;
}

ALARM_PROJECT AlarmSet::projectOf(int alarmKind, int clientMode) const
{
    const std::optional<int> row = rowOf(alarmKind, clientMode);
    if (!row || projects.empty())
        return standardProject();
    const size_t project = size_t(*row) < assigned.size() ? size_t(assigned[size_t(*row)]) : 0;
    return projects[project < projects.size() ? project : 0];
}

AlarmSet ReadAlarmSet()
{
    AlarmSet set;
    auto file = readFile(Folders::settings() + "/AlarmSet.db"_L1);
    if (!file)
        file = readFile(Folders::data() + "/AlarmSet.db"_L1);
    // It says UTF-8, but is written in the Chinese code page.
    if (const auto document = file ? parseXml(fromGbk(*file).toUtf8()) : std::nullopt) {
        for (const XmlElement& element : document->children) {
            if (element.name == "Project"_L1) {
                ALARM_PROJECT& project = set.projects.emplace_back();
                project.ProName = element.childText(u"ProName");
                if (project.ProName == "Default"_L1 || project.ProName == u"默认"_s)
                    project.ProName = LoadText(526);
                project.Locked = number(element, u"Locked");
                project.nSound = number(element, u"nSound");
                project.nOpenVideo = number(element, u"nOpenVideo");
                project.nRecord = number(element, u"nRecord");
                project.nAlarm = number(element, u"nAlarm");
                for (size_t i = 0; i < project.WndShow.size(); ++i)
                    project.WndShow[i] = number(element, u"WndShow%1"_s.arg(i));
            } else if (element.name == "AlarmProjSet"_L1) {
                constexpr int mostRows = 53;
                const int row = element.attribute(u"ID").toInt();
                if (row < 0 || row >= mostRows)
                    continue;
                if (set.assigned.size() <= size_t(row))
                    set.assigned.resize(size_t(row) + 1);
                set.assigned[size_t(row)] = element.attribute(u"Param").toInt();
            }
        }
    }
    if (set.projects.empty()) {
        set.projects = {standardProject()};
        set.projects.front().ProName = LoadText(526);
    }
    return set;
}

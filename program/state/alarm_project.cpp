#include "program/state/alarm_project.h"

#include <algorithm>

#include <QFile>

#include "program/controls/texts.h"
#include "program/state/alarm_family.h"
#include "program/state/gbk_xml.h"
#include "program/state/sys_config.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;

namespace {
constexpr auto fileName = "/AlarmSet.db"_L1;

QString storePath()
{
    return Folders::settings() + fileName;
}

ALARM_PROJECT standardProject()
{
    ALARM_PROJECT project;
    project.Locked = true;
    return project;
}

/// The name that the default project has in files, whatever the language.
bool isDefaultName(const QString& name)
{
    return name == "Default"_L1 || name == u"默认"_s;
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

std::vector<AlarmRow> alarmRows(int clientMode)
{
    std::vector<AlarmRow> rows;
    const auto add = [&rows](int firstKind, quint32 firstName, int count = 1) {
        for (int i = 0; i < count; ++i)
            rows.push_back({firstKind + i, firstName + quint32(i)});
    };
    for (int ten = 0; ten < 3; ++ten)
        add(AlarmKind::VehicleAlarm + 16 * ten, quint32(527 + 10 * ten), 10);
    add(AlarmKind::Motion, 557);
    add(AlarmKind::AlarmInput, 558);
    add(AlarmKind::VideoLoss, 559);
    add(AlarmKind::DiskFault, 560);
    add(AlarmKind::DriverCard, 561, 5);
    add(AlarmKind::VehiclesClose, 580);
    if (clientMode == ClientMode::Locks) {
        add(AlarmKind::LockAlarm + 1, 567, 9);
        add(AlarmKind::LockCardUsed, 576, 3);
    }
    add(AlarmKind::CameraCovered, 579);
    return rows;
}

ALARM_PROJECT AlarmSet::projectOf(int alarmKind, int clientMode) const
{
    const int kind =
        alarmKind == AlarmKind::VehiclesParked ? AlarmKind::VehiclesClose : withoutGateway(alarmKind);
    const std::vector<AlarmRow> rows = alarmRows(clientMode);
    const auto row = std::ranges::find(rows, kind, &AlarmRow::kind);
    if (row == rows.end() || projects.empty())
        return standardProject();
    return projects[size_t(projectOfRow(size_t(row - rows.begin())))];
}

int AlarmSet::projectOfRow(size_t row) const
{
    const int project = row < assigned.size() ? assigned[row] : 0;
    return project > 0 && size_t(project) < projects.size() ? project : 0;
}

void AlarmSet::assign(size_t row, int project)
{
    if (assigned.size() <= row)
        assigned.resize(row + 1);
    assigned[row] = project;
}

void AlarmSet::remove(int project)
{
    if (project <= 0 || size_t(project) >= projects.size())
        return;
    projects.erase(projects.begin() + project);
    for (int& number : assigned) {
        if (number == project)
            number = 0;
        else if (number > project)
            --number;
    }
}

bool AlarmSet::isNameTaken(const QString& name) const
{
    return isDefaultName(name) ||
           std::ranges::find(projects, name, &ALARM_PROJECT::ProName) != projects.end();
}

AlarmSet ReadAlarmSet()
{
    AlarmSet set;
    auto document = readGbkXml(storePath());
    if (!QFile::exists(storePath()))
        document = readGbkXml(Folders::data() + fileName);
    else if (!document)
        putAside(storePath());
    if (document) {
        for (const XmlElement& element : document->children) {
            if (element.name == "Project"_L1) {
                ALARM_PROJECT& project = set.projects.emplace_back();
                project.ProName = element.childText(u"ProName");
                if (isDefaultName(project.ProName))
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
                if (row >= 0 && row < mostRows)
                    set.assign(size_t(row), element.attribute(u"Param").toInt());
            }
        }
    }
    if (set.projects.empty()) {
        set.projects = {standardProject()};
        set.projects.front().ProName = LoadText(526);
    }
    return set;
}

bool WriteAlarmSet(const AlarmSet& set, int clientMode, QString* error)
{
    XmlElement root{u"Config"_s, {}, {}, {}};
    root.setAttribute(u"command"_s, u"0"_s);
    for (size_t i = 0; i < set.projects.size(); ++i) {
        const ALARM_PROJECT& project = set.projects[i];
        XmlElement& element = root.add(u"Project"_s);
        element.setAttribute(u"Param"_s, QString::number(i));
        element.add(u"ProName"_s, project.ProName);
        const auto add = [&element](const QString& name, bool value) {
            element.add(name, QString::number(int(value)));
        };
        add(u"Locked"_s, project.Locked);
        add(u"nSound"_s, project.nSound);
        add(u"nOpenVideo"_s, project.nOpenVideo);
        add(u"nRecord"_s, project.nRecord);
        add(u"nAlarm"_s, project.nAlarm);
        for (size_t channel = 0; channel < project.WndShow.size(); ++channel)
            add(u"WndShow%1"_s.arg(channel), project.WndShow[channel]);
    }
    for (size_t row = 0; row < alarmRows(clientMode).size(); ++row) {
        XmlElement& element = root.add(u"AlarmProjSet"_s);
        element.setAttribute(u"ID"_s, QString::number(row));
        element.setAttribute(u"Param"_s, QString::number(set.projectOfRow(row)));
    }
    return writeGbkXml(storePath(), root, error);
}

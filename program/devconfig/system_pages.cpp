#include "program/devconfig/system_pages.h"

#include <QCheckBox>
#include <QComboBox>

#include "program/controls/texts.h"
#include "program/devconfig/alarm_rows.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

CSystemInfo::CSystemInfo(CDunmarrowApp& app) : ParamPage(app, 759, GetSystemBaseInfoParam)
{
    const std::pair<quint32, QString SystemBaseInfo::*> rows[] = {{769, &SystemBaseInfo::DeviceType},
                                                                  {770, &SystemBaseInfo::MacAddr},
                                                                  {771, &SystemBaseInfo::SoftwareVer},
                                                                  {772, &SystemBaseInfo::IEVer},
                                                                  {773, &SystemBaseInfo::HardwareVer}};
    for (const auto& [name, field] : rows)
        form.addWords(name, [this, field = field] { return values.*field; });
    ReloadTexts();
}

// --- Restoring defaults ---

CAdvancedDefault::CAdvancedDefault(CDunmarrowApp& app) : ParamPage(app, 762, {}, SetDefaultParam)
{
    using Flags = DefaultSetFlags;
    static constexpr Flags everything{true, true, true, true, true, true, true};
    QCheckBox* all = form.addCheck(1006, {[this] { return values == everything; }, [](qint64) {}});
    const std::pair<quint32, bool Flags::*> flags[] = {
        {1017, &Flags::DisplaySet_flag}, {1018, &Flags::RecordSet_flag}, {1019, &Flags::NetworkSet_flag},
        {1020, &Flags::AlarmSet_flag},   {1021, &Flags::DeviceSet_flag}, {1022, &Flags::SystemSet_flag},
        {1023, &Flags::AdvanceSet_flag}};
    for (const auto& [name, flag] : flags)
        groups.push_back(form.addCheck(name, param(flag)));
    for (const QCheckBox* group : groups) {
        connect(group, &QCheckBox::toggled, this, [this, all] {
            all->setChecked(std::ranges::all_of(groups, &QCheckBox::isChecked));
            emit stateChanged();
        });
    }
    connect(all, &QCheckBox::clicked, this, [this](bool ticked) {
        for (QCheckBox* group : groups)
            group->setChecked(ticked);
    });
    ReloadTexts();
}

bool CAdvancedDefault::isWorthSending() const
{
    return std::ranges::any_of(groups, &QCheckBox::isChecked);
}

/// Nothing brings the device's settings back.
bool CAdvancedDefault::save()
{
    return showMessage(LoadText(2613).arg(device().PUName), LoadText(1209), MessageKind::Question) &&
           ParamPage::save();
}

// --- Events ---

CAdvancedEvents::CAdvancedEvents(CDunmarrowApp& app)
    : ItemPage(app, 763, GetAbnormalParam, SetAbnormalParam, &AbnormalParam::events)
{
    using Event = VxPlat_SoleAbnormalSet_t;
    constexpr quint32 seconds = 997;
    addItems(1024);
    const QCheckBox* handle = form.addCheck(1198, item(&Event::Enable));
    QCheckBox* switchOutputs = form.addCheck(1199, item(&Event::AlarmOut));
    QComboBox* time = form.addChoice(1200, withUnit({10, 20, 40, 60}, seconds), item(&Event::AlarmOutTime));
    TickBoxes* outputs = addAlarmOutputs(
        form, [this] { return values.AlarmOutNum; },
        [this]() -> AlarmOutputs& { return shownItem().AlarmOutManager; });
    QCheckBox* message = form.addCheck(981, item(&Event::ShowMessage));
    QCheckBox* mail = form.addCheck(1202, item(&Event::SendEmail));

    const auto enable = [handle, switchOutputs, time, outputs, message, mail] {
        for (QWidget* box : {switchOutputs, message, mail})
            box->setEnabled(handle->isChecked());
        time->setEnabled(switchOutputs->isChecked());
        outputs->setEnabled(switchOutputs->isChecked());
    };
    connect(handle, &QCheckBox::toggled, this, enable);
    connect(switchOutputs, &QCheckBox::toggled, this, enable);
    enable();
    ReloadTexts();
}

/// In the order in which devices tell them.
static constexpr quint32 eventNames[] = {1000, 999, 998};

std::vector<int> CAdvancedEvents::positions()
{
    std::vector<int> known = ItemPage::positions();
    known.resize(std::min(known.size(), std::size(eventNames)));
    return known;
}

QStringList CAdvancedEvents::names()
{
    QStringList names;
    for (size_t event = 0; event < positions().size(); ++event)
        names += LoadText(eventNames[event]);
    return names;
}

// --- Maintenance ---

static constexpr int weekly = 1, monthly = 2, daysOfWeek = 7, daysOfMonth = 31;

/// The days of a month follow those of a week.
static QString dayText(int day)
{
    constexpr quint32 firstDay = 1010;
    return day < daysOfWeek ? LoadText(firstDay + quint32(day)) : QString::number(day - daysOfWeek + 1);
}

CAdvancedMainTain::CAdvancedMainTain(CDunmarrowApp& app)
    : ParamPage(app, 764, GetMaintainParam, SetMaintainParam)
{
    form.addChoice(1207, {881, 882}, param(&MaintainSet::automaintain));
    period = form.addChoice(1208, {1008, 1009, 1007}, param(&MaintainSet::maintainperiod1));
    day = form.addList(
        910, [this] { return days(); }, param(&MaintainSet::maintainperiod2));
    form.addTime(397, {[this] { return QTime(values.time[0], values.time[1]); },
                       [this](const QTime& time) {
                           values.time[0] = quint8(time.hour());
                           values.time[1] = quint8(time.minute());
                       }});
    connect(period, &QComboBox::currentIndexChanged, this, [this] {
        form.relist(day);
        valuesShown();
    });
    ReloadTexts();
}

/// Nothing is chosen for every day.
std::vector<ListedValue> CAdvancedMainTain::days() const
{
    std::vector<ListedValue> entries;
    if (period->currentIndex() == weekly) {
        for (int index = 0; index < daysOfWeek; ++index)
            entries.push_back({index, dayText(index)});
    } else if (period->currentIndex() == monthly) {
        for (int index = daysOfWeek; index < daysOfWeek + daysOfMonth; ++index)
            entries.push_back({index, dayText(index)});
    } else {
        entries.push_back({0, {}});
    }
    return entries;
}

/// Since others changed the period, its list may lack the day.
void CAdvancedMainTain::valuesShown()
{
    if (values.maintainperiod2 < daysOfWeek + daysOfMonth) // else its number stands there
        day->setPlaceholderText(dayText(values.maintainperiod2));
    form.setRowVisible(day, day->count() > 1);
}

/// Weeks have other days than months.
EditedRecord<MaintainSet>::Check CAdvancedMainTain::checkOfBoth() const
{
    return [](const MaintainSet& now, const MaintainSet& next) {
        const auto fits = [](const MaintainSet& set) {
            const bool isOfMonth = set.maintainperiod2 >= daysOfWeek;
            return set.maintainperiod1 == (isOfMonth ? monthly : weekly) || set.maintainperiod1 < weekly;
        };
        return fits(now) && !fits(next) ? RelatedWasChanged : 0;
    };
}

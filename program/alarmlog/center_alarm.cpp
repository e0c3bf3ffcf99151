/*
 * Queries the centre's log for the alarms of one vehicle or one area and lists them. The same page
 * serves lock alarms alone or the other alarms with a choice of type, depending on the value given
 * to the constructor. startQuery() turns the fields into a filter; the log then hands rows to
 * take(), which makes lines of them, and reports the end to onEnded(). The name asked for is kept
 * in asked for the export, apart from the fields.
 */
#include "program/alarmlog/center_alarm.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QRadioButton>

#include "program/controls/check_combo_box.h"
#include "program/controls/texts.h"
#include "program/views/show_area.h"
#include "program/views/vehicle_box.h"
#include "support/base/seam.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int allTypes = -1, vehicleAlarms = 4, lockAlarms = 7, twoVehicles = 30;
}

CDlgCenterAlarm::CDlgCenterAlarm(CDunmarrowApp& app, Alarms alarms)
    : CentreLogPage(app, 7),
      alarms(alarms),
      log(app.library),
      vehicleButton(new QRadioButton),
      areaButton(new QRadioButton),
      vehicle(new VehicleBox(app)),
      area(new QLineEdit),
      chooseButton(new QPushButton),
      typeLabel(new QLabel),
      type(new QComboBox),
      subtypeLabel(new QLabel),
      subtypes(new CCheckComboBox),
      allSubtypes(new QCheckBox)
{
    area->setReadOnly(true);
    area->setMinimumWidth(220);
    type->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    for (QWidget* widget :
         std::initializer_list<QWidget*>{vehicleButton, areaButton, vehicle, area, chooseButton})
        filters->addWidget(widget);
    filters->addStretch();
    auto kinds = new QHBoxLayout;
    for (QWidget* widget :
         std::initializer_list<QWidget*>{typeLabel, type, subtypeLabel, subtypes, allSubtypes})
        kinds->addWidget(widget);
    kinds->addStretch();
    // Puts the row of types directly below the row of filters that the base class laid out.
    content->insertLayout(content->indexOf(filters) + 1, kinds);
    typeLabel->setVisible(alarms == Alarms::AllButLocks);
    type->setVisible(alarms == Alarms::AllButLocks);

    // Has to be connected before the buttons are first checked below, as it alone decides which
    // fields show. Checking vehicleButton unchecks areaButton, and that signal brings up the
    // vehicle box.
    connect(areaButton, &QRadioButton::toggled, this, [this](bool byArea) {
        vehicle->setVisible(!byArea);
        area->setVisible(byArea);
        chooseButton->setVisible(byArea);
    });
    areaButton->setChecked(true); // tells, so that the next line does
    vehicleButton->setChecked(true);
    connect(chooseButton, &QPushButton::clicked, this, &CDlgCenterAlarm::chooseArea);
    connect(type, &QComboBox::currentIndexChanged, this, &CDlgCenterAlarm::offerSubtypes);
    // clicked comes from the user only, unlike toggled. So when the next connection clears this
    // box because one subtype was unchecked, the other subtypes keep their checks.
    connect(allSubtypes, &QCheckBox::clicked, subtypes, &CCheckComboBox::setAllChecked);
    connect(subtypes, &CCheckComboBox::checksChanged, this,
            [this] { allSubtypes->setChecked(subtypes->areAllChecked()); });
    ReloadTexts();
}

bool CDlgCenterAlarm::byArea() const
{
    return areaButton->isChecked();
}

// Gives 0 while the list is empty, as it is for a moment when ReloadTexts() refills it; 0 has no
// subtypes.
int CDlgCenterAlarm::alarmType() const
{
    return type->currentData().toInt();
}

void CDlgCenterAlarm::ReloadTexts()
{
    CentreLogPage::ReloadTexts();
    list->SetHeadings(LoadText(alarms == Alarms::Locks ? 1290 : 1127));
    vehicleButton->setText(LoadText(1129));
    areaButton->setText(LoadText(1130));
    chooseButton->setText(LoadText(1149));
    typeLabel->setText(LoadText(1125));
    subtypeLabel->setText(LoadText(1146));
    allSubtypes->setText(LoadText(1147));

    // Clearing and refilling changes the current index, which runs offerSubtypes(). The subtypes
    // thus get new texts too, and the choice returns to the first type.
    type->clear();
    if (alarms == Alarms::Locks) {
        // The list is hidden for locks, but its one item still supplies the type for the filter
        // and the subtypes.
        type->addItem({}, lockAlarms);
        return;
    }
    const std::pair<quint32, int> types[] = {
        {1128, allTypes}, {1132, vehicleAlarms}, {1133, 1},   {1134, 0}, {1135, 2},
        {1136, 3},        {1137, twoVehicles},   {1138, 100}, {1139, 18}};
    for (const auto& [text, code] : types)
        type->addItem(LoadText(text), code);
}

void CDlgCenterAlarm::offerSubtypes()
{
    const auto texts = [](quint32 first, quint32 last) {
        QStringList names;
        for (quint32 text = first; text <= last; ++text)
            names.append(LoadText(text));
        return names;
    };
    // Both ends of a range count: 566 to 578 gives 13 names. Other types get an empty list, which
    // hides the fields below and lets startQuery() pass over the subtypes.
    subtypes->setItems(alarmType() == vehicleAlarms ? texts(527, 556)
                       : alarmType() == twoVehicles ? texts(580, 580)
                       : alarmType() == lockAlarms  ? texts(566, 578)
                                                    : QStringList(),
                       true);
    allSubtypes->setChecked(true);
    for (QWidget* widget : std::initializer_list<QWidget*>{subtypeLabel, subtypes, allSubtypes})
        widget->setVisible(subtypes->count());
}

void CDlgCenterAlarm::discard()
{
    CentreLogPage::discard();
    setArea({}, {});
}

void CDlgCenterAlarm::chooseArea()
{
    // The chooser is a child of this page and may be destroyed with it while exec() runs. The
    // pointer is null then, so nothing of the page is touched and the delete does nothing.
    const QPointer<CDlgShowArea> chooser = new CDlgShowArea(app, areaId, this);
    const bool accepted = chooser->exec() == QDialog::Accepted;
    if (chooser && accepted)
        setArea(chooser->GetSelection().id, chooser->GetSelection().path);
    delete chooser;
}

// The id goes into the filter and the path is shown, so the two may only change together.
void CDlgCenterAlarm::setArea(const QString& id, const QString& path)
{
    areaId = id;
    area->setText(path);
}

// Returns false so that startQuery() can tell the reason and give up in one statement.
bool CDlgCenterAlarm::refuse(quint32 text)
{
    showMessage(LoadText(text), LoadText(23), MessageKind::Notice);
    return false;
}

// False means that nothing was started. Each check comes before asked is set, so a refused query
// leaves the name of the last one in place.
bool CDlgCenterAlarm::startQuery()
{
    AlarmLogFilter filter{.start = span->start(), .end = span->end(), .AlarmType = alarmType()};
    if (subtypes->count()) {
        const std::vector<int> chosen = subtypes->checkedItems();
        if (chosen.empty())
            return refuse(1574);
        filter.AlarmSubType = subtypeFilter(filter.AlarmType, chosen);
    }
    if (byArea()) {
        if (areaId.isEmpty())
            return refuse(1148);
        filter.AreaID = areaId;
        // Only the last part of the path: of a\b\c this keeps c.
        asked = area->text().section(u'\\', -1);
    } else {
        const auto device = vehicle->device();
        if (!device)
            return refuse(1573);
        filter.PUID = device->PUID;
        asked = device->PUName;
    }
    log.start(
        {filter}, [this](const std::vector<AlarmEventLogRow>& rows) { take(rows); },
        [this](bool complete) { onEnded(complete); });
    return true;
}

void CDlgCenterAlarm::take(const std::vector<AlarmEventLogRow>& rows)
{
    const auto lineOf = alarms == Alarms::Locks ? lockAlarmLine : alarmLine;
    std::vector<LogLine> lines;
    for (const AlarmEventLogRow& row : rows) {
        // Numbers go on from the lines already listed: after 100 lines the next is 101. A row that
        // yields no line uses up no number, so there are no gaps.
        if (auto line = lineOf(list->count() + int(lines.size()) + 1, row, app.devices))
            lines.push_back(std::move(*line));
    }
    addLines(std::move(lines));
}

// Uses the vehicle or area of the last query started, even if the fields have changed since.
QString CDlgCenterAlarm::exportName() const
{
    return fillText(u"%s(%s)_%s"_s, {LoadText(alarms == Alarms::Locks ? 485 : 478), asked, today()});
}

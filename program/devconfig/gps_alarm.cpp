#include "program/devconfig/gps_alarm.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

#include "program/controls/num_edit.h"
#include "program/controls/texts.h"
#include "program/devconfig/gps_alarm_sub.h"
#include "program/views/device_tree_view.h"

using namespace Qt::StringLiterals;

// --- The terminal ---

TerminalPage::TerminalPage(CDunmarrowApp& app)
    : ParamPage(app, 481, GetCarParam, SetCarParam), tabs(new QTabWidget)
{
    const TerminalRecord record = [this]() -> CarFunSet& { return values; };
    const bool withLocks = app.settings.clientMode == ClientMode::Locks;

    form.addText(498, 0, param(&CarFunSet::CarNumber))->SetFormat(CNumEdit::Format::Name, 8);
    form.addChoice(494, {881, 882}, param(&CarFunSet::RecordCarNumber));
    form.addChoice(493, {881, 882}, param(&CarFunSet::PreviewCarNumber));
    form.addChoice(495, {881, 882}, param(&CarFunSet::RecordGps));
    form.addChoice(496, Entries([] {
                       QStringList entries{LoadText(881)};
                       for (const int minutes : {1, 5, 10, 20, 30, 40, 50, 60, 120, 180, 240, 300})
                           entries += QString::number(minutes) + LoadText(888);
                       return entries;
                   }),
                   param(&CarFunSet::DelayTime));
    form.addChoice(497, {486, 487}, param(&CarFunSet::SpeedSource));
    limitNumber(form.addCount(512, 6, param(&CarFunSet::Pulse)), 0, 600'000);
    form.addBeside(new QLabel(u"(0 - 600000) /km"_s));
    limitNumber(form.addCount(516, 4, param(&CarFunSet::GpsUpdataTime)), 0, 3600);
    form.addUnit(517);

    addTab(499, new CGPSAlarmSubSpeeding(record));
    addTab(502, new CGPSAlarmSubTired(record));
    if (withLocks) {
        addTab(518, new CGPSAlarmSubTimeset(record));
        addTab(765, new CGPSAlarmSubLock(record));
    }
    addTab(withLocks ? 520 : 510, new CGPSAlarmSubBrake(record, withLocks));
    form.addRow(0, tabs);
    form.keepUsable(tabs);
    ReloadTexts();
}

void TerminalPage::addTab(quint32 name, ValueForm* page)
{
    auto tab = new QWidget;
    auto layout = new QVBoxLayout(tab);
    layout->addWidget(page);
    layout->addStretch();
    tabs->addTab(tab, {});
    pages.emplace_back(name, page);
    form.addValue([page] { page->showValues(); }, [page] { page->takeValues(); });
}

void TerminalPage::ReloadTexts()
{
    takeValues();
    for (size_t i = 0; i < pages.size(); ++i) {
        tabs->setTabText(int(i), LoadText(pages[i].first));
        pages[i].second->reloadTexts();
    }
    ParamPage::ReloadTexts();
}

bool TerminalPage::isOnLine() const
{
    const auto node = app.devices.GetDeviceNode(device().PUID);
    return node && node->device.State;
}

/// Others only see the settings.
bool TerminalPage::hasRight() const
{
    return app.login.isAdministrator() && ParamPage::hasRight();
}

bool TerminalPage::check()
{
    return isOnLine();
}

/// A watch is off while its limits are 0. One that was switched off must not come back with half of them.
EditedRecord<CarFunSet>::Check TerminalPage::checkOfBoth() const
{
    return [](const CarFunSet& now, CarFunSet& next) {
        constexpr quint32 isSwitchedOff = 2774;
        const bool speeding = now.MaxSpeed == 0 && next.MaxSpeed != 0 && next.MaxSpeedSecond == 0;
        const bool tired = now.TireMinute == 0 && next.TireMinute != 0 &&
                           (next.TireRestMinute == 0 || next.TireAlarmFrequencyMinute == 0);
        if (speeding)
            next.MaxSpeed = 0;
        if (tired) {
            next.TireMinute = 0;
            next.TireRestMinute = now.TireRestMinute;
            next.TireAlarmFrequencyMinute = now.TireAlarmFrequencyMinute;
        }
        return speeding || tired ? isSwitchedOff : 0;
    };
}

QString TerminalPage::statusOf(State of) const
{
    switch (of) {
    case State::ReadFailed:
        return device().PUName + LoadText(492);
    case State::Written:
        return LoadText(488);
    case State::WriteFailed:
        return isOnLine() ? LoadText(489) : LoadText(489) + u',' + LoadText(491);
    default:
        return ParamPage::statusOf(of);
    }
}

/// The order may have gone to another vehicle than the one that is shown by now.
Words TerminalPage::notDone(const OrderResult& order) const
{
    return order.end == OrderEnd::NotDone ? 489 : ParamPage::notDone(order);
}

// --- The page ---

CGpsAlarm::CGpsAlarm(CDunmarrowApp& app)
    : app(app),
      tree(new DeviceTreeView(app, DeviceModel::Contents::Vehicles)),
      vehicle(new QLabel),
      terminal(new TerminalPage(app)),
      status(new QLabel),
      saveButton(new QPushButton)
{
    tree->setFixedWidth(260);
    status->setWordWrap(true);
    Theme::setLook(saveButton, Theme::Look::MainButton);
    auto foot = new QHBoxLayout;
    foot->addWidget(status, 1);
    foot->addWidget(saveButton);
    auto right = new QVBoxLayout;
    right->addWidget(vehicle);
    right->addWidget(terminal, 1);
    right->addLayout(foot);
    auto layout = new QHBoxLayout(this);
    layout->addWidget(tree);
    layout->addLayout(right, 1);

    connect(tree, &QTreeView::clicked, this, &CGpsAlarm::openTerminal);
    connect(terminal, &DevicePage::stateChanged, this, &CGpsAlarm::showState);
    connect(saveButton, &QPushButton::clicked, terminal, &DevicePage::save);
    ReloadTexts();
}

void CGpsAlarm::openTerminal(const QModelIndex& item)
{
    const auto node = tree->devices().node(item);
    if (!node || node->kind != DeviceNodeKind::Device)
        return;
    if (!terminal->mayClose())
        return tree->select(terminal->device().GUID);
    if (!isVisible())
        return; // the session ended during the question
    terminal->setDevice(node->device);
    terminal->read();
}

void CGpsAlarm::showState()
{
    constexpr quint32 chooseOne = 2271;
    const VideoRequest& device = terminal->device();
    vehicle->setText(device.PUID.isEmpty() ? LoadText(chooseOne) : device.PUName);
    Theme::setLook(status, terminal->hasFailed() ? Theme::Look::Error : Theme::Look::Status);
    status->setText(terminal->status());
    saveButton->setVisible(app.login.isAdministrator());
    saveButton->setEnabled(terminal->canSet());
}

void CGpsAlarm::discard()
{
    terminal->setDevice({});
    showState();
}

void CGpsAlarm::ReloadTexts()
{
    saveButton->setText(LoadText(504));
    tree->ReloadTexts();
    showState();
}

void CGpsAlarm::ResetContent()
{
    discard();
    tree->ResetContent();
}

#include "program/live/car_control.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

#include "program/controls/empty_note.h"
#include "program/controls/texts.h"
#include "program/state/helpers.h"
#include "program/state/rights.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
using Order = LockCommands::Order;

/// What a vehicle is after a command.
QString doneText(Order order)
{
    constexpr int sealed = 1, unsealed = 2;
    return sealText(order == Order::Seal ? sealed : unsealed);
}

constexpr qsizetype mostNames = 5; ///< that a status or a note has room for
} // namespace

CCarControl::CCarControl(CDunmarrowApp& app, LockCommands& commands, const VehicleList& rows, QWidget* parent,
                         Place place)
    : PopupWindow(parent, place),
      app(app),
      commands(commands),
      rows(rows),
      vehicleList(new CDlgRegionalSearchVehicles(app)),
      lockList(new CCheckListCtrl),
      lockNote(new EmptyNote(lockList, u"Empty_Alarm.png"_s)),
      sealButton(new QPushButton),
      unsealButton(new QPushButton),
      status(new QLabel),
      failures(new QPlainTextEdit)
{
    resize(880, 620);
    Theme::setLook(sealButton, Theme::Look::MainButton);
    Theme::setLook(status, Theme::Look::Status);
    status->setWordWrap(true);
    status->setMinimumHeight(2 * status->fontMetrics().lineSpacing()); // nothing moves when names come
    Theme::setLook(failures, Theme::Look::Error);
    failures->setReadOnly(true);
    failures->setFixedHeight(64);
    QSizePolicy kept = failures->sizePolicy();
    kept.setRetainSizeWhenHidden(true); // the locks stay where they are when one fails
    failures->setSizePolicy(kept);
    failures->hide();
    statusEnd.setSingleShot(true);
    statusEnd.setInterval(5s);

    auto buttons = new QHBoxLayout;
    buttons->addWidget(status, 1);
    buttons->addWidget(unsealButton);
    buttons->addWidget(sealButton);
    auto layout = new QVBoxLayout(this);
    if (place == Place::Page)
        layout->setContentsMargins({});
    layout->addWidget(vehicleList, 2);
    layout->addWidget(lockList, 3);
    layout->addLayout(buttons);
    layout->addWidget(failures);

    connect(vehicleList, &QTreeWidget::currentItemChanged, this, &CCarControl::ShowVehicle);
    connect(vehicleList, &CCheckListCtrl::checksChanged, this, &CCarControl::checksChanged);
    connect(lockList, &CCheckListCtrl::checksChanged, this, &CCarControl::SaveLockTicks);
    connect(sealButton, &QPushButton::clicked, this, [this] { command(Order::Seal); });
    connect(unsealButton, &QPushButton::clicked, this, [this] { command(Order::Unseal); });
    connect(&statusEnd, &QTimer::timeout, status, &QLabel::clear);
    connect(&app.events, &EventDispatcher::lockStateChanged, this, &CCarControl::UpdateLockState);
    // Nobody tells how locks stand while the connection is away; they are read anew after it.
    connect(&app.events, &EventDispatcher::connectionLost, this,
            [this] { ShowVehicle(vehicleList->currentItem()); });
    connect(&app.deviceTree, &DeviceTree::loaded, this, &CCarControl::readMissing);
    connect(&app.events, &EventDispatcher::deviceStateChanged, this,
            [this](const std::vector<DEVICE_NODE>& nodes) {
                if (!nodes.empty() && nodes.front().device.PUID.device() == shown)
                    ShowVehicle(vehicleList->currentItem());
            });
    connect(&commands, &LockCommands::answered, this, &CCarControl::showAnswer);
    connect(&commands, &LockCommands::finished, this, &CCarControl::finish);
    ReloadTexts();
}

void CCarControl::ReloadTexts()
{
    setWindowTitle(LoadText(1284));
    vehicleList->ReloadTexts();
    lockList->SetHeadings(LoadText(1283));
    lockNote->setTexts(LoadText(1953), {});
    sealButton->setText(LoadText(115));
    unsealButton->setText(LoadText(1378));
}

void CCarControl::ResetContent()
{
    if (isWindow())
        close();
    running.reset();
    ClearVehicles();
    forgetResult();
    EnableControls();
}

/// Another window may have given commands.
void CCarControl::showEvent(QShowEvent* event)
{
    EnableControls();
    if (!running)
        statusEnd.start();
    isResultSeen = true;
    PopupWindow::showEvent(event);
    readMissing();
}

// --- Vehicles ---

void CCarControl::LoadVehicles(const std::vector<VideoRequest>& vehicles)
{
    std::vector<VideoRequest> added;
    for (const VideoRequest& vehicle : vehicles) {
        const DeviceId id = vehicle.PUID.device();
        if (app.devices.FindNodeById(id.channel(DeviceId::Locks)) && ticks.try_emplace(id).second)
            added.push_back(vehicle);
    }
    EnableControls();
    vehicleList->AddVehicleRows(rows.FillVehicleList(added));
    if (!vehicleList->currentItem())
        vehicleList->setCurrentItem(vehicleList->topLevelItem(0));
}

void CCarControl::ClearVehicles()
{
    reading.cancel();
    shown = {};
    ticks.clear();
    EnableControls();
    vehicleList->clear();
    lockList->clear();
    if (isResultSeen && !running)
        forgetResult(); // it says nothing about the next vehicles
}

// --- The locks of one of them ---

void CCarControl::ShowVehicle(const QTreeWidgetItem* row)
{
    shown = row ? vehicleList->vehicle(row) : DeviceId();
    reading.cancel();
    lockList->clear();
    const auto locks = app.devices.FindNodeById(shown.channel(DeviceId::Locks));
    if (!locks)
        return;
    if (!locks->device.State) {
        lockNote->setTexts(locks->device.PUName + u' ' + LoadText(257), {});
        return;
    }
    lockNote->setTexts(LoadText(1953), {});
    reading.start([&library = app.library,
                   vehicle = locks->device] { return QueryRealTimeLockState(library, vehicle); },
                  [this](const Answer<LockStateRecord>& state) {
                      if (state)
                          showLocks(state->state, PlatformTime::format(state->Time));
                      else
                          lockNote->setTexts(LoadText(1954), reason(state.result));
                  });
}

/// Vehicles may have been off line, or the window closed, when their locks could be read again.
void CCarControl::readMissing()
{
    if (isVisible() && lockList->topLevelItemCount() == 0 && !reading.isRunning())
        ShowVehicle(vehicleList->currentItem());
}

void CCarControl::UpdateLockState(const AlarmEvent& event)
{
    const AlarmInfo& alarm = event.alarm;
    const bool tellsLocks = alarm.lock.state != 0;
    if (shown.isEmpty() || alarm.PUID.device() != shown || !tellsLocks)
        return;
    reading.cancel(); // its answer would be older
    showLocks(alarm.lock, alarm.lockTime);
}

void CCarControl::showLocks(const ELockState& state, const QString& time)
{
    constexpr int sealed = 1, notFitted = 4;
    const LockSelection chosen = ticks[shown];
    std::vector<QStringList> texts;
    for (int i = 0; i < int(state.locks.size()); ++i) {
        const LockPosition& lock = state.locks[size_t(i)];
        const bool isThere = lock.type != 0 && lock.type != notFitted;
        const int seal = state.state != sealed ? lock.state : isThere ? sealed : 0;
        texts.push_back({QString::number(i), lockName(size_t(i)), sealText(seal), lockText(lock.type), time});
    }
    lockList->clear();
    const QList<QTreeWidgetItem*> items = lockList->addRows(texts, false);
    for (qsizetype i = 0; i < items.size(); ++i)
        items[i]->setCheckState(0, chosen[size_t(i)] ? Qt::Checked : Qt::Unchecked);
}

void CCarControl::SaveLockTicks()
{
    LockSelection& chosen = ticks[shown];
    chosen = {};
    for (const int row : lockList->checkedRows())
        chosen[size_t(row)] = true;
}

// --- Commands ---

void CCarControl::command(Order next)
{
    const DeviceRight right = next == Order::Seal ? DeviceRight::Seal : DeviceRight::Unseal;
    std::vector<LockCommands::Command> batch;
    QStringList refused;
    bool lacksRight = false;
    for (const int row : vehicleList->checkedRows()) {
        const DeviceId vehicle = vehicleList->vehicle(vehicleList->topLevelItem(row));
        const auto locks = app.devices.FindNodeById(vehicle.channel(DeviceId::Locks));
        LockSelection chosen = ticks[vehicle];
        if (next == Order::Seal)
            chosen.fill(true);
        if (!locks || std::ranges::find(chosen, true) == chosen.end())
            continue;
        if (!locks->device.may(right)) {
            lacksRight = true;
            refused.append(locks->device.PUName + u": "_s + LoadText(1285));
        } else if (!locks->device.State) {
            refused.append(locks->device.PUName + u": "_s + LoadText(257));
        } else {
            batch.push_back({next, locks->device, chosen});
        }
    }
    if (batch.empty() && lacksRight) {
        showMessage(LoadText(1285), LoadText(613), MessageKind::Notice);
        return;
    }
    showFailures(refused);
    if (batch.empty()) {
        status->setText(refused.isEmpty() ? LoadText(1289) : QString());
        statusEnd.start();
        return;
    }
    running = {next, int(vehicleList->checkedRows().size()), {}};
    statusEnd.stop();
    status->setText(fillText(LoadText(1287), {doneText(next)}));
    for (const LockCommands::Command& command : batch)
        commands.QueueLockRequest(command);
    EnableControls();
}

void CCarControl::showAnswer(const LockCommands::Command& command, KestriloResult result)
{
    if (!running)
        return; // another window's
    const VideoRequest& vehicle = command.vehicle;
    if (const auto listed = ticks.find(vehicle.PUID.device()); listed != ticks.end())
        listed->second = {};
    if (result == KestriloResult::Ok) {
        running->done.append(vehicle.PUName);
        status->setText(fillText(LoadText(1286), {vehicle.PUName, doneText(command.order)}));
    } else {
        failed.append(vehicle.PUName + u": "_s + reason(result));
        failures->appendPlainText(failed.last());
        failures->show();
    }
}

void CCarControl::finish()
{
    EnableControls();
    const auto ended = std::exchange(running, std::nullopt);
    if (!ended)
        return;
    isResultSeen = isVisible();
    const QStringList& done = ended->done;
    const QString result =
        fillText(LoadText(2570), {doneText(ended->order), int(done.size()), ended->vehicles});
    if (!isVisible())
        app.ShowNote(NoteKind::Notice, (QStringList(result) + failuresInShort()).join(u'\n'));
    ShowVehicle(vehicleList->currentItem());
    status->setText(result + u'\n' + done.first(std::min(mostNames, done.size())).join(u", "_s) +
                    (done.size() > mostNames ? u" …"_s : QString()));
    if (isVisible())
        statusEnd.start();
}

void CCarControl::EnableControls()
{
    const auto enable = [this](QPushButton* button, DeviceRight right) {
        const bool mayAny = ticks.empty() || std::ranges::any_of(ticks, [&](const auto& vehicle) {
                                return mayUseLocks(app, vehicle.first, right);
                            });
        button->setEnabled(mayAny && !commands.isRunning());
        button->setToolTip(mayAny ? QString() : LoadText(1285));
    };
    enable(sealButton, DeviceRight::Seal);
    enable(unsealButton, DeviceRight::Unseal);
}

void CCarControl::showFailures(const QStringList& lines)
{
    failed = lines;
    failures->setPlainText(lines.join(u'\n'));
    failures->setVisible(!lines.isEmpty());
}

QStringList CCarControl::failuresInShort() const
{
    QStringList lines = failed.first(std::min(mostNames, failed.size()));
    if (failed.size() > mostNames)
        lines.append(fillText(LoadText(2210), {int(failed.size() - mostNames)}));
    return lines;
}

void CCarControl::forgetResult()
{
    status->clear();
    showFailures({});
}

QString CCarControl::reason(KestriloResult result) const
{
    return GetErrorText(quint32(result), app.edition().ErrorReport);
}

#include "program/live/car_control.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

#include "program/controls/empty_note.h"
#include "program/controls/texts.h"
#include "program/state/rights.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

CCarControl::CCarControl(CDunmarrowApp& app, const VehicleList& rows, QWidget* parent, Place place)
    : PopupWindow(parent, place),
      app(app),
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
    connect(sealButton, &QPushButton::clicked, this, [this] { order(LockOrder::Kind::Seal); });
    connect(unsealButton, &QPushButton::clicked, this, [this] { order(LockOrder::Kind::Unseal); });
    connect(&statusEnd, &QTimer::timeout, status, &QLabel::clear);
    const auto follow = [this](const DeviceId& vehicle) {
        if (vehicle == shown)
            showLocks();
    };
    connect(&app.locks, &VehicleLocks::changed, this, follow);
    connect(&app.locks, &VehicleLocks::unanswered, this, follow);
    connect(&app.lockOrders, &LockOrders::changed, this, [this](bool forCards) {
        if (!forCards)
            showOrders();
    });
    connect(&app.lockOrders, &LockOrders::sent, this, [this, follow](const LockOrder& order) {
        const DeviceId vehicle = order.vehicle.PUID.device();
        if (const auto listed = ticks.find(vehicle); listed != ticks.end())
            listed->second = {};
        follow(vehicle);
    });
    ReloadTexts();
}

void CCarControl::ReloadTexts()
{
    setWindowTitle(LoadText(1284));
    vehicleList->ReloadTexts();
    lockList->SetHeadings(LoadText(1283));
    sealButton->setText(LoadText(115));
    unsealButton->setText(LoadText(1378));
    showLocks();
    showOrders();
}

void CCarControl::ResetContent()
{
    if (isWindow())
        close();
    ClearVehicles();
}

void CCarControl::showEvent(QShowEvent* event)
{
    PopupWindow::showEvent(event);
    ShowVehicle();
    showOrders();
}

void CCarControl::hideEvent(QHideEvent* event)
{
    PopupWindow::hideEvent(event);
    watch.reset();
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
    ticks.clear();
    vehicleList->clear();
    ShowVehicle();
    app.lockOrders.forgetRead(); // it says nothing about the next vehicles
}

// --- The locks of one of them ---

void CCarControl::ShowVehicle()
{
    const QTreeWidgetItem* row = vehicleList->currentItem();
    shown = row ? vehicleList->vehicle(row) : DeviceId();
    watch.reset();
    if (isVisible() && row) {
        watch = app.locks.watch(shown);
        app.locks.ask(shown); // its last report may be an hour old
    }
    showLocks();
}

void CCarControl::showLocks()
{
    constexpr quint32 reading = 1953, notRead = 1954, offLine = 257;
    const LockReport* report = app.locks.find(shown);
    if (!report) {
        lockList->clear();
        const auto node = app.devices.FindNodeById(shown.channel(DeviceId::Locks));
        lockNote->setTexts(!node                      ? QString()
                           : !node->device.State      ? node->device.PUName + u' ' + LoadText(offLine)
                           : app.locks.isAsked(shown) ? LoadText(reading)
                                                      : LoadText(notRead),
                           {});
        return;
    }
    const LockSelection chosen = ticks[shown];
    const ELockState& state = report->state;
    // The rows stay: the operator may be about to click on one.
    if (lockList->topLevelItemCount() == 0)
        lockList->addRows(std::vector<QStringList>(state.locks.size()), false);
    for (size_t i = 0; i < state.locks.size(); ++i) {
        const QStringList texts{QString::number(i), lockName(i), sealText(state.seal(i)),
                                lockText(state.locks[i].type), PlatformTime::format(report->time)};
        QTreeWidgetItem* row = lockList->topLevelItem(int(i));
        for (int column = 0; column < int(texts.size()); ++column)
            row->setText(column, texts[column]);
        row->setCheckState(0, chosen[i] ? Qt::Checked : Qt::Unchecked);
    }
}

void CCarControl::SaveLockTicks()
{
    LockSelection& chosen = ticks[shown];
    chosen = {};
    for (const int row : lockList->checkedRows())
        chosen[size_t(row)] = true;
}

// --- Orders ---

void CCarControl::order(LockOrder::Kind kind)
{
    const DeviceRight right = kind == LockOrder::Kind::Seal ? DeviceRight::Seal : DeviceRight::Unseal;
    const std::vector<int> ticked = vehicleList->checkedRows();
    std::vector<LockOrders::Target> targets;
    bool mayAny = false;
    for (const int row : ticked) {
        const DeviceId vehicle = vehicleList->vehicle(vehicleList->topLevelItem(row));
        if (kind == LockOrder::Kind::Unseal && ticks[vehicle] == LockSelection())
            continue;
        targets.push_back({vehicle, ticks[vehicle]});
        mayAny = mayAny || mayUseLocks(app, vehicle, right);
    }
    if (targets.empty()) {
        status->setText(LoadText(1289));
        statusEnd.start();
    } else if (mayAny) {
        app.lockOrders.give(kind, targets, int(ticked.size()));
    } else {
        showMessage(LoadText(1285), LoadText(613), MessageKind::Notice);
    }
}

void CCarControl::showOrders()
{
    constexpr qsizetype mostNames = 5; ///< that the status has room for
    EnableControls();
    const LockOrders& orders = app.lockOrders;
    QStringList done, failed;
    const LockOrder* underWay = nullptr;
    for (const LockOrder& order : orders.all()) {
        if (order.kind == LockOrder::Kind::Release)
            continue;
        if (order.isUnderWay())
            underWay = &order;
        else if (order.isFailure())
            failed.append(order.vehicle.PUName + u": "_s + orders.reason(order));
        else
            done.append(order.vehicle.PUName);
    }
    if (const QString lines = failed.join(u'\n'); lines != failures->toPlainText())
        failures->setPlainText(lines);
    failures->setVisible(!failed.isEmpty());

    statusEnd.stop();
    if (underWay) {
        const QString ordered = sealText(underWay->kind == LockOrder::Kind::Seal ? Sealed : Unsealed);
        status->setText(done.isEmpty() ? fillText(LoadText(1287), {ordered})
                                       : fillText(LoadText(1286), {done.last(), ordered}));
    } else if (done.isEmpty() && failed.isEmpty()) {
        status->clear();
    } else {
        status->setText(orders.summary() + u'\n' +
                        done.first(std::min(mostNames, done.size())).join(u", "_s) +
                        (done.size() > mostNames ? u" …"_s : QString()));
        if (isVisible())
            statusEnd.start();
    }
    if (isVisible())
        app.lockOrders.markRead(false);
}

void CCarControl::EnableControls()
{
    const auto enable = [this](QPushButton* button, DeviceRight right) {
        const bool mayAny = ticks.empty() || std::ranges::any_of(ticks, [&](const auto& vehicle) {
                                return mayUseLocks(app, vehicle.first, right);
                            });
        button->setEnabled(mayAny && !app.lockOrders.isSending());
        button->setToolTip(mayAny ? QString() : LoadText(1285));
    };
    enable(sealButton, DeviceRight::Seal);
    enable(unsealButton, DeviceRight::Unseal);
}

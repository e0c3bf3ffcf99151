#include "program/live/lock_control.h"

#include <QApplication>
#include <QLabel>
#include <QMouseEvent>
#include <QPushButton>
#include <QVBoxLayout>

#include "mappage/tamsel.h"
#include "program/controls/check_list.h"
#include "program/controls/texts.h"
#include "program/live/map_preview.h"
#include "program/state/rights.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
enum Column
{
    Number,
    Time,
    Card,
    Station,
    Vehicle,
    Driver,
    Phone,
    Plate,
    Remark
};
/// What a row keeps of its driver.
enum Data
{
    Id = Qt::UserRole,
    IsFromBefore
};

/// Whether this is a window beside the one that a page is part of. Menus and the notes in the corner are
/// none.
bool isBeside(const QWidget& window, const QWidget* page)
{
    while (page && page != &window)
        page = page->parentWidget();
    return !page && window.isWindow() && window.windowType() != Qt::Popup &&
           window.windowType() != Qt::ToolTip;
}

QString shortList(const QStringList& names)
{
    constexpr qsizetype most = 5;
    return names.first(std::min(most, names.size())).join(u", "_s) +
           (names.size() > most ? u" …"_s : QString());
}

DeviceId vehicleOf(const QTreeWidgetItem* row)
{
    return DeviceId(row->data(0, Id).toString());
}

/// Whoever was served has no box any more.
bool isWaiting(const QTreeWidgetItem* row)
{
    return row->flags().testFlag(Qt::ItemIsUserCheckable);
}
} // namespace

CDlgLockCtrl::CDlgLockCtrl(CDunmarrowApp& app, const VehicleList& vehicles, const CDlgMngMapPreview& map,
                           QWidget* parent)
    : PopupWindow(parent),
      app(app),
      vehicles(vehicles),
      map(map),
      header(new QLabel),
      list(new CCheckListCtrl),
      status(new QLabel),
      unsealButton(new QPushButton),
      lastInput(Clock::steady())
{
    resize(1000, 360);
    Theme::setLook(status, Theme::Look::Error);
    Theme::setLook(unsealButton, Theme::Look::MainButton);
    statusEnd.setSingleShot(true);
    statusEnd.setInterval(5s);
    mouseRest.setSingleShot(true);
    mouseRest.setInterval(5min); // as long as somebody may talk with a driver before he clicks

    auto below = new QHBoxLayout;
    below->addWidget(status, 1);
    below->addWidget(unsealButton);
    auto layout = new QVBoxLayout(this);
    layout->addWidget(header);
    layout->addWidget(list, 1);
    layout->addLayout(below);

    connect(&app.drivers, &WaitingDrivers::changed, this, &CDlgLockCtrl::showDrivers);
    connect(&app.drivers, &WaitingDrivers::came, this, &CDlgLockCtrl::announce);
    connect(&app.lockOrders, &LockOrders::changed, this, [this](bool forCards) {
        if (forCards)
            showOrders();
    });
    connect(unsealButton, &QPushButton::clicked, this, &CDlgLockCtrl::unseal);
    connect(&statusEnd, &QTimer::timeout, status, &QLabel::clear);
    connect(&mouseRest, &QTimer::timeout, this, &CDlgLockCtrl::showDrivers);
    connect(list, &QTreeWidget::itemDoubleClicked, this,
            [this](const QTreeWidgetItem* row) { emit locateVehicle(vehicleOf(row)); });
    qApp->installEventFilter(this);
    // Who drives may become known later than that he waits.
    connect(&vehicles, &VehicleList::modelReset, this, &CDlgLockCtrl::showDrivers);
    connect(&vehicles, &VehicleList::rowsInserted, this,
            [this](const QModelIndex&, int first, int last) { showVehicles(first, last); });
    connect(
        &vehicles, &VehicleList::dataChanged, this,
        [this](const QModelIndex& first, const QModelIndex& last) { showVehicles(first.row(), last.row()); });
    ReloadTexts();
}

void CDlgLockCtrl::ReloadTexts()
{
    setWindowTitle(LoadText(1357));
    unsealButton->setText(LoadText(1378));
    list->SetHeadings(LoadText(1356));
    showDrivers();
}

void CDlgLockCtrl::ResetContent()
{
    close();
    status->clear();
}

void CDlgLockCtrl::showEvent(QShowEvent* event)
{
    PopupWindow::showEvent(event);
    showOrders();
}

// --- Beside what the operator does ---

bool CDlgLockCtrl::eventFilter(QObject* object, QEvent* event)
{
    if (object == list->viewport())
        followMouse(*event);
    switch (event->type()) {
    case QEvent::MouseMove: {
        // Also told when something moves below a mouse that rests.
        const QPointF place = static_cast<QMouseEvent*>(event)->globalPosition();
        if (std::exchange(mouse, place) != place)
            lastInput = Clock::steady();
        break;
    }
    case QEvent::KeyPress:
    case QEvent::ShortcutOverride:
    case QEvent::InputMethod:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::Wheel:
        lastInput = Clock::steady();
        break;
    case QEvent::Show:
    case QEvent::WindowActivate:
        if (auto window = qobject_cast<QWidget*>(object); window && isBeside(*window, parentWidget()))
            front = window;
        break;
    default:
        break;
    }
    return false;
}

/// Whoever aims at a driver must not hit the next one, because another was served.
void CDlgLockCtrl::followMouse(const QEvent& event)
{
    switch (event.type()) {
    case QEvent::Enter:
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
        mouseRest.start();
        break;
    case QEvent::Leave:
    case QEvent::Hide:
        mouseRest.stop();
        showDrivers();
        break;
    default:
        break;
    }
}

bool CDlgLockCtrl::isInFront() const
{
    const bool isCovered =
        front && front != this && front->isVisible() && front->frameGeometry().intersects(frameGeometry());
    return isVisible() && !isMinimized() && !parentWidget()->window()->isMinimized() && !isCovered;
}

bool CDlgLockCtrl::mayAppear() const
{
    constexpr auto pause = 5s;
    if (!parentWidget()->isVisible() || parentWidget()->window()->isMinimized() ||
        QApplication::activePopupWidget() || QApplication::mouseButtons() || GisIsInUse(map.page()) ||
        Clock::steady() - lastInput < pause)
        return false;
    return std::ranges::none_of(QApplication::topLevelWidgets(), [this](const QWidget* window) {
        return window != this && window->isVisible() && isBeside(*window, parentWidget());
    });
}

void CDlgLockCtrl::toggle()
{
    if (isInFront()) {
        close();
    } else {
        present();
        front = this; // it may have been active all the while
    }
}

void CDlgLockCtrl::announce(const DeviceId& vehicle)
{
    if (isInFront())
        return;
    if (!isVisible() && mayAppear()) {
        appear();
        return;
    }
    const AlarmInfo& card = app.drivers.find(vehicle)->card;
    const auto node = app.devices.GetDeviceNode(vehicle);
    app.ShowNote(NoteKind::Notice,
                 fillText(LoadText(2571), {node ? node->device.PUName : card.sourceName, card.ICCardID}));
}

// --- Rows ---

void CDlgLockCtrl::showDrivers()
{
    // Who comes back, or with another card, gets a new row: the operator didn't agree to that.
    list->allowChecks([this](const QTreeWidgetItem* row) {
        const WaitingDriver* driver = app.drivers.find(vehicleOf(row));
        return isWaiting(row) && driver && driver->card.ICCardID == row->text(Card);
    });
    for (int row = list->topLevelItemCount(); row-- > 0 && !mouseRest.isActive();) {
        const QTreeWidgetItem* item = list->topLevelItem(row);
        if (isWaiting(item))
            continue;
        if (item == list->currentItem())
            list->setCurrentItem(nullptr); // else the space bar would tick the next one
        delete item;
    }
    bool mayAny = app.drivers.all().empty();
    for (const WaitingDriver& driver : app.drivers.all()) {
        showDriver(driver);
        mayAny = mayAny || mayUseLocks(app, driver.card.PUID, DeviceRight::Unseal);
    }
    for (int row = 0; row < list->topLevelItemCount(); ++row)
        list->topLevelItem(row)->setText(Number, QString::number(row + 1));
    header->setText(fillText(LoadText(1358), {int(app.drivers.all().size())}));
    unsealButton->setEnabled(mayAny);
    unsealButton->setToolTip(mayAny ? QString() : LoadText(1285));
    showOrders();
}

void CDlgLockCtrl::showDriver(const WaitingDriver& driver)
{
    const AlarmInfo& card = driver.card;
    const DeviceId vehicle = card.PUID.device();
    QTreeWidgetItem* row = nullptr;
    for (int i = 0; i < list->topLevelItemCount() && !row; ++i) {
        QTreeWidgetItem* item = list->topLevelItem(i);
        if (isWaiting(item) && vehicleOf(item) == vehicle)
            row = item;
    }
    if (!row) {
        row = list->addRow({});
        row->setData(0, Id, vehicle.text());
    }
    if (driver.isFromBefore && !row->data(0, IsFromBefore).toBool())
        row->setCheckState(0, Qt::Unchecked); // the operator agreed before it became doubtful who waits
    row->setData(0, IsFromBefore, driver.isFromBefore);
    const auto node = app.devices.GetDeviceNode(card.PUID);
    row->setText(Time, PlatformTime::format(card.time));
    row->setText(Card, card.ICCardID);
    row->setText(Station, card.GasStationName);
    row->setText(Vehicle, node ? node->device.PUName : card.sourceName);
    const auto [name, phone, plate] = vehicles.GetVehicleLockText(card.PUID);
    row->setText(Driver, name);
    row->setText(Phone, phone);
    row->setText(Plate, plate.isEmpty() ? card.CarNumber : plate);
}

/// Those of the list of vehicles, from the first row to the last.
void CDlgLockCtrl::showVehicles(int first, int last)
{
    for (const WaitingDriver& driver : app.drivers.all()) {
        const int row = vehicles.find(driver.card.PUID).row();
        if (row >= first && row <= last)
            showDriver(driver);
    }
}

// --- Unsealing ---

void CDlgLockCtrl::unseal()
{
    std::vector<WaitingDriver> chosen;
    QStringList doubtful;
    for (const int row : list->checkedRows()) {
        const WaitingDriver* driver = app.drivers.find(vehicleOf(list->topLevelItem(row)));
        if (!driver)
            continue;
        chosen.push_back(*driver);
        if (driver->isFromBefore)
            doubtful.append(list->topLevelItem(row)->text(Vehicle));
    }
    if (chosen.empty()) {
        status->setText(LoadText(1061));
        statusEnd.start();
        return;
    }
    if (!doubtful.isEmpty()) {
        if (!showMessage(fillText(LoadText(2578), {shortList(doubtful)}), LoadText(1209),
                         MessageKind::Question))
            return;
        // Whoever was served while the operator read, or has become doubtful, too, isn't ticked any more, not
        // even if he came back.
        std::erase_if(chosen, [this](const WaitingDriver& driver) {
            return std::ranges::none_of(list->checkedRows(), [&](int row) {
                return vehicleOf(list->topLevelItem(row)) == driver.card.PUID.device();
            });
        });
    }
    app.lockOrders.release(chosen);
}

/// What came of an order stands beside its driver; what failed is told below, too.
void CDlgLockCtrl::showOrders()
{
    const LockOrders& orders = app.lockOrders;
    std::unordered_map<DeviceId, QString> remarks;
    QStringList refused, others;
    bool isNews = false;
    for (const LockOrder& order : orders.all()) {
        if (order.kind != LockOrder::Kind::Release)
            continue;
        QString& remark = remarks[order.vehicle.PUID.device()];
        remark = order.isUnderWay() ? fillText(LoadText(1287), {LoadText(1378)}) : orders.reason(order);
        if (!order.isFailure() || (order.isRead && !statusEnd.isActive()))
            continue;
        isNews = isNews || !order.isRead;
        if (order.stage == LockOrder::Stage::NotDone)
            refused.append(order.ICCardID);
        else
            others.append(order.vehicle.PUName + u": "_s + remark);
    }
    for (int i = 0; i < list->topLevelItemCount(); ++i) {
        QTreeWidgetItem* row = list->topLevelItem(i);
        const auto remark = remarks.find(vehicleOf(row));
        row->setText(Remark, !isWaiting(row)                       ? QString()
                             : remark != remarks.end()             ? remark->second
                             : row->data(0, IsFromBefore).toBool() ? LoadText(2577)
                                                                   : QString());
        row->setToolTip(Remark, row->text(Remark)); // some are longer than the column
    }
    if (!isNews || !isVisible())
        return; // a window that opens shows what is still news then
    if (!refused.isEmpty())
        others.prepend(fillText(LoadText(1359), {refused.front(), int(refused.size())}));
    status->setText(shortList(others));
    statusEnd.start();
    if (isInFront())
        app.lockOrders.markRead(true);
}

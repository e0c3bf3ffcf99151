#include "program/live/lock_control.h"

#include <QApplication>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "program/controls/check_list.h"
#include "program/controls/empty_note.h"
#include "program/controls/texts.h"
#include "program/state/rights.h"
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
    Plate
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

DeviceId vehicleOf(const QTreeWidgetItem* row)
{
    return DeviceId(row->data(0, Qt::UserRole).toString());
}
} // namespace

CDlgLockCtrl::CDlgLockCtrl(CDunmarrowApp& app, LockCommands& commands, const VehicleList& vehicles,
                           QWidget* parent)
    : PopupWindow(parent),
      app(app),
      commands(commands),
      vehicles(vehicles),
      header(new QLabel),
      list(new CCheckListCtrl),
      status(new QLabel),
      unsealButton(new QPushButton),
      lastInput(Clock::steady())
{
    resize(960, 360);
    Theme::setLook(status, Theme::Look::Error);
    Theme::setLook(unsealButton, Theme::Look::MainButton);
    statusEnd.setSingleShot(true);
    statusEnd.setInterval(5s);

    auto below = new QHBoxLayout;
    below->addWidget(status, 1);
    below->addWidget(unsealButton);
    auto layout = new QVBoxLayout(this);
    layout->addWidget(header);
    layout->addWidget(list, 1);
    layout->addLayout(below);

    connect(&app.events, &EventDispatcher::lockControl, this, &CDlgLockCtrl::take);
    connect(&app.events, &EventDispatcher::connectionLost, this, [this] {
        list->clear(); // nobody tells who was served meanwhile
        countRows();
    });
    connect(&commands, &LockCommands::released, this, &CDlgLockCtrl::showResult);
    connect(unsealButton, &QPushButton::clicked, this, &CDlgLockCtrl::unseal);
    connect(&statusEnd, &QTimer::timeout, status, &QLabel::clear);
    connect(list, &QTreeWidget::itemDoubleClicked, this,
            [this](const QTreeWidgetItem* row) { emit locateVehicle(vehicleOf(row)); });
    qApp->installEventFilter(this);
    ReloadTexts();
}

void CDlgLockCtrl::ReloadTexts()
{
    setWindowTitle(LoadText(1357));
    unsealButton->setText(LoadText(1378));
    list->SetHeadings(LoadText(1356));
    countRows();
}

void CDlgLockCtrl::ResetContent()
{
    close();
    list->clear();
    status->clear();
    countRows();
}

// --- Beside what the operator does ---

bool CDlgLockCtrl::eventFilter(QObject* object, QEvent* event)
{
    switch (event->type()) {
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
        QApplication::activePopupWidget() || QApplication::mouseButtons() ||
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

// --- Rows ---

void CDlgLockCtrl::take(const AlarmEvent& event)
{
    constexpr int unsealed = 2;
    if (event.alarm.kind == AlarmKind::LockCardUsed)
        AddLockAlarm(event.alarm);
    else if (event.alarm.lock.state == unsealed)
        RemoveLockRow(event.alarm.PUID);
}

void CDlgLockCtrl::AddLockAlarm(const AlarmInfo& alarm)
{
    QTreeWidgetItem* row = rowOf(alarm.PUID);
    if (!row) {
        row = list->addRow({QString::number(list->topLevelItemCount() + 1)});
        row->setData(0, Qt::UserRole, alarm.PUID.device().text());
    }
    if (row->text(Card) != alarm.ICCardID)
        row->setCheckState(0, Qt::Unchecked); // the operator agreed to another card
    const auto node = app.devices.GetDeviceNode(alarm.PUID);
    row->setText(Time, PlatformTime::format(alarm.time));
    row->setText(Card, alarm.ICCardID);
    row->setText(Station, alarm.GasStationName);
    row->setText(Vehicle, node ? node->device.PUName : alarm.sourceName);
    const auto [driver, phone, plate] = vehicles.GetVehicleLockText(alarm.PUID);
    row->setText(Driver, driver);
    row->setText(Phone, phone);
    row->setText(Plate, plate.isEmpty() ? alarm.CarNumber : plate);
    countRows();
    if (isInFront())
        return;
    if (!isVisible() && mayAppear())
        appear();
    else
        app.ShowNote(NoteKind::Notice, fillText(LoadText(2571), {row->text(Vehicle), alarm.ICCardID}));
}

void CDlgLockCtrl::RemoveLockRow(const DeviceId& vehicle)
{
    delete rowOf(vehicle);
    for (int row = 0; row < list->topLevelItemCount(); ++row)
        list->topLevelItem(row)->setText(Number, QString::number(row + 1));
    countRows();
}

QTreeWidgetItem* CDlgLockCtrl::rowOf(const DeviceId& vehicle) const
{
    for (int row = 0; row < list->topLevelItemCount(); ++row) {
        if (vehicleOf(list->topLevelItem(row)) == vehicle.device())
            return list->topLevelItem(row);
    }
    return nullptr;
}

void CDlgLockCtrl::countRows()
{
    header->setText(fillText(LoadText(1358), {list->topLevelItemCount()}));
    bool mayAny = list->topLevelItemCount() == 0;
    for (int row = 0; row < list->topLevelItemCount() && !mayAny; ++row)
        mayAny = mayUseLocks(app, vehicleOf(list->topLevelItem(row)), DeviceRight::Unseal);
    unsealButton->setEnabled(mayAny);
    unsealButton->setToolTip(mayAny ? QString() : LoadText(1285));
    emit waitingChanged(list->topLevelItemCount());
}

// --- Unsealing ---

void CDlgLockCtrl::unseal()
{
    std::vector<LockCommands::Card> cards;
    for (const int row : list->checkedRows()) {
        const QTreeWidgetItem* item = list->topLevelItem(row);
        cards.push_back({vehicleOf(item), item->text(Card)});
    }
    if (cards.empty()) {
        status->setText(LoadText(1061));
        statusEnd.start();
        return;
    }
    commands.release(cards);
}

void CDlgLockCtrl::showResult(const std::vector<LockCommands::Card>& cards, KestriloResult result)
{
    if (result == KestriloResult::Ok)
        return; // the vehicles tell the rest
    status->setText(result == KestriloResult::Refused
                        ? LoadText(1285)
                        : fillText(LoadText(1359), {cards.front().ICCardID, int(cards.size())}));
    statusEnd.start();
}

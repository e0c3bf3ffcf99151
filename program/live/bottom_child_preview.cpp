#include "program/live/bottom_child_preview.h"

#include <QAction>
#include <QHeaderView>
#include <QSplitter>

#include "program/controls/empty_note.h"
#include "program/controls/row_table.h"
#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "program/state/vehicle_locks.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int rowHeight = 18, headerHeight = 20;
constexpr size_t mostAlarms = 500;
constexpr size_t mostEvents = 10; ///< of one vehicle
} // namespace

CBottomChildPreview::CBottomChildPreview(CDunmarrowApp& app)
    : app(app),
      vehicleView(new RowTable),
      exportVehicles(new QAction(this)),
      alarms(new CSortListCtrl),
      lastEvents(new CSortListCtrl),
      events(new CSortListCtrl),
      locks(new CSortListCtrl)
{
    vehicleView->setModel(&vehicles);
    vehicleView->setIconSize({18, 16});
    vehicleView->verticalHeader()->setMinimumSectionSize(rowHeight);
    vehicleView->verticalHeader()->setDefaultSectionSize(rowHeight);
    vehicleView->horizontalHeader()->setSortIndicator(-1, Qt::AscendingOrder); // as they come
    vehicleView->setSortingEnabled(true);
    connect(&vehicles, &VehicleList::sortedChanged, vehicleView->horizontalHeader(),
            &QHeaderView::setSortIndicatorShown);
    exportVehicles->setShortcut(Qt::Key_F2);
    exportVehicles->setShortcutContext(Qt::ApplicationShortcut);
    exportVehicles->setAutoRepeat(false);
    vehicleView->addAction(exportVehicles);
    vehicleView->setContextMenuPolicy(Qt::ActionsContextMenu);

    auto eventLists = new QSplitter;
    eventLists->addWidget(lastEvents);
    eventLists->addWidget(events);
    eventLists->setStretchFactor(0, 3);
    eventLists->setStretchFactor(1, 2);
    for (QWidget* list : std::initializer_list<QWidget*>{vehicleView, alarms, eventLists, locks})
        addWidget(list); // in the order of List
    for (auto header : findChildren<QHeaderView*>()) {
        if (header->orientation() == Qt::Horizontal)
            header->setFixedHeight(headerHeight);
    }

    const QString noVehicle = u"Empty_Vehicle.png"_s, nothing = u"Empty_Alarm.png"_s;
    emptyNotes = {{new EmptyNote(vehicleView, noVehicle), 1068},
                  {new EmptyNote(alarms, nothing), 1411, 1425},
                  {new EmptyNote(lastEvents, nothing), 1412, 1426},
                  {new EmptyNote(locks, nothing), 1413}};
    connect(exportVehicles, &QAction::triggered, this, &CBottomChildPreview::ExportGpsList);
    connect(vehicleView, &QTableView::doubleClicked, this,
            [this](const QModelIndex& index) { emit locateVehicle(vehicles.vehicle(index)); });
    connect(lastEvents, &QTreeWidget::currentItemChanged, this, &CBottomChildPreview::showHistory);
    followFleet();
    ReloadTexts();
}

void CBottomChildPreview::followFleet()
{
    connect(&app.deviceTree, &DeviceTree::loaded, this, &CBottomChildPreview::listVehicles);
    connect(&app.fleet, &FleetState::positionShown, this,
            [this](const GIS_CAR_PIN& pin) { vehicles.update(pin); });

    const EventDispatcher& dispatcher = app.events;
    connect(&dispatcher, &EventDispatcher::deviceStateChanged, this, &CBottomChildPreview::SetVehicleState);
    connect(&dispatcher, &EventDispatcher::connectionLost, this, [this] {
        vehicles.setAllOffLine();
        showStates();
    });
    connect(&dispatcher, &EventDispatcher::alarmRow, this, &CBottomChildPreview::InsertInfoItem);
    connect(&dispatcher, &EventDispatcher::vehicleEvent, this, &CBottomChildPreview::AddVehicleEvent);
    connect(&app.locks, &VehicleLocks::changed, this, &CBottomChildPreview::UpdateLockRow);
}

void CBottomChildPreview::ReloadTexts()
{
    const bool addresses = app.settings.clientMode != ClientMode::SingleMap;
    vehicles.setHeadings(LoadText(addresses ? 69 : 116), addresses);
    for (size_t column = 0; column < vehicles.headings().size(); ++column)
        vehicleView->setColumnWidth(int(column), vehicles.headings()[column].width);
    ResetContent(); // as new headings do
    lastEvents->SetHeadings(LoadText(70));
    alarms->SetHeadings(LoadText(71));
    locks->SetHeadings(LoadText(72));
    events->SetHeadings(LoadText(68));
    exportVehicles->setText(LoadText(418));
    for (const auto& [note, text, advice] : emptyNotes)
        note->setTexts(LoadText(text), advice ? LoadText(advice) : QString());
    for (const DeviceId& vehicle : app.locks.vehicles())
        UpdateLockRow(vehicle);
}

void CBottomChildPreview::ResetContent()
{
    vehicles.set({});
    histories.clear();
    eventRows.clear();
    lockRows.clear();
    alarmRows.clear();
    alarmCount = 0;
    for (CSortListCtrl* list : {alarms, lastEvents, events, locks})
        list->clear();
}

// --- Vehicles ---

/// What is known of a vehicle, its name at least.
GIS_CAR_PIN CBottomChildPreview::pinOf(const VideoRequest& device) const
{
    GIS_CAR_PIN pin = app.fleet.GetCachedAddress(device.PUID).value_or(GIS_CAR_PIN());
    if (pin.label.isEmpty()) {
        pin.gps.PUID = device.PUID;
        pin.label = device.PUName;
        if (const auto node = app.devices.GetDeviceNode(device.PUID))
            pin.base.AreaName = node->AreaName;
    }
    pin.state = device.State ? CarState::OnLine : CarState::OffLine;
    return pin;
}

/// Those on line, and those off line whose place is known.
void CBottomChildPreview::listVehicles()
{
    std::vector<GIS_CAR_PIN> pins;
    for (const VideoRequest& device : app.devices.GetVideoRequests()) {
        if (!device.isVehicle())
            continue;
        if (GIS_CAR_PIN pin = pinOf(device); device.State || pin.gps.time)
            pins.push_back(std::move(pin));
    }
    vehicles.set(pins);
    const QHeaderView* header = vehicleView->horizontalHeader();
    vehicles.sort(header->sortIndicatorSection(), header->sortIndicatorOrder());
    showStates();
}

void CBottomChildPreview::SetVehicleState(const std::vector<DEVICE_NODE>& nodes, bool onLine)
{
    for (const DEVICE_NODE& node : nodes) {
        if (node.kind != DeviceNodeKind::Device || !node.device.isVehicle())
            continue;
        if (onLine && !vehicles.find(node.device.PUID).isValid())
            vehicles.update(pinOf(node.device));
        else
            vehicles.setOnLine(node.device.PUID, onLine);
        showState(node.device.PUID);
    }
}

void CBottomChildPreview::SetVehicleAlarm(const DeviceId& vehicle, bool alarm)
{
    vehicles.setAlarm(vehicle, alarm);
    showState(vehicle);
}

void CBottomChildPreview::SelectVehicle(const DeviceId& vehicle)
{
    if (const QModelIndex index = vehicles.find(vehicle); index.isValid())
        vehicleView->setCurrentIndex(index);
}

QString CBottomChildPreview::GetVehicleGpsText(const DeviceId& vehicle) const
{
    const QModelIndex row = vehicles.find(vehicle);
    QStringList texts;
    for (int column = 1; row.isValid() && column < vehicles.columnCount({}); ++column) {
        if (const QString text = row.siblingAtColumn(column).data().toString(); !text.isEmpty())
            texts.append(text);
    }
    return texts.join(u' ');
}

void CBottomChildPreview::ExportGpsList()
{
    const QString today = QDate::currentDate().toString(u"yyyyMMdd"_s);
    ExportListToExcel(*vehicleView, app.settings.ExportExcel, u"GpsInfo_"_s + today, LoadText(414));
}

// --- Alarms and other events ---

void CBottomChildPreview::InsertInfoItem(const QString& time, const QString& source, const QString& text)
{
    if (alarmRows.size() == mostAlarms) {
        alarms->RemoveItem(alarmRows.front());
        alarmRows.pop_front();
    }
    alarmRows.push_back(alarms->InsertItem(0, {QString::number(++alarmCount), time, source, text}));
}

void CBottomChildPreview::AddVehicleEvent(const QString& time, const DeviceId& vehicle, const QString& text)
{
    const auto node = app.devices.GetDeviceNode(vehicle);
    if (!node)
        return;
    const DeviceId id = vehicle.device();
    std::deque<VehicleEvent>& history = histories[id];
    history.push_front({time, text});
    if (history.size() > mostEvents)
        history.pop_back();

    QTreeWidgetItem* row = rowOf(id, lastEvents, eventRows);
    row->setText(2, node->device.PUName);
    row->setText(3, LoadText(93));
    row->setText(4, text);
    row->setText(5, time);
    lastEvents->PlaceRow(row);
    showState(id);
    // Whoever opens the list finds the newest event chosen.
    if (!lastEvents->currentItem() || !lastEvents->isVisible())
        lastEvents->setCurrentItem(row);
    if (lastEvents->currentItem() != row)
        return;
    const int top = events->verticalScrollBar()->value();
    showHistory();
    if (top > 0) // what is in view stays there
        events->scrollToItem(events->topLevelItem(std::min(top + 1, events->topLevelItemCount() - 1)),
                             QAbstractItemView::PositionAtTop);
}

void CBottomChildPreview::showHistory()
{
    events->clear();
    const QTreeWidgetItem* row = lastEvents->currentItem();
    if (!row)
        return;
    for (const VehicleEvent& event : histories[DeviceId(row->data(0, Qt::UserRole).toString())])
        events->InsertItem(events->topLevelItemCount(),
                           {QString::number(events->topLevelItemCount() + 1), event.time, event.text});
}

void CBottomChildPreview::UpdateLockRow(const DeviceId& vehicle)
{
    const DeviceId id = vehicle.device();
    const LockReport* report = app.locks.find(id);
    const auto node = app.devices.GetDeviceNode(id);
    if (!report || !node) {
        if (const auto row = lockRows.extract(id))
            locks->RemoveItem(row.mapped());
        return;
    }
    QTreeWidgetItem* row = rowOf(id, locks, lockRows);
    int column = 2;
    row->setText(column++, node->device.PUName);
    row->setText(column++, sealText(report->state.state));
    for (const LockPosition& lock : report->state.locks)
        row->setText(column++, lockText(lock.type));
    row->setText(column, PlatformTime::format(report->time));
    locks->PlaceRow(row);
    showState(id);
}

/// The vehicle's row in a list, a new one on top if there is none.
QTreeWidgetItem* CBottomChildPreview::rowOf(const DeviceId& vehicle, CSortListCtrl* list, Rows& rows)
{
    QTreeWidgetItem*& row = rows[vehicle];
    if (!row) {
        row = list->InsertItem(0, {});
        row->setData(0, Qt::UserRole, vehicle.text());
    }
    return row;
}

/// The same picture as in the list of vehicles.
void CBottomChildPreview::showState(const DeviceId& vehicle)
{
    constexpr int stateColumn = 1;
    const QModelIndex listed = vehicles.find(vehicle);
    if (!listed.isValid())
        return;
    const QVariant picture = listed.siblingAtColumn(stateColumn).data(Qt::DecorationRole);
    for (const Rows& rows : {std::cref(eventRows), std::cref(lockRows)}) {
        if (const auto found = rows.find(vehicle.device()); found != rows.end())
            found->second->setData(stateColumn, Qt::DecorationRole, picture);
    }
}

void CBottomChildPreview::showStates()
{
    for (const Rows& rows : {std::cref(eventRows), std::cref(lockRows)}) {
        for (const auto& [vehicle, row] : rows)
            showState(vehicle);
    }
}

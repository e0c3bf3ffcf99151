#include "program/live/bottom_child_preview.h"

#include <QAction>
#include <QHeaderView>
#include <QSplitter>
#include <QTableView>

#include "program/controls/empty_note.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "program/shell/spreadsheet.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int rowHeight = 18, headerHeight = 20;
constexpr int mostAlarms = 500;
constexpr size_t mostEvents = 10; ///< of one vehicle

/// Cells of carlist.bmp.
constexpr int vehicleImage = 8, lockImage = 1;
constexpr int vehicleRecorder = 1;

QString sealText(int state)
{
    return LoadText(state == 1 ? 104 : state == 2 ? 105 : 99);
}

QString lockText(const LockPosition& lock)
{
    constexpr std::array<quint32, 5> texts = {99, 113, 112, 106, 114};
    return LoadText(texts[lock.type < int(texts.size()) ? size_t(lock.type) : 0]);
}
} // namespace

CBottomChildPreview::CBottomChildPreview(CDunmarrowApp& app)
    : app(app),
      vehicleView(new QTableView),
      exportVehicles(new QAction(this)),
      alarms(new CSortListCtrl),
      lastEvents(new CSortListCtrl),
      events(new CSortListCtrl),
      locks(new CSortListCtrl),
      images(LoadSkinIcons(u"carlist.bmp"_s, 18))
{
    vehicleView->setModel(&vehicles);
    vehicleView->setIconSize({18, 16});
    vehicleView->setAlternatingRowColors(true);
    vehicleView->setSelectionBehavior(QTableView::SelectRows);
    vehicleView->verticalHeader()->hide();
    vehicleView->verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    vehicleView->verticalHeader()->setMinimumSectionSize(rowHeight);
    vehicleView->verticalHeader()->setDefaultSectionSize(rowHeight);
    vehicleView->horizontalHeader()->setStretchLastSection(true);
    vehicleView->horizontalHeader()->setSortIndicator(-1, Qt::AscendingOrder); // as they come
    vehicleView->setSortingEnabled(true);
    vehicleView->setWordWrap(false);
    exportVehicles->setShortcut(Qt::Key_F2);
    vehicleView->addAction(exportVehicles);
    vehicleView->setContextMenuPolicy(Qt::ActionsContextMenu);

    auto eventLists = new QSplitter;
    eventLists->addWidget(lastEvents);
    eventLists->addWidget(events);
    eventLists->setStretchFactor(0, 1);
    for (QWidget* list : std::initializer_list<QWidget*>{vehicleView, alarms, eventLists, locks})
        addWidget(list); // in the order of List
    for (auto header : findChildren<QHeaderView*>()) {
        if (header->orientation() == Qt::Horizontal)
            header->setFixedHeight(headerHeight);
    }

    const QString noVehicle = u"Empty_Vehicle.png"_s, nothing = u"Empty_Alarm.png"_s;
    emptyNotes = {{new EmptyNote(vehicleView, noVehicle), 1068},
                  {new EmptyNote(alarms, nothing), 1411},
                  {new EmptyNote(lastEvents, nothing), 1412},
                  {new EmptyNote(locks, nothing), 1413}};
    connect(exportVehicles, &QAction::triggered, this, &CBottomChildPreview::ExportGpsList);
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
    connect(&dispatcher, &EventDispatcher::connectionLost, &vehicles, &VehicleList::setAllOffLine);
    connect(&dispatcher, &EventDispatcher::alarmRow, this, &CBottomChildPreview::InsertInfoItem);
    connect(&dispatcher, &EventDispatcher::vehicleEvent, this, &CBottomChildPreview::AddVehicleEvent);
    connect(&dispatcher, &EventDispatcher::lockStateChanged, this, &CBottomChildPreview::UpdateLockRow);
}

void CBottomChildPreview::ReloadTexts()
{
    const bool addresses = app.settings.clientMode != ClientMode::SingleMap;
    vehicles.setHeadings(LoadText(addresses ? 69 : 116), addresses);
    for (size_t column = 0; column < vehicles.headings().size(); ++column)
        vehicleView->setColumnWidth(int(column), vehicles.headings()[column].width);
    histories.clear(); // new headings empty the lists
    lockRows.clear();
    lastEvents->SetHeadings(LoadText(70));
    alarms->SetHeadings(LoadText(71));
    locks->SetHeadings(LoadText(72));
    events->SetHeadings(LoadText(68));
    exportVehicles->setText(LoadText(418));
    for (const auto& [note, text] : emptyNotes)
        note->setTexts(LoadText(text), {});
}

void CBottomChildPreview::ResetContent()
{
    vehicles.set({});
    histories.clear();
    lockRows.clear();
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
        if (device.PuCategory != vehicleRecorder)
            continue;
        if (GIS_CAR_PIN pin = pinOf(device); device.State || pin.gps.time)
            pins.push_back(std::move(pin));
    }
    vehicles.set(pins);
}

void CBottomChildPreview::SetVehicleState(const std::vector<DEVICE_NODE>& nodes, bool onLine)
{
    for (const DEVICE_NODE& node : nodes) {
        if (node.kind != DeviceNodeKind::Device || node.device.PuCategory != vehicleRecorder)
            continue;
        if (onLine && !vehicles.find(node.device.PUID).isValid())
            vehicles.update(pinOf(node.device));
        else
            vehicles.setOnLine(node.device.PUID, onLine);
    }
}

void CBottomChildPreview::SelectVehicle(const DeviceId& vehicle)
{
    if (const QModelIndex index = vehicles.find(vehicle); index.isValid())
        vehicleView->setCurrentIndex(index);
}

void CBottomChildPreview::ExportGpsList()
{
    const QString today = QDate::currentDate().toString(u"yyyyMMdd"_s);
    ExportListToExcel(*vehicleView, app.settings.ExportExcel, u"GpsInfo_"_s + today, LoadText(414));
}

// --- Alarms and other events ---

void CBottomChildPreview::InsertInfoItem(const QString& time, const QString& source, const QString& text)
{
    if (alarms->topLevelItemCount() == mostAlarms)
        alarms->clear();
    alarms->InsertItem(0, {QString::number(alarms->topLevelItemCount() + 1), time, source, text});
}

void CBottomChildPreview::AddVehicleEvent(const QString& time, const DeviceId& vehicle, const QString& text)
{
    const auto node = app.devices.GetDeviceNode(vehicle);
    if (!node)
        return;
    VehicleHistory& history = histories[vehicle.device()];
    history.events.push_front({time, text});
    if (history.events.size() > mostEvents)
        history.events.pop_back();
    if (!history.row) {
        history.row = lastEvents->InsertItem(0, {QString::number(lastEvents->topLevelItemCount() + 1)});
        history.row->setData(0, Qt::UserRole, vehicle.device().text());
    }
    history.row->setIcon(1, images.value(vehicleImage));
    history.row->setText(2, node->device.PUName);
    history.row->setText(3, LoadText(93));
    history.row->setText(4, text);
    history.row->setText(5, time);
    if (lastEvents->currentItem() == history.row)
        showHistory();
}

void CBottomChildPreview::showHistory()
{
    events->clear();
    const QTreeWidgetItem* row = lastEvents->currentItem();
    if (!row)
        return;
    for (const VehicleEvent& event : histories[DeviceId(row->data(0, Qt::UserRole).toString())].events)
        events->InsertItem(events->topLevelItemCount(),
                           {QString::number(events->topLevelItemCount() + 1), event.time, event.text});
}

void CBottomChildPreview::UpdateLockRow(const AlarmEvent& event)
{
    const AlarmInfo& alarm = event.alarm;
    const auto node = app.devices.GetDeviceNode(alarm.PUID);
    if (!node)
        return;
    QTreeWidgetItem*& row = lockRows[alarm.PUID.device()];
    if (!row) {
        row =
            locks->InsertItem(locks->topLevelItemCount(), {QString::number(locks->topLevelItemCount() + 1)});
        row->setIcon(1, images.value(lockImage));
    }
    int column = 2;
    row->setText(column++, node->device.PUName);
    row->setText(column++, sealText(alarm.lock.state));
    for (const LockPosition& lock : alarm.lock.locks)
        row->setText(column++, lockText(lock));
    row->setText(column, alarm.lockTime);
}

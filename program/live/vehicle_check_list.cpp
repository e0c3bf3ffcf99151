#include "program/live/vehicle_check_list.h"

#include <QSignalBlocker>

#include "program/controls/empty_note.h"
#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

CDlgRegionalSearchVehicles::CDlgRegionalSearchVehicles(CDunmarrowApp& app, Ticks ticks)
    : app(app), ticks(ticks), emptyNote(new EmptyNote(this, u"Empty_Vehicle.png"_s))
{
    constexpr int speed = 5, mileage = 6;
    setNumberColumns({0, speed, mileage});
    if (ticks == Ticks::OnLine) {
        stateChanges.setSingleShot(true);
        stateChanges.setInterval(200ms);
        connect(&stateChanges, &QTimer::timeout, this, &CDlgRegionalSearchVehicles::allowOnLine);
        const auto follow = [this] {
            if (isVisible() && !stateChanges.isActive())
                stateChanges.start();
        };
        connect(&app.events, &EventDispatcher::deviceStateChanged, this, follow);
        connect(&app.events, &EventDispatcher::connectionLost, this, follow);
        connect(&app.deviceTree, &DeviceTree::loaded, this, follow);
    }
    ReloadTexts();
}

void CDlgRegionalSearchVehicles::ReloadTexts()
{
    SetHeadings(LoadText(1072));
    emptyNote->setTexts(LoadText(1952), {});
}

void CDlgRegionalSearchVehicles::AddVehicleRows(const std::vector<VehicleList::SearchRow>& rows)
{
    std::vector<QStringList> texts;
    for (const VehicleList::SearchRow& row : rows)
        texts.push_back(QStringList(QString::number(GetRowCount() + int(texts.size()) + 1)) + row.texts);
    const QList<QTreeWidgetItem*> added = addRows(texts, true);
    const QSignalBlocker unchanged(this); // ids are no ticks
    for (qsizetype i = 0; i < added.size(); ++i) {
        added[i]->setData(0, Qt::UserRole, rows[size_t(i)].vehicle.text());
        if (ticks == Ticks::OnLine && !isOnLine(added[i]))
            added[i]->setCheckState(0, Qt::Unchecked);
    }
    if (ticks == Ticks::OnLine)
        allowOnLine();
}

void CDlgRegionalSearchVehicles::allowOnLine()
{
    allowChecks([this](const QTreeWidgetItem* row) { return isOnLine(row); });
}

/// Vehicles may have come and gone while it was hidden.
void CDlgRegionalSearchVehicles::showEvent(QShowEvent* event)
{
    CCheckListCtrl::showEvent(event);
    if (ticks == Ticks::OnLine)
        allowOnLine();
}

void CDlgRegionalSearchVehicles::ClearList()
{
    clear();
    emit checksChanged();
}

DeviceId CDlgRegionalSearchVehicles::vehicle(const QTreeWidgetItem* row)
{
    return DeviceId(row->data(0, Qt::UserRole).toString());
}

bool CDlgRegionalSearchVehicles::isOnLine(const QTreeWidgetItem* row) const
{
    const auto node = app.devices.GetDeviceNode(vehicle(row));
    return node && node->device.State;
}

std::vector<VideoRequest> CDlgRegionalSearchVehicles::targets() const
{
    std::vector<VideoRequest> onLine;
    for (const int row : checkedRows()) {
        if (const auto node = app.devices.GetDeviceNode(vehicle(topLevelItem(row)));
            node && node->device.State)
            onLine.push_back(node->device);
    }
    return onLine;
}

void CDlgRegionalSearchVehicles::ExportList() const
{
    const QString today = QDate::currentDate().toString(u"_yyyyMMdd"_s);
    ExportListToExcel(*this, app.settings.ExportExcel, LoadText(1069) + today, LoadText(414));
}

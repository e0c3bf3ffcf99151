// Where vehicles are and have been: tracking maps, petrol stations, analyses.

#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTreeWidget>

#include "program/controls/num_edit.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/fleet/analyse_data.h"
#include "program/fleet/analyse_hot_oil.h"
#include "program/fleet/fuel_consumption.h"
#include "program/fleet/vehicle_table.h"
#include "program/live/gas_station.h"
#include "program/live/page_preview.h"
#include "program/live/vehicle_routing_table.h"
#include "program/shell/server_tip.h"
#include "program/views/record_form.h"
#include "program/views/vehicle_box.h"
#include "support/base/files.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
std::vector<VideoRequest> vehiclesOnLine(const Tour& tour)
{
    tour.waitFor("the fleet", [&tour] { return !tour.app.deviceTree.nodes().empty(); });
    std::vector<VideoRequest> vehicles = tour.app.devices.GetVideoRequests(true);
    std::erase_if(vehicles, [](const VideoRequest& device) { return !device.isVehicle(); });
    return vehicles;
}

QPushButton* button(const QWidget* window, quint32 text)
{
    for (QPushButton* found : window->findChildren<QPushButton*>()) {
        if (found->text() == LoadText(text))
            return found;
    }
    throw Tour::Failure("a button is missing");
}

void tracking(Tour& tour)
{
    const std::vector<VideoRequest> vehicles = vehiclesOnLine(tour);
    CChildPreview& middle = tour.find<CPagePreview>()->middle();
    middle.SetLayout(CChildPreview::Layout::Tracking);
    auto window = tour.find<CMapTrackPreview>();
    QTest::qWait(1500); // four maps are being drawn
    tour.picture(u"tracking-free"_s, tour.find<CMainFrame>());
    CMapTrackDlg& grid = middle.trackingGrid();
    for (int i = 0; i < 4 && size_t(i) < vehicles.size(); ++i) {
        grid.GetGridWindow(i)->SetVehicle(vehicles[size_t(i)]);
        grid.GetGridWindow(i)->findChildren<CPngButton*>(Qt::FindDirectChildrenOnly).at(1)->click();
    }
    for (int second = 0; second < 5; ++second) {
        tour.platform->pushPositions();
        QTest::qWait(1000);
    }
    tour.waitUntilStill("a tracking map", *window);
    tour.picture(u"tracking"_s, tour.find<CMainFrame>());
    for (int i = 0; i < 4; ++i)
        grid.GetGridWindow(i)->StopFollowing();
    middle.SetLayout(CChildPreview::Layout::Map);
}

/// In the edition for vehicles with electronic locks.
struct LockEdition
{
    explicit LockEdition(Tour& tour) : tour(tour), left(tour.find<CPagePreview>()->left())
    {
        before = std::exchange(tour.app.settings.clientMode, int(ClientMode::Locks));
        left.ReloadTexts();
        tour.app.LoadStations();
        tour.waitFor("the stations", [&tour] { return !tour.app.stations.items().empty(); });
    }
    ~LockEdition()
    {
        tour.app.settings.clientMode = before;
        left.ReloadTexts();
    }

    Tour& tour;
    CLeftPreview& left;
    int before;
};

void stations(Tour& tour)
{
    const std::vector<VideoRequest> vehicles = vehiclesOnLine(tour);
    LockEdition edition(tour);
    const auto tabs = edition.left.findChildren<CPngButton*>();
    const auto tab = [&tabs](quint32 text) {
        return *std::ranges::find_if(
            tabs, [text](const CPngButton* other) { return other->text() == LoadText(text); });
    };
    tab(1386)->click();
    CPetrolStationTree& tree = edition.left.stationTree();
    tree.expandAll();
    const StationItems& items = tour.app.stations.items();
    const auto station = std::ranges::find_if(
        items, [](const StationItem& item) { return item.node.kind == StationNodeKind::Station; });
    emit tree.locate(station->node.station, true);
    tour.waitUntilStill("the map", tour.find<CPagePreview>()->middle().map());
    tour.picture(u"stations"_s, tour.find<CMainFrame>());

    const QRect top = tree.visualRect(tree.stations().index(0, 0));
    const auto openMenu = [&] {
        QContextMenuEvent event(QContextMenuEvent::Mouse, top.center(),
                                tree.viewport()->mapToGlobal(top.center()));
        QCoreApplication::sendEvent(tree.viewport(), &event);
    };
    tour.pictureOfPopup(u"stations-menu"_s, openMenu);
    openMenu();
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Down);
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return);
    auto list = tour.find<CGasStaion>();
    tour.picture(u"stations-list"_s, list);
    list->close();

    SetPuMapGasStation(tour.app.library, vehicles.front(),
                       {UnsealMode::AtStations, {u"GS0001"_s, u"GS0002"_s, u"GS0005"_s, u"GS0012"_s}});
    emit edition.left.tree().assignStations(vehicles.front());
    auto table = tour.find<CVehicleRoutingTable>();
    tour.waitFor("the vehicle's stations", [table] { return button(table, 1335)->isEnabled(); });
    tour.picture(u"stations-of-vehicle"_s, table);
    table->close();

    CDlgServerTip tip(tour.app, tour.find<CMainFrame>());
    tip.ShowTip();
    tour.picture(u"stations-changed"_s, &tip);
    tip.ResetContent();
    tab(196)->click();
}

/// Clicks a button until what it does has an end, and it has its first name again.
void runToItsEnd(const Tour& tour, const QWidget& window, quint32 text)
{
    button(&window, text)->click();
    tour.waitFor("the end of an analysis", [&window, text] {
        return std::ranges::any_of(window.findChildren<QPushButton*>(), [text](const QPushButton* found) {
            return found->text() == LoadText(text);
        });
    });
}

void fuelTheft(Tour& tour)
{
    vehiclesOnLine(tour);
    CAnalyseHotOil window(tour.app, tour.find<CMainFrame>());
    window.show();
    runToItsEnd(tour, window, 683);
    tour.picture(u"fuel-theft"_s, &window);
    window.close();
}

void recordings(Tour& tour)
{
    vehiclesOnLine(tour);
    CAnalyseDataDlg window(tour.app, tour.find<CMainFrame>());
    window.show();
    button(&window, 417)->click();
    auto rows = window.findChild<CGpsInfoTimeCtrl*>();
    const int left = rows->GetStateCounts().front() - CGpsInfoTimeCtrl::RowsPerPage;
    tour.waitFor("a page of vehicles", [rows, left] { return rows->GetStateCounts().front() <= left; });
    button(&window, 38)->click();
    tour.picture(u"recordings-analysed"_s, &window);
    window.close();
}

void fuelConsumption(Tour& tour)
{
    const VideoRequest vehicle = vehiclesOnLine(tour).front();
    CDlgFuelConsumption page(tour.app);
    page.resize(1000, 640);
    page.show();
    auto form = page.findChild<RecordForm*>();
    auto choice = page.findChild<VehicleBox*>();
    choice->setCurrentIndex(choice->findText(vehicle.PUName));
    tour.waitFor("a storage server", [form] { return form->place().has_value(); });
    page.findChild<CNumEdit*>()->setText(u"31.5"_s);
    runToItsEnd(tour, page, 417);
    tour.picture(u"fuel-consumption"_s, &page);
}

void vehicleTable(Tour& tour)
{
    const QTemporaryDir folder;
    const QString directory = folder.filePath(u"PetrolStations.xml"_s);
    writeFile(directory, u"<Nation name='中国'><Province name='湖南'><City name='郴州'>"
                         "<Station name='建设加油站' detail='人民路12号'/><Station name='临溪加油站' "
                         "detail='临石公路3号'/></City><City name='长沙'/></Province></Nation>"_s.toUtf8());
    CVehicleTable window(directory, tour.find<CMainFrame>());
    window.SetVehicle(
        tour.find<CPagePreview>()->bottom().lists().GetVehicleGpsText(vehiclesOnLine(tour).front().PUID));
    window.present();
    auto tree = window.findChild<QTreeWidget*>();
    emit tree->itemClicked(tree->topLevelItem(0)->child(0)->child(0)->child(0), 0);
    auto people = window.findChild<CSortListCtrl*>();
    emit people->itemClicked(people->topLevelItem(0), 0);
    tour.picture(u"vehicle-table"_s, &window);
    window.close();
}
} // namespace

const std::vector<Stop> fleetStops = {{"tracking", tracking},
                                      {"stations", stations},
                                      {"fuel-theft", fuelTheft},
                                      {"recordings-analysed", recordings},
                                      {"fuel-consumption", fuelConsumption},
                                      {"vehicle-table", vehicleTable}};

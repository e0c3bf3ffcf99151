// The administration window, in both editions.

#include <QComboBox>
#include <QPushButton>
#include <QTabWidget>
#include <QTest>
#include <QTreeWidget>

#include "program/alarmlog/alarm_proj.h"
#include "program/alarmlog/lock_alarm_detail.h"
#include "program/alarmlog/log_list.h"
#include "program/alarmlog/page_local_param.h"
#include "program/controls/check_list.h"
#include "program/controls/combo_box_ext.h"
#include "program/controls/list_ctrl_ex.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/devconfig/device_update.h"
#include "program/pages.h"
#include "program/views/device_tree_view.h"
#include "program/views/log_map.h"
#include "program/views/show_area.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
constexpr QSize wide(1180, 720); ///< as on the screens of operators

// Selects the entry with this title in the window's tree and returns the page then shown. Entries
// without a parent are passed over, even if their title is the same. If nothing matches, the
// selection stays and the page already shown is returned.
SettingsPage* open(CPageLocalParam* window, quint32 title)
{
    for (QTreeWidgetItemIterator item(window->findChild<QTreeWidget*>()); *item; ++item) {
        if ((*item)->parent() && (*item)->text(0) == LoadText(title))
            (*item)->treeWidget()->setCurrentItem(*item);
    }
    return window->shownPage();
}

// Returns the buttons below the page with this text, possibly none. pictureOfLog() uses an empty
// result as a sign; callers that take the first one need at least one match.
QList<QPushButton*> buttons(const QWidget* page, quint32 text)
{
    QList<QPushButton*> found;
    for (QPushButton* button : page->findChildren<QPushButton*>()) {
        if (button->text() == LoadText(text))
            found.append(button);
    }
    return found;
}

// Opens a log, queries it until its lists have rows, and takes the picture when the query has
// ended. A button with text 1131 counts as the sign that a query is still running. The log must
// have something to show, or the wait ends in a failure.
void pictureOfLog(const Tour& tour, CPageLocalParam* window, quint32 title, const QString& name)
{
    const SettingsPage* page = open(window, title);
    tour.waitFor("rows of a log", [page] { // they may be written only now
        const QList<LogList*> lists = page->findChildren<LogList*>();
        // Where a page has several lists, each must have a row; one filled list is not enough.
        const bool isFull = std::ranges::all_of(lists, [](const LogList* list) { return list->count() > 0; });
        // Asks again only when no query runs. A row written after the last query is thus found by
        // the next one.
        if (!isFull && buttons(page, 1131).isEmpty()) {
            for (QPushButton* query : buttons(page, 417))
                query->click();
            // Leaves time for the answer before the next look; events are still handled meanwhile.
            QTest::qWait(500);
        }
        return isFull;
    });
    // Rows can appear while the query is still running, so being filled does not mean being
    // finished.
    tour.waitFor("the end of a log", [page] { return buttons(page, 1131).isEmpty(); });
    tour.picture(name, window);
}

/// Opens the map of a log with a double click on a row that has a place.
void pictureOfLogMap(const Tour& tour, CPageLocalParam* window)
{
    // Works on the page that is shown, so the log must have been opened and filled by
    // pictureOfLog() just before.
    auto list = window->shownPage()->findChild<LogList*>();
    const auto map = window->findChild<CDlgLogMap*>();
    // Tries the rows from the top and stops at the first that brings up the map; a row without a
    // place leaves it hidden.
    for (int row = 0; row < list->count() && !map->isVisible(); ++row)
        emit list->doubleClicked(list->model()->index(row, 0));
    tour.waitUntilStill("the map of a log", *map);
    tour.picture(u"settings-log-map"_s, map);
    map->close();
}

/// Upgrades the vehicles of one type, beside those that are not meant.
void pictureOfFirmware(const Tour& tour, CPageLocalParam* window)
{
    const SettingsPage* page = open(window, 480);
    tour.picture(u"settings-firmware-empty"_s, window);
    DeviceModel& devices = page->findChild<DeviceTreeView*>()->devices();
    // Set through the model with the role of the check box, as a click on the box would do it.
    devices.setData(devices.index(0, 0), Qt::Checked, Qt::CheckStateRole);
    // Chooses an entry of a combo box, counted in the order of findChildren(). Entry 3 needs at
    // least four entries, so it waits for them. setCurrentIndex() does not send activated(), which
    // Qt keeps for choices of the user; it is therefore sent by hand.
    const auto choose = [&](int box, int entry) {
        QComboBox* combo = page->findChildren<QComboBox*>()[box];
        tour.waitFor("firmware", [&] { return combo->count() > entry; });
        combo->setCurrentIndex(entry);
        emit combo->activated(entry);
    };
    choose(0, 1);
    // The second box is chosen after the first; the wait in choose() allows for entries that come
    // only then.
    choose(1, 3);
    // The view is recognised by the type of its model. The page must have such a view, since the
    // pointer is used below without a check.
    UpgradeList* list = nullptr;
    for (const auto view : page->findChildren<QTreeView*>()) {
        if (const auto model = qobject_cast<UpgradeList*>(view->model()))
            list = model;
    }
    const auto isSomewhere = [list](UpgradeStep step) {
        for (int row = 0; row < list->rowCount({}); ++row) {
            if (list->at(row).step == step)
                return true;
        }
        return false;
    };
    // The upgrade is started only when no row is still asking for its version.
    tour.waitFor("versions", [&] { return !isSomewhere(UpgradeStep::Querying); });
    buttons(page, 595)[0]->click();
    tour.waitFor("an upgrade", [&] { return isSomewhere(UpgradeStep::Upgrading); });
    QTest::qWait(3000);
    tour.picture(u"settings-firmware"_s, window);
    // Cancelled rows may need a moment to stop, so the wait below keeps a running upgrade from
    // reaching into the next pictures.
    for (int row = 0; row < list->rowCount({}); ++row)
        list->cancel(row);
    tour.waitFor("its end", [&] { return !isSomewhere(UpgradeStep::Upgrading); });
}

/// The terminal of the first vehicle on line, with each of its tabs.
void pictureOfTerminal(const Tour& tour, CPageLocalParam* window, const QString& name)
{
    const SettingsPage* page = open(window, 481);
    auto tree = page->findChild<DeviceTreeView*>();
    for (const VideoRequest& device : tour.app.devices.GetVideoRequests(true)) {
        if (!device.isVehicle())
            continue;
        // Selecting from code sends no clicked(), so the signal is sent by hand for the page to
        // react as to a mouse.
        tree->select(device.GUID);
        emit tree->clicked(tree->currentIndex());
        break;
    }
    auto tabs = page->findChild<QTabWidget*>();
    // The tabs becoming visible is taken as the sign that the terminal is there; only then are
    // they counted and turned over.
    tour.waitFor("a terminal", [tabs] { return tabs->isVisible(); });
    for (int tab = 0; tab < tabs->count(); ++tab) {
        tabs->setCurrentIndex(tab);
        // Numbered from 1: the first tab of "settings-terminal" becomes "settings-terminal-1".
        tour.picture(name + u'-' + QString::number(tab + 1), window);
    }
}

// Goes through the administration window as the tool bar opens it. The order matters in places:
// the log entries come before the logs are opened, and the map comes right after the log whose
// rows it uses.
void settings(Tour& tour)
{
    tour.waitFor("the fleet", [&tour] { return !tour.app.deviceTree.nodes().empty(); });
    tour.find<CToolBarDlg>()->button(CToolBarDlg::Settings)->click();
    auto window = tour.find<CPageLocalParam>();
    window->resize(wide);
    tour.picture(u"settings-general"_s, window);

    SettingsPage* projects = open(window, 469);
    projects->findChild<CCheckListCtrl*>()->topLevelItem(1)->setCheckState(0, Qt::Checked);
    tour.picture(u"settings-alarms"_s, window);
    // The click is handed over as a function because it may not return until the dialog is closed,
    // which pictureOfPopup() does.
    tour.pictureOfPopup(u"settings-alarm-project"_s, [&] { buttons(projects, 585)[0]->click(); });

    // One entry of each type, so that the local log has rows; pictureOfLog() waits for them.
    for (const int type : {LogType::Operation, LogType::DeviceState, LogType::Alarm})
        tour.app.log.AddOperationLog(type, LoadText(229), LoadText(235));
    pictureOfLog(tour, window, 474, u"settings-local-log"_s);
    pictureOfLog(tour, window, 476, u"settings-action-log"_s);
    pictureOfLog(tour, window, 477, u"settings-login-log"_s);
    pictureOfLog(tour, window, 478, u"settings-alarm-log"_s);
    pictureOfLogMap(tour, window);
    pictureOfFirmware(tour, window);
    pictureOfTerminal(tour, window, u"settings-terminal"_s);
    // exec() returns only when the dialog is closed; the timer of pictureOfPopup() takes the
    // picture and closes it from within.
    tour.pictureOfPopup(u"settings-area"_s, [&] { CDlgShowArea(tour.app, {}, window).exec(); });
    window->close();
}

/// What the edition with locks has besides.
void lockSettings(Tour& tour)
{
    // The mode is changed before the window and its pages are made, so that they are built for the
    // edition with locks.
    const int mode = std::exchange(tour.app.settings.clientMode, int(ClientMode::Locks));
    {
        // The inner block ends the window's life before the former mode is put back.
        CPageLocalParam window(tour.find<CMainFrame>());
        addSettingsPages(window, tour.app);
        window.present();
        window.resize(wide);
        tour.picture(u"settings-general-locks"_s, &window);
        open(&window, 469);
        tour.picture(u"settings-alarms-locks"_s, &window);
        auto vehicle = open(&window, 485)->findChild<CComboBoxExt*>();
        // There is no break, so of several vehicles with locks the last one stays chosen for the
        // log queried below.
        for (const VideoRequest& device : tour.app.devices.GetVideoRequests(true)) {
            if (tour.app.devices.HasLocks(device.PUID))
                vehicle->setCurrentIndex(vehicle->findText(device.PUName));
        }
        pictureOfLog(tour, &window, 485, u"settings-lock-log"_s);
        pictureOfTerminal(tour, &window, u"settings-terminal-locks"_s);
        window.close();
    }
    tour.app.settings.clientMode = mode;
}

/// The positions of a drive, each with its address.
void lockDetail(Tour& tour)
{
    TrackAddresses track(tour.app.addressLookup());
    std::vector<TrackAddresses::Position> positions;
    // Twenty positions from 09:10 to 09:29, moving east by 0.002 degrees each. The last value is
    // false where the remainder by 7 is 6, that is at 09:16 and 09:23, so both kinds of position
    // are in the picture.
    for (int minute = 0; minute < 20; ++minute)
        positions.push_back(
            {u"2026-03-07 09:%1:00"_s.arg(minute + 10), 113.2 + minute * 0.002, 25.35, minute % 7 != 6});
    track.add(positions);
    // Declared after the track, and so destroyed before it: the window does not outlive the
    // addresses it shows.
    CLockAlarmDetail window(tour.app, track, tour.find<CMainFrame>());
    window.show();
    track.start();
    // The picture waits until the lookup has ended, not just for the first address.
    tour.waitFor("addresses", [&track] { return !track.isRunning(); });
    tour.picture(u"lock-detail"_s, &window);
}

/// A table with every kind of cell, usable and not.
void cells(Tour& tour)
{
    using Kind = CListCtrlEx::CellKind;
    CListCtrlEx list;
    const bool chinese = tour.app.settings.languageIndex == 0;
    const std::pair<QString, Kind> columns[] = {{chinese ? u"文本"_s : u"Text"_s, Kind::Text},
                                                {chinese ? u"勾选"_s : u"Check"_s, Kind::Check},
                                                {chinese ? u"单选"_s : u"Radio"_s, Kind::Radio},
                                                {chinese ? u"选择"_s : u"Choice"_s, Kind::Choice},
                                                {chinese ? u"编辑"_s : u"Edit"_s, Kind::Edit},
                                                {chinese ? u"进度"_s : u"Progress"_s, Kind::Progress}};
    // Inserting at the present number of columns appends: the columns get 0 to 5 in the order
    // above, and the fixed column numbers below rely on it.
    for (const auto& [name, kind] : columns)
        list.InsertColumnEx(list.columnCount(), name, 110, kind);
    for (int row = 0; row < 6; ++row) {
        list.InsertItem(row, QStringList(6, QString::number(row + 1)));
        list.SetCellCheck(row, 1, row % 2);
        // Gives 0, 20, 40, 60, 80 and 100 of 100, from empty to full.
        list.SetCellProgress(row, 5, row * 20, 100);
        // Rows 0 to 3 are usable, rows 4 and 5 are not, so each kind of cell is seen both ways.
        for (int column = 0; column < 6; ++column)
            list.SetCellEnabled(row, column, row < 4);
    }
    list.SetCellCheck(1, 2, true);
    list.setPercentShown(true);
    list.selectRow(2);
    list.resize(700, 190);
    list.show();
    tour.picture(u"cells"_s, &list);
}
} // namespace

const std::vector<Stop> settingsStops = {
    {"settings", settings}, {"settings-locks", lockSettings}, {"lock-detail", lockDetail}, {"cells", cells}};

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalSpy>

#include "mappage/tamsel_app.h"
#include "program/controls/check_list.h"
#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "program/live/gas_station.h"
#include "program/live/page_preview.h"
#include "program/live/vehicle_routing_table.h"
#include "program/state/helpers.h"
#include "support/base/files.h"
#include "tests/program/live/client.h"
#include "tests/testing/visible.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
using Codes = std::vector<QString>;

template <typename Button>
Button* button(const QWidget& window, const QString& text)
{
    const QList<Button*> buttons = window.findChildren<Button*>();
    const auto found = std::ranges::find(buttons, text, &Button::text);
    return found == buttons.end() ? nullptr : *found;
}

struct Page : Client
{
    Page() : Client({.vehicles = 12, .tankers = true}, u"admin"_s)
    {
        app.settings.clientMode = ClientMode::Locks;
        page = std::make_unique<CPagePreview>(app);
        page->resize(1400, 860);
        page->show();
    }

    KestriloResult loadStations(bool anew = false)
    {
        QSignalSpy ended(&app.stationTree, &StationTree::ended);
        app.LoadStations(anew);
        return ended.wait(20'000) ? ended.value(0).value(0).value<KestriloResult>()
                                  : KestriloResult::NoAnswer;
    }
    CPetrolStationTree& tree() const { return page->left().stationTree(); }

    std::unique_ptr<CPagePreview> page;
};

/// The window that says where a vehicle may be unsealed, and by whom.
struct Table
{
    Table(const Page& page, int vehicle)
    {
        emit page.page->left().tree().assignStations(page.vehicle(vehicle));
        window = visible<CVehicleRoutingTable>();
        apply = button<QPushButton>(*window, LoadText(1335));
        if (!QTest::qWaitFor([this] { return apply->isEnabled(); }, 20'000))
            qWarning("the vehicle's stations did not come");
    }

    Codes listed() const
    {
        Codes codes;
        const auto list = window->findChild<CCheckListCtrl*>();
        for (int row = 0; row < list->topLevelItemCount(); ++row)
            codes.push_back(list->topLevelItem(row)->text(2));
        std::ranges::sort(codes);
        return codes;
    }
    StationModel& stations() const { return window->findChild<StationTreeView*>()->stations(); }
    void tick(const QString& code) const
    {
        Codes codes = stations().checked();
        codes.push_back(code);
        stations().setChecked(codes);
    }
    bool isAtStations() const { return button<QRadioButton>(*window, LoadText(1340))->isChecked(); }
    void chooseAtStations() const { button<QRadioButton>(*window, LoadText(1340))->click(); }
    void assign() const { button<QPushButton>(*window, u">>"_s)->click(); }
    void remove() const { button<QPushButton>(*window, u"<<"_s)->click(); }
    bool says(const QString& words) const
    {
        return std::ranges::any_of(window->findChildren<QLabel*>(),
                                   [&words](const QLabel* label) { return label->text().contains(words); });
    }

    CVehicleRoutingTable* window;
    QPushButton* apply;
};
} // namespace

class StationWindowsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        Theme::apply();
        const CDunmarrowApp language;
    }

    void giveStationsToOneVehicle();
    void keepWhatTheVehicleHas();
    void refuseTooManyOrNone();
    void aWindowOpenedAgainShowsWhatWasSaved();
    void ticksStayWhenAnEarlierOrderEnds();
    void unknownModesAreReplaced();
    void othersChooseWhoUnseals();
    void askBeforeChangesAreLost();
    void stayWhenThePlatformIsCutOff();
    void noStationsAreNotWaitedFor();
    void listStationsInUse();
    void findTheNextRow();
};

void StationWindowsTest::giveStationsToOneVehicle()
{
    Page page;
    page.loadStations();
    {
        const Table table(page, 0);
        QVERIFY(!table.says(LoadText(1843))); // they are there
        QVERIFY(!table.isAtStations());
        QCOMPARE(table.listed(), Codes());
        table.chooseAtStations();
        table.tick(u"GS0002"_s);
        table.tick(u"GS0005"_s);
        table.assign();
        table.apply->click();
        QTRY_VERIFY(table.says(LoadText(1057)));
    }
    {
        const Table other(page, 1);
        QVERIFY(!other.isAtStations());
        QCOMPARE(other.listed(), Codes());
        QCOMPARE(other.stations().checked(), Codes());
    }
    const Table again(page, 0);
    QVERIFY(again.isAtStations());
    QCOMPARE(again.listed(), (Codes{u"GS0002"_s, u"GS0005"_s}));
    QCOMPARE(again.stations().checked().size(), 2u);

    // What cannot be read can't be changed.
    page.platform.reply("GETPuMapGasStation", {.code = 4}, 1);
    emit page.page->left().tree().assignStations(page.vehicle(0));
    QTRY_VERIFY(again.says(LoadText(1220)));
    QVERIFY(!again.apply->isEnabled() && again.listed().empty());
    QVERIFY(!button<QRadioButton>(*again.window, LoadText(1340))->isEnabled());
}

void StationWindowsTest::keepWhatTheVehicleHas()
{
    Page page;
    const StationAssignment given{UnsealMode::AtStations, {u"GS0001"_s, u"LOST"_s}};
    QCOMPARE(SetPuMapGasStation(page.app.library, page.vehicle(0), given), KestriloResult::Ok);

    // The window is open before the platform's stations are there; one of them will never be.
    const Table table(page, 0);
    QCOMPARE(table.listed(), given.stations);
    page.loadStations();
    QCOMPARE(table.stations().checked(), Codes{u"GS0001"_s});
    table.tick(u"GS0003"_s);
    table.assign();
    table.apply->click();
    QTRY_VERIFY(table.says(LoadText(1057)));
    Codes stored = GetPuMapGasStation(page.app.library, page.vehicle(0)).value.stations;
    std::ranges::sort(stored);
    QCOMPARE(stored, (Codes{u"GS0001"_s, u"GS0003"_s, u"LOST"_s}));
}

void StationWindowsTest::refuseTooManyOrNone()
{
    Page page;
    StationAssignment given{UnsealMode::AtStations, {}};
    for (int number = 1; number <= 151; ++number)
        given.stations.push_back(u"S%1"_s.arg(number));
    QCOMPARE(SetPuMapGasStation(page.app.library, page.vehicle(0), given), KestriloResult::Ok);
    const auto sent = [&page] { return page.platform.received("SETPuMapGasStation").size(); };
    const size_t before = sent();

    const Table table(page, 0);
    table.apply->click();
    QVERIFY(table.says(LoadText(1336)) && table.says(u"150"_s));
    QCOMPARE(sent(), before);
    table.window->findChild<CCheckListCtrl*>()->topLevelItem(0)->setCheckState(0, Qt::Checked);
    table.remove();
    table.apply->click();
    QTRY_VERIFY(table.says(LoadText(1057)));
    QCOMPARE(sent(), before + 1);

    table.window->findChild<CCheckListCtrl*>()->clear();
    table.apply->click();
    QVERIFY(table.says(LoadText(1336)) && table.says(LoadText(1846)));
    QCOMPARE(sent(), before + 1);
}

/// While the first order is under way.
void StationWindowsTest::aWindowOpenedAgainShowsWhatWasSaved()
{
    Page page;
    page.loadStations();
    const auto chooseOperator = [](const Table& table) {
        button<QRadioButton>(*table.window, LoadText(1338))->click();
        table.apply->click();
    };
    const auto reopen = [&] {
        const auto questions = [&page] { return page.platform.received("GETPuMapGasStation").size(); };
        const Table table(page, 0);
        const size_t before = questions();
        page.platform.reply("GETPuMapGasStation", {.delay = 500ms}, 1); // to the order, which looks first
        chooseOperator(table);
        QTRY_COMPARE(questions(), before + 1);
        QVERIFY(table.window->close());
    };
    reopen();
    const Table again(page, 0);
    const auto* byOperator = button<QRadioButton>(*again.window, LoadText(1338));
    QVERIFY(!byOperator->isChecked());
    QTRY_VERIFY(byOperator->isChecked() && byOperator->isEnabled());

    // What the window orders by itself meanwhile is told there.
    button<QRadioButton>(*again.window, LoadText(1337))->click();
    again.apply->click();
    QTRY_VERIFY(again.says(LoadText(1057)));
    again.window->close();
    reopen();
    const Table last(page, 0);
    chooseOperator(last);
    QTRY_VERIFY(last.says(LoadText(1057)));
}

void StationWindowsTest::ticksStayWhenAnEarlierOrderEnds()
{
    Page page;
    page.loadStations();
    const StationAssignment given{UnsealMode::AtStations, {u"GS0001"_s}};
    QCOMPARE(SetPuMapGasStation(page.app.library, page.vehicle(0), given), KestriloResult::Ok);
    QSignalSpy ended(&page.app, &CDunmarrowApp::note);
    {
        const Table table(page, 0);
        table.tick(u"GS0002"_s);
        table.assign();
        page.platform.reply("SETPuMapGasStation", {.delay = 1s}, 1);
        table.apply->click();
        QVERIFY(table.window->close());
    }
    const Table again(page, 0);
    again.tick(u"GS0003"_s);
    QVERIFY(ended.empty() && ended.wait());
    again.assign();
    again.apply->click();
    QTRY_VERIFY(again.says(LoadText(1057)));
    QCOMPARE(again.listed(), (Codes{u"GS0001"_s, u"GS0002"_s, u"GS0003"_s}));
}

/// The window shows another one then, and sets that.
void StationWindowsTest::unknownModesAreReplaced()
{
    Page page;
    page.loadStations();
    page.platform.reply("GETPuMapGasStation", {.document = "<AuthMode>0</AuthMode>"});
    const Table table(page, 0);
    table.apply->click();
    QTRY_VERIFY(table.says(LoadText(1057)));
    QVERIFY(page.platform.received("SETPuMapGasStation").at(0).bytes.contains("<AuthMode>1<"));
}

void StationWindowsTest::othersChooseWhoUnseals()
{
    Page page;
    page.loadStations();
    const auto set = [&page](const StationAssignment& assignment) {
        return SetPuMapGasStation(page.app.library, page.vehicle(0), assignment);
    };
    QCOMPARE(set({UnsealMode::AtStations, {u"GS0001"_s}}), KestriloResult::Ok);
    const Table table(page, 0);
    table.tick(u"GS0002"_s);
    table.assign();
    QCOMPARE(set({UnsealMode::ByOperator, {u"GS0001"_s}}), KestriloResult::Ok);
    table.apply->click();
    QTRY_VERIFY(table.says(LoadText(2775)));
    QVERIFY(!table.isAtStations());
    const Codes both{u"GS0001"_s, u"GS0002"_s};
    QCOMPARE(table.listed(), both); // for the case that the operator insists
    table.chooseAtStations();
    table.apply->click();
    QTRY_VERIFY(table.says(LoadText(1057)));
    QCOMPARE(GetPuMapGasStation(page.app.library, page.vehicle(0)).value.stations, both);

    // Silence is no refusal.
    SetCmdTimeOut(page.app.library, 5s);
    page.platform.reply("GETPuMapGasStation", {.silent = true}, 1);
    table.apply->click();
    QTRY_VERIFY_WITH_TIMEOUT(table.says(LoadText(2762)), 10'000);
    QVERIFY(table.says(GetErrorText(quint32(KestriloResult::NoAnswer), page.app.edition().ErrorReport)));
}

void StationWindowsTest::askBeforeChangesAreLost()
{
    Page page;
    page.loadStations();
    int questions = 0;
    Leaving answer = Leaving::Stay;
    const auto before = askBeforeLeaving.provide([&](auto&&...) {
        ++questions;
        return answer;
    });
    const Table table(page, 0);
    table.chooseAtStations();
    table.tick(u"GS0002"_s);
    table.assign();
    emit page.page->left().tree().assignStations(page.vehicle(1));
    QCOMPARE(table.listed(), Codes{u"GS0002"_s}); // still those of the first
    QVERIFY(!table.window->close());
    QCOMPARE(questions, 2);
    answer = Leaving::Keep;
    QVERIFY(table.window->close());
    QTRY_COMPARE(GetPuMapGasStation(page.app.library, page.vehicle(0)).value.stations, Codes{u"GS0002"_s});

    // What is as the vehicle has it is no change.
    const Table again(page, 0);
    again.assign();
    QVERIFY(again.window->close());
    QCOMPARE(questions, 3);
    askBeforeLeaving.provide(before);
}

void StationWindowsTest::stayWhenThePlatformIsCutOff()
{
    Page page;
    QCOMPARE(page.loadStations(), KestriloResult::Ok);
    const auto onMap = [] { return CTamselApp::GetInstance().objects.points.size(); };
    const auto kept = [] {
        return readFile(Folders::settings() + "/PetrolStation.xml"_L1).value_or(QByteArray());
    };
    QTRY_VERIFY(!kept().isEmpty());
    const size_t stationCount = onMap();
    QVERIFY(stationCount > 10);
    const QByteArray cache = kept();
    const auto rows = [&model = page.tree().stations()] { return model.search({}, 10'000).size(); };
    const auto rowCount = rows();

    page.platform.reply("GETGasStationInfo", {.delay = 2s});
    QSignalSpy ended(&page.app.stationTree, &StationTree::ended);
    const size_t asked = page.platform.received("GETGasStationInfo").size();
    page.app.LoadStations(true);
    QTRY_VERIFY(page.platform.received("GETGasStationInfo").size() > asked);
    page.platform.stop();
    QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 20'000);
    QVERIFY(ended.value(0).value(0).value<KestriloResult>() != KestriloResult::Ok);
    QCOMPARE(onMap(), stationCount);
    QCOMPARE(rows(), rowCount);
    QCOMPARE(kept(), cache);
    QVERIFY(std::ranges::any_of(page.tree().findChildren<QLabel*>(), [](const QLabel* label) {
        return label->isVisibleTo(label->parentWidget()) && label->text() == LoadText(1845);
    }));

    // The next user starts without them.
    page.app.stationTree.clear();
    QCOMPARE(rows(), 0);
}

/// Also in a window that is opened later.
void StationWindowsTest::noStationsAreNotWaitedFor()
{
    Page page;
    page.platform.reply("GETGasStationInfo", {.document = ""});
    QCOMPARE(page.loadStations(), KestriloResult::Ok);
    const StationTreeView later(page.app);
    const QList<QLabel*> labels = later.findChildren<QLabel*>();
    const auto says = [&labels](quint32 text) {
        return std::ranges::any_of(labels,
                                   [text](const QLabel* label) { return label->text() == LoadText(text); });
    };
    QVERIFY(says(1844) && !says(1843));
}

void StationWindowsTest::listStationsInUse()
{
    Page page;
    page.loadStations();
    const StationModel& model = page.tree().stations();
    const auto rows = model.stationsBelow(model.index(0, 0));
    const auto isUsed = [](const StationItem& item) {
        return item.node.kind == StationNodeKind::Station && item.node.station.FixedType == 0;
    };
    QCOMPARE(std::ssize(rows), std::ranges::count_if(page.app.stations.items(), isUsed));
    QVERIFY(std::ranges::none_of(
        rows, [](const StationModel::Row& row) { return row.station.Identifier == "GS0009"_L1; }));
    QVERIFY(std::ranges::none_of(rows, &QString::isEmpty, &StationModel::Row::place));
}

void StationWindowsTest::findTheNextRow()
{
    Home home;
    CDunmarrowApp app;
    CGasStaion window(app, nullptr);
    const auto row = [](const QString& name, const QString& lock, const QString& unlock) {
        GIS_FIXED_POINT station;
        station.SpecialityName = name;
        station.LockCard = lock;
        station.UnLockCard = unlock;
        return StationModel::Row{u"Area"_s, station};
    };
    window.setStations({row(u"North"_s, u"11"_s, u"21"_s), row(u"South"_s, u"12"_s, u"22"_s),
                        row(u"North 2"_s, u"31"_s, u"13"_s)});
    window.show();
    const auto text = window.findChild<QLineEdit*>();
    const auto list = window.findChild<CSortListCtrl*>();
    /// Rows found by pressing a button again and again.
    const auto find = [&](const QString& wanted, quint32 byWhat, int times) {
        text->setText(wanted);
        std::vector<int> found;
        for (int i = 0; i < times; ++i) {
            button<QPushButton>(window, LoadText(byWhat))->click();
            const auto selected = list->selectedItems();
            found.push_back(selected.isEmpty() ? -1 : list->indexOfTopLevelItem(selected.front()));
        }
        return found;
    };
    constexpr quint32 byName = 1309, byCard = 1310;
    using Rows = std::vector<int>;
    QCOMPARE(find(u"North"_s, byName, 4), (Rows{0, 2, 0, 2}));
    QCOMPARE(find(u"South"_s, byName, 3), (Rows{1, 1, 1}));
    QCOMPARE(find(u"West"_s, byName, 2), (Rows{-1, -1}));
    QCOMPARE(find(u"1"_s, byCard, 6), (Rows{0, 0, 1, 2, 2, 0})); // a row may have it twice
    QCOMPARE(find({}, byName, 1), Rows{-1});
}

QTEST_MAIN(StationWindowsTest)
#include "tst_station_windows.moc"

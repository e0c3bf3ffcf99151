// The analyses find what the demo platform hides in its past.

#include <QComboBox>
#include <QDateEdit>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalSpy>
#include <QTableView>
#include <QTreeWidget>

#include "program/controls/num_edit.h"
#include "program/controls/texts.h"
#include "program/fleet/analyse_data.h"
#include "program/fleet/analyse_hot_oil.h"
#include "program/fleet/fuel_consumption.h"
#include "program/fleet/record_analysis.h"
#include "program/views/log_time_span.h"
#include "program/views/record_form.h"
#include "program/views/vehicle_box.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "support/records/track_frame.h"
#include "tests/program/live/client.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int patience = 120'000; ///< on a busy machine

QPushButton* button(const QWidget& window, quint32 text)
{
    for (QPushButton* found : window.findChildren<QPushButton*>()) {
        if (found->text() == LoadText(text))
            return found;
    }
    return nullptr;
}

QDateTime yesterday(QTime time)
{
    const QString day = PlatformTime::fromUtc(Clock::now().addDays(-1)).toString(u"yyyy-MM-dd "_s);
    return PlatformTime::parse(day + time.toString(u"HH:mm:ss"_s));
}
} // namespace

class VehiclesPastTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { client = std::make_unique<Client>(DemoOptions{.vehicles = 12, .tankers = true}); }
    void cleanupTestCase() { client.reset(); }
    void tabGoesToFieldsFirst();

    void fuelIsStolenInLayBys();
    void vehiclesHaveTheirStates();
    void aDriveTakesItsLitres();

private:
    VideoRequest vehicle(size_t number) const
    {
        return client->app.devices.GetDeviceNode(DeviceId(client->platform.devices()[number].PUID))->device;
    }

    std::unique_ptr<Client> client;
};

void VehiclesPastTest::fuelIsStolenInLayBys()
{
    CAnalyseHotOil window(client->app, nullptr);
    window.show();
    QPushButton *start = button(window, 683), *exportButton = button(window, 418);
    start->click();
    QVERIFY(!exportButton->isEnabled()); // a file would lack addresses
    QTRY_VERIFY_WITH_TIMEOUT(start->text() == LoadText(683), patience);
    QVERIFY(exportButton->isEnabled());
    auto list = window.findChild<QTreeWidget*>();
    QStringList found;
    for (int row = 0; row < list->topLevelItemCount(); ++row) {
        const QTreeWidgetItem* item = list->topLevelItem(row);
        found += item->text(1) + u' ' + item->text(2) + u' ' + item->text(4);
        QVERIFY(!item->text(3).isEmpty()); // its address
    }
    found.sort();

    // A vehicle always stands at the same spot of a lay-by, and is told of nowhere else.
    const auto span = window.findChild<LogTimeSpan*>();
    AlarmLogQuery query{{.start = span->start(), .end = span->end(), .AlarmType = 4}};
    std::map<QString, std::map<QString, int>> stops; // at each place, of each vehicle
    for (auto rows = query.next(client->app.library); rows && !rows->empty();
         rows = query.next(client->app.library)) {
        for (const AlarmEventLogRow& row : *rows) {
            if (row.AlarmSubType == 14)
                ++stops[client->app.devices.GetDeviceNode(row.PUID)->device.PUName]
                       [fillText(u"E%0.8f    N%0.8f"_s, {row.position.Longitude, row.position.Latitude})];
        }
    }
    QStringList expected;
    for (const auto& [vehicle, places] : stops) {
        QVERIFY(places.size() <= 2);
        for (const auto& [place, count] : places) {
            if (count > 3) // the first doesn't count
                expected += u"%1 %2 %3"_s.arg(vehicle).arg(count - 1).arg(place);
        }
    }
    expected.sort();
    QVERIFY(expected.size() > 6);
    QCOMPARE(found, expected);

    // A log that the platform doesn't tell ends the run, and says so.
    client->platform.reply("QueryAlarmEventLog", {.code = 4}, 1);
    start->click();
    QTRY_VERIFY_WITH_TIMEOUT(start->text() == LoadText(683), patience);
    QCOMPARE(list->topLevelItemCount(), 0);
    const QList<QLabel*> labels = window.findChildren<QLabel*>();
    QVERIFY(std::ranges::any_of(labels, [](const QLabel* label) { return label->text() == LoadText(1848); }));
}

void VehiclesPastTest::vehiclesHaveTheirStates()
{
    using State = CGpsInfoTimeCtrl::State;
    RecordAnalysis analysis(client->app.library, client->app.devices);
    std::map<DeviceId, State> states;
    connect(&analysis, &RecordAnalysis::analysed, this,
            [&states](const DeviceId& vehicle, State state) { states[vehicle.device()] = state; });
    const VideoRequest usual = vehicle(0), withoutPositions = vehicle(8), withFaultyRecorder = vehicle(10);
    const QDateTime from = yesterday({9, 0}), to = yesterday({10, 0});
    for (const bool isStorage : {true, false}) {
        QSignalSpy ended(&analysis, &RecordAnalysis::ended);
        analysis.start({usual, withoutPositions, withFaultyRecorder}, {.isStorage = isStorage}, from, to);
        QVERIFY(ended.wait(patience));
        QCOMPARE(states[usual.PUID.device()], State::HasPositions);
        QCOMPARE(states[withoutPositions.PUID.device()], State::NothingRecorded);
        QCOMPARE(states[withFaultyRecorder.PUID.device()], isStorage ? State::HasPositions : State::Failed);
    }

    constexpr qint64 second = 1'000'000;
    const auto runs = analysis.GetSamples(usual.PUID, PlatformTime::toMicroseconds(from),
                                          PlatformTime::toMicroseconds(to), 60 * second);
    qint64 covered = 0;
    for (const GpsSegment& run : runs)
        covered += run.end - run.start;
    QVERIFY(covered > 3000 * second);
}

void VehiclesPastTest::aDriveTakesItsLitres()
{
    CDlgFuelConsumption page(client->app);
    page.show();
    auto choice = page.findChild<VehicleBox*>();
    choice->setCurrentIndex(choice->findText(vehicle(0).PUName));
    auto form = page.findChild<RecordForm*>();
    QTRY_VERIFY_WITH_TIMEOUT(form->place(), patience);
    const QList<QDateEdit*> dates = form->findChildren<QDateEdit*>();
    const QList<QTimeEdit*> times = form->findChildren<QTimeEdit*>();
    for (QDateEdit* date : dates) // the last first, so that it never lies before the other
        date->setDate(yesterday({0, 0}).date());
    for (QTimeEdit* time : times)
        time->setTime(time == times.last() ? QTime(20, 0) : QTime(8, 0));
    page.findChild<CNumEdit*>()->setText(u"30"_s);
    QPushButton* query = button(page, 417);
    query->click();
    QTRY_VERIFY_WITH_TIMEOUT(query->text() == LoadText(417), patience);
    const auto rows = page.findChild<QTableView*>()->model();
    QCOMPARE(rows->rowCount(), 12 * 3600);

    // The same by the vehicle's own odometer.
    TrackReader reader(client->app.library);
    QSignalSpy ended(&reader, &TrackReader::ended);
    std::vector<quint32> odometer;
    connect(&reader, &TrackReader::arrived, this, [&odometer](const std::vector<QByteArray>& records) {
        for (const QByteArray& record : records) {
            if (const auto position = ReadTrackPosition(record); position && position->isValid())
                odometer.push_back(position->mileage);
        }
    });
    reader.start(vehicle(0), form->place(), form->span().start(), form->span().end());
    QVERIFY(ended.wait(patience));
    const double driven = (odometer.back() - odometer.front()) / 1000.0;
    std::vector<double> results; // kilometres and litres
    for (const QLineEdit* field : page.findChildren<QLineEdit*>()) {
        if (field->isReadOnly())
            results.push_back(field->text().toDouble());
    }
    QCOMPARE(results.size(), 2u);
    QVERIFY2(std::abs(results[0] / driven - 1) < 0.01,
             qPrintable(u"%1, not %2"_s.arg(results[0]).arg(driven)));
    QVERIFY(std::abs(results[1] - results[0] * 0.3) < 0.01);
}

void VehiclesPastTest::tabGoesToFieldsFirst()
{
    const CAnalyseDataDlg data(client->app, nullptr);
    const CAnalyseHotOil hotOil(client->app, nullptr);
    for (const QWidget* window : std::initializer_list<const QWidget*>{&data, &hotOil}) {
        bool hasPassedVehicle = false; // it stands below the row with the buttons
        for (const QWidget* widget = window->nextInFocusChain(); !qobject_cast<const QPushButton*>(widget);
             widget = widget->nextInFocusChain())
            hasPassedVehicle |= qobject_cast<const VehicleBox*>(widget) != nullptr;
        QVERIFY(hasPassedVehicle);
    }
}

QTEST_MAIN(VehiclesPastTest)
#include "tst_vehicles_past.moc"

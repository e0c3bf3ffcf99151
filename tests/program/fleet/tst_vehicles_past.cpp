// The analyses find what the demo platform hides in its past.

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalSpy>
#include <QTableView>
#include <QTreeWidget>

#include "program/controls/texts.h"
#include "program/fleet/analyse_hot_oil.h"
#include "program/fleet/fuel_consumption.h"
#include "program/fleet/record_analysis.h"
#include "program/views/record_form.h"
#include "program/views/vehicle_box.h"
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

    void fuelIsStolenInLayBys();
    void vehiclesHaveTheirStates();
    void aDriveTakesItsLitres();

private:
    std::unique_ptr<Client> client;
};

void VehiclesPastTest::fuelIsStolenInLayBys()
{
    CAnalyseHotOil window(client->app, nullptr);
    window.show();
    QPushButton* start = button(window, 683);
    start->click();
    QTRY_VERIFY_WITH_TIMEOUT(start->text() == LoadText(683), patience);
    auto list = window.findChild<QTreeWidget*>();
    std::map<QString, int> places; // of each vehicle
    for (int row = 0; row < list->topLevelItemCount(); ++row) {
        const QTreeWidgetItem* item = list->topLevelItem(row);
        ++places[item->text(1)];
        QVERIFY(item->text(2).toInt() >= 3);
        QVERIFY(!item->text(3).isEmpty()); // its address
    }
    QVERIFY(places.size() > 3);
    QVERIFY(std::ranges::all_of(places, [](const auto& vehicle) { return vehicle.second <= 2; }));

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
    RecordAnalysis analysis(client->app.library);
    std::map<DeviceId, State> states;
    connect(&analysis, &RecordAnalysis::analysed, this,
            [&states](const DeviceId& vehicle, State state) { states[vehicle.device()] = state; });
    QSignalSpy ended(&analysis, &RecordAnalysis::ended);
    std::vector<VideoRequest> vehicles;
    for (const int number : {0, 8, 10})
        vehicles.push_back(
            client->app.devices.GetDeviceNode(DeviceId(client->platform.devices()[size_t(number)].PUID))
                ->device);
    const QDateTime from = yesterday({9, 0}), to = yesterday({10, 0});
    analysis.start(vehicles, {.isStorage = false}, from, to);
    QVERIFY(ended.wait(patience));
    QCOMPARE(states[vehicles[0].PUID.device()], State::HasPositions);
    QVERIFY(states[vehicles[1].PUID.device()] != State::HasPositions); // keeps none
    QCOMPARE(states[vehicles[2].PUID.device()], State::Failed);

    constexpr qint64 second = 1'000'000;
    const auto runs = analysis.GetSamples(vehicles[0].PUID, PlatformTime::toMicroseconds(from),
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
    auto vehicle = page.findChild<VehicleBox*>();
    vehicle->setCurrentIndex(vehicle->findText(
        client->app.devices.GetDeviceNode(DeviceId(client->platform.devices().front().PUID))->device.PUName));
    auto form = page.findChild<RecordForm*>();
    QTRY_VERIFY_WITH_TIMEOUT(form->place(), patience);
    QPushButton* query = button(page, 417);
    query->click();
    QTRY_VERIFY_WITH_TIMEOUT(query->text() == LoadText(417), patience);

    // The same by the vehicle's own odometer.
    TrackReader reader(client->app.library);
    QSignalSpy ended(&reader, &TrackReader::ended);
    quint32 first = 0, last = 0;
    connect(&reader, &TrackReader::arrived, this, [&](const std::vector<QByteArray>& records) {
        for (const QByteArray& record : records) {
            const auto position = ReadTrackPosition(record);
            if (!position || !position->mileage)
                continue;
            last = position->mileage;
            first = first ? first : last;
        }
    });
    reader.start(client->app.devices.GetDeviceNode(DeviceId(client->platform.devices().front().PUID))->device,
                 form->place(), form->span().start(), form->span().end());
    QVERIFY(ended.wait(patience));
    const double driven = (last - first) / 1000.0;
    QVERIFY(driven > 1);
    const QList<QLineEdit*> fields = page.findChildren<QLineEdit*>();
    const auto km = std::ranges::find_if(
        fields, [](const QLineEdit* field) { return field->isReadOnly() && !field->text().isEmpty(); });
    QVERIFY(km != fields.end());
    const double found = (*km)->text().toDouble();
    QVERIFY2(std::abs(found - driven) < driven * 0.01, qPrintable(u"%1, not %2"_s.arg(found).arg(driven)));
}

QTEST_MAIN(VehiclesPastTest)
#include "tst_vehicles_past.moc"

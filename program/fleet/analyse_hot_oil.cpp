/*
 * Runs an alarm-log query in stages and lists the places where one vehicle's alarms pile up.
 * start() reads the log and sorts usable alarms by device, findSpots() groups them in the
 * background, and the address lookup then fills in the last missing column. The end of that
 * lookup, or an empty result, ends the run. Spots, list rows and addresses share one numbering, so
 * they have to be filled and cleared together. stop() halts whichever stage is active, while
 * clear() also drops the results.
 */
#include "program/fleet/analyse_hot_oil.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "program/controls/empty_note.h"
#include "program/controls/num_edit.h"
#include "program/controls/sort_list.h"
#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "program/views/log_map.h"
#include "program/views/log_time_span.h"
#include "program/views/vehicle_box.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int countColumn = 2, addressColumn = 3;
constexpr int mostDays = 366, daysBefore = 5;

// What a number field accepts, and the number that stands for an empty field.
struct Bounds
{
    int least;
    int most;
    int usual;
};
constexpr Bounds counts{3, 99'999'999, 3}, ranges{50, 1000, 100};

/// The number in a field, which is brought into its bounds.
int numberIn(CNumEdit* field, const Bounds& bounds)
{
    const QString text = field->text();
    // With the bounds of ranges, an empty field gives 100, 20 becomes 50 and 5000 becomes 1000.
    // Text that is no number counts as 0 and so ends at the lower bound.
    const int number = text.isEmpty() ? bounds.usual : std::clamp(text.toInt(), bounds.least, bounds.most);
    // Written back, so that the operator sees the number that is really used.
    field->setText(QString::number(number));
    return number;
}

CNumEdit* makeField(const Bounds& bounds)
{
    auto field = new CNumEdit;
    // Passes the digits of the greatest number: 8 for counts, 4 for ranges.
    field->SetFormat(CNumEdit::Format::Integer, int(QString::number(bounds.most).size()));
    field->setFixedWidth(80);
    numberIn(field, bounds);
    // The lambda holds its own copy of the bounds, since capturing a reference by value copies
    // what it refers to.
    QObject::connect(field, &QLineEdit::editingFinished, field, [=] { numberIn(field, bounds); });
    return field;
}
} // namespace

CAnalyseHotOil::CAnalyseHotOil(CDunmarrowApp& app, QWidget* parent)
    : CCuDialog(parent),
      app(app),
      span(new LogTimeSpan(LogTimeSpan::Calendar::Platform, mostDays, daysBefore)),
      vehicleLabel(new QLabel),
      vehicle(new VehicleBox(app, true)),
      countLabel(new QLabel),
      leastCount(makeField(counts)),
      rangeLabel(new QLabel),
      range(makeField(ranges)),
      startButton(new QPushButton),
      exportButton(new QPushButton),
      progress(new QLabel),
      list(new CSortListCtrl),
      emptyNote(new EmptyNote(list, u"Empty_Search.png"_s)),
      map(new CDlgLogMap(this)),
      log(app.library),
      addresses(app.addressLookup())
{
    resize(1020, 600);
    list->setNumberColumns({0, countColumn});
    Theme::setLook(startButton, Theme::Look::MainButton);
    Theme::setLook(progress, Theme::Look::Note);
    auto top = new QHBoxLayout;
    top->addWidget(span, 1);
    top->addWidget(exportButton);
    top->addWidget(startButton);
    auto filters = new QHBoxLayout;
    for (QWidget* widget :
         std::initializer_list<QWidget*>{vehicleLabel, vehicle, countLabel, leastCount, rangeLabel, range})
        filters->addWidget(widget);
    filters->addStretch();
    auto layout = new QVBoxLayout(this);
    layout->addLayout(top);
    layout->addLayout(filters);
    layout->addWidget(list, 1);
    layout->addWidget(progress);
    // The two buttons stand above the filters, but the keyboard reaches them after the last
    // filter.
    setTabOrder(range, exportButton);
    setTabOrder(exportButton, startButton);

    connect(startButton, &QPushButton::clicked, this, [this] { isRunning ? stop() : start(); });
    connect(exportButton, &QPushButton::clicked, this, &CAnalyseHotOil::exportRows);
    connect(list, &QTreeWidget::itemDoubleClicked, this, [this](const QTreeWidgetItem* row) {
        // The row brings the index of its spot along, so the order of the rows does not matter
        // here.
        map->showClicked(spots[row->data(0, Qt::UserRole).toUInt()].place.first.position, true);
    });
    // Both ends of the range are included, and its numbers are indexes into rows because addresses
    // got the spots in the same order.
    connect(&addresses, &TrackAddresses::found, this, [this](int first, int last) {
        for (int spot = first; spot <= last; ++spot)
            rows[size_t(spot)]->setText(addressColumn, addresses.address(spot));
    });
    // The lookup is the last stage, so its end is the end of the run. Its start needs no action,
    // as the run is already marked.
    connect(&addresses, &TrackAddresses::runningChanged, this, [this] {
        if (!addresses.isRunning())
            setRunning(false);
    });
    ReloadTexts();
}

void CAnalyseHotOil::ReloadTexts()
{
    setWindowTitle(LoadText(1375));
    span->ReloadTexts();
    vehicle->ReloadTexts();
    vehicleLabel->setText(LoadText(1129));
    countLabel->setText(LoadText(1373));
    rangeLabel->setText(LoadText(1374));
    exportButton->setText(LoadText(418));
    emptyNote->setTexts(LoadText(1570), LoadText(1849));
    // The state stays as it is; the call renews the texts that depend on it.
    setRunning(isRunning);
    list->SetHeadings(LoadText(1376));
    listSpots();
}

void CAnalyseHotOil::setRunning(bool next)
{
    isRunning = next;
    startButton->setText(LoadText(isRunning ? 38 : 683));
    exportButton->setEnabled(!isRunning); // a file would lack the addresses still to come
    // When a run ends, the notice about missing alarms has to stay readable, so the line is
    // emptied only if the log was complete.
    if (isRunning)
        tell(Theme::Look::Note, LoadText(1377) + u"…"_s);
    else if (!isIncomplete)
        progress->clear();
}

void CAnalyseHotOil::tell(Theme::Look look, const QString& text)
{
    Theme::setLook(progress, look);
    progress->setText(text);
}

// --- An analysis ---

void CAnalyseHotOil::start()
{
    // No device is fine if all vehicles are chosen. Otherwise the run is refused before clear(),
    // and the earlier results stay.
    const auto device = vehicle->device();
    if (!device && !vehicle->isAll())
        return tell(Theme::Look::Error, LoadText(1573));
    // Has to come before setRunning(true), because clear() itself ends with the state "not
    // running".
    clear();
    // Kept for the name of the exported file, as the choice in the box may change after the run.
    asked = device ? device->PUName : QString();
    constexpr int vehicleAlarm = 4, fuelTheft = 14, subtypes = 32;
    QString subtype(subtypes, u'0');
    // The filter has one character for each of 32 subtypes; the '1' at index 14 selects fuel
    // theft.
    subtype[fuelTheft] = u'1';
    setRunning(true);
    // Has to come before the filter below reads the start and end of the span.
    span->endNow();
    log.start(
        {.filter = {.start = span->start(),
                    .end = span->end(),
                    .AlarmType = vehicleAlarm,
                    .AlarmSubType = subtype,
                    .PUID = device ? device->PUID : DeviceId()}},
        [this](const std::vector<AlarmEventLogRow>& more) {
            // Rows come in portions, so they are appended to what the device already has. Those
            // that hotOilAlarm() turns down, such as rows without a position, are left out.
            for (const AlarmEventLogRow& row : more) {
                if (const auto alarm = hotOilAlarm(row))
                    alarms[row.PUID.device()].push_back(*alarm);
            }
        },
        [this, metres = numberIn(range, ranges), least = numberIn(leastCount, counts)](bool complete) {
            // An incomplete log is still analysed; the flag makes the result say so.
            isIncomplete = !complete;
            findSpots(metres, least);
        });
}

/// In the background: a year of a large fleet takes a while.
void CAnalyseHotOil::findSpots(double metres, int least)
{
    grouping.start(
        [alarms = std::exchange(alarms, {}), &devices = app.devices, metres, least] {
            // The alarms were moved into this task and the member left empty, so the grouping
            // works on data of its own.
            std::vector<Spot> found;
            // Going through the device list rather than the map gives the names and the order of
            // the list. Alarms of devices that are not in it are dropped.
            for (const VideoRequest& device : devices.GetVideoRequests()) {
                const auto ofVehicle = alarms.find(device.PUID.device());
                if (ofVehicle == alarms.end())
                    continue;
                for (const HotOilSpot& spot : findHotSpots(ofVehicle->second, metres, least))
                    found.push_back({device.PUName, spot});
            }
            return found;
        },
        [this](const std::vector<Spot>& found) {
            spots = found;
            std::vector<TrackAddresses::Position> places;
            for (const Spot& spot : spots)
                places.push_back({{}, spot.place.first.lng, spot.place.first.lat, true});
            // Comes before listSpots(), which asks for the address of each spot by its index.
            addresses.add(places);
            listSpots();
            emptyNote->setTexts(LoadText(isIncomplete ? 1570 : 1847), {});
            // Nothing is left to look up, so the run ends here.
            if (spots.empty())
                setRunning(false);
            addresses.start();
            // Told last, so that it replaces the note that the analysis is running.
            if (isIncomplete)
                tell(Theme::Look::Error, LoadText(1848));
        });
}

void CAnalyseHotOil::listSpots()
{
    // The list deletes its items, so the pointers in rows have to go with them.
    list->clear();
    rows.clear();
    for (size_t i = 0; i < spots.size(); ++i) {
        const auto& [name, spot] = spots[i];
        const LogPosition& place = spot.first.position;
        // Direction letter first, then eight decimals: 'E' and 8.5 give "E8.50000000".
        const QString position =
            fillText(u"%s%0.8f    %s%0.8f"_s, {QString(QLatin1Char(place.LongitudeDir)), place.Longitude,
                                               QString(QLatin1Char(place.LatitudeDir)), place.Latitude});
        QTreeWidgetItem* row =
            list->InsertItem(int(i), {QString::number(i + 1), name, QString::number(spot.count),
                                      addresses.address(int(i)), position});
        // The double click reads this index back to find the spot.
        row->setData(0, Qt::UserRole, uint(i));
        rows.push_back(row);
    }
}

/// What was found so far stays.
void CAnalyseHotOil::stop()
{
    log.stop();
    // Alarms that were not grouped yet must not mix into the next run.
    alarms.clear();
    grouping.cancel();
    addresses.stop();
    // Needed here too, since a run that is stopped before its lookup has no end of a lookup to
    // wait for.
    setRunning(false);
}

void CAnalyseHotOil::clear()
{
    // Reset before stop(), whose setRunning(false) would otherwise keep the old notice on the
    // screen.
    isIncomplete = false;
    stop();
    spots.clear();
    addresses.clear();
    listSpots();
    emptyNote->setTexts(LoadText(1570), LoadText(1849));
}

void CAnalyseHotOil::exportRows()
{
    const QString day = Clock::now().toLocalTime().toString(u"yyyyMMdd"_s);
    const QString title = LoadText(1375);
    // The name is title_vehicle_day, or title_day if all vehicles were analysed.
    ExportListToExcel(*list, app.settings.ExportExcel,
                      asked.isEmpty() ? fillText(u"%s_%s"_s, {title, day})
                                      : fillText(u"%s_%s_%s"_s, {title, asked, day}),
                      LoadText(414));
}

void CAnalyseHotOil::closeEvent(QCloseEvent* event)
{
    // Ends a running analysis as well, so nothing goes on behind a closed window.
    clear();
    span->reset();
    map->close();
    CCuDialog::closeEvent(event);
}

/*
 * Reads the track of one vehicle and works out its kilometres and litres. query() starts the
 * reader, whose records are decoded and added to samples, which is both the model of the list and
 * the source of the distance. The figures are computed when reading ends or is stopped, and again
 * on the button, for instance after a new rate. Address lookup works on the same samples but is
 * started and stopped on its own. ResetResults() has to run before a new drive is read, or two
 * drives would be added up.
 */
#include "program/fleet/fuel_consumption.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "program/controls/empty_note.h"
#include "program/controls/num_edit.h"
#include "program/controls/row_table.h"
#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "program/state/dunmarrow_app.h"
#include "program/views/record_form.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "support/records/track_frame.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int mostDays = 366, daysBefore = 1;

QLineEdit* makeResult()
{
    auto field = new QLineEdit;
    field->setReadOnly(true);
    field->setFixedWidth(100);
    return field;
}
} // namespace

CDlgFuelConsumption::CDlgFuelConsumption(CDunmarrowApp& app)
    : app(app),
      form(
          new RecordForm(app, new LogTimeSpan(LogTimeSpan::Calendar::Platform, mostDays, daysBefore), false)),
      queryButton(new QPushButton),
      addressButton(new QPushButton),
      exportButton(new QPushButton),
      list(new RowTable),
      status(new QLabel),
      kmLabel(new QLabel),
      km(makeResult()),
      rateLabel(new QLabel),
      rate(new CNumEdit),
      litresLabel(new QLabel),
      litres(makeResult()),
      computeButton(new QPushButton),
      samples(app.addressLookup()),
      reader(app.library)
{
    list->setModel(&samples);
    emptyNote = new EmptyNote(list, u"Empty_Search.png"_s);
    Theme::setLook(queryButton, Theme::Look::MainButton);
    rate->SetFormat(CNumEdit::Format::Decimal, 10);
    rate->setFixedWidth(100);

    for (QPushButton* button : {exportButton, queryButton})
        form->addButton(button);
    auto foot = new QHBoxLayout;
    foot->addWidget(status, 1);
    foot->addWidget(addressButton);
    auto results = new QHBoxLayout;
    for (QWidget* widget :
         std::initializer_list<QWidget*>{kmLabel, km, rateLabel, rate, litresLabel, litres, computeButton})
        results->addWidget(widget);
    results->addStretch();
    auto column = new QVBoxLayout(this);
    column->addWidget(form);
    column->addWidget(list, 1);
    column->addLayout(foot);
    column->addLayout(results);

    // The same button starts and stops, depending on whether the reader is at work.
    connect(queryButton, &QPushButton::clicked, this, [this] { reader.isRunning() ? stop() : query(); });
    connect(addressButton, &QPushButton::clicked, this, [this] {
        TrackAddresses& addresses = samples.addresses();
        addresses.isRunning() ? addresses.stop() : addresses.start();
    });
    connect(exportButton, &QPushButton::clicked, this, &CDlgFuelConsumption::exportRows);
    connect(computeButton, &QPushButton::clicked, this, &CDlgFuelConsumption::compute);
    // A lookup can also end by itself, and the button then needs its other text.
    connect(&samples.addresses(), &TrackAddresses::runningChanged, this, &CDlgFuelConsumption::updateButtons);
    connect(&reader, &TrackReader::arrived, this, [this](const std::vector<QByteArray>& records) {
        // Gathered first, so that the list grows once for a whole portion. Records that cannot be
        // read as a position are skipped.
        std::vector<PuGpsInfo_t> positions;
        for (const QByteArray& record : records) {
            if (const auto position = ReadTrackPosition(record))
                positions.push_back(*position);
        }
        samples.add(positions);
    });
    connect(&reader, &TrackReader::ended, this, &CDlgFuelConsumption::onEnded);
    // Needs emptyNote, which the body sets above and not the initialiser list.
    ReloadTexts();
}

void CDlgFuelConsumption::ReloadTexts()
{
    form->ReloadTexts();
    exportButton->setText(LoadText(418));
    kmLabel->setText(LoadText(1850));
    rateLabel->setText(LoadText(1851));
    litresLabel->setText(LoadText(1852));
    computeButton->setText(LoadText(1853));
    emptyNote->setTexts(LoadText(1570), LoadText(1854));
    // With a single map there are no addresses: the place column shows coordinates instead, and
    // the lookup button is hidden.
    const bool hasAddresses = app.settings.clientMode != ClientMode::SingleMap;
    samples.setHeadings(LoadText(hasAddresses ? 1855 : 1856), hasAddresses);
    // The widths come from the headings, so they can be set only after setHeadings().
    for (size_t column = 0; column < samples.headings().size(); ++column)
        list->setColumnWidth(int(column), samples.headings()[column].width);
    addressButton->setVisible(hasAddresses);
    updateButtons();
}

void CDlgFuelConsumption::load()
{
    form->span().reset();
}

void CDlgFuelConsumption::updateButtons()
{
    queryButton->setText(LoadText(reader.isRunning() ? 1159 : 417));
    exportButton->setEnabled(!reader.isRunning()); // a file would lack the rows still to come
    addressButton->setText(LoadText(samples.addresses().isRunning() ? 1161 : 1152));
}

void CDlgFuelConsumption::query()
{
    const std::vector<VideoRequest> chosen = form->vehicles();
    if (chosen.empty()) {
        showMessage(LoadText(276), LoadText(1209), MessageKind::Notice);
        return;
    }
    // Stops an earlier reading and empties the list, so that the distance starts from 0.
    ResetResults();
    // Only the first chosen vehicle is read. It is kept for the failure text and the export,
    // whatever the form shows later.
    asked = chosen.front();
    // Before the span is read in the next line.
    form->span().endNow();
    reader.start(asked, form->place(), form->span().start(), form->span().end());
    updateButtons();
}

/// What has come is what the operator wants.
void CDlgFuelConsumption::stop()
{
    reader.stop();
    updateButtons();
    // Stopping computes the figures at once, for the part of the drive that was read.
    compute();
}

void CDlgFuelConsumption::onEnded(TrackReader::End how, VodResult reason)
{
    updateButtons();
    // Even after a failure, the positions that did arrive give a distance.
    compute();
    if (how == TrackReader::End::NothingRecorded)
        status->setText(LoadText(1217));
    else if (how == TrackReader::End::Failed)
        status->setText(LoadText(positionFailureText(reason, app.devices, asked)));
    // Set for each outcome, so that the look of an earlier error does not stay.
    Theme::setLook(status, how == TrackReader::End::Failed ? Theme::Look::Error : Theme::Look::Note);
}

void CDlgFuelConsumption::ResetResults()
{
    // The reader stops first, so that it does not refill the samples that are emptied next.
    reader.stop();
    samples.clear();
    // The rate is left alone: it is what the operator typed, not a result.
    for (QLineEdit* result : {km, litres})
        result->clear();
    status->clear();
    updateButtons();
}

void CDlgFuelConsumption::compute()
{
    km->setText(QString::number(samples.km(), 'f', 2));
    // The rate is for 100 km: a rate of 8 and 250 km give 8 * 250 / 100 = 20.00 litres.
    if (!rate->text().isEmpty())
        litres->setText(QString::number(rate->text().toDouble() * samples.km() / 100, 'f', 2));
}

void CDlgFuelConsumption::exportRows()
{
    const QString day = Clock::now().toLocalTime().toString(u"_yyyyMMdd"_s);
    // Named after the vehicle that was read, as the rows are its own.
    ExportListToExcel(*list, app.settings.ExportExcel,
                      fillText(u"%s(%s)%s"_s, {LoadText(1150), asked.PUName, day}), LoadText(414));
}

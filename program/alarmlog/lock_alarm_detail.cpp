/*
 * Shows the positions of a TrackAddresses object, which it holds by reference and follows through
 * signals. New positions go to fill, which appends those the list lacks while the dialog is
 * visible; found addresses go to showAddresses, which writes them into rows already there. The
 * list keeps the order of track.positions(), so a row and its position share one index.
 */
#include "program/alarmlog/lock_alarm_detail.h"

#include <QGroupBox>
#include <QPushButton>
#include <QVBoxLayout>

#include "program/alarmlog/log_list.h"
#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
// The third text of the rows built in fill; showAddresses overwrites it there.
constexpr int addressColumn = 2;
}

CLockAlarmDetail::CLockAlarmDetail(CDunmarrowApp& app, TrackAddresses& track, QWidget* parent)
    : CCuDialog(parent),
      app(app),
      track(track),
      lookUpButton(new QPushButton),
      exportButton(new QPushButton),
      list(new LogList)
{
    setMinimumSize(767, 516);
    auto buttons = new QHBoxLayout;
    buttons->addWidget(lookUpButton);
    buttons->addWidget(exportButton);
    buttons->addStretch();
    auto layout = new QVBoxLayout(this);
    layout->addLayout(buttons);
    layout->addWidget(list, 1);

    connect(lookUpButton, &QPushButton::clicked, this,
            [this] { this->track.isRunning() ? this->track.stop() : this->track.start(); });
    connect(exportButton, &QPushButton::clicked, this, [this] {
        const QString file = fillText(
            u"%s(%s)_%s"_s, {LoadText(1311), name, Clock::now().toLocalTime().toString(u"yyyyMMdd"_s)});
        ExportListToExcel(*list, this->app.settings.ExportExcel, file, u"LockData"_s);
    });
    connect(&track, &TrackAddresses::cleared, list, &LogList::clear);
    connect(&track, &TrackAddresses::added, this, &CLockAlarmDetail::fill);
    connect(&track, &TrackAddresses::found, this, &CLockAlarmDetail::showAddresses);
    connect(&track, &TrackAddresses::runningChanged, this, &CLockAlarmDetail::updateButtons);
    connect(&track, &TrackAddresses::arrivingChanged, this, &CLockAlarmDetail::updateButtons);
    ReloadTexts();
}

void CLockAlarmDetail::ReloadTexts()
{
    setWindowTitle(LoadText(1311));
    exportButton->setText(LoadText(1317));
    // SetHeadings empties the list, so fill has to come after it and then starts again at row 0.
    list->SetHeadings(LoadText(1314));
    updateButtons();
    fill();
}

void CLockAlarmDetail::updateButtons()
{
    lookUpButton->setText(LoadText(track.isRunning() ? 1316 : 1315));
    exportButton->setEnabled(!track.isArriving());
}

/// A day has 86,400 positions: they are listed only for somebody who looks.
void CLockAlarmDetail::showEvent(QShowEvent* event)
{
    CCuDialog::showEvent(event);
    // Qt marks a widget visible before it sends this event, so fill passes its check and adds what
    // came while the dialog was hidden.
    fill();
}

void CLockAlarmDetail::fill()
{
    if (!isVisible())
        return;
    std::vector<LogLine> lines;
    // Starts at the first position not yet listed: with 100 rows and 130 positions it adds indexes
    // 100 to 129, numbered 101 to 130.
    for (size_t row = size_t(list->count()); row < track.positions().size(); ++row) {
        const TrackAddresses::Position& position = track.positions()[row];
        const QString place =
            position.isValid ? fillText(u"%.6f, %.6f"_s, {position.lng, position.lat}) : QString();
        lines.push_back(
            {{QString::number(row + 1), PlatformTime::format(PlatformTime::fromMicroseconds(position.time)),
              track.address(int(row)), place}});
    }
    list->add(std::move(lines));
}

void CLockAlarmDetail::showAddresses(int first, int last)
{
    // The list may hold fewer rows than were looked up; the others take their address in fill. For
    // an empty list the upper limit is -1 and nothing is done.
    for (int row = first; row <= std::min(last, list->count() - 1); ++row)
        list->setText(row, addressColumn, track.address(row));
}

/*
 * Runs one log query at a time for a derived page and shows what arrives. The query button starts
 * a query or, while one is being read, cancels it; the derived startQuery then hands its rows to
 * addLines batch by batch and reports the end through onEnded. The flag isReading, set in
 * showReading, decides what the button does and whether the list can be exported.
 */
#include "program/alarmlog/centre_log_page.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

// ReloadTexts is left to the derived constructor: it reaches the pure virtual stopQuery, which
// must not be called from here.
CentreLogPage::CentreLogPage(CDunmarrowApp& app, int mostDays)
    : app(app),
      span(new LogTimeSpan(LogTimeSpan::Calendar::Platform, mostDays, mostDays)),
      list(new LogList),
      content(new QVBoxLayout(this)),
      filters(new QHBoxLayout),
      queryButton(new QPushButton),
      exportButton(new QPushButton),
      status(new QLabel)
{
    Theme::setLook(queryButton, Theme::Look::MainButton);
    auto top = new QHBoxLayout;
    top->addWidget(span, 1);
    top->addWidget(exportButton);
    top->addWidget(queryButton);
    content->addLayout(top);
    content->addLayout(filters);
    content->addWidget(list, 1);
    content->addWidget(status);

    connect(queryButton, &QPushButton::clicked, this, &CentreLogPage::onQuery);
    connect(exportButton, &QPushButton::clicked, this, [this] {
        ExportListToExcel(*list, this->app.settings.ExportExcel, exportName(), LoadText(414));
    });
    connect(list, &LogList::placeClicked, this, &CentreLogPage::placeClicked);
}

void CentreLogPage::ReloadTexts()
{
    // Rows hold finished texts that cannot be translated afterwards, so they go, along with the
    // query that would add more.
    clearRows();
    span->ReloadTexts();
    exportButton->setText(LoadText(418));
    showReading(false);
}

void CentreLogPage::load()
{
    span->reset();
}

void CentreLogPage::discard()
{
    clearRows();
}

void CentreLogPage::clearRows()
{
    stopQuery();
    showReading(false);
    list->clear();
    list->setAsked(false);
    status->clear();
}

void CentreLogPage::onQuery()
{
    if (isReading) {
        stopQuery();
        // onEnded sets the note for a finished search, so setAsked(false) has to follow it.
        onEnded(true); // what came is what the operator wants
        list->setAsked(false);
        return;
    }
    clearRows();
    // The span is settled before startQuery, which reads it; a false result leaves the button
    // offering a query again.
    span->endNow();
    showReading(startQuery());
    if (isReading)
        addLines({}); // says so before the platform answers
}

void CentreLogPage::addLines(std::vector<LogLine> lines)
{
    list->add(std::move(lines));
    tell(Theme::Look::Note, fillText(LoadText(1575), {list->count()}));
}

void CentreLogPage::onEnded(bool complete)
{
    showReading(false);
    list->setAsked(complete); // what is missing may well be there
    if (!complete)
        tell(Theme::Look::Error, fillText(LoadText(1569), {list->count()}));
    else
        tell(Theme::Look::Note, list->count() ? fillText(LoadText(433), {list->count()}) : QString());
}

void CentreLogPage::showReading(bool reading)
{
    isReading = reading;
    exportButton->setEnabled(!isReading); // a file would lack the rows still to come
    queryButton->setText(LoadText(reading ? 1131 : 417));
}

void CentreLogPage::tell(Theme::Look look, const QString& text)
{
    Theme::setLook(status, look);
    status->setText(text);
}

QString CentreLogPage::today()
{
    return Clock::now().toLocalTime().toString(u"yyyyMMdd"_s);
}

#pragma once

#include "program/alarmlog/log_list.h"
#include "program/state/dunmarrow_app.h"
#include "program/views/log_time_span.h"
#include "program/views/settings_page.h"

class QHBoxLayout;
class QLabel;
class QPushButton;
class QVBoxLayout;

/// What the pages of the centre's logs have in common: a time span, a query that can be cancelled, its rows
/// and their export. What a page lists comes and goes with the window.
class CentreLogPage : public SettingsPage
{
    Q_OBJECT

public:
    void load() override;
    void discard() override;
    void ReloadTexts() override;

signals:
    /// The operator chose a row that happened somewhere, with one click or two.
    void placeClicked(const LogPosition& place, bool twice);

protected:
    CentreLogPage(CDunmarrowApp& app, int mostDays);

    /// Begins to read. False when the operator has to choose something first, and was told so.
    virtual bool startQuery() = 0;
    virtual void stopQuery() = 0;
    /// Without its ending.
    virtual QString exportName() const = 0;

    /// More rows have come.
    void addLines(std::vector<LogLine> lines);
    void onEnded(bool complete);
    /// Ends the query and empties the list.
    void clearRows();
    /// The local date, as file names have it.
    static QString today();

    CDunmarrowApp& app;
    LogTimeSpan* span;
    LogList* list;
    QVBoxLayout* content; ///< from the top: the row of the time span, the row of filters, the list, the foot
    QHBoxLayout* filters;

private:
    void onQuery();
    void showReading(bool reading);
    void tell(Theme::Look look, const QString& text);

    QPushButton* queryButton;
    QPushButton* exportButton;
    QLabel* status;
    bool isReading = false;
};

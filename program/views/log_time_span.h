#pragma once

#include <QWidget>

class QDateEdit;
class QLabel;
class QTimeEdit;

/// From when to when rows of a log are wanted. Until the operator changes it, the span ends now, whenever it
/// is shown. When one date would make it too long, or end it before it begins, the other one follows: by the
/// longest span, or to the same day where that is more than a month.
class LogTimeSpan : public QWidget
{
    Q_OBJECT

public:
    enum class Calendar
    {
        Platform, ///< the operator picks the platform's dates and times
        Local     ///< dates of this machine: whole days
    };
    /// A span that nobody changed began so many days ago.
    LogTimeSpan(Calendar calendar, int mostDays, int daysBefore);

    /// For each query: a span that nobody changed ends now.
    void endNow();
    /// Forgets what the operator chose.
    void reset();
    /// Until the operator changes it, the span has whole days.
    void setWholeDays();
    QDateTime start() const;
    /// The last second that belongs to it.
    QDateTime end() const;
    void ReloadTexts();

signals:
    void changed();

protected:
    void showEvent(QShowEvent* event) override;

private:
    QDateTime moment(const QDateEdit* date, const QTimeEdit* time) const;
    void follow(const QDateEdit* changed);

    const Calendar calendar;
    const int mostDays;
    const int daysBefore;
    bool hasWholeDays;
    bool isChosen = false;     ///< by the operator
    bool isTimeChosen = false; ///< not only a date
    QLabel* fromLabel;
    QDateEdit* fromDate;
    QTimeEdit* fromTime;
    QLabel* toLabel;
    QDateEdit* toDate;
    QTimeEdit* toTime;
};

#pragma once

#include <QWidget>

class QDateEdit;
class QLabel;
class QTimeEdit;

/// From when to when rows of a log are wanted. When one date would make the span too long, or end it before
/// it begins, the other one follows.
class LogTimeSpan : public QWidget
{
    Q_OBJECT

public:
    enum class Calendar
    {
        Platform, ///< the operator picks the platform's dates and times
        Local     ///< dates of this machine: whole days
    };
    /// At first the span ends now and began so many days ago.
    LogTimeSpan(Calendar calendar, int mostDays, int daysBefore);

    /// Back to the span that ends now.
    void reset();
    void setTimes(const QTime& from, const QTime& to);
    QDateTime start() const;
    /// The last second that belongs to it.
    QDateTime end() const;
    void ReloadTexts();

signals:
    void changed();

private:
    QDateTime moment(const QDateEdit* date, const QTimeEdit* time) const;
    void follow(const QDateEdit* changed);

    const Calendar calendar;
    const int mostDays;
    const int daysBefore;
    QLabel* fromLabel;
    QDateEdit* fromDate;
    QTimeEdit* fromTime;
    QLabel* toLabel;
    QDateEdit* toDate;
    QTimeEdit* toTime;
};

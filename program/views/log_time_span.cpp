#include "program/views/log_time_span.h"

#include <QDateEdit>
#include <QHBoxLayout>
#include <QLabel>
#include <QSignalBlocker>

#include "program/controls/texts.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int platformOffset = 8 * 3600; ///< seconds

template <typename Field>
Field* makeField(const QString& format)
{
    auto field = new Field;
    field->setDisplayFormat(format);
    field->setKeyboardTracking(false); // a year is not done with its first digit
    return field;
}
} // namespace

LogTimeSpan::LogTimeSpan(Calendar calendar, int mostDays, int daysBefore)
    : calendar(calendar),
      mostDays(mostDays),
      daysBefore(daysBefore),
      fromLabel(new QLabel),
      fromDate(makeField<QDateEdit>(u"yyyy-MM-dd"_s)),
      fromTime(makeField<QTimeEdit>(u"HH:mm:ss"_s)),
      toLabel(new QLabel),
      toDate(makeField<QDateEdit>(u"yyyy-MM-dd"_s)),
      toTime(makeField<QTimeEdit>(u"HH:mm:ss"_s))
{
    auto layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget* widget :
         std::initializer_list<QWidget*>{fromLabel, fromDate, fromTime, toLabel, toDate, toTime})
        layout->addWidget(widget);
    layout->addStretch();
    for (QDateEdit* date : {fromDate, toDate}) {
        date->setCalendarPopup(true);
        connect(date, &QDateEdit::dateChanged, this, [this, date] { follow(date); });
    }
    for (QTimeEdit* time : {fromTime, toTime}) {
        time->setVisible(calendar == Calendar::Platform);
        connect(time, &QTimeEdit::timeChanged, this, &LogTimeSpan::changed);
    }
    reset();
    ReloadTexts();
}

void LogTimeSpan::ReloadTexts()
{
    fromLabel->setText(LoadText(398));
    toLabel->setText(LoadText(399));
}

void LogTimeSpan::reset()
{
    const QDateTime now = calendar == Calendar::Platform ? Clock::now().toOffsetFromUtc(platformOffset)
                                                         : Clock::now().toLocalTime();
    {
        const QSignalBlocker from(fromDate), to(toDate);
        fromDate->setDate(now.date().addDays(-daysBefore));
        toDate->setDate(now.date());
    }
    fromTime->setTime(now.time());
    toTime->setTime(now.time());
    emit changed();
}

void LogTimeSpan::setTimes(const QTime& from, const QTime& to)
{
    fromTime->setTime(from);
    toTime->setTime(to);
}

void LogTimeSpan::follow(const QDateEdit* date)
{
    const qint64 days = fromDate->date().daysTo(toDate->date());
    if (days < 0 || days > mostDays) {
        QDateEdit* other = date == fromDate ? toDate : fromDate;
        const QSignalBlocker blocker(other);
        other->setDate(date->date().addDays(date == fromDate ? mostDays : -mostDays));
    }
    emit changed();
}

QDateTime LogTimeSpan::moment(const QDateEdit* date, const QTimeEdit* time) const
{
    return calendar == Calendar::Platform
               ? QDateTime(date->date(), time->time(), Qt::OffsetFromUTC, platformOffset)
               : QDateTime(date->date(), date == fromDate ? QTime(0, 0) : QTime(23, 59, 59));
}

QDateTime LogTimeSpan::start() const
{
    return moment(fromDate, fromTime);
}

QDateTime LogTimeSpan::end() const
{
    return moment(toDate, toTime);
}

#include "program/views/log_time_span.h"

#include <QCalendarWidget>
#include <QHBoxLayout>
#include <QLabel>
#include <QSignalBlocker>

#include "program/controls/texts.h"
#include "program/controls/time_field.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int platformOffset = 8 * 3600; ///< seconds

template <typename Field>
Field* makeField(const QString& format)
{
    auto field = new TimeField<Field>(format);
    field->setKeyboardTracking(false); // a year is not done with its first digit
    return field;
}
} // namespace

LogTimeSpan::LogTimeSpan(Calendar calendar, int mostDays, int daysBefore)
    : calendar(calendar),
      mostDays(mostDays),
      daysBefore(daysBefore),
      hasWholeDays(calendar == Calendar::Local),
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
        connect(time, &QTimeEdit::timeChanged, this, [this] {
            isChosen = isTimeChosen = true;
            emit changed();
        });
    }
    reset();
    ReloadTexts();
}

void LogTimeSpan::ReloadTexts()
{
    fromLabel->setText(LoadText(398));
    toLabel->setText(LoadText(399));
    constexpr quint32 language = 2790;
    for (const QDateEdit* date : {fromDate, toDate})
        date->calendarWidget()->setLocale(QLocale(LoadText(language)));
}

void LogTimeSpan::reset()
{
    isChosen = isTimeChosen = false;
    endNow();
}

void LogTimeSpan::setWholeDays()
{
    hasWholeDays = true;
    reset();
}

void LogTimeSpan::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    endNow();
}

void LogTimeSpan::endNow()
{
    if (isChosen)
        return;
    const QDateTime now = calendar == Calendar::Platform ? Clock::now().toOffsetFromUtc(platformOffset)
                                                         : Clock::now().toLocalTime();
    const std::pair before(start(), end());
    {
        const QSignalBlocker blockers[] = {QSignalBlocker(fromDate), QSignalBlocker(fromTime),
                                           QSignalBlocker(toDate), QSignalBlocker(toTime)};
        fromDate->setDate(now.date().addDays(-daysBefore));
        fromTime->setTime(hasWholeDays ? QTime(0, 0) : now.time());
        toDate->setDate(now.date());
        toTime->setTime(hasWholeDays ? QTime(23, 59, 59) : now.time());
    }
    if (before != std::pair(start(), end()))
        emit changed();
}

void LogTimeSpan::follow(const QDateEdit* date)
{
    isChosen = true;
    const qint64 days = fromDate->date().daysTo(toDate->date());
    if (days < 0 || days > mostDays) {
        constexpr int month = 31;
        const int reach = mostDays > month ? 0 : mostDays; // nobody waits for a year that they didn't ask for
        QDateEdit* other = date == fromDate ? toDate : fromDate;
        const QSignalBlocker blocker(other);
        other->setDate(date->date().addDays(date == fromDate ? reach : -reach));
    }
    if (!isTimeChosen && start() == end()) { // a single day is meant
        const QSignalBlocker blockers[] = {QSignalBlocker(fromTime), QSignalBlocker(toTime)};
        fromTime->setTime({0, 0});
        toTime->setTime({23, 59, 59});
    }
    emit changed();
}

QDateTime LogTimeSpan::moment(const QDateEdit* date, const QTimeEdit* time) const
{
    return calendar == Calendar::Platform
               ? QDateTime(date->date(), time->time(), Qt::OffsetFromUTC, platformOffset)
               : QDateTime(date->date(), time->time());
}

QDateTime LogTimeSpan::start() const
{
    return moment(fromDate, fromTime);
}

QDateTime LogTimeSpan::end() const
{
    return moment(toDate, toTime);
}

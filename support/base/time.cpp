#include "support/base/time.h"

#include <atomic>

using namespace Qt::StringLiterals;

namespace {
using std::chrono::milliseconds;

std::atomic<qint64> ahead{0};
constexpr auto platformOffset = 8 * 3600;
const QString platformFormat = u"yyyy-MM-dd HH:mm:ss"_s;
} // namespace

QDateTime Clock::now()
{
    return QDateTime::currentDateTimeUtc().addMSecs(ahead);
}

milliseconds Clock::steady()
{
    const auto real = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration_cast<milliseconds>(real) + milliseconds(ahead);
}

milliseconds Clock::nap(milliseconds remaining)
{
    constexpr milliseconds shortest{2};
    return ahead == 0 ? remaining : std::min(remaining, shortest);
}

void Clock::advance(milliseconds step)
{
    ahead += step.count();
}

QDateTime PlatformTime::fromUtc(const QDateTime& moment)
{
    return moment.toOffsetFromUtc(platformOffset);
}

QDateTime PlatformTime::parse(const QString& text)
{
    // Date and time by themselves: together they would be a time of the operator's zone, which skips an hour
    // in spring.
    const QStringList parts = text.trimmed().split(u' ');
    if (parts.size() != 2)
        return {};
    const QDate date = QDate::fromString(parts[0], u"yyyy-MM-dd"_s);
    const QTime time = QTime::fromString(parts[1], u"HH:mm:ss"_s);
    if (!date.isValid() || !time.isValid())
        return {};
    return QDateTime(date, time, Qt::OffsetFromUTC, platformOffset);
}

QString PlatformTime::format(const QDateTime& moment)
{
    return fromUtc(moment).toString(platformFormat);
}

QDateTime PlatformTime::fromMicroseconds(qint64 microseconds)
{
    return QDateTime::fromMSecsSinceEpoch(microseconds / 1000, Qt::OffsetFromUTC, platformOffset);
}

qint64 PlatformTime::toMicroseconds(const QDateTime& moment)
{
    return moment.toMSecsSinceEpoch() * 1000;
}

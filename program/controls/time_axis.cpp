#include "program/controls/time_axis.h"

#include <map>

#include "program/controls/platform_day.h"

void TimeAxis::setDays(QDate first, QDate last)
{
    begin = left = PlatformDay::at(first).toMSecsSinceEpoch();
    end = PlatformDay::at(std::max(first, last).addDays(1)).toMSecsSinceEpoch();
    zoomLevel = 0;
}

void TimeAxis::setWidth(int pixels)
{
    width = std::max(pixels, 1);
}

qint64 TimeAxis::tick() const
{
    return minutes[size_t(zoomLevel)] * 60'000;
}

int TimeAxis::x(const QDateTime& time) const
{
    // Far moments would not fit a number of pixels.
    const qint64 offset = std::clamp(time.toMSecsSinceEpoch() - left, -inView(), 2 * inView());
    return int(offset * width / inView());
}

QDateTime TimeAxis::time(int x) const
{
    return PlatformTime::fromMicroseconds((left + x * inView() / width) * 1000);
}

bool TimeAxis::shows(const QDateTime& time) const
{
    const int place = x(time);
    return place >= 0 && place < width;
}

std::vector<QDateTime> TimeAxis::ticks() const
{
    std::vector<QDateTime> marks;
    const qint64 first = begin + (left - begin + tick() - 1) / tick() * tick();
    for (qint64 mark = first; mark <= left + inView(); mark += tick())
        marks.push_back(PlatformTime::fromMicroseconds(mark * 1000));
    return marks;
}

void TimeAxis::zoom(bool in, const QDateTime& kept)
{
    if (!mayZoom(in))
        return;
    const qint64 before = inView(), offset = kept.toMSecsSinceEpoch() - left;
    zoomLevel += in ? 1 : -1;
    scroll(offset - offset * inView() / before);
}

QDateTime TimeAxis::keptByButtons(const std::optional<QDateTime>& playing) const
{
    return playing && shows(*playing) ? *playing : time(0);
}

void TimeAxis::scroll(qint64 milliseconds)
{
    left = std::clamp(left + milliseconds, begin, std::max(begin, end - inView()));
}

void TimeAxis::scrollPixels(int pixels)
{
    scroll(pixels * inView() / width);
}

void TimeAxis::scrollTo(const QDateTime& time)
{
    scroll(time.toMSecsSinceEpoch() - left);
}

bool TimeAxis::scrollByKey(int key)
{
    constexpr qint64 day = 24 * 3'600'000, always = 100'000 * day;
    // The arrows move the contents, the other keys what is in view.
    const std::map<int, qint64> steps{{Qt::Key_Left, tick()},  {Qt::Key_Right, -tick()},
                                      {Qt::Key_PageUp, -day},  {Qt::Key_PageDown, day},
                                      {Qt::Key_Home, -always}, {Qt::Key_End, always}};
    const auto step = steps.find(key);
    if (step != steps.end())
        scroll(step->second);
    return step != steps.end();
}

#include "program/live/zoom_area.h"

#include <algorithm>

void ZoomArea::setSize(QSize next)
{
    if (next == size || next.isEmpty())
        return;
    if (!size.isEmpty())
        offset = {next.width() * offset.x() / size.width(), next.height() * offset.y() / size.height()};
    dragStart = offset;
    size = next;
}

void ZoomArea::setPercent(int next)
{
    constexpr int smallest = 10, largest = 99;
    share = std::clamp(next, smallest, largest);
}

void ZoomArea::drag(QPoint way)
{
    if (share == 100)
        return;
    const auto moved = [this](int start, int distance, int length) {
        return std::clamp(int(start + distance * 100.0 / (100 - share)), -length / 2, length / 2);
    };
    offset = {moved(dragStart.x(), way.x(), size.width()), moved(dragStart.y(), way.y(), size.height())};
}

QRect ZoomArea::rect() const
{
    const int x = size.width() / 2 + offset.x(), y = size.height() / 2 + offset.y();
    const int right = (size.width() / 2 - offset.x()) * share / 100 + x;
    const int bottom = (size.height() / 2 - offset.y()) * share / 100 + y;
    return {QPoint(x * (100 - share) / 100, y * (100 - share) / 100), QPoint(right - 1, bottom - 1)};
}

QMargins ZoomArea::margins(QSize picture) const
{
    if (size.isEmpty() || share == 100)
        return {};
    const QRect area = rect();
    const double width = size.width(), height = size.height();
    return {int(area.left() / width * picture.width()), int(area.top() / height * picture.height()),
            int((1 - (area.right() + 1) / width) * picture.width()),
            int((1 - (area.bottom() + 1) / height) * picture.height())};
}

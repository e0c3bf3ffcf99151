#include "program/playback/picture_time_line.h"

#include <QMouseEvent>
#include <QPainter>

#include "program/controls/theme.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int titleWidth = 95, rightMargin = 10;
} // namespace

CPicTimerPlayBack::CPicTimerPlayBack(const PicturePages& pages) : pages(pages)
{
    setFixedHeight(30);
    setMouseTracking(true);
}

void CPicTimerPlayBack::SetTitle(const QString& text)
{
    title = text;
    update();
}

void CPicTimerPlayBack::SetReady(int page)
{
    ready.insert(page);
    update();
}

void CPicTimerPlayBack::ClearReady()
{
    ready.clear();
    hoveredPage = -1;
    update();
}

void CPicTimerPlayBack::SetHovered(int page)
{
    hoveredPage = page;
    update();
}

int CPicTimerPlayBack::x(QTime time) const
{
    constexpr int day = 24 * 3'600'000;
    return titleWidth + int(qint64(width() - titleWidth - rightMargin) * time.msecsSinceStartOfDay() / day);
}

QRect CPicTimerPlayBack::bar(int page) const
{
    const int left = x(pages.page(page).front().time);
    return {left, 0, std::max(x(pages.end(page)) - left - 1, 1), height()};
}

int CPicTimerPlayBack::pageAt(QPoint point) const
{
    for (int page = 0; page < pages.count(); ++page) {
        if (ready.contains(page) && bar(page).contains(point))
            return page;
    }
    return -1;
}

void CPicTimerPlayBack::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QFont font = painter.font();
    font.setPixelSize(11);
    painter.setFont(font);
    painter.fillRect(rect(), QColor(Theme::well));
    painter.fillRect(0, 0, titleWidth - 15, height(), QColor(Theme::bar));
    for (int page = 0; page < pages.count(); ++page) {
        const Theme::Colour colour = !ready.contains(page)      ? Theme::ground
                                     : page == pages.selected() ? Theme::accent
                                     : page == hoveredPage      ? Theme::fieldLineHover
                                     : pages.isShown(page)      ? Theme::fieldLine
                                                                : Theme::button;
        painter.fillRect(bar(page), QColor(colour));
    }

    painter.setPen(QColor(Theme::secondText));
    const QRect titleRoom(8, 0, titleWidth - 15 - 12, height());
    painter.drawText(titleRoom, Qt::AlignVCenter | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(title, Qt::ElideRight, titleRoom.width()));
    painter.setPen(QColor(Theme::strongText));
    const int labelWidth = painter.fontMetrics().horizontalAdvance(u"00:00"_s) + 2;
    for (int hour = 0; hour <= 24; ++hour) {
        const int place = hour == 24 ? width() - rightMargin : x(QTime(hour, 0));
        painter.drawLine(place, 0, place, hour % 2 ? 2 : 5);
        if (hour % 2)
            continue;
        QRect label(place - labelWidth / 2, 6, labelWidth, height() - 8);
        label.moveRight(std::min(label.right(), width() - 2));
        painter.drawText(label, Qt::AlignCenter, QTime(hour % 24, 0).toString(u"HH:mm"_s));
    }
}

void CPicTimerPlayBack::mousePressEvent(QMouseEvent* event)
{
    const int page = pageAt(event->position().toPoint());
    if (event->button() == Qt::LeftButton && page >= 0)
        emit picked(page);
}

void CPicTimerPlayBack::mouseMoveEvent(QMouseEvent* event)
{
    if (const int page = pageAt(event->position().toPoint()); page != hoveredPage) {
        SetHovered(page);
        emit hovered(page);
    }
}

void CPicTimerPlayBack::leaveEvent(QEvent*)
{
    SetHovered(-1);
    emit hovered(-1);
}

#include "program/controls/calendar.h"

#include <QMouseEvent>
#include <QPainter>

#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int columns = 7, cells = 42;
constexpr int columnWidth = 29, rowHeight = 20, titleHeight = 24, weekdaysHeight = 18;
constexpr int sideMargin = 3;
constexpr int monthWidth = 50, yearWidth = 56, buttonWidth = 18;

QDate firstOfMonth(QDate day)
{
    return {day.year(), day.month(), 1};
}
} // namespace

CNewCalendarWnd::CNewCalendarWnd(QWidget* parent) : QWidget(parent)
{
    setMouseTracking(true);
    setFixedSize(columns * columnWidth + 2 * sideMargin,
                 titleHeight + weekdaysHeight + cells / columns * rowHeight + sideMargin);
    const auto addTurn = [this](const QString& image, int x, int months) {
        auto button = new CPngButton(this);
        button->SetPngImage(image);
        button->move(x, 3);
        connect(button, &CPngButton::clicked, this, [this, months] { turn(months); });
        turns.emplace_back(button, months);
    };
    addTurn(u"Left_Arrow.png"_s, 4, -1);
    addTurn(u"Right_Arrow.png"_s, 4 + buttonWidth + monthWidth, 1);
    addTurn(u"Left_Arrow.png"_s, width() - 4 - 2 * buttonWidth - yearWidth, -12);
    addTurn(u"Right_Arrow.png"_s, width() - 4 - buttonWidth, 12);
    anchor = rangeEnd = PlatformDay::today();
    shown = firstOfMonth(anchor);
    updateButtons();
}

void CNewCalendarWnd::ReloadTexts()
{
    update();
}

// --- What is shown and chosen ---

void CNewCalendarWnd::SetSelectedDate(QDate day)
{
    showMonth(day);
    select(day, day);
}

/// A month that is shown already keeps its marks.
void CNewCalendarWnd::showMonth(QDate day)
{
    if (firstOfMonth(day) == shown)
        return;
    shown = firstOfMonth(day);
    marks.clear();
    updateButtons();
    emit monthChanged();
}

void CNewCalendarWnd::turn(int months)
{
    SetSelectedDate(std::min(shown.addMonths(months), firstOfMonth(PlatformDay::today())));
}

void CNewCalendarWnd::select(QDate first, QDate last)
{
    update();
    if (first == anchor && last == rangeEnd)
        return;
    anchor = first;
    rangeEnd = last;
    emit selectionChanged();
}

void CNewCalendarWnd::updateButtons()
{
    const QDate today = PlatformDay::today();
    for (const auto& [button, months] : turns)
        button->setEnabled(months < 0 ||
                           (months == 1 ? shown < firstOfMonth(today) : shown.year() < today.year()));
    update();
}

void CNewCalendarWnd::SetDayMark(QDate day)
{
    marks.insert(day);
    update();
}

void CNewCalendarWnd::ClearDayMarks()
{
    marks.clear();
    update();
}

// --- The mouse ---

/// A Sunday.
QDate CNewCalendarWnd::firstCell() const
{
    return shown.addDays(-(shown.dayOfWeek() % 7));
}

QRect CNewCalendarWnd::cell(int number) const
{
    return {sideMargin + number % columns * columnWidth,
            titleHeight + weekdaysHeight + number / columns * rowHeight, columnWidth, rowHeight};
}

QDate CNewCalendarWnd::dayAt(QPoint point) const
{
    for (int number = 0; number < cells; ++number) {
        if (cell(number).contains(point))
            return firstCell().addDays(number);
    }
    return {};
}

void CNewCalendarWnd::mousePressEvent(QMouseEvent* event)
{
    const QDate day = dayAt(event->position().toPoint());
    if (event->button() != Qt::LeftButton || !day.isValid() || firstOfMonth(day) > PlatformDay::today())
        return;
    isPicking = firstOfMonth(day) == shown;
    SetSelectedDate(day);
}

void CNewCalendarWnd::mouseMoveEvent(QMouseEvent* event)
{
    hovered = dayAt(event->position().toPoint());
    updateButtons(); // a month may have begun since
    if (!isPicking || !hovered.isValid() || firstOfMonth(hovered) != shown)
        return;
    const qint64 way = std::clamp<qint64>(anchor.daysTo(hovered), 1 - longest, longest - 1);
    select(anchor, anchor.addDays(way));
}

void CNewCalendarWnd::mouseReleaseEvent(QMouseEvent*)
{
    isPicking = false;
}

void CNewCalendarWnd::leaveEvent(QEvent*)
{
    hovered = {};
    update();
}

// --- Painting ---

void CNewCalendarWnd::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QFont font = painter.font();
    font.setPixelSize(12);
    painter.setFont(font);
    painter.fillRect(rect(), QColor(Theme::well));
    painter.fillRect(0, 0, width(), titleHeight, QColor(Theme::bar));

    painter.setPen(QColor(Theme::text));
    const auto between = [](const CPngButton* left, const CPngButton* right) {
        return QRect(left->geometry().right(), 0, right->x() - left->geometry().right(), titleHeight);
    };
    constexpr quint32 january = 1079, sunday = 1091, year = 1098;
    painter.drawText(between(turns[0].first, turns[1].first), Qt::AlignCenter,
                     LoadText(january + quint32(shown.month()) - 1));
    painter.drawText(between(turns[2].first, turns[3].first), Qt::AlignCenter,
                     fillText(LoadText(year), {shown.year()}));
    painter.setPen(QColor(Theme::secondText));
    for (int column = 0; column < columns; ++column)
        painter.drawText(cell(column).translated(0, -weekdaysHeight), Qt::AlignCenter,
                         LoadText(sunday + quint32(column)));

    static const QPixmap record = LoadSkinImage(u"Record.png"_s);
    for (int number = 0; number < cells; ++number) {
        const QDate day = firstCell().addDays(number);
        const QRect place = cell(number).adjusted(1, 1, -1, -1);
        const bool isShown = firstOfMonth(day) == shown;
        const bool isSelected = isShown && day >= firstDay() && day <= lastDay();
        if (isSelected || day == hovered)
            painter.fillRect(place, QColor(isSelected ? Theme::selection : Theme::pane));
        painter.setPen(QColor(isSelected ? Theme::strongText : isShown ? Theme::text : Theme::disabled));
        painter.drawText(place, Qt::AlignCenter, QString::number(day.day()));
        if (marks.contains(day)) {
            const QSize size = record.deviceIndependentSize().toSize();
            painter.drawPixmap(place.right() - size.width(), place.bottom() - size.height(), record);
        }
    }
}

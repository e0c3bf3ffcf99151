/*
 * Draws a page of devices as lanes, each with its number, area and name at the left and its
 * stretches with and without a fix along a time axis. The rows, the current page and the axis
 * decide what is shown; when the page or the axis changes, refreshAll asks the samples function
 * anew for each lane and keeps the answers in segments, from which paintEvent draws without
 * asking. Mouse and wheel select a lane, turn pages, and zoom or scroll the axis.
 */
#include "program/controls/gps_time_line.h"

#include <QMouseEvent>
#include <QPainter>

#include "program/controls/platform_day.h"
#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int columnWidths[] = {54, 96, 80}; ///< the first with a dot, too
constexpr int namesWidth = 54 + 96 + 80, axisLeft = namesWidth + 15, rightMargin = 15, headHeight = 30;

/// For the words of a column that begins at x.
QRect cellRect(int x, int column, int top, int height)
{
    constexpr int margin = 4;
    return {x + margin, top, columnWidths[column] - 2 * margin, height};
}
} // namespace

CGpsInfoTimeCtrl::CGpsInfoTimeCtrl(GetSamples samples, QWidget* parent)
    : QWidget(parent), samples(std::move(samples))
{
    setMouseTracking(true);
    const QDate today = PlatformDay::today();
    axis.setDays(today, today);
}

QColor CGpsInfoTimeCtrl::StateColor(State state)
{
    switch (state) {
    case State::NotAnalysed:
        return Theme::secondText;
    case State::Failed:
        return Theme::alarmIcon;
    case State::HasPositions:
        return Theme::onLine;
    case State::NothingRecorded:
        return Theme::warning;
    }
    return {};
}

QColor CGpsInfoTimeCtrl::FixColor(bool isValid)
{
    return isValid ? Theme::onLine : Theme::alarmIcon;
}

// --- Contents ---

void CGpsInfoTimeCtrl::SetTimeRange(QDate first, QDate last)
{
    const int level = axis.level();
    axis.setDays(first, last);
    // If setting the days has lowered the zoom level, it is raised again step by step to what it
    // was.
    while (axis.level() < level)
        axis.zoom(true, 0);
    refreshAll();
}

void CGpsInfoTimeCtrl::SetRows(std::vector<GpsDeviceRow> newRows)
{
    rows = std::move(newRows);
    currentPage = 0;
    refreshAll();
    emit pageChanged();
}

void CGpsInfoTimeCtrl::SetDeviceState(const DeviceId& device, State state)
{
    const auto row =
        std::ranges::find(rows, device.device(), [](const GpsDeviceRow& its) { return its.device.device(); });
    if (row == rows.end())
        return;
    row->state = state;
    // Negative for rows of earlier pages, RowsPerPage or more for later ones; those are not
    // fetched now, as turning to their page does it. With 10 rows a page, row 23 on page 2, both
    // counted from 0, is lane 3.
    const auto lane = row - rows.begin() - currentPage * RowsPerPage;
    if (lane >= 0 && lane < RowsPerPage)
        refresh(int(lane));
    update();
}

std::array<int, 4> CGpsInfoTimeCtrl::GetStateCounts() const
{
    // The states serve as indices, so their values must stay within 0 to 3; one more state needs a
    // larger array and a color in StateColor.
    std::array<int, 4> counts{};
    for (const GpsDeviceRow& row : rows)
        ++counts[size_t(row.state)];
    return counts;
}

int CGpsInfoTimeCtrl::pageCount() const
{
    // Rounds up: with 10 rows a page, 21 rows make 3 pages, 20 make 2 and none makes 0.
    return (int(rows.size()) + RowsPerPage - 1) / RowsPerPage;
}

void CGpsInfoTimeCtrl::SetPage(int page)
{
    if (page < 0 || page >= pageCount() || page == currentPage)
        return;
    currentPage = page;
    refreshAll();
    emit pageChanged();
}

const CGpsInfoTimeCtrl::GpsDeviceRow* CGpsInfoTimeCtrl::rowAt(int lane) const
{
    const size_t row = size_t(currentPage * RowsPerPage + lane);
    return row < rows.size() ? &rows[row] : nullptr;
}

void CGpsInfoTimeCtrl::refresh(int lane)
{
    const GpsDeviceRow* row = rowAt(lane);
    // Lanes past the last row are emptied too, else a short last page would show stretches of the
    // page before.
    if (!row || row->state != State::HasPositions) {
        segments[size_t(lane)].clear();
        return;
    }
    // The axis has no width left when the widget is narrower than the names; 1 keeps the division
    // below from failing.
    const int width = std::max(1, axisRect().width());
    const qint64 pixel = axis.tick() * TimeAxis::Ticks * 1000 / width;
    segments[size_t(lane)] = samples(row->device, PlatformTime::toMicroseconds(axis.time(0)),
                                     PlatformTime::toMicroseconds(axis.time(width)), pixel);
}

void CGpsInfoTimeCtrl::refreshAll()
{
    for (int lane = 0; lane < RowsPerPage; ++lane)
        refresh(lane);
    update();
}

// --- Painting ---

QRect CGpsInfoTimeCtrl::axisRect() const
{
    return {axisLeft, headHeight, width() - axisLeft - rightMargin, height() - headHeight - 1};
}

QRect CGpsInfoTimeCtrl::laneRect(int lane) const
{
    // The division drops the remainder: 405 pixels for 10 lanes make 40 each, and 5 stay unused at
    // the bottom.
    const int laneHeight = (height() - headHeight - 1) / RowsPerPage;
    return {0, headHeight + lane * laneHeight, width(), laneHeight};
}

void CGpsInfoTimeCtrl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QFont font = painter.font();
    font.setPixelSize(12);
    painter.setFont(font);
    painter.fillRect(rect(), QColor(Theme::well));
    if (selectedLane >= 0)
        painter.fillRect(laneRect(selectedLane), QColor(Theme::selection));
    for (int lane = 0; lane < RowsPerPage; ++lane) {
        drawNames(painter, lane);
        drawSegments(painter, lane);
        painter.fillRect(0, laneRect(lane).bottom() + 1, width(), 1, QColor(Theme::edge));
    }
    for (int column = 0, x = 0; column < 3; ++column) {
        x += columnWidths[column];
        painter.fillRect(x, headHeight, 1, height(), QColor(Theme::edge));
    }
    // Comes last because its tick marks reach into the lanes and must lie over what was filled
    // there.
    drawHead(painter);
}

void CGpsInfoTimeCtrl::drawHead(QPainter& painter) const
{
    painter.fillRect(0, 0, width(), headHeight, QColor(Theme::bar));
    painter.setPen(QColor(Theme::text));
    constexpr quint32 titles[] = {388, 1354, 1355};
    for (int column = 0, x = 0; column < 3; ++column) {
        const QRect place = cellRect(x, column, 0, headHeight);
        painter.drawText(
            place, columnAlignment(column == 0),
            painter.fontMetrics().elidedText(LoadText(titles[column]), Qt::ElideRight, place.width()));
        x += columnWidths[column];
    }

    const QRect area = axisRect();
    painter.setPen(QColor(Theme::secondText));
    for (const QDateTime& tick : axis.ticks()) {
        const int x = area.left() + axis.x(tick);
        // One more mark than lanes: the last stands at the lower edge of the bottom lane.
        for (int lane = 0; lane <= RowsPerPage; ++lane)
            painter.fillRect(x, laneRect(lane).top() - 2, 1, 2, QColor(Theme::secondText));
        painter.drawText(QRect(x - 20, 15, 40, 13), Qt::AlignCenter, tick.time().toString(u"HH:mm"_s));
    }
    const int middle = area.width() / 2;
    painter.setPen(QColor(Theme::text));
    painter.drawText(QRect(area.left() + middle - 50, 0, 100, 15), Qt::AlignCenter,
                     axis.time(middle).toString(u"yyyy-MM-dd"_s));
    if (!hovered)
        return;
    const QString moment = axis.time(*hovered).toString(u"MM-dd HH:mm:ss"_s);
    const int half = painter.fontMetrics().horizontalAdvance(moment) / 2 + 6;
    // Keeps the label inside at the right: in a widget 800 wide with half = 50, its centre stops
    // at 750. At the left it may reach over the names.
    const int x = std::min(area.left() + *hovered, width() - half);
    const QRect place(x - half, 13, 2 * half, 16);
    painter.fillRect(place, QColor(Theme::selection));
    painter.setPen(QColor(Theme::strongText));
    painter.drawText(place, Qt::AlignCenter, moment);
}

void CGpsInfoTimeCtrl::drawNames(QPainter& painter, int lane) const
{
    constexpr int lowest = 14;
    const GpsDeviceRow* row = rowAt(lane);
    const QRect place = laneRect(lane);
    if (!row || place.height() < lowest)
        return;
    painter.setPen(QColor(Theme::text));
    // The number runs on over the pages: with 10 rows a page, lane 2 of page 1 is 13.
    const QString texts[] = {QString::number(currentPage * RowsPerPage + lane + 1), row->area, row->name};
    for (int column = 0, x = 0; column < 3; ++column) {
        const QRect cell = cellRect(x, column, place.top(), place.height());
        painter.drawText(cell, columnAlignment(column == 0) | Qt::TextSingleLine,
                         painter.fontMetrics().elidedText(texts[column], Qt::ElideRight, cell.width()));
        x += columnWidths[column];
    }
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(StateColor(row->state));
    painter.drawEllipse(QPointF(8, place.center().y() + 0.5), 4, 4);
    painter.restore();
}

/// The shortest stretch is one pixel wide. One with a fix never covers the end of one without.
void CGpsInfoTimeCtrl::drawSegments(QPainter& painter, int lane) const
{
    const QRect area = axisRect();
    const int middle = laneRect(lane).center().y();
    int end = 0;
    bool wasValid = true;
    for (const GpsSegment& segment : segments[size_t(lane)]) {
        int from = axis.x(PlatformTime::fromMicroseconds(segment.start));
        const int to = axis.x(PlatformTime::fromMicroseconds(segment.end));
        // Needs the stretches in order of time. One without a fix from 10 to 10 fills pixel 10; if
        // the next, with a fix, also starts at 10, it moves to 11, or it would paint over that
        // single pixel.
        if (from == end && segment.isValid && !wasValid)
            ++from;
        end = to;
        wasValid = segment.isValid;
        const int left = std::max(from, 0), right = std::min(std::max(to, from + 1), area.width());
        if (left < right)
            painter.fillRect(area.left() + left, middle - 3, right - left, 6, FixColor(segment.isValid));
    }
}

// --- The operator ---

void CGpsInfoTimeCtrl::resizeEvent(QResizeEvent*)
{
    // A new width changes the time per pixel, so the stretches are fetched again.
    axis.setWidth(axisRect().width());
    refreshAll();
}

void CGpsInfoTimeCtrl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const QPoint point = event->position().toPoint();
    selectedLane = -1;
    for (int lane = 0; lane < RowsPerPage; ++lane) {
        if (laneRect(lane).contains(point))
            selectedLane = lane;
    }
    // At level 0 neither dragging nor the wheel moves the axis.
    if (axis.level() > 0)
        draggedFrom = point.x();
    update();
}

void CGpsInfoTimeCtrl::mouseMoveEvent(QMouseEvent* event)
{
    const int x = event->position().toPoint().x();
    const QRect area = axisRect();
    hovered = x >= area.left() && x <= area.right() ? std::optional(x - area.left()) : std::nullopt;
    if (!(event->buttons() & Qt::LeftButton))
        endDrag(); // another window may have taken the release
    if (draggedFrom) {
        setCursor(Qt::ClosedHandCursor);
        // The picture follows the pointer: going from 300 to 305 scrolls by -5, towards earlier
        // times. Each step counts from the last position, not from where the drag began.
        axis.scrollPixels(*draggedFrom - x);
        draggedFrom = x;
        refreshAll();
    }
    update();
}

void CGpsInfoTimeCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        endDrag();
}

void CGpsInfoTimeCtrl::endDrag()
{
    if (draggedFrom)
        unsetCursor();
    draggedFrom.reset();
}

/// The moment that was clicked comes into the middle.
void CGpsInfoTimeCtrl::mouseDoubleClickEvent(QMouseEvent* event)
{
    // The left button zooms in, the right one out; when mayZoom refuses, nothing moves.
    const bool in = event->button() == Qt::LeftButton;
    if ((!in && event->button() != Qt::RightButton) || !axis.mayZoom(in))
        return;
    const int x = event->position().toPoint().x() - axisLeft;
    axis.zoom(in, x);
    // On an axis 800 wide, a click at 600 scrolls by 200, which takes the moment to 400, the
    // middle. This relies on zoom() leaving the moment under x where it was.
    axis.scrollPixels(x - axisRect().width() / 2);
    refreshAll();
}

void CGpsInfoTimeCtrl::wheelEvent(QWheelEvent* event)
{
    const int notches = wheel.add(*event);
    if (notches == 0)
        return;
    // The inner max matters without rows: pageCount() - 1 would be -1, and std::clamp needs an
    // upper bound not below the lower. Positive notches go to earlier pages.
    if (event->position().x() <= axisLeft)
        return SetPage(std::clamp(currentPage - notches, 0, std::max(pageCount() - 1, 0)));
    if (axis.level() == 0)
        return;
    // One notch moves by the whole span of the axis, a positive one to earlier times.
    axis.scroll(-notches * axis.tick() * TimeAxis::Ticks);
    refreshAll();
}

void CGpsInfoTimeCtrl::leaveEvent(QEvent*)
{
    hovered.reset();
    update();
}

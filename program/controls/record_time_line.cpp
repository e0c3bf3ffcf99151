#include "program/controls/record_time_line.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int namesWidth = 90, hoursHeight = 28, rightMargin = 18;
constexpr int highestRow = 24;
constexpr int noHover = -1;
} // namespace

CRecordTimeCtrl::CRecordTimeCtrl(QWidget* parent)
    : QWidget(parent), zoomIn(new CPngButton(this)), zoomOut(new CPngButton(this))
{
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    zoomIn->SetPngImage(u"TimeLine_In.png"_s);
    zoomOut->SetPngImage(u"TimeLine_Out.png"_s);
    zoomIn->move(8, 5);
    zoomOut->move(30, 5);
    connect(zoomIn, &CPngButton::clicked, this, [this] { zoom(1, axis.keptByButtons(followedTime())); });
    connect(zoomOut, &CPngButton::clicked, this, [this] { zoom(-1, axis.keptByButtons(followedTime())); });
    const QDate today = PlatformDay::today();
    SetTimeRange(today, today);
    ReloadTexts();
}

void CRecordTimeCtrl::ReloadTexts()
{
    zoomIn->setToolTip(LoadText(288));
    zoomOut->setToolTip(LoadText(289));
}

// --- Contents ---

void CRecordTimeCtrl::SetRowCount(int count)
{
    rows.assign(size_t(count), {});
    update();
}

void CRecordTimeCtrl::SetRowName(int row, const QString& name)
{
    rows.at(size_t(row)).name = name;
    update();
}

void CRecordTimeCtrl::SetRecordTypeColor(int type, const QColor& colour)
{
    colours[type] = colour;
    update();
}

void CRecordTimeCtrl::SetTimeRange(QDate first, QDate last)
{
    axis.setDays(first, last);
    follows = true;
    showZoom();
}

void CRecordTimeCtrl::SetSegments(int row, std::vector<RecordFileInfo> segments)
{
    rows.at(size_t(row)).segments = std::move(segments);
    update();
}

void CRecordTimeCtrl::ClearSegments()
{
    for (Row& row : rows)
        row.segments.clear();
    update();
}

int CRecordTimeCtrl::GetSegmentCount(int row) const
{
    return int(rows.at(size_t(row)).segments.size());
}

void CRecordTimeCtrl::SetRowTime(int row, const std::optional<QDateTime>& time)
{
    rows.at(size_t(row)).position = time;
    const bool isFollowed = follows && !isDragged && row == (syncMode ? 0 : selected);
    if (time && isFollowed && !axis.shows(*time))
        axis.scrollTo(*time);
    update();
}

void CRecordTimeCtrl::SetSyncMode(bool on)
{
    syncMode = on;
    update();
}

void CRecordTimeCtrl::SelectRow(int row)
{
    selected = row;
    update();
}

// --- Places ---

QRect CRecordTimeCtrl::axisRect() const
{
    return rect().adjusted(namesWidth, hoursHeight, -rightMargin, 0);
}

QRect CRecordTimeCtrl::rowRect(int row) const
{
    const QRect area = axisRect();
    const int count = int(rows.size()), room = std::min(area.height(), highestRow * count);
    const int top = area.top() + room * row / count;
    return {area.left(), top, area.width(), area.top() + room * (row + 1) / count - top};
}

int CRecordTimeCtrl::rowAt(QPoint point) const
{
    for (int row = 0; row < int(rows.size()); ++row) {
        const QRect place = rowRect(row);
        if (point.y() >= place.top() && point.y() <= place.bottom())
            return row;
    }
    return -1;
}

void CRecordTimeCtrl::resizeEvent(QResizeEvent*)
{
    axis.setWidth(axisRect().width());
}

std::optional<QDateTime> CRecordTimeCtrl::followedTime() const
{
    const size_t row = syncMode ? 0 : size_t(selected);
    return row < rows.size() ? rows[row].position : std::nullopt;
}

void CRecordTimeCtrl::zoom(int levels, const QDateTime& kept)
{
    for (; levels != 0; levels -= levels > 0 ? 1 : -1)
        axis.zoom(levels > 0, kept);
    if (const auto time = followedTime(); time && !axis.shows(*time))
        follows = false;
    showZoom();
}

void CRecordTimeCtrl::showZoom()
{
    zoomIn->setEnabled(axis.mayZoom(true));
    zoomOut->setEnabled(axis.mayZoom(false));
    update();
}

// --- Painting ---

void CRecordTimeCtrl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QFont font = painter.font();
    font.setPixelSize(11);
    painter.setFont(font);
    painter.fillRect(rect(), QColor(Theme::well));
    painter.fillRect(0, 0, width(), hoursHeight, QColor(Theme::bar));
    for (int row = 0; row < int(rows.size()); ++row)
        drawRow(painter, row);
    drawHours(painter);
    if (syncMode && !rows.empty() && rows.front().position)
        drawMark(painter, *rows.front().position, axisRect());
}

void CRecordTimeCtrl::drawHours(QPainter& painter) const
{
    const QRect area = axisRect();
    constexpr int labelTop = 13, labelHeight = 12, gap = 6;
    const int labelWidth = painter.fontMetrics().horizontalAdvance(u"00:00"_s);
    int free = 0; // where the next label may begin
    for (const QDateTime& tick : axis.ticks()) {
        const int x = area.left() + axis.x(tick);
        painter.fillRect(x, area.top(), 1, area.height(), QColor(Theme::bar));
        painter.fillRect(x, area.top() - 3, 1, 3, QColor(Theme::secondText));
        if (x - labelWidth / 2 < free)
            continue;
        painter.setPen(QColor(Theme::secondText));
        painter.drawText(QRect(x - labelWidth, labelTop, 2 * labelWidth, labelHeight), Qt::AlignCenter,
                         tick.time().toString(u"HH:mm"_s));
        free = x + labelWidth / 2 + gap;
    }

    const auto write = [&](int x, const QString& text, Theme::Colour colour, Theme::Colour ground) {
        const int half = painter.fontMetrics().horizontalAdvance(text) / 2 + 6;
        x = std::clamp(x, area.left() + half, std::max(area.left() + half, width() - half));
        const QRect place(x - half, 0, 2 * half, labelTop);
        painter.fillRect(place, QColor(ground));
        painter.setPen(QColor(colour));
        painter.drawText(place, Qt::AlignCenter, text);
    };
    const int middle = area.width() / 2;
    write(area.left() + middle, axis.time(middle).toString(u"yyyy-MM-dd"_s), Theme::text, Theme::bar);
    if (hovered != noHover) {
        const QString moment = axis.time(hovered).toString(u"MM-dd HH:mm:ss"_s);
        write(area.left() + hovered, moment, Theme::strongText, Theme::selection);
    }
}

void CRecordTimeCtrl::drawRow(QPainter& painter, int number) const
{
    const Row& row = rows[size_t(number)];
    const QRect place = rowRect(number);
    const bool isSelected = number == selected;
    if (isSelected)
        painter.fillRect(0, place.top(), namesWidth, place.height(), QColor(Theme::selection));
    painter.setPen(QColor(isSelected ? Theme::strongText : Theme::secondText));
    const QRect name(8, place.top(), namesWidth - 12, place.height());
    painter.drawText(name, Qt::AlignVCenter | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(row.name, Qt::ElideRight, name.width()));

    const int bottom = place.top() + place.height();
    for (const RecordFileInfo& segment : row.segments) {
        if (segment.end <= axis.time(0) || segment.start >= axis.time(place.width()))
            continue;
        const int from = std::max(axis.x(segment.start), 0);
        const int to = std::min(std::max(axis.x(segment.end), from + 1), place.width());
        const auto colour = colours.find(segment.type);
        painter.fillRect(place.left() + from, place.top() + 2, to - from, place.height() - 3,
                         colour == colours.end() ? QColor(Theme::onLine) : colour->second);
    }
    painter.fillRect(0, bottom - 1, width(), 1, QColor(Theme::edge));
    if (row.position && !syncMode)
        drawMark(painter, *row.position, place);
}

void CRecordTimeCtrl::drawMark(QPainter& painter, const QDateTime& time, const QRect& place) const
{
    if (!axis.shows(time))
        return;
    const int x = place.left() + axis.x(time);
    painter.fillRect(x - 1, place.top(), 3, place.height(), QColor(Theme::video));
    painter.fillRect(x, place.top(), 1, place.height(), QColor(Theme::strongText));
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(Theme::strongText));
    const QPoint arrow[] = {{x - 4, place.top()}, {x + 5, place.top()}, {x, place.top() + 5}};
    painter.drawPolygon(arrow, 3);
}

// --- The operator ---

void CRecordTimeCtrl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    pressed = event->position().toPoint();
    draggedFrom = pressed->x();
    if (const int row = rowAt(*pressed); row >= 0 && row != selected) {
        SelectRow(row);
        emit rowSelected(row);
    }
}

void CRecordTimeCtrl::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint point = event->position().toPoint();
    const QRect area = axisRect();
    hovered = point.x() >= area.left() && point.x() <= area.right() ? point.x() - area.left() : noHover;
    if (!(event->buttons() & Qt::LeftButton)) { // another window may have taken the release
        pressed.reset();
        isDragged = false;
    }
    if (pressed && (point - *pressed).manhattanLength() >= QApplication::startDragDistance())
        isDragged = true;
    if (isDragged) {
        follows = false;
        axis.scrollPixels(std::exchange(draggedFrom, point.x()) - point.x());
    }
    update();
}

void CRecordTimeCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !pressed)
        return;
    const QPoint point = event->position().toPoint();
    const int row = rowAt(*std::exchange(pressed, std::nullopt));
    if (std::exchange(isDragged, false) || row != rowAt(point) || !axisRect().contains(point))
        return;
    if (!syncMode && (row < 0 || !GetSegmentCount(row))) // together, they have one mark from top to bottom
        return;
    follows = true;
    emit timeChosen(row, axis.time(point.x() - axisRect().left()));
}

void CRecordTimeCtrl::mouseDoubleClickEvent(QMouseEvent* event)
{
    const QPoint point = event->position().toPoint();
    if (point.y() < hoursHeight && point.x() >= axisRect().left())
        zoom(event->button() == Qt::LeftButton ? 1 : -1, axis.time(point.x() - axisRect().left()));
}

void CRecordTimeCtrl::wheelEvent(QWheelEvent* event)
{
    const int x = int(event->position().x()) - axisRect().left();
    if (const int notches = wheel.add(*event); x >= 0 && notches)
        zoom(notches, axis.time(x));
}

void CRecordTimeCtrl::leaveEvent(QEvent*)
{
    hovered = noHover;
    update();
}

void CRecordTimeCtrl::keyPressEvent(QKeyEvent* event)
{
    if (!axis.scrollByKey(event->key()))
        return QWidget::keyPressEvent(event);
    follows = false;
    update();
}

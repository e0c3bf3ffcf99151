#include "program/controls/velocity_curve.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QScrollBar>

#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int scaleWidth = 60, headHeight = 18, rightMargin = 35, footHeight = 15;
constexpr int highest = 200, fixedHeight = 210; ///< km/h, and pixels for them

/// A smooth line through all points.
QPainterPath smooth(const QPolygonF& line)
{
    QPainterPath path(line.first());
    for (qsizetype i = 0; i + 1 < line.size(); ++i) {
        const QPointF before = line[std::max<qsizetype>(i - 1, 0)], from = line[i], to = line[i + 1];
        const QPointF after = line[std::min(i + 2, line.size() - 1)];
        path.cubicTo(from + (to - before) / 6, to - (after - from) / 6, to);
    }
    return path;
}
} // namespace

CVelocityCurveCtrl::CVelocityCurveCtrl(QWidget* parent)
    : QWidget(parent),
      zoomIn(new CPngButton(this)),
      zoomOut(new CPngButton(this)),
      fixed(new CPngButton(this)),
      speeds(new QScrollBar(Qt::Vertical, this))
{
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    zoomIn->SetPngImage(u"TimeLine_In.png"_s);
    zoomOut->SetPngImage(u"TimeLine_Out.png"_s);
    fixed->SetPngImage(u"TimeLine_Fixed.png"_s);
    zoomIn->move(8, 0);
    zoomOut->move(30, 0);
    connect(zoomIn, &CPngButton::clicked, this, [this] { zoom(1, axis.keptByButtons(current)); });
    connect(zoomOut, &CPngButton::clicked, this, [this] { zoom(-1, axis.keptByButtons(current)); });
    connect(fixed, &CPngButton::clicked, this, [this] { SetFixedMode(!isFixed); });
    connect(speeds, &QScrollBar::valueChanged, this, qOverload<>(&QWidget::update));
    const QDate today = PlatformDay::today();
    SetTimeRange(today, today);
    SetFixedMode(true);
    ReloadTexts();
}

void CVelocityCurveCtrl::ReloadTexts()
{
    zoomIn->setToolTip(LoadText(288));
    zoomOut->setToolTip(LoadText(289));
    fixed->setToolTip(LoadText(290));
}

// --- Contents ---

void CVelocityCurveCtrl::SetInfo(const GIS_TRACK_SEGMENT& newColors)
{
    colors = newColors;
    update();
}

void CVelocityCurveCtrl::SetTimeRange(QDate first, QDate last)
{
    axis.setDays(first, last);
    follows = true;
    zoomIn->setEnabled(true);
    zoomOut->setEnabled(false);
    update();
}

void CVelocityCurveCtrl::AddPoints(const std::vector<PuGpsInfo_t>& positions)
{
    points.reserve(std::max(points.capacity(), points.size() + positions.size()));
    for (const PuGpsInfo_t& gps : positions) {
        auto place = points.end();
        if (!points.empty() && gps.time <= points.back().time)
            place = std::ranges::lower_bound(points, gps.time, {}, &Point::time);
        if (place == points.end() || place->time != gps.time)
            points.insert(place, {gps.time, gps.speed});
    }
    update();
}

void CVelocityCurveCtrl::ClearPoints()
{
    points.clear();
    current.reset();
    update();
}

void CVelocityCurveCtrl::SetCurrentTime(const std::optional<QDateTime>& time)
{
    if (draggedFrom)
        return;
    current = time;
    if (time && follows && !axis.shows(*time))
        axis.scrollTo(*time);
    update();
}

void CVelocityCurveCtrl::SetFixedMode(bool on)
{
    isFixed = on;
    fixed->SetSelected(on);
    placeScrollBar();
    update();
}

// --- Places ---

QRect CVelocityCurveCtrl::plot() const
{
    return rect().adjusted(scaleWidth, headHeight, -rightMargin, -footHeight);
}

void CVelocityCurveCtrl::resizeEvent(QResizeEvent*)
{
    axis.setWidth(plot().width());
    fixed->move(width() - 22, 0);
    placeScrollBar();
}

void CVelocityCurveCtrl::placeScrollBar()
{
    const QRect area = plot();
    speeds->setGeometry(width() - speeds->sizeHint().width() - 4, area.top(), speeds->sizeHint().width(),
                        area.height());
    const int hidden = std::max(0, fixedHeight - area.height());
    const int scrolled = speeds->maximum() - speeds->value(); // the low speeds are at the bottom
    speeds->setRange(0, hidden);
    speeds->setPageStep(std::max(1, area.height()));
    speeds->setSingleStep(10);
    speeds->setValue(hidden - scrolled);
    speeds->setVisible(isFixed && hidden > 0);
}

double CVelocityCurveCtrl::pixelsPerKm() const
{
    return isFixed ? 1 : std::max(1, plot().height()) / double(highest);
}

double CVelocityCurveCtrl::yOf(double speed) const
{
    const int scrolled = isFixed ? speeds->maximum() - speeds->value() : 0;
    return plot().top() + plot().height() + scrolled - speed * pixelsPerKm();
}

void CVelocityCurveCtrl::zoom(int levels, const QDateTime& kept)
{
    for (; levels != 0; levels -= levels > 0 ? 1 : -1)
        axis.zoom(levels > 0, kept);
    if (current && !axis.shows(*current))
        follows = false;
    zoomIn->setEnabled(axis.mayZoom(true));
    zoomOut->setEnabled(axis.mayZoom(false));
    update();
}

// --- Painting ---

void CVelocityCurveCtrl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QFont font = painter.font();
    font.setPixelSize(11);
    painter.setFont(font);
    painter.fillRect(rect(), QColor(Theme::bar));
    const QRect area = plot();
    if (area.isEmpty())
        return;
    painter.fillRect(area, QColor(Theme::well));
    drawScales(painter);
    painter.setClipRect(area);
    drawCurve(painter);
    drawCurrent(painter);
    painter.setClipping(false);
    painter.setPen(QColor(Theme::line));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(area.adjusted(-1, -1, 0, 0));
    drawLegend(painter);
    drawMouse(painter);
}

void CVelocityCurveCtrl::drawScales(QPainter& painter) const
{
    const QRect area = plot();
    const int textHeight = painter.fontMetrics().height();
    const QPen dashes(QColor(Theme::line), 1, Qt::DashLine);
    double free = area.bottom() + textHeight; // where the next label may end
    const auto mark = [&](int speed) {
        const double y = yOf(speed);
        if (y < area.top() || y > area.bottom() + 1)
            return;
        painter.setPen(dashes);
        painter.drawLine(QPointF(area.left(), y), QPointF(area.right(), y));
        if (y + textHeight / 2.0 > free)
            return;
        free = y - textHeight / 2.0;
        painter.setPen(QColor(Theme::secondText));
        painter.drawText(QRectF(0, y - textHeight / 2.0, scaleWidth - 4, textHeight),
                         Qt::AlignRight | Qt::AlignVCenter, u"%1 km/h"_s.arg(speed));
    };
    mark(colors.bands[0].from);
    for (size_t band = 0; band + 1 < colors.bands.size(); ++band)
        mark(colors.bands[band].to);

    int freeX = 0;
    for (const QDateTime& tick : axis.ticks()) {
        const int x = area.left() + axis.x(tick);
        if (x > area.right())
            break;
        painter.setPen(dashes);
        painter.drawLine(x, area.top(), x, area.bottom());
        const QRect place(x - 20, area.top() + 4, 40, textHeight);
        if (place.left() < std::max(freeX, area.left()) || place.right() > area.right())
            continue;
        painter.setPen(QColor(Theme::secondText));
        painter.drawText(place, Qt::AlignCenter, tick.time().toString(u"HH:mm"_s));
        freeX = place.right();
    }
    painter.setPen(QColor(Theme::text));
    const int middle = area.width() / 2;
    painter.drawText(QRect(area.left() + middle - 50, 0, 100, headHeight), Qt::AlignCenter,
                     axis.time(middle).toString(u"yyyy-MM-dd"_s));
}

/// Of many points in a pixel's width the first, the last, the lowest and the highest are enough.
std::vector<CVelocityCurveCtrl::Point> CVelocityCurveCtrl::pointsInView(bool& isReduced) const
{
    const qint64 left = PlatformTime::toMicroseconds(axis.time(0));
    const qint64 pixel = std::max<qint64>(1, axis.tick() * TimeAxis::Ticks * 1000 / plot().width());
    const auto first = std::ranges::lower_bound(points, left, {}, &Point::time);
    const auto last = std::ranges::lower_bound(points, left + pixel * plot().width(), {}, &Point::time);
    const auto begin = first == points.begin() ? first : first - 1;
    const auto end = last == points.end() ? last : last + 1;
    constexpr size_t most = 4;
    isReduced = size_t(end - begin) > most * size_t(plot().width());
    if (!isReduced)
        return {begin, end};
    std::vector<Point> kept;
    for (auto point = begin; point != end;) {
        const qint64 column = point->time / pixel;
        auto low = point, high = point, next = point;
        for (; next != end && next->time / pixel == column; ++next) {
            if (next->speed < low->speed)
                low = next;
            if (next->speed > high->speed)
                high = next;
        }
        kept.push_back(*point);
        kept.push_back(*std::min(low, high));
        kept.push_back(*std::max(low, high));
        kept.push_back(*(next - 1));
        point = next;
    }
    return kept;
}

void CVelocityCurveCtrl::drawCurve(QPainter& painter) const
{
    if (points.size() < 2)
        return;
    bool isReduced = false;
    const qint64 left = PlatformTime::toMicroseconds(axis.time(0));
    const double pixels = plot().width() / (double(axis.tick()) * TimeAxis::Ticks * 1000);
    QPolygonF line;
    QRgb color = 0;
    const auto draw = [&] {
        painter.setPen(QPen(QColor(color), 1.5));
        if (colors.bySpeed || isReduced)
            painter.drawPolyline(line);
        else
            painter.drawPath(smooth(line));
    };
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    for (const Point& point : pointsInView(isReduced)) {
        const QRgb its = SpeedColor(colors, point.speed);
        if (!line.isEmpty() && its != color) {
            draw();
            line = {line.last()};
        }
        color = its;
        line << QPointF(plot().left() + double(point.time - left) * pixels, yOf(point.speed) + 0.5);
    }
    if (!line.isEmpty())
        draw();
    painter.setRenderHint(QPainter::Antialiasing, false);
}

void CVelocityCurveCtrl::drawCurrent(QPainter& painter) const
{
    if (!current || !axis.shows(*current))
        return;
    const int x = plot().left() + axis.x(*current);
    painter.fillRect(x, plot().top(), 1, plot().height(), QColor(Theme::strongText));
    const auto next =
        std::ranges::upper_bound(points, PlatformTime::toMicroseconds(*current) + 999'999, {}, &Point::time);
    if (next == points.begin())
        return;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(Theme::strongText), 1.5));
    painter.setBrush(QColor(SpeedColor(colors, (next - 1)->speed)));
    painter.drawEllipse(QPointF(x + 0.5, yOf((next - 1)->speed)), 4, 4);
    painter.setRenderHint(QPainter::Antialiasing, false);
}

void CVelocityCurveCtrl::drawLegend(QPainter& painter) const
{
    if (!colors.bySpeed)
        return;
    constexpr int barWidth = 30, barHeight = 4, gap = 10;
    int right = plot().right() - 4;
    painter.setPen(QColor(Theme::text));
    for (size_t band = colors.bands.size() - 1; band-- > 0;) {
        const GIS_TRACK_SEGMENT::Band& its = colors.bands[band];
        if (!its.enabled)
            continue;
        const QString text = u"%1-%2 km/h"_s.arg(its.from).arg(its.to);
        const int left = right - painter.fontMetrics().horizontalAdvance(text);
        painter.drawText(QRect(left, height() - footHeight, right - left + 1, footHeight),
                         Qt::AlignCenter | Qt::TextDontClip, text);
        painter.fillRect(left - 3 - barWidth, height() - (footHeight + barHeight) / 2, barWidth, barHeight,
                         QColor(its.color));
        right = left - 3 - barWidth - gap;
    }
}

/// Which moment and which speed the mouse points to.
void CVelocityCurveCtrl::drawMouse(QPainter& painter) const
{
    if (!mouse)
        return;
    const QRect area = plot();
    const auto write = [&](const QRect& place, const QString& text) {
        painter.fillRect(place, QColor(Theme::selection));
        painter.setPen(QColor(Theme::strongText));
        painter.drawText(place, Qt::AlignCenter | Qt::TextDontClip, text);
    };
    const QString moment = axis.time(mouse->x() - area.left()).toString(u"MM-dd HH:mm:ss"_s);
    const int half = painter.fontMetrics().horizontalAdvance(moment) / 2 + 6;
    write({std::min(mouse->x(), width() - half) - half, 1, 2 * half, headHeight - 3}, moment);
    if (!area.contains(*mouse))
        return;
    painter.setPen(QColor(Theme::offLine));
    painter.drawLine(area.left(), mouse->y(), area.right(), mouse->y());
    painter.drawLine(mouse->x(), area.top(), mouse->x(), area.bottom());
    const double speed = (yOf(0) - mouse->y()) / pixelsPerKm();
    write({0, mouse->y() - 7, scaleWidth - 1, 14}, QString::number(speed, 'f', 1));
}

// --- The operator ---

void CVelocityCurveCtrl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !plot().contains(event->position().toPoint()))
        return;
    follows = false;
    draggedFrom = event->position().toPoint().x();
}

void CVelocityCurveCtrl::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint point = event->position().toPoint();
    const QRect area = plot();
    const bool isAbove = point.x() >= area.left() && point.x() <= area.right();
    mouse = isAbove ? std::optional(point) : std::nullopt;
    if (!(event->buttons() & Qt::LeftButton))
        draggedFrom.reset(); // another window may have taken the release
    if (draggedFrom)
        axis.scrollPixels(std::exchange(*draggedFrom, point.x()) - point.x());
    else if (!area.contains(point))
        follows = true;
    update();
}

void CVelocityCurveCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        draggedFrom.reset();
}

void CVelocityCurveCtrl::mouseDoubleClickEvent(QMouseEvent* event)
{
    const QPoint point = event->position().toPoint();
    if (point.y() < headHeight && point.x() >= plot().left() && point.x() <= plot().right())
        zoom(event->button() == Qt::LeftButton ? 1 : -1, axis.time(point.x() - plot().left()));
}

void CVelocityCurveCtrl::wheelEvent(QWheelEvent* event)
{
    const int x = int(event->position().x()) - plot().left();
    if (const int notches = wheel.add(*event); x >= 0 && notches)
        zoom(notches, axis.time(x));
}

void CVelocityCurveCtrl::leaveEvent(QEvent*)
{
    mouse.reset();
    follows = follows || !draggedFrom;
    update();
}

void CVelocityCurveCtrl::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down) {
        const bool isUp = event->key() == Qt::Key_Up;
        return speeds->triggerAction(isUp ? QScrollBar::SliderPageStepSub : QScrollBar::SliderPageStepAdd);
    }
    if (!axis.scrollByKey(event->key()))
        return QWidget::keyPressEvent(event);
    follows = false;
    update();
}

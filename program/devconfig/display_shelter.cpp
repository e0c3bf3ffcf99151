#include "program/devconfig/display_shelter.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>

namespace {
/// Covers count in this picture, whatever size the camera's has.
constexpr QSize space(704, 576);
} // namespace

COverlayStatic::COverlayStatic(CDunmarrowApp& app) : MarkedPicture(app)
{
    setCursor(Qt::CrossCursor);
}

void COverlayStatic::setAreas(const Areas& areas)
{
    all = areas;
    selected = {};
    start.reset();
    band = {};
    update();
}

void COverlayStatic::removeSelected()
{
    for (size_t i = 0; i < all.size(); ++i) {
        if (std::exchange(selected[i], false))
            all[i] = {};
    }
    update();
}

QRect COverlayStatic::placeOf(const CoverArea& area, const QRect& picture)
{
    // A device may tell any numbers.
    const auto along = [](qint64 value, int length, int whole) {
        return int(std::clamp<qint64>(value, 0, whole)) * length / whole;
    };
    const auto x = [&](qint64 value) {
        return picture.left() + along(value, picture.width(), space.width());
    };
    const auto y = [&](qint64 value) {
        return picture.top() + along(value, picture.height(), space.height());
    };
    return {QPoint(x(area.x), y(area.y)),
            QPoint(x(qint64(area.x) + area.w) - 1, y(qint64(area.y) + area.h) - 1)};
}

/// In the place of the first that is not in use.
void COverlayStatic::add(const QRect& place)
{
    const auto free = std::ranges::find_if(all, &CoverArea::isFree);
    const QRect whole = picture();
    const QRect inside = place & whole;
    if (free == all.end() || inside.isEmpty())
        return;
    const auto x = [&whole](int value) { return (value - whole.left()) * space.width() / whole.width(); };
    const auto y = [&whole](int value) { return (value - whole.top()) * space.height() / whole.height(); };
    const int left = x(inside.left()), top = y(inside.top());
    *free = {1, left, top, x(inside.right() + 1) - left, y(inside.bottom() + 1) - top};
}

void COverlayStatic::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const QPoint point = event->position().toPoint();
    for (size_t i = 0; i < all.size(); ++i) {
        if (!all[i].isFree() && placeOf(all[i], picture()).contains(point))
            selected[i] = !selected[i];
    }
    const bool isFull = std::ranges::none_of(all, &CoverArea::isFree);
    start = isFull || !picture().contains(point) ? std::nullopt : std::optional(point);
    band = {};
    update();
}

void COverlayStatic::mouseMoveEvent(QMouseEvent* event)
{
    if (!start || !(event->buttons() & Qt::LeftButton))
        return;
    const QPoint point = event->position().toPoint();
    const QPoint first(std::min(start->x(), point.x()), std::min(start->y(), point.y()));
    const QPoint last(std::max(start->x(), point.x()), std::max(start->y(), point.y()));
    band = QRect(first, last) & picture();
    update();
}

void COverlayStatic::mouseReleaseEvent(QMouseEvent* event)
{
    constexpr int least = 3;
    if (event->button() != Qt::LeftButton)
        return;
    if (std::exchange(start, std::nullopt) && band.width() >= least && band.height() >= least)
        add(band);
    band = {};
    update();
}

void COverlayStatic::drawMarks(QPainter& painter, const QRect& picture)
{
    QColor fill(Theme::alarm);
    fill.setAlpha(100);
    for (size_t i = 0; i < all.size(); ++i) {
        if (all[i].isFree())
            continue;
        const QRect place = placeOf(all[i], picture);
        painter.fillRect(place, fill);
        if (selected[i]) {
            painter.setPen(QPen(QColor(Theme::accent), 2));
            painter.drawRect(place);
        }
    }
    if (!band.isEmpty())
        painter.fillRect(band, fill);
}

CDisplayShelter::CDisplayShelter(CDunmarrowApp& app)
    : CameraPage(app, 738, GetVideoCover, SetVideoCover), covers(new COverlayStatic(app))
{
    using Camera = VxPlat_SoleVideoCover_t;
    addItems(891, 880);
    form.addCheck(889, item(&Camera::VideoCoverSwitch));
    auto clear = new QPushButton;
    form.addBeside(clear);
    form.setTextOf(clear, 890);
    connect(clear, &QPushButton::clicked, covers, &COverlayStatic::removeSelected);
    form.addRow(0, covers);
    covers->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    static_cast<QBoxLayout*>(layout())->setStretchFactor(&form, 1);
    form.addValue([this] { covers->setAreas(shownItem().areas); },
                  [this] { shownItem().areas = covers->areas(); });
    copyToo(&Camera::areas);
    ReloadTexts();
}

/// Begins with the first camera each time.
bool CDisplayShelter::valuesRead()
{
    choice->setIndex(0);
    return CameraPage::valuesRead();
}

void CDisplayShelter::valuesShown()
{
    covers->showCamera(camera());
}

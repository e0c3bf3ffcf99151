#include "mappage/pin_layer.h"

#include <QPainter>

#include "mappage/car_state.h"

using namespace std::chrono_literals;

namespace {

/// Changes wait so long for others, to be shown together.
constexpr auto gathering = 40ms;
/// The window waits at most so long for them; the rest follows after a pause.
constexpr auto drawingTime = 4ms;
constexpr auto breath = 4ms;
/// When one by one would take more rounds than this, all are drawn at once: thousands that lie over each
/// other would be drawn again and again.
constexpr size_t mostRounds = 250;

/// Icons and plates reach at most so far from their position, at 96 DPI.
constexpr int reach = NamePlate::widest / 2 + 1;
constexpr int pinShift = 6;    // pins lie that far left of their point
constexpr int ringRadius = 19; ///< around a vehicle that is followed, at 96 DPI

/// Those as urgent lie with their plates above all others.
constexpr int chosen = ChosenUrgency, alarmed = ChosenUrgency + 1;

constexpr int cellSize = 128;

/// The picture reaches so many pixels beyond each edge of the window.
constexpr int margin = 128;
constexpr QMargins margins(margin, margin, margin, margin);

std::pair<int, int> cellAt(const QPoint& point)
{
    const auto cell = [](int pixel) { return int(std::floor(double(pixel) / cellSize)); };
    return {cell(point.x()), cell(point.y())};
}

QPoint originOf(const MapPlace& place)
{
    return {qRound(place.originX), qRound(place.originY)};
}

} // namespace

PinLayer::PinLayer(CGeoMap& map) : map(map)
{
    changeTimer.setSingleShot(true);
    changeTimer.callOnTimeout([this] { showChanges(); });
}

void PinLayer::change(const DeviceId& vehicle, const std::optional<PinLook>& look)
{
    const auto [entry, isNew] = pins.try_emplace(vehicle);
    Pin& pin = entry->second;
    pin.vehicle = vehicle;
    pin.wanted = look;
    if (!std::exchange(pin.changed, true))
        changes.push_back(vehicle);
    if (!changeTimer.isActive())
        changeTimer.start(gathering);
}

void PinLayer::Clear()
{
    changes.clear();
    plated.reset();
    cells.clear();
    pins.clear();
    picture = {};
    map.FreshDynamic();
}

// Changes

void PinLayer::showChanges()
{
    map.GetHost()->UseResolution();
    const bool isFirst = picture.isNull();
    followMap();
    QRegion touched = drawChanges();
    if (isFirst)
        touched = picture.rect();
    if (!changes.empty())
        changeTimer.start(breath);

    // Many small parts take longer than the whole.
    constexpr int many = 16;
    if (touched.rectCount() > many)
        touched = touched.boundingRect();
    for (const QRect& part : touched)
        map.FreshDynamic(part.translated(corner()));
}

/// Draws what there is time for and returns the parts of the picture that have changed.
QRegion PinLayer::drawChanges()
{
    if (picture.isNull())
        return {};
    const auto hasTime = [end = std::chrono::steady_clock::now() + drawingTime] {
        return std::chrono::steady_clock::now() < end;
    };
    if (plated) { // first all plates, then the picture
        while (*plated < changes.size() && hasTime())
            makePlate(pins.at(changes[(*plated)++]));
        if (*plated < changes.size())
            return {};
        plated.reset();
        drawAll();
        return picture.rect();
    }

    QRegion touched;
    size_t drawn = 0;
    for (QPainter painter(&picture); !changes.empty() && hasTime(); ++drawn) {
        touched += apply(pins.at(changes.front()), painter);
        changes.pop_front();
    }
    if (changes.size() / (drawn + 1) < mostRounds)
        return touched;
    drawAll();
    if (!changes.empty())
        plated = 0;
    return picture.rect();
}

/// Returns the part of the picture that has changed.
QRect PinLayer::apply(Pin& pin, QPainter& painter)
{
    if (looksAsWanted(pin)) {
        pin.look = pin.wanted;
        pin.changed = false;
        drawn(pin.vehicle);
        return {};
    }
    QRect before, after;
    if (pin.look) {
        std::erase(cells[cellAt(pin.at)], &pin);
        if (isNear(pin))
            before = extent(pin).translated(origin) & picture.rect();
    }
    if (!pin.wanted) {
        pins.erase(pin.vehicle);
    } else {
        takeOver(pin);
        if (isNear(pin))
            after = extent(pin).translated(origin) & picture.rect();
    }
    if (before.intersects(after)) {
        draw(painter, before | after);
    } else {
        draw(painter, before);
        draw(painter, after);
    }
    return before | after;
}

/// Many vehicles stand, or move by less than a pixel.
bool PinLayer::looksAsWanted(const Pin& pin) const
{
    if (!pin.look || !pin.wanted || pin.at != pixelOf(*pin.wanted))
        return false;
    PinLook now = *pin.look;
    now.place = pin.wanted->place;
    now.time = pin.wanted->time;
    return now == *pin.wanted && !lacksPlate(pin);
}

bool PinLayer::lacksPlate(const Pin& pin) const
{
    return pin.plate.image.isNull() && isNear(pin);
}

void PinLayer::makePlate(Pin& pin)
{
    if (!pin.look || !lacksPlate(pin))
        return;
    pin.plate = NamePlate(pin.look->label, pin.look->labelColor);
    pin.extent = {};
}

/// Gives a pin the look that is wanted.
void PinLayer::takeOver(Pin& pin)
{
    if (!pin.look || pin.look->label != pin.wanted->label || pin.look->labelColor != pin.wanted->labelColor)
        pin.plate = {};
    pin.look = pin.wanted;
    pin.changed = false;
    pin.at = pixelOf(*pin.look);
    pin.extent = {};
    cells[cellAt(pin.at)].push_back(&pin);
    drawn(pin.vehicle);
}

std::optional<qint64> PinLayer::GetDrawnTime(const DeviceId& vehicle) const
{
    const auto found = pins.find(vehicle);
    return found != pins.end() && found->second.look ? std::optional(found->second.look->time) : std::nullopt;
}

/// Seen from the pixel of the map's origin.
QPoint PinLayer::pixelOf(const PinLook& look) const
{
    return {qRound(look.place.x * place.scaleX), qRound(-look.place.y * place.scaleY)};
}

/// Whether a pin may reach into the picture.
bool PinLayer::isNear(const Pin& pin) const
{
    const int far = qRound(reach * ScreenZoom());
    return picture.rect().adjusted(-far, -far, far, far).contains(pin.at + origin);
}

// The picture

/// Brings the picture to where the map is.
void PinLayer::followMap()
{
    const MapPlace now = map.GetPlace();
    const bool scaled = !place.SameScale(now);
    place = now;
    if (scaled || picture.size() != map.GetClientBound().marginsAdded(margins).size())
        return drawAll();
    if (QRect(corner(), picture.size()).contains(map.GetClientBound()))
        return;

    // The window has come to the edge: back to the middle.
    const QPoint step = corner() + QPoint(margin, margin);
    if (std::abs(step.x()) >= picture.width() || std::abs(step.y()) >= picture.height())
        return drawAll(); // thousands may be there whose plates are still to be made
    origin += step;
    QRegion uncovered;
    picture.scroll(step.x(), step.y(), picture.rect(), &uncovered);
    QPainter painter(&picture);
    for (const QRect& part : uncovered)
        draw(painter, part);
}

/// Where the picture lies in the window.
QPoint PinLayer::corner() const
{
    return originOf(place) - origin;
}

void PinLayer::drawAll()
{
    origin = originOf(place) + QPoint(margin, margin);
    picture = QPixmap(map.GetClientBound().marginsAdded(margins).size());
    if (picture.isNull())
        return;
    picture.fill(Qt::transparent);
    const bool otherScreen = std::exchange(zoom, ScreenZoom()) != ScreenZoom();
    if (otherScreen)
        icons.clear();
    changes.clear();
    cells.clear();
    std::erase_if(pins, [](const auto& entry) { return !entry.second.wanted; });
    for (auto& [vehicle, pin] : pins) {
        if (otherScreen)
            pin.plate = {};
        takeOver(pin);
        if (lacksPlate(pin)) {
            // Thousands take a second or more: they follow in their turn, as changes do.
            pin.changed = true;
            changes.push_back(vehicle);
        }
    }
    if (plated)
        plated = 0;
    if (!changes.empty())
        changeTimer.start(breath);
    QPainter painter(&picture);
    draw(painter, picture.rect());
}

void PinLayer::draw(QPainter& painter, const QRect& area)
{
    if (area.isEmpty())
        return;
    std::vector<Pin*> touched = pinsAround(area.translated(-origin));
    std::erase_if(touched, [&](Pin* pin) { return !extent(*pin).translated(origin).intersects(area); });
    std::ranges::sort(touched, {},
                      [](const Pin* pin) { return std::pair(pin->look->urgency, pin->vehicle); });

    painter.setClipRect(area);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.fillRect(area, Qt::transparent);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    auto first = touched.begin();
    for (const int above : {chosen, alarmed, std::numeric_limits<int>::max()}) {
        const auto end = std::find_if(first, touched.end(),
                                      [above](const Pin* pin) { return pin->look->urgency >= above; });
        draw(painter, std::span(first, end));
        first = end;
    }
}

void PinLayer::draw(QPainter& painter, std::span<Pin* const> shown)
{
    for (const Pin* pin : shown) {
        if (pin->look->followed) {
            const double width = 3 * ScreenZoom(), radius = ringRadius * ScreenZoom() - width / 2;
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(QPen(QColor(0x0499D3), width));
            painter.drawEllipse(QPointF(pin->at + origin), radius, radius);
        }
        painter.drawImage(iconCorner(*pin) + origin, icon(pin->look->icon).image);
    }
    for (const Pin* pin : shown)
        painter.drawImage(pin->at + pin->plate.corner + origin, pin->plate.image);
}

/// Those that may reach into an area.
std::vector<PinLayer::Pin*> PinLayer::pinsAround(const QRect& area) const
{
    const int far = qRound(reach * ScreenZoom());
    const auto [left, top] = cellAt(area.topLeft() - QPoint(far, far));
    const auto [right, bottom] = cellAt(area.bottomRight() + QPoint(far, far));
    std::vector<Pin*> found;
    for (int column = left; column <= right; ++column) {
        const auto end = cells.upper_bound({column, bottom});
        for (auto cell = cells.lower_bound({column, top}); cell != end; ++cell)
            found.insert(found.end(), cell->second.begin(), cell->second.end());
    }
    return found;
}

const QRect& PinLayer::extent(Pin& pin)
{
    if (!pin.changed)
        makePlate(pin);
    if (pin.extent.isEmpty()) {
        pin.extent = QRect(iconCorner(pin), icon(pin.look->icon).image.size()) |
                     QRect(pin.at + pin.plate.corner, pin.plate.image.size());
        const int ring = pin.look->followed ? int(std::ceil(ringRadius * ScreenZoom())) + 1 : 0;
        pin.extent |= QRect(pin.at - QPoint(ring, ring), pin.at + QPoint(ring, ring));
    }
    return pin.extent;
}

QPoint PinLayer::iconCorner(const Pin& pin)
{
    return pin.at + QPoint(qRound(pinShift * ScreenZoom()), 0) + icon(pin.look->icon).corner;
}

/// Each one is drawn once.
const PointPicture& PinLayer::icon(uint32_t id)
{
    const auto found = icons.find(id);
    return found != icons.end() ? found->second : icons.emplace(id, id).first->second;
}

void PinLayer::Paint(QPainter& painter)
{
    if (pins.empty())
        return;
    const bool moved = !(place == map.GetPlace());
    followMap();
    if (moved) {
        // The whole window is painted anyway: changes need no painting of their own.
        drawChanges();
        if (changes.empty())
            changeTimer.stop();
    }
    painter.drawPixmap(corner(), picture);
}

std::vector<DeviceId> PinLayer::Near(const QPointF& pixel, double halfSide) const
{
    const QPointF place = pixel - originOf(map.GetPlace());
    std::vector<std::pair<double, DeviceId>> found;
    for (const Pin* pin : pinsAround(QRect(place.toPoint(), QSize(1, 1)))) {
        const QPointF apart = pin->at - place;
        if (std::abs(apart.x()) <= halfSide && std::abs(apart.y()) <= halfSide)
            found.emplace_back(QPointF::dotProduct(apart, apart), pin->vehicle);
    }
    std::ranges::sort(found);
    std::vector<DeviceId> vehicles;
    for (const auto& [distance, vehicle] : found)
        vehicles.push_back(vehicle);
    return vehicles;
}

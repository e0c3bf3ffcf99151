#include "mappage/gis_sorvan.h"

#include <array>

#include <QApplication>
#include <QMouseEvent>

#include "mappage/car_state.h"
#include "mappage/object_drawing.h"
#include "mappage/tamsel_app.h"
#include "support/geometry/sphere.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

/// The pin of the vehicle on a recorded track, which may be on the map as it is now, too.
static const DeviceId playedPin(u"played"_s);

/// Pixels around a position in which the mouse means what is there.
constexpr int popupReach = 16;
constexpr auto mouseRest = 300ms;

static PopupText carPopup(const CarPin& pin, bool played)
{
    const int addressMode = CTamselApp::GetInstance().GetOptions().addressMode;
    return CarPopup(pin, played, addressMode == GIS_LIB_OPTION::coordinatesOnly);
}

/// A red circle that grows and fades at a vehicle, until it is taken away.
class AlarmPulse : public CGeoAnimate
{
public:
    explicit AlarmPulse(const PointD& place) : CGeoAnimate(place, red, red, size, cycle)
    {
        SetShowTime(std::numeric_limits<int>::max());
    }
    void MoveTo(const PointD& place) { position = place; }

private:
    static constexpr QRgb red = 0xFFFF0000;
    static constexpr int size = 30, cycle = 20;
};

CGisSorvan::CGisSorvan(QWidget* parent) : CGeoSorvan(parent)
{
    qApp->installEventFilter(this);
    pins.drawn = [this](const DeviceId& vehicle) {
        if (vehicle == cars.tracked)
            FreshExtern(); // its way ends where it is drawn
    };
    popupTimer.setSingleShot(true);
    popupTimer.callOnTimeout(this, &CGisSorvan::findPopup);
    connect(this, &CGeoSorvan::viewChanged, this, &CGisSorvan::hidePopup);
    connect(&popup, &MapPopup::videoWanted, this, [this] { TellHost(events.videoWanted, popupCar); });
    connect(&player, &TrackPlayer::changed, this, &CGisSorvan::showPlayed);
    connect(&player, &TrackPlayer::arrived, this, &CGisSorvan::showArrived);
    connect(&player, &TrackPlayer::moved, this, &CGisSorvan::followPlayed);
    connect(&player, &TrackPlayer::ended, this,
            [this] { TellHost(events.trackEnded, player.GetVehicle().car.gps.PUID); });
}

CGisSorvan::~CGisSorvan() = default;

// Vehicles

void CGisSorvan::AddCar(const GIS_CAR_PIN& car, bool driftFilter, bool updateExisting)
{
    const DeviceId vehicle = car.gps.PUID.device();
    const CarPin* known = cars.Find(vehicle);
    const PointD before = known ? known->Place() : PointD();
    const CarPin* pin = cars.Add(car, driftFilter, updateExisting);
    if (!pin)
        return;
    if (vehicle == cars.tracked && pin->HasPlace())
        track.Append(pin->car.gps);
    carChanged(*pin);
    if (!pin->HasPlace())
        return;
    if (vehicle == cars.followed) {
        if (following.IsAtRest() && !IsInUse())
            following.CatchUp();
        follow(before, pin->Place());
    }
}

void CGisSorvan::SetCarState(const DeviceId& vehicle, int state, const QString& alarmText)
{
    if (const CarPin* pin = cars.SetState(vehicle, state, alarmText))
        carChanged(*pin);
}

bool CGisSorvan::SetCarVisible(const DeviceId& vehicle, bool visible)
{
    const CarPin* pin = cars.SetVisible(vehicle, visible);
    if (pin)
        carChanged(*pin);
    return pin != nullptr;
}

std::vector<DeviceId> CGisSorvan::GetCarsAt(const QPointF& pixel) const
{
    return pins.Near(pixel, popupReach * ScreenZoom());
}

void CGisSorvan::HideCars()
{
    cars.HideAll();
    PlaceCars();
}

void CGisSorvan::ClearCars()
{
    for (const auto& [vehicle, pulse] : std::exchange(pulses, {}))
        RemoveAnimate(pulse.id);
    hidePopup();
    track = {};
    cars.Clear();
    pins.Clear();
    showPlayed();
}

void CGisSorvan::PlaceCars()
{
    for (const auto& [vehicle, pin] : cars.GetAll())
        carChanged(pin);
    showPlayed();
}

/// Brings everything that is shown of a vehicle up to date.
void CGisSorvan::carChanged(const CarPin& pin)
{
    const bool shown = cars.IsShown(pin);
    showPin(pin.car.gps.PUID.device(), pin, shown);
    setPulse(pin, shown && pin.blinking);
}

void CGisSorvan::showPin(const DeviceId& id, const CarPin& pin, bool shown)
{
    if (shown) {
        const int state = ShownCarState(pin.car);
        const bool isChosen = id == cars.followed || id == cars.askedFor;
        pins.Set(id, {.place = BLtoPJ(pin.Place()),
                      .time = id == cars.tracked ? track.GetEnd() : 0,
                      .icon = CarIconId(state, pin.car.gps.heading),
                      .urgency = std::max(CarUrgency(state), isChosen ? ChosenUrgency : 0),
                      .label = pin.car.label,
                      .labelColor = state == CarState::OffLine ? NamePlate::offLine : NamePlate::vehicle,
                      .followed = id == cars.followed});
    } else {
        pins.Remove(id);
    }
    if (popup.isVisible() && popupCar == id) {
        if (shown)
            showCarPopup(id, pin);
        else
            hidePopup();
    }
}

void CGisSorvan::setPulse(const CarPin& pin, bool blinks)
{
    const DeviceId vehicle = pin.car.gps.PUID.device();
    const auto found = pulses.find(vehicle);
    if (!blinks) {
        if (found != pulses.end()) {
            RemoveAnimate(found->second.id);
            pulses.erase(found);
        }
        return;
    }
    const PointD place = BLtoPJ(pin.Place());
    if (found != pulses.end())
        return found->second.animation->MoveTo(place);
    auto pulse = std::make_unique<AlarmPulse>(place);
    pulses[vehicle] = {++lastPulse, pulse.get()};
    AddAnimate(lastPulse, std::move(pulse));
}

// Finding and following them

void CGisSorvan::ShowCar(const DeviceId& vehicle, FollowMode mode, int level)
{
    const CarPin* pin = cars.Find(vehicle);
    if (!pin)
        return;
    if (mode != FollowMode::Leave)
        askFor(vehicle.device());
    if (pin->HasPlace())
        ShowPlace(pin->Place(), level, 1);
    if (mode == FollowMode::Follow)
        startFollowing(vehicle);
    else if (mode == FollowMode::Leave && cars.followed == vehicle.device())
        stopFollowing();
}

void CGisSorvan::ShowCarWhenIdle(const DeviceId& vehicle, int level)
{
    const CarPin* pin = cars.Find(vehicle);
    if (pin && cars.IsShown(*pin) && isIdle())
        DoPosition(pin->Place(), level, 1);
}

void CGisSorvan::ShowPlace(const PointD& place, int level, int marks)
{
    following.Choose();
    DoPosition(place, level, marks);
}

/// The vehicle stays on the map, above others, until another one is asked for.
void CGisSorvan::askFor(const DeviceId& vehicle)
{
    const DeviceId before = std::exchange(cars.askedFor, vehicle);
    for (const DeviceId& changed : {before, vehicle}) {
        if (const CarPin* pin = cars.Find(changed))
            carChanged(*pin);
    }
}

bool CGisSorvan::IsInUse() const
{
    const auto tool = dynamic_cast<const PageTool*>(GetCurToolObject());
    return (tool && tool->IsBegun()) || popup.isVisible();
}

/// The operator neither works with the map nor waits for something on it.
bool CGisSorvan::isIdle() const
{
    return following.IsAtRest() && !IsInUse() && cars.followed.isEmpty();
}

void CGisSorvan::startFollowing(const DeviceId& vehicle)
{
    stopFollowing();
    cars.followed = vehicle.device();
    following.CatchUp();
    carChanged(*cars.Find(vehicle));
}

void CGisSorvan::stopFollowing()
{
    if (const CarPin* pin = cars.Find(std::exchange(cars.followed, {})))
        carChanged(*pin);
}

void CGisSorvan::follow(const PointD& before, const PointD& now)
{
    constexpr int border = 80;
    EndZoom();
    if (following.Drive(GetClientBound(), qRound(border * ScreenZoom()), PJtoDev(BLtoPJ(before)),
                        PJtoDev(BLtoPJ(now))))
        ShowLevelInBL(GetCurLevel(), now);
}

/// Of the vehicle that the map goes along with.
std::optional<QPointF> CGisSorvan::followedPixel() const
{
    const CarPin* pin = player.ShowsVehicle() ? &player.GetVehicle() : cars.Find(cars.followed);
    return pin ? std::optional(PJtoDev(BLtoPJ(pin->Place()))) : std::nullopt;
}

/// The operator zooms.
void CGisSorvan::keepFollowed()
{
    showsWholeTrack = false;
    if (const auto pixel = followedPixel())
        following.Zoom(GetClientBound(), *pixel);
}

void CGisSorvan::ZoomTo(int level)
{
    keepFollowed();
    EndZoom();
    SetLevel(level);
}

void CGisSorvan::EnableTrack(const DeviceId& vehicle)
{
    const CarPin* pin = cars.Find(vehicle);
    if (!pin)
        return;
    DisableTrack(cars.tracked);
    player.Close();
    cars.tracked = vehicle.device();
    if (pin->HasPlace())
        track.Append(pin->car.gps);
    startFollowing(vehicle);
}

/// The id comes by value: it may be the one that is forgotten here.
void CGisSorvan::DisableTrack(DeviceId vehicle)
{
    if (vehicle.isEmpty() || cars.tracked != vehicle.device())
        return;
    cars.tracked = {};
    track = {};
    FreshExtern();
    if (cars.followed == vehicle.device())
        stopFollowing();
    if (const CarPin* pin = cars.Find(vehicle))
        carChanged(*pin);
}

// A recorded track

void CGisSorvan::OpenTrack(const GIS_CAR_PIN& vehicle)
{
    DisableTrack(cars.tracked);
    stopFollowing();
    showsWholeTrack = true;
    player.Open(vehicle);
}

void CGisSorvan::SetTrackColors(const GIS_TRACK_SEGMENT& colors)
{
    trackColors = colors;
    FreshExtern();
}

void CGisSorvan::showPlayed()
{
    showPin(playedPin, player.GetVehicle(), player.ShowsVehicle());
    FreshExtern();
}

/// The map goes on when the vehicle's pop-up would lose its room.
void CGisSorvan::followPlayed(const PointD& before, bool wanted)
{
    const PointD now = player.GetVehicle().Place();
    EndZoom();
    if (wanted)
        following.CatchUp();
    if (!following.IsHeld() && hasPopupRoom(before) && !hasPopupRoom(now))
        ShowLevelInBL(GetCurLevel(), now);
    follow(before, now); // also when it is in view by now: it is caught up with
}

/// Whether the played vehicle's pop-up would be seen whole above a place.
bool CGisSorvan::hasPopupRoom(const PointD& place) const
{
    constexpr int above = 25;
    constexpr QMargins free(4, 4, 4, 4), controls(2, 42, 2, 38);
    QRectF box({}, popup.GetSize(carPopup(player.GetVehicle(), true)));
    const QPointF pixel = PJtoDev(BLtoPJ(place)) / devicePixelRatioF();
    box.moveCenter(pixel);
    box.moveBottom(pixel.y() - above);
    return QRectF(rect().marginsRemoved(controls)).contains(box.marginsAdded(free));
}

/// The first positions are shown at the present level, then the whole track as it grows.
void CGisSorvan::showArrived(bool first)
{
    if (following.IsHeld() || !showsWholeTrack || player.ShowsVehicle())
        return;
    if (first)
        return ShowLevelInBL(GetCurLevel(), player.GetVehicle().Place());
    ShowBound(BLtoPJ(player.GetArea()));
}

/// An alarm on the track, with its time there. Some stand with their tip on their place.
const std::pair<const qint64, TrackAlarm>* CGisSorvan::alarmAt(const QPoint& position) const
{
    constexpr int pinHeight = 33;
    const double reach = popupReach * ScreenZoom(), tall = pinHeight * ScreenZoom();
    for (const auto& alarm : player.GetLine().alarms) {
        const QPointF apart = PJtoDev(BLtoPJ({alarm.second.lng, alarm.second.lat})) - ToMapPixel(position);
        const double above = alarm.second.kind == TrackAlarm::Vehicle ? tall : reach;
        if (alarm.first <= player.ShownUntil() && std::abs(apart.x()) <= reach && apart.y() >= -reach &&
            apart.y() <= above)
            return &alarm;
    }
    return nullptr;
}

// Fences and route lines drawn by the operator

void CGisSorvan::OnDrawToolDone(PageToolType tool, const std::vector<PointD>& corners)
{
    MapObjects& objects = CTamselApp::GetInstance().objects;
    const MapObjects::Limits allowed = limits; // the host may end the page when it hears of the drawing
    std::vector<GIS_LINE_NODE> points;
    for (const PointD& corner : corners)
        points.push_back({.lng = corner.x, .lat = corner.y});
    if (points.size() < 2)
        return;

    if (tool == RouteTool) {
        GIS_PRELINE line{.id = objects.NextLineId(), .shown = true, .labels = true, .points = points};
        MeasureLine(line);
        TellHost(events.lineDrawn, line);
        objects.Add(line, allowed);
    } else {
        GIS_ENCLOSURE fence{.id = objects.NextFenceId(), .shown = true, .points = points};
        if (tool == CircleTool) {
            fence.radius = int(Sphere::Distance(corners[0], corners[1]));
            fence.points.resize(1);
        } else if (tool == RectangleTool) {
            fence.kind = EnclosureKind::Rectangle;
            if (RectB(corners[0], corners[1]).IsEmpty())
                return;
        } else {
            fence.kind = EnclosureKind::Polygon;
        }
        TellHost(events.fenceDrawn, fence);
        objects.Add(fence, allowed);
    }
    CTamselApp::GetInstance().RedrawPages();
}

void CGisSorvan::OnLayerOpen(CGeoLayer& layer, const QString& error)
{
    if (error.isEmpty() && layer.GetLayerType() != LayerType::Tile)
        RedrawMap();
}

/// Between two parts, objects may be removed.
std::unique_ptr<ILayerPass> CGisSorvan::DrawExternPass(CGeoRender& render)
{
    static constexpr size_t some = 20;
    const MapObjects& objects = CTamselApp::GetInstance().objects;
    std::vector<std::function<void()>> parts;
    for (size_t first = 0; first < objects.points.size(); first += some) {
        parts.push_back([this, &render, &points = objects.points, first] {
            if (first < points.size())
                DrawFixedPoints(*this, render,
                                std::span(points).subspan(first, std::min(some, points.size() - first)));
        });
    }
    const TrackExtent played{.until = player.ShownUntil(), .end = player.ShowsAll()};
    const TrackExtent driven{.until = pins.GetDrawnTime(cars.tracked).value_or(0)};
    std::ranges::move(trackDrawing.GetParts(*this, render, track, trackColors, driven),
                      std::back_inserter(parts));
    std::ranges::move(playedDrawing.GetParts(*this, render, player.GetLine(), trackColors, played),
                      std::back_inserter(parts));
    parts.push_back([this] { lengths.Begin(); });
    const auto addLinePart = [&](int id, const std::function<void(const GIS_PRELINE&)>& draw) {
        parts.push_back([&lines = objects.lines, id, draw] {
            if (const auto line = lines.find(id); line != lines.end())
                draw(line->second);
        });
    };
    for (const auto& [id, line] : objects.lines) {
        addLinePart(id, [this, &render](const GIS_PRELINE& now) { DrawPreLine(*this, render, now); });
        for (size_t first = 0; line.labels && first < line.points.size(); first += some)
            addLinePart(
                id, [this, first](const GIS_PRELINE& now) { lengths.Add(*this, now, first, first + some); });
    }
    parts.push_back([this, &render] {
        lengths.Show();
        DrawFoundPlaces(*this, render, places);
    });
    for (const auto& [id, fence] : objects.fences) {
        parts.push_back([this, &render, &fences = objects.fences, id = id] {
            if (const auto found = fences.find(id); found != fences.end())
                DrawFence(*this, render, found->second);
        });
    }
    return std::make_unique<OverlayPass>(std::move(parts));
}

void CGisSorvan::OnDrawUserGraph(QPainter& painter)
{
    lengths.Paint(*this, painter);
    pins.Paint(painter);
    CGeoSorvan::OnDrawUserGraph(painter);
}

// Pop-ups

/// The mouse rests: tells about what is under it.
void CGisSorvan::findPopup()
{
    const double distance = popupReach * ScreenZoom();
    if (following.IsHeld() || GetCurTool() != TOOL_PAN || (popup.isVisible() && popup.Holds(mouse)))
        return;
    for (const DeviceId& vehicle : GetCarsAt(ToMapPixel(mouse))) {
        if (player.ShowsVehicle() && vehicle != playedPin)
            continue; // the others are on the map as they are now
        const CarPin* pin = vehicle == playedPin ? &player.GetVehicle() : cars.Find(vehicle);
        if (pin && (pin->car.state != CarState::OffLine || vehicle == cars.askedFor))
            return showCarPopup(vehicle, *pin);
    }
    if (const auto* alarm = alarmAt(mouse)) {
        popupCar = {};
        return popup.Show(
            AlarmPopup(player.GetVehicle().car, alarm->second, CTamselApp::GetInstance().objects.points),
            mouse);
    }

    const PointD place = PJtoBL(DevtoPJ(ToMapPixel(mouse)));
    const std::vector<GIS_FIXED_POINT>& points = CTamselApp::GetInstance().objects.points;
    const auto point = std::find_if(points.rbegin(), points.rend(), [&](const GIS_FIXED_POINT& fixed) {
        return fixed.FixedType == 0 && GetCurLevel() >= fixed.MapLevel &&
               Sphere::Distance({fixed.lng, fixed.lat}, place) <=
                   std::max(fixed.radius, distance * GetGroundResolution());
    });
    if (point != points.rend()) {
        popupCar = {};
        popup.Show(FixedPointPopup(*point), mouse);
    }
}

void CGisSorvan::showCarPopup(const DeviceId& id, const CarPin& pin)
{
    popupCar = id;
    // It goes with the vehicle, but not from under the mouse.
    const QPointF pixel = PJtoDev(BLtoPJ(pin.Place())) / devicePixelRatioF();
    popup.Show(carPopup(pin, id == playedPin), popup.underMouse() ? popup.GetTip() : pixel.toPoint());
}

void CGisSorvan::hidePopup()
{
    popup.hide();
    popupTimer.stop();
}

// The mouse

/// Sees all input of the program: what goes to the controls over the map counts as the map's, too. The mouse
/// often only passes on its way to a list.
bool CGisSorvan::eventFilter(QObject* object, QEvent* event)
{
    if (event->isInputEvent() && object->isWidgetType() &&
        parentWidget()->isAncestorOf(static_cast<QWidget*>(object))) {
        constexpr std::array uses{QEvent::MouseButtonPress, QEvent::MouseButtonRelease,
                                  QEvent::MouseButtonDblClick, QEvent::Wheel, QEvent::KeyPress};
        std::ranges::find(uses, event->type()) == uses.end() ? following.Touch() : following.Choose();
    }
    return CGeoSorvan::eventFilter(object, event);
}

void CGisSorvan::mouseMoveEvent(QMouseEvent* event)
{
    CGeoSorvan::mouseMoveEvent(event);
    mouse = event->position().toPoint();
    following.Drag();
    showsWholeTrack = showsWholeTrack && !following.IsHeld();
    if (event->buttons() == Qt::NoButton)
        following.Hold(false); // a window that opened meanwhile may have got the release
    if (popup.isVisible() && !popup.Holds(mouse))
        popup.hide();
    popupTimer.start(mouseRest);
}

void CGisSorvan::mousePressEvent(QMouseEvent* event)
{
    hidePopup();
    following.Hold(true);
    CGeoSorvan::mousePressEvent(event);
}

void CGisSorvan::mouseReleaseEvent(QMouseEvent* event)
{
    CGeoSorvan::mouseReleaseEvent(event);
    if (event->buttons() != Qt::NoButton)
        return;
    mouse = event->position().toPoint();
    popupTimer.start(mouseRest); // a click tells about the vehicle too
    following.Hold(false);
}

void CGisSorvan::mouseDoubleClickEvent(QMouseEvent* event)
{
    const bool choosesAlarm = event->button() == Qt::LeftButton && GetCurTool() == TOOL_PAN;
    const auto* alarm = choosesAlarm ? alarmAt(event->position().toPoint()) : nullptr;
    if (!alarm) {
        keepFollowed();
        CGeoSorvan::mouseDoubleClickEvent(event);
    } else {
        TellHost(events.trackAlarmChosen, alarm->first);
    }
}

void CGisSorvan::wheelEvent(QWheelEvent* event)
{
    keepFollowed();
    CGeoSorvan::wheelEvent(event);
}

void CGisSorvan::leaveEvent(QEvent*)
{
    hidePopup();
}

void CGisSorvan::resizeEvent(QResizeEvent* event)
{
    const auto isInView = [this] {
        const auto pixel = followedPixel();
        return pixel && QRectF(GetClientBound()).contains(*pixel);
    };
    const bool wasInView = isInView();
    CGeoSorvan::resizeEvent(event);
    if (wasInView && !isInView())
        following.CatchUp();
}

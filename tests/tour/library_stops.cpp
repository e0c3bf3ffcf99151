// What other programs do through the libraries, as the program shows it.

#include <QLineF>

#include "demo/town/town.h"
#include "netclient/tvwall/doors.h"
#include "program/live/child_preview.h"
#include "routekit/google_kit.h"
#include "support/base/time.h"
#include "tests/mappage/tool_window.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {

/// The camera that sees the depot's gate, before and after the gate is opened.
void gate(Tour& tour)
{
    LibInstance& library = tour.app.library;
    const DOOR_SYS_INFO system = GetDoorSysInfo(library)->front();
    const DOOR door = GetDoorAreaInfo(library, {}, 0)->doors.front();
    const DeviceId GUID(GetDoorVideoList(library, door.DoorID)->front().GUID);

    CMngPreview* grid = openWindows(tour, 1);
    for (const DeviceTree::Node& place : tour.app.deviceTree.nodes()) {
        const VideoRequest device = tour.app.devices.GetNodeAt(place.position)->device;
        if (device.GUID == GUID)
            grid->OpenChannels({device});
    }
    const auto picture = [&](const QString& name) {
        const QDateTime begin = Clock::now();
        tour.waitFor("the gate's video", [&] {
            const LiveVideo* video = grid->GetGridWindow(0)->video();
            return video && VxPlayGetCurPlayedTime(video->player()) != 0 && begin.secsTo(Clock::now()) >= 3;
        });
        tour.picture(name, tour.find<CMainFrame>());
    };
    picture(u"gate-closed"_s);
    if (DoorRemoteOpen(library, GetLoginDomainID(library), system.DoorSysPUID, 1).value != 0)
        throw Tour::Failure("the gate stays closed");
    picture(u"gate-open"_s);
    grid->StopAllVideo();
    tour.find<CChildPreview>()->SetLayout(CChildPreview::Layout::Map);
}

bool isAtRoad(const QPointF& position)
{
    constexpr double near = 150; // metres
    return std::ranges::any_of(demo::Town::instance().nodes, [&position](const QPointF& node) {
        return QLineF(node, position).length() < near;
    });
}

/// The way through four petrol stations, with a circle around each. All windows show the same lines and
/// fences, so those of the platform make room for a while.
void route(Tour& tour)
{
    CCoordSequence stations, way;
    for (const demo::Place& place : demo::Town::instance().places) {
        if (place.kind == demo::PlaceKind::PetrolStation && isAtRoad(place.position) &&
            stations.getSize() < 4) {
            const QPointF degrees = demo::Plane::toDegrees(place.position);
            stations.insert(degrees.x(), degrees.y());
        }
    }
    const QString service = u"http://127.0.0.1:%1"_s.arg(tour.platform->mapPort());
    if (!CGoogleKit().GetPath(service, stations, way))
        throw Tour::Failure("no way between the stations");

    ToolWindow window;
    const auto clear = [&window] {
        GisClearPreLine(window.page, 0, true);
        GisClearEnclosure(window.page, 0, true);
    };
    clear();
    GIS_PRELINE line;
    line.id = 1;
    line.shown = true;
    for (const PointD& point : way)
        line.points.push_back({point.x, point.y});
    GisAddPreLine(window.page, line);
    int id = 0;
    for (const PointD& station : stations)
        GisAddEnclosure(window.page, {++id, true, EnclosureKind::Circle, 150, {{station.x, station.y}}});
    GisSetCurMapBound(window.page, way.getEnvelope());
    tour.waitUntilStill("the map", window);
    tour.picture(u"route"_s, &window);

    clear();
    for (const GIS_ENCLOSURE& fence : tour.app.specialities.enclosures)
        GisAddEnclosure(window.page, fence);
    for (const GIS_PRELINE& preLine : tour.app.specialities.preLines)
        GisAddPreLine(window.page, preLine);
}

} // namespace

const std::vector<Stop> libraryStops = {{"gate", gate}, {"route", route}};

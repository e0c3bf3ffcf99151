/*
 * Passes the calls of the surrounding program on to the map pages. Most functions check the page
 * pointer and hand the work to the page, to its map or to the map's track player, which keep the
 * state of that one page. Options, fences, route lines and fixed points belong to the CTamselApp
 * instance instead and are shared by all pages; there the page argument serves as a condition and,
 * when something is added, as the source of the limits. Adding or clearing such shared objects
 * ends with a redraw of all pages, since each of them may show the change.
 */
#include "mappage/tamsel.h"

#include "mapengine/map/core/map_context.h"
#include "mapengine/mapwindow/map_text.h"
#include "mappage/address_parse.h"
#include "mappage/gis_map_page.h"
#include "mappage/tamsel_app.h"
#include "support/records/place.h"

using namespace Qt::StringLiterals;

namespace {

CTamselApp& app()
{
    return CTamselApp::GetInstance();
}

} // namespace

// All pages

void GisInitLib()
{
    InitMapContext();
}

void GisReleaseLib()
{
    // Deleting a page has to take it out of this list, or the loop would not end and would delete
    // the same page again. Taking the last one each time avoids iterating over a list that shrinks
    // meanwhile.
    while (!app().pages.empty())
        delete app().pages.back();
    // Shared objects and options go back to their defaults once no page is left to use them, so a
    // later start does not inherit them. The context from GisInitLib is released last.
    app().objects = {};
    app().SetOptions({});
    ReleaseMapCountext();
}

void GisSetMapLibOpction(const GIS_LIB_OPTION& options)
{
    // This must be a copy made before SetOptions, or the comparison below would set the new
    // options against themselves.
    const GIS_LIB_OPTION before = app().GetOptions();
    app().SetOptions(options);
    // These three fields decide whether the map itself has to be changed. A new address service
    // alone, for example, does not lead to ApplyMapType, but the workspace is applied on each
    // call. The pages are told only after the new options are stored, so they can read them from
    // the app.
    const auto map = [](const GIS_LIB_OPTION& chosen) {
        return std::tuple(chosen.mapType, chosen.language, chosen.serverUrl);
    };
    for (CGisMapPage* page : app().pages) {
        if (map(options) != map(before))
            page->ApplyMapType();
        page->ApplyWorkspace();
    }
}

void GisSetMap2DType(int mapType, int addressService)
{
    // Working on a copy keeps the other options as they are, and going through GisSetMapLibOpction
    // brings the change to the pages.
    GIS_LIB_OPTION options = app().GetOptions();
    options.mapType = mapType;
    options.addressService = addressService;
    GisSetMapLibOpction(options);
}

bool GisSetLanguageXmlW(const QString& path)
{
    // Loading comes first, so that a failure returns before any page has been touched.
    if (!LoadMapTexts(path))
        return false;
    for (CGisMapPage* page : app().pages)
        page->ReloadTexts();
    return true;
}

bool GisMapServerAddressVerifyW(const QString& host, int port, int timeoutMs)
{
    if (host.isEmpty())
        return false;
    // The same limit serves for connecting and for the request as a whole, so the caller's thread
    // is held up by about timeoutMs at most.
    const std::chrono::milliseconds timeOut(timeoutMs);
    HttpClient http({.connectTimeout = timeOut, .timeout = timeOut});
    return http
        .HttpDownload(u"http://%1:%2/Hallowel.exe?SERVICE=WMS&REQUEST=GetCapabilities"_s.arg(host).arg(port))
        .ok();
}

void GisClearMapData(MapData what)
{
    // What each page keeps for itself is cleared inside the loop, and what all pages share is
    // cleared once after it. ShownVehicles only hides the vehicles, whereas Everything forgets
    // them and also closes the played track. FixedPoints changes nothing in the loop.
    for (CGisMapPage* page : app().pages) {
        if (what == MapData::ShownVehicles)
            page->GetMap().HideCars();
        if (what == MapData::Everything) {
            page->GetMap().Run(MapCommand::Pan); // what was measured goes, too
            page->ClearPlaces();
            page->GetMap().ClearCars();
            page->GetMap().player.Close();
        }
    }
    if (what == MapData::Everything)
        app().objects = {};
    else if (what == MapData::FixedPoints)
        app().objects.points.clear();
    app().RedrawPages();
}

// A page

CGisMapPage* GisCreateSorvan(QWidget* parent)
{
    // The parent's rectangle is read below, so a null parent has to be turned away first.
    if (!parent)
        return nullptr;
    auto page = new CGisMapPage(parent);
    page->setGeometry(parent->rect());
    // Qt keeps a child hidden when it is added to a parent that is already visible, hence the
    // explicit call.
    page->show();
    return page;
}

void GisDestorySorvan(CGisMapPage* page)
{
    // Deleting null does nothing, and a deleted widget leaves its parent's list of children, so
    // the parent will not delete it a second time.
    delete page;
}

void GisMoveSorvan(CGisMapPage* page, const QRect& area)
{
    if (page)
        page->setGeometry(area);
}

void GisSetSorvanOpction(CGisMapPage* page, const GIS_WND_OPTION& options)
{
    if (page)
        page->SetOptions(options);
}

void GisRegisterCallBack(CGisMapPage* page, GisEventCallBack events)
{
    if (page)
        page->GetMap().events = std::move(events);
}

bool GisIsInUse(CGisMapPage* page)
{
    return page && page->GetMap().IsInUse();
}

// Its view

RectB GisGetCurMapBound(CGisMapPage* page)
{
    return page ? page->GetMap().GetViewInBL() : RectB();
}

void GisSetCurMapBound(CGisMapPage* page, const RectB& area)
{
    if (page)
        page->GetMap().SetHomeBox(area);
}

void GisSetHomeBound(CGisMapPage* page, const RectB& area)
{
    if (page)
        page->GetMap().SetHomeBox(area, true);
}

PointD GisGetMapCenter(CGisMapPage* page)
{
    // The map gives its centre in projected coordinates, and PJtoBL turns them into the degrees
    // that callers expect.
    return page ? page->GetMap().PJtoBL(page->GetMap().GetMapCenter()) : PointD();
}

PointD GisGetScreenCenter(CGisMapPage* page)
{
    return page ? page->GetMap().PJtoBL(page->GetMap().GetScreenCenter()) : PointD();
}

void GisSetMapCenter(CGisMapPage* page, const PointD& place)
{
    if (page)
        page->GetMap().DoPosition(place, CurrentLevel, 0);
}

void GisSetMapScreenCenterAndLevel(CGisMapPage* page, const PointD& place, int level)
{
    if (page)
        page->GetMap().SetHomeView(place, level);
}

int GisGetCurLevel(CGisMapPage* page)
{
    return page ? page->GetMap().GetCurLevel() : -1;
}

void GisSetCurLevel(CGisMapPage* page, int level)
{
    if (page)
        page->GetMap().ZoomTo(level);
}

void GisDoPosition(CGisMapPage* page, const PointD& place, int level, int marks)
{
    if (page)
        page->GetMap().ShowPlace(place, level, marks);
}

void GisSwitchMapTool(CGisMapPage* page, MapTool tool)
{
    // The order must follow the numbers of MapTool, which serve as the index: Distance is 4 and
    // finds the fifth entry. A new tool needs its command at the same position.
    constexpr MapCommand commands[] = {MapCommand::ZoomIn,         MapCommand::ZoomOut,    MapCommand::Pan,
                                       MapCommand::FullView,       MapCommand::Distance,   MapCommand::Area,
                                       MapCommand::SearchVehicles, MapCommand::SavePicture};
    // A negative value becomes a huge size_t, so this one comparison rejects numbers on both sides
    // of the range.
    if (page && size_t(tool) < std::size(commands))
        page->GetMap().Run(commands[size_t(tool)]);
}

PointD GisGetOffSetCoord(double lng, double lat, char eastWest, char northSouth)
{
    // Only a capital W or S changes the sign: 113.5 with 'W' gives -113.5. The numbers are
    // expected without a sign, as -113.5 with 'W' would turn positive.
    return {eastWest == 'W' ? -lng : lng, northSouth == 'S' ? -lat : lat};
}

int GisAddPoint(CGisMapPage* page, const PointD& place, int pointType)
{
    return page ? page->GetMap().AddPointFeature(place, pointType) : -1;
}

void GisClearPoint(CGisMapPage* page, int id, bool all)
{
    if (!page)
        return;
    // With all set the id is ignored.
    if (all)
        page->GetMap().ClearPointFeatures();
    else
        page->GetMap().RemovePointFeature(id);
}

void GisSearchMap(CGisMapPage* page, const QString& text)
{
    // An empty text starts no search and leaves the places found before as they are.
    if (page && !text.isEmpty())
        page->SearchPlaces(text);
}

void GisPantoSearchMap(CGisMapPage* page, int index)
{
    if (page)
        page->ShowPlace(index);
}

void GisClearSearchMap(CGisMapPage* page)
{
    if (page)
        page->ClearPlaces();
}

// Vehicles

void GisAddCarMapPin(CGisMapPage* page, const GIS_CAR_PIN& vehicle, bool driftFilter, bool updateExisting)
{
    if (page)
        page->GetMap().AddCar(vehicle, driftFilter, updateExisting);
}

void GisClearCarMapPin(CGisMapPage* page)
{
    if (page)
        page->GetMap().ClearCars();
}

void GisSetCarState(CGisMapPage* page, const DeviceId& vehicle, int state, const QString& alarmText)
{
    if (page)
        page->GetMap().SetCarState(vehicle, state, alarmText);
}

bool GisSetCarVisible(CGisMapPage* page, const DeviceId& vehicle, bool visible)
{
    return page && page->GetMap().SetCarVisible(vehicle, visible);
}

void GisClearCarVisible(CGisMapPage* page)
{
    if (page)
        page->GetMap().HideCars();
}

void GisDoPositionByPuid(CGisMapPage* page, const DeviceId& vehicle, FollowMode follow, int level,
                         bool whenIdle)
{
    if (!page)
        return;
    // The follow mode is not passed on with whenIdle, so such a call cannot ask for a vehicle to
    // be followed or left.
    if (whenIdle)
        page->GetMap().ShowCarWhenIdle(vehicle, level);
    else
        page->GetMap().ShowCar(vehicle, follow, level);
}

void GisEnableCarTrack(CGisMapPage* page, const DeviceId& vehicle)
{
    if (page)
        page->GetMap().EnableTrack(vehicle);
}

void GisDisableCarTrack(CGisMapPage* page, const DeviceId& vehicle)
{
    if (page)
        page->GetMap().DisableTrack(vehicle);
}

// Playing a recorded track

void GisSetTrackLineSegment(CGisMapPage* page, const GIS_TRACK_SEGMENT& colors)
{
    if (page)
        page->GetMap().SetTrackColors(colors);
}

void GisCreateTrackLineInstance(CGisMapPage* page, const GIS_CAR_PIN& vehicle)
{
    if (page)
        page->GetMap().OpenTrack(vehicle);
}

void GisDestroyTrackLineInstance(CGisMapPage* page)
{
    if (page)
        page->GetMap().player.Close();
}

void GisInputTrackLineFrame(CGisMapPage* page, QByteArrayView frame)
{
    if (page)
        page->GetMap().player.Input(frame);
}

void GisPlayTrackLine(CGisMapPage* page)
{
    if (page)
        page->GetMap().player.Play();
}

void GisStopTrackLine(CGisMapPage* page)
{
    if (page)
        page->GetMap().player.Stop();
}

void GisSetTrackLinePlayMode(CGisMapPage* page, int mode)
{
    if (page)
        page->GetMap().player.SetMode(mode);
}

int GisGetTrackLinePlayMode(CGisMapPage* page)
{
    // Without a page the answer is 1, the number of normal playing, and not 0, which is no mode.
    return page ? page->GetMap().player.GetMode() : 1;
}

bool GisSetCurTrackLinePlayedTime(CGisMapPage* page, qint64 time)
{
    return page && page->GetMap().player.Seek(time);
}

bool GisFollowTrackLine(CGisMapPage* page, qint64 time)
{
    return page && page->GetMap().player.Follow(time);
}

qint64 GisGetCurTrackLinePlayedTime(CGisMapPage* page)
{
    return page ? page->GetMap().player.GetTime() : 1;
}

// Fences, route lines and fixed points

void GisEnclosureLimitNum(CGisMapPage* page, EnclosureKind kind, int limit)
{
    // The kind is an index into the array of limits, so it is checked against the number of kinds;
    // the cast makes negative values fail as well. Setting a limit removes no fences that are
    // already there.
    if (page && size_t(kind) < MapObjects::kinds)
        page->GetMap().limits.fences[size_t(kind)] = limit;
}

AddResult GisAddEnclosure(CGisMapPage* page, const GIS_ENCLOSURE& fence)
{
    if (!page)
        return NotAdded;
    // The fences are shared but the limits come from the page that is handed over, so the same
    // fence may be refused on one page and accepted on another. The redraw follows whatever the
    // result is.
    const AddResult result = app().objects.Add(fence, page->GetMap().limits);
    app().RedrawPages();
    return result;
}

void GisClearEnclosure(CGisMapPage* page, int id, bool all)
{
    if (!page)
        return;
    // The page is only a condition here: the fence goes from all pages. An id that is not there
    // erases nothing.
    if (all)
        app().objects.fences.clear();
    else
        app().objects.fences.erase(id);
    app().RedrawPages();
}

void GisShowEnclosure(CGisMapPage* page, int id, bool show)
{
    auto& fences = app().objects.fences;
    // Looking the id up with find keeps an unknown one from creating an empty fence, which the
    // index operator of a map would do.
    if (const auto fence = fences.find(id); page && fence != fences.end())
        fence->second.shown = show;
}

int GisCountEnclosure(CGisMapPage* page, EnclosureKind kind)
{
    return page ? app().objects.CountFences(kind) : 0;
}

void GisPreLineLimitNum(CGisMapPage* page, int limit)
{
    if (page)
        page->GetMap().limits.lines = limit;
}

AddResult GisAddPreLine(CGisMapPage* page, const GIS_PRELINE& line)
{
    if (!page)
        return NotAdded;
    // As with fences, the limit is that of the given page while the lines on all pages count.
    const AddResult result = app().objects.Add(line, page->GetMap().limits);
    app().RedrawPages();
    return result;
}

void GisClearPreLine(CGisMapPage* page, int id, bool all)
{
    if (!page)
        return;
    if (all)
        app().objects.lines.clear();
    else
        app().objects.lines.erase(id);
    app().RedrawPages();
}

void GisShowPreLine(CGisMapPage* page, int id, bool show)
{
    auto& lines = app().objects.lines;
    if (const auto line = lines.find(id); page && line != lines.end())
        line->second.shown = show;
}

int GisCountPreLine(CGisMapPage* page)
{
    return page ? int(app().objects.lines.size()) : 0;
}

void GisAddFixedPoint(CGisMapPage* page, const GIS_FIXED_POINT& point)
{
    // A position off the earth is dropped without notice. Points have no limit and are not
    // compared with those already there, so adding one twice keeps it twice.
    if (!page || !isOnEarth(point.lng, point.lat))
        return;
    app().objects.points.push_back(point);
    app().RedrawPages();
}

void GisClearAllFixedPoint(CGisMapPage* page)
{
    if (page)
        GisClearMapData(MapData::FixedPoints);
}

// Addresses

std::shared_ptr<CAddressParse> GisCreateAddressParse(int service, int connectTimeoutMs, int sendTimeoutMs,
                                                     int receiveTimeoutMs, std::stop_token stop)
{
    using std::chrono::milliseconds;
    // Sending and receiving have no limits of their own here, so all three times are added up for
    // the whole request: 3000, 2000 and 5000 ms give 3000 for connecting and 10000 in total.
    return std::make_shared<CAddressParse>(
        service,
        HttpOptions{.connectTimeout = milliseconds(connectTimeoutMs),
                    .timeout = milliseconds(connectTimeoutMs + sendTimeoutMs + receiveTimeoutMs)},
        std::move(stop));
}

int GisOpenParseURL(CAddressParse* lookup, double lng, double lat, const QString& url)
{
    // Without a lookup the result is -1, which callers can treat like any other value of 0 or
    // less: no address.
    return lookup ? lookup->Find({lng, lat}, url) : -1;
}

QString GisGetParseAddress(const CAddressParse* lookup)
{
    return lookup ? lookup->GetAddress() : QString();
}

#pragma once

#include <array>
#include <functional>
#include <memory>
#include <stop_token>

#include <QRect>
#include <QRgb>

#include "mappage/export.h"
#include "support/geometry/rect.h"
#include "support/records/car_pin.h"
#include "support/records/map_objects.h"

class CGisMapPage;
class QWidget;

/// Everything that the program says to its map pages, and hears from them.
///
/// Records are copied; vehicles are known by their ids, of which the device counts, not the channel. Places
/// are true positions in signed degrees, x the longitude and y the latitude. All of it belongs to the GUI
/// thread but the address lookups and GisMapServerAddressVerifyW, which wait for a server. A null page does
/// nothing, and answers with an empty value.

// --- All pages ---

enum class MapLanguage
{
    Chinese = 1,
    English = 2
};

/// What all map pages have in common.
struct GIS_LIB_OPTION
{
    /// Pop-ups of this mode show no addresses, only coordinates.
    static constexpr int coordinatesOnly = 4;

    int addressMode = 2;
    MapLanguage language = MapLanguage::Chinese; ///< of the map itself
    /// 0 Google, 1 Baidu, 2 AMap, 3 51ditu, 4 Mapabc, 5 Bing, 6 Tianditu, 7 the platform's own
    int mapType = 1;
    /// The platform's map server, up to and with "/Hallowel.exe"; empty while there is none.
    QString serverUrl{};
    QString workspace{};    ///< file with further layers
    int addressService = 0; ///< as for GisCreateAddressParse

    friend bool operator==(const GIS_LIB_OPTION&, const GIS_LIB_OPTION&) = default;
};

/// Call it once, before the first page.
TAMSEL_EXPORT void GisInitLib();
/// Ends all pages.
TAMSEL_EXPORT void GisReleaseLib();
TAMSEL_EXPORT void GisSetMapLibOpction(const GIS_LIB_OPTION& options);
/// Changes two of them.
TAMSEL_EXPORT void GisSetMap2DType(int mapType, int addressService);
/// All pages label themselves anew. False, and the old texts stay, when the file cannot be read.
TAMSEL_EXPORT bool GisSetLanguageXmlW(const QString& path);
/// Whether the platform's map server answers. Waits for it.
TAMSEL_EXPORT bool GisMapServerAddressVerifyW(const QString& host, int port, int timeoutMs);

enum class MapData
{
    Everything = 0,
    FixedPoints = 1,
    ShownVehicles = 2 ///< they stay known
};
/// Clears it from all pages.
TAMSEL_EXPORT void GisClearMapData(MapData what);

// --- A page ---

/// What a page shows.
struct GIS_WND_OPTION
{
    QRgb background = 0xFFF0E9E9;
    RectB home{104.754635, 24.577369, 118.157955, 30.240342}; ///< the area shown at first, and by "full view"
    bool scaleBar = true;
    bool zoomButtons = true;
    bool overview = true; ///< and the legend
    bool searchBar = false;

    // Tools, in the order of their buttons
    bool distance = false;
    bool area = false;
    bool circle = false;
    bool rectangle = false;
    bool polygon = false;
    bool route = false;
    bool clearDrawings = false;
    bool layers = false;
    bool searchVehicles = false;
    bool savePicture = false;
};

/// A place found by its name.
struct PlaceResult
{
    PointD position;
    QString name;
    QString address;
};

/// What happens on a page. Functions left out are not called.
struct GisEventCallBack
{
    /// The operator wants to see a vehicle's video.
    std::function<void(const DeviceId& vehicle)> videoWanted = nullptr;
    /// An area was drawn to find the vehicles in it. Without this function the page gets that tool's button
    /// disabled: register it before GisSetSorvanOpction.
    std::function<void(const RectB& area)> areaSearched = nullptr;
    std::function<void(const PointD& place)> mouseMoved = nullptr;
    std::function<void(const RectB& view)> viewChanged = nullptr;
    /// A fence or a route line was drawn. Afterwards it is on the map, unless there are too many.
    std::function<void(const GIS_ENCLOSURE& fence)> fenceDrawn = nullptr;
    std::function<void(const GIS_PRELINE& line)> lineDrawn = nullptr;
    std::function<void()> drawingsCleared = nullptr;
    /// GisSearchMap has ended; empty when it found nothing, or failed.
    std::function<void(const std::vector<PlaceResult>& places)> placesFound = nullptr;
    /// The track of a vehicle was played to its end.
    std::function<void(const DeviceId& vehicle)> trackEnded = nullptr;
    /// An alarm on the played track was double-clicked; its time in microseconds since 1970.
    std::function<void(qint64 time)> trackAlarmChosen = nullptr;
};

/// A page that fills its parent, with which it ends. Null without a parent.
TAMSEL_EXPORT CGisMapPage* GisCreateSorvan(QWidget* parent);
TAMSEL_EXPORT void GisDestorySorvan(CGisMapPage* page);
TAMSEL_EXPORT void GisMoveSorvan(CGisMapPage* page, const QRect& area);
TAMSEL_EXPORT void GisSetSorvanOpction(CGisMapPage* page, const GIS_WND_OPTION& options);
TAMSEL_EXPORT void GisRegisterCallBack(CGisMapPage* page, GisEventCallBack events);

/// The operator is in the middle of drawing or measuring on it, or reads about something that it shows.
TAMSEL_EXPORT bool GisIsInUse(CGisMapPage* page);

// --- Its view ---

/// Level that leaves the map's as it is.
constexpr int CurrentLevel = -1;

TAMSEL_EXPORT RectB GisGetCurMapBound(CGisMapPage* page);
/// Shows an area, which is the page's home from now on.
TAMSEL_EXPORT void GisSetCurMapBound(CGisMapPage* page, const RectB& area);
/// The same, but a page that has been moved from its home stays where it is.
TAMSEL_EXPORT void GisSetHomeBound(CGisMapPage* page, const RectB& area);
TAMSEL_EXPORT PointD GisGetMapCenter(CGisMapPage* page); ///< of all that is on the map
TAMSEL_EXPORT PointD GisGetScreenCenter(CGisMapPage* page);
TAMSEL_EXPORT void GisSetMapCenter(CGisMapPage* page, const PointD& place);
/// Shows a place, which is the page's home from now on.
TAMSEL_EXPORT void GisSetMapScreenCenterAndLevel(CGisMapPage* page, const PointD& place, int level);
TAMSEL_EXPORT int GisGetCurLevel(CGisMapPage* page); ///< -1 without a page
TAMSEL_EXPORT void GisSetCurLevel(CGisMapPage* page, int level);
/// Shows a place for which the operator asked, and marks it so many times.
TAMSEL_EXPORT void GisDoPosition(CGisMapPage* page, const PointD& place, int level = CurrentLevel,
                                 int marks = 1);

enum class MapTool
{
    ZoomIn = 0,
    ZoomOut = 1,
    Pan = 2,
    FullView = 3,
    Distance = 4,
    Area = 5,
    SearchVehicles = 6,
    SavePicture = 7
};
TAMSEL_EXPORT void GisSwitchMapTool(CGisMapPage* page, MapTool tool);

/// Signed degrees of a position with letters.
TAMSEL_EXPORT PointD GisGetOffSetCoord(double lng, double lat, char eastWest, char northSouth);

/// Puts a point symbol on the map and returns its id; -1 on failure.
TAMSEL_EXPORT int GisAddPoint(CGisMapPage* page, const PointD& place, int pointType);
/// Removes one, or all.
TAMSEL_EXPORT void GisClearPoint(CGisMapPage* page, int id, bool all = false);

/// Looks for places by name, in the background, and marks them on the map.
TAMSEL_EXPORT void GisSearchMap(CGisMapPage* page, const QString& text);
/// Shows the place of that index.
TAMSEL_EXPORT void GisPantoSearchMap(CGisMapPage* page, int index);
TAMSEL_EXPORT void GisClearSearchMap(CGisMapPage* page);

// --- Vehicles ---

/// Adds a vehicle, hidden at first, or moves one. A known one keeps its state, and all of it unless
/// updateExisting is set. The drift filter drops positions that no vehicle could have reached.
TAMSEL_EXPORT void GisAddCarMapPin(CGisMapPage* page, const GIS_CAR_PIN& vehicle, bool driftFilter,
                                   bool updateExisting);
TAMSEL_EXPORT void GisClearCarMapPin(CGisMapPage* page);
/// A state as in CarState, or a finer one (see CarStateText). In an alarm the vehicle blinks.
TAMSEL_EXPORT void GisSetCarState(CGisMapPage* page, const DeviceId& vehicle, int state,
                                  const QString& alarmText = {});
/// False when the vehicle is not known.
TAMSEL_EXPORT bool GisSetCarVisible(CGisMapPage* page, const DeviceId& vehicle, bool visible);
TAMSEL_EXPORT void GisClearCarVisible(CGisMapPage* page);

enum class FollowMode
{
    Unchanged = 0,
    Follow = 1, ///< instead of the vehicle followed so far
    Leave = 2
};
/// Shows where a vehicle is and marks it once. It stays on the map until the operator asks for another one or
/// hides it. With whenIdle set nobody asked: nothing happens for hidden vehicles, nor while the operator
/// works with the map, follows a vehicle, or looks at what they asked for (see mappage/following.h).
TAMSEL_EXPORT void GisDoPositionByPuid(CGisMapPage* page, const DeviceId& vehicle,
                                       FollowMode follow = FollowMode::Unchanged, int level = CurrentLevel,
                                       bool whenIdle = false);
/// The way of one vehicle is drawn from now on, and the map follows it.
TAMSEL_EXPORT void GisEnableCarTrack(CGisMapPage* page, const DeviceId& vehicle);
TAMSEL_EXPORT void GisDisableCarTrack(CGisMapPage* page, const DeviceId& vehicle);

// --- Playing a recorded track ---

/// Colours of tracks by speed.
struct GIS_TRACK_SEGMENT
{
    struct Band
    {
        bool enabled = false;
        int from = 0; ///< km/h
        int to = 0;   ///< not included
        QRgb color = 0;
    };

    bool bySpeed = true;
    /// The last one's colour is for all other speeds.
    std::array<Band, 6> bands{{{true, 0, 10, 0xFFFF8000},
                               {true, 10, 60, 0xFF00FF00},
                               {true, 60, 80, 0xFF0000FF},
                               {true, 80, 120, 0xFFFF00FF},
                               {true, 120, 200, 0xFFFF0000},
                               {false, 0, 0, 0xFF00FF00}}};
};

/// That of a speed in km/h.
TAMSEL_EXPORT QRgb SpeedColor(const GIS_TRACK_SEGMENT& colors, double speed);

TAMSEL_EXPORT void GisSetTrackLineSegment(CGisMapPage* page, const GIS_TRACK_SEGMENT& colors);
TAMSEL_EXPORT void GisCreateTrackLineInstance(CGisMapPage* page, const GIS_CAR_PIN& vehicle);
TAMSEL_EXPORT void GisDestroyTrackLineInstance(CGisMapPage* page);
/// A frame of the recorded stream (see support/records/track_frame.h); an empty one ends it. Playing waits
/// for what is still to come.
TAMSEL_EXPORT void GisInputTrackLineFrame(CGisMapPage* page, QByteArrayView frame);
TAMSEL_EXPORT void GisPlayTrackLine(CGisMapPage* page);
TAMSEL_EXPORT void GisStopTrackLine(CGisMapPage* page);
/// 1 normal, 2 stopped, 3 paused, 4 to 7 slower, 16 to 20 faster.
TAMSEL_EXPORT void GisSetTrackLinePlayMode(CGisMapPage* page, int mode);
TAMSEL_EXPORT int GisGetTrackLinePlayMode(CGisMapPage* page);
/// Times are microseconds since 1970. Goes to the last position of that second or before it, and on from
/// there; a time after the last one ends the track. False when nothing changes.
TAMSEL_EXPORT bool GisSetCurTrackLinePlayedTime(CGisMapPage* page, qint64 time);
/// The same for a vehicle that goes along with something else: it waits at the last position.
TAMSEL_EXPORT bool GisFollowTrackLine(CGisMapPage* page, qint64 time);
TAMSEL_EXPORT qint64 GisGetCurTrackLinePlayedTime(CGisMapPage* page); ///< 1 without a page

// --- Fences, route lines and fixed points: on all pages, and handed over on any of them ---

enum AddResult
{
    Added = 0,
    NotAdded = -1, ///< a fence with that id is there; a line has no points; there is no page
    LineExists = -2,
    LimitReached = -3,
    UnknownKind = -4
};
constexpr int NoLimit = -1;

TAMSEL_EXPORT void GisEnclosureLimitNum(CGisMapPage* page, EnclosureKind kind, int limit);
TAMSEL_EXPORT AddResult GisAddEnclosure(CGisMapPage* page, const GIS_ENCLOSURE& fence);
TAMSEL_EXPORT void GisClearEnclosure(CGisMapPage* page, int id, bool all = false);
TAMSEL_EXPORT void GisShowEnclosure(CGisMapPage* page, int id, bool show);
TAMSEL_EXPORT int GisCountEnclosure(CGisMapPage* page, EnclosureKind kind);

TAMSEL_EXPORT void GisPreLineLimitNum(CGisMapPage* page, int limit);
TAMSEL_EXPORT AddResult GisAddPreLine(CGisMapPage* page, const GIS_PRELINE& line);
TAMSEL_EXPORT void GisClearPreLine(CGisMapPage* page, int id, bool all = false);
TAMSEL_EXPORT void GisShowPreLine(CGisMapPage* page, int id, bool show);
TAMSEL_EXPORT int GisCountPreLine(CGisMapPage* page);

TAMSEL_EXPORT void GisAddFixedPoint(CGisMapPage* page, const GIS_FIXED_POINT& point); ///< if on earth
TAMSEL_EXPORT void GisClearAllFixedPoint(CGisMapPage* page);

// --- Addresses ---

enum AddressService
{
    WebAddresses = 0,      ///< the web service of WebServices.xml
    PlatformAddresses = 1, ///< the platform's map server
    OwnAddresses = 100     ///< the caller's URL
};

/// Finds the addresses of places, one at a time, for one thread. A stop ends a lookup that waits.
class CAddressParse;
TAMSEL_EXPORT std::shared_ptr<CAddressParse> GisCreateAddressParse(int service, int connectTimeoutMs,
                                                                   int sendTimeoutMs, int receiveTimeoutMs,
                                                                   std::stop_token stop = {});
/// Waits for the service. The length of the address found; 0 or less when there is none.
TAMSEL_EXPORT int GisOpenParseURL(CAddressParse* lookup, double lng, double lat, const QString& url = {});
/// What was found last.
TAMSEL_EXPORT QString GisGetParseAddress(const CAddressParse* lookup);

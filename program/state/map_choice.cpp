#include "program/state/map_choice.h"

#include <algorithm>
#include <thread>

#include "support/base/time.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

static QString urlOf(const MAP_SERVER_INFO& server)
{
    return u"http://%1:%2/Hallowel.exe"_s.arg(server.MapIP).arg(server.MapPort);
}

void showArea(CGisMapPage* page, const MAP_SERVER_INFO& area)
{
    const RectB home(area.lng1, area.lat1, area.lng2, area.lat2);
    if (!home.IsEmpty()) // not every platform tells it
        GisSetHomeBound(page, home);
}

MapChoice::MapChoice(const SysConfig& settings, Verify verify) : settings(settings), verify(std::move(verify))
{
    retry.setSingleShot(true);
    retry.callOnTimeout(this, &MapChoice::checkServer);
}

void MapChoice::change(const GIS_LIB_OPTION& options)
{
    if (options == current)
        return;
    current = options;
    emit optionsChanged(current);
}

void MapChoice::setEdition(const EditionLanguageEntry* chosen)
{
    edition = chosen ? *chosen : EditionLanguageEntry();
    ApplyMapType(settings.SwitchMap);
}

void MapChoice::ApplyMapType(int mapType)
{
    const MapServiceEntry* map = edition.FindLanguageEntry(mapType);
    GIS_LIB_OPTION options = current;
    options.addressMode = settings.clientMode;
    options.language = settings.languageIndex == 0 ? MapLanguage::Chinese : MapLanguage::English;
    options.mapType = mapType;
    options.addressService = map ? map->addressService : 0;
    options.workspace = map && settings.clientMode != ClientMode::Locks ? map->workspace : QString();
    change(options);
}

void MapChoice::useServer(const QString& url)
{
    GIS_LIB_OPTION options = current;
    options.serverUrl = url;
    change(options);
}

void MapChoice::OnMapServerList(const std::vector<MAP_SERVER_INFO>& servers, const QString& centralServer)
{
    stop();
    const auto own = std::ranges::find(servers, centralServer, &MAP_SERVER_INFO::CMUIP);
    if (own == servers.end())
        return;
    server = *own;
    emit areaChosen(server);
    checkServer();
}

void MapChoice::stop()
{
    check.cancel();
    retry.stop();
    useServer({});
}

void MapChoice::checkServer()
{
    check.start(
        [verify = verify, server = server] {
            constexpr int tries = 5, timeoutMs = 5000;
            for (int i = 0; i < tries; ++i) {
                if (i > 0)
                    std::this_thread::sleep_for(Clock::nap(1s));
                if (verify(server.MapIP, server.MapPort, timeoutMs))
                    return urlOf(server);
            }
            return QString();
        },
        [this](const QString& url) {
            useServer(url);
            if (url.isEmpty())
                retry.start(Clock::nap(30s));
        });
}

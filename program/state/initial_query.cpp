#include "program/state/initial_query.h"

#include <thread>

#include "program/state/dunmarrow_app.h"
#include "support/base/time.h"

using namespace std::chrono_literals;

InitialQuery::InitialQuery(CDunmarrowApp& app) : app(app)
{
    connect(&app.deviceTree, &DeviceTree::loaded, this, &InitialQuery::onDevicesLoaded);
    // Devices that were read before the loss would seem to be on line, and what else was asked for by then
    // would be missing.
    connect(&app.events, &EventDispatcher::connectionLost, this, [this] {
        servers.cancel();
        specialities.cancel();
        this->app.deviceTree.stop();
    });
    connect(&app.events, &EventDispatcher::connectionRegained, this,
            [this] { phase == Phase::Asking ? start() : this->app.deviceTree.load(); });
}

void InitialQuery::start()
{
    phase = Phase::Asking;
    servers.start(
        [&library = app.library] {
            // Without an answer the lists stay empty.
            auto storage = QueryMsuInfo(library).value;
            auto distribution = QueryMduInfo(library).value;
            return std::pair(std::move(storage), std::move(distribution));
        },
        [this](const auto& lists) {
            std::tie(app.storageServers, app.distributionServers) = lists;
            emit serversKnown();
            askForMapServers();
            app.intake.subscribe(); // first, so that no change is missed while the tree is read
            app.deviceTree.load();
        });
}

void InitialQuery::stop()
{
    phase = Phase::NotStarted;
    servers.cancel();
    mapServers.cancel();
    app.map.stop();
    specialities.cancel();
    app.deviceTree.stop();
    app.intake.reset();
}

void InitialQuery::askForMapServers()
{
    mapServers.start(
        [&library = app.library] {
            constexpr int tries = 20;
            auto answer = MapServerList(library);
            for (int i = 1; i < tries && !answer && IsLoggedIn(library); ++i) {
                std::this_thread::sleep_for(Clock::nap(200ms));
                answer = MapServerList(library);
            }
            return answer.value;
        },
        [this](const std::vector<MAP_SERVER_INFO>& list) {
            app.map.OnMapServerList(list, app.login.server);
        });
}

void InitialQuery::onDevicesLoaded()
{
    if (phase == Phase::Finished) // after a regained connection
        app.intake.setReady(true);
    // A connection regained early was faster; the devices follow in their turn.
    if (phase != Phase::Asking || servers.isRunning())
        return;
    specialities.start([&library = app.library] { return LoadEnclosuresAndPreLines(library); },
                       [this](const SpecialityList& list) {
                           app.specialities = list;
                           phase = Phase::Finished;
                           app.intake.setReady(true);
                           emit finished();
                       });
}

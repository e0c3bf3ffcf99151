#include "program/state/station_tree.h"

#include <deque>
#include <set>

#include "netclient/services/map_data.h"
#include "support/base/time.h"

using namespace std::chrono_literals;

namespace {
constexpr auto retryPause = 30s;

struct Told
{
    StationItems items;
    bool isComplete = true; ///< the platform refused no branch
};

/// Everything below the user's own domain but the branches that the platform refuses. As long as one gets no
/// answer, there is none.
Answer<Told> askForAll(LibInstance& library)
{
    struct Branch
    {
        QString id; ///< empty: the top
        StationNodeKind kind = StationNodeKind::Domain;
        int item = -1;
    };
    Told told;
    StationItems& items = told.items;
    std::deque<Branch> branches{Branch()};
    std::set<std::pair<StationNodeKind, QString>> asked; // an id that comes again would lead round in circles
    for (; !branches.empty(); branches.pop_front()) {
        const Branch branch = branches.front();
        auto answer = GetGasStationList(library, branch.id, branch.kind);
        if (answer.result == KestriloResult::Refused && branch.item >= 0) {
            told.isComplete = false;
            continue;
        }
        if (!answer)
            return answer.result;
        int parent = branch.item;
        for (StationNode& node : answer.value) {
            const bool isTop = items.empty();
            const int item = int(items.size());
            const StationNodeKind kind = node.kind;
            const QString id = kind == StationNodeKind::Domain ? node.DomainID : node.AreaID;
            items.push_back({std::move(node), parent});
            if (kind == StationNodeKind::Station)
                continue;
            // The rest of the first answer already tells what is below the top.
            if (isTop)
                parent = item;
            if (asked.insert({kind, id}).second && !isTop)
                branches.push_back({id, kind, item});
        }
    }
    return told;
}
} // namespace

struct StationTree::Loaded
{
    KestriloResult result = KestriloResult::Ok;
    bool isNew = true; ///< the list is out of date
    bool keeps = true; ///< for the next start
    StationCache cache{};
};

StationTree::StationTree(LibInstance& library, CManageStationList& stations)
    : library(library), stations(stations)
{
    retry.setSingleShot(true);
}

void StationTree::load(const QString& user, bool anew)
{
    retry.stop();
    retry.disconnect();
    connect(&retry, &QTimer::timeout, this, [this, user, anew] { load(user, anew); });
    request.start(
        [&library = library, user, anew, known = known]() -> Loaded {
            // Without the time, the next start asks for everything once more.
            StationCache told{{}, user, {}};
            if (!anew) {
                told.ModifyTime = QueryGasStationTime(library).value;
                const auto isCurrent = [&told](const StationCache& cache) {
                    return !told.ModifyTime.isEmpty() && cache.ModifyTime == told.ModifyTime &&
                           cache.UserIP == told.UserIP;
                };
                if (isCurrent(known))
                    return {.isNew = false};
                if (auto cache = ReadStationCache(); cache && isCurrent(*cache))
                    return {.keeps = false, .cache = std::move(*cache)};
            }
            auto answer = askForAll(library);
            told.items = std::move(answer.value.items);
            if (!answer.value.isComplete)
                told.ModifyTime.clear(); // the next time it may tell more
            return {.result = answer.result, .keeps = answer.value.isComplete, .cache = std::move(told)};
        },
        [this](const Loaded& answer) { take(answer); });
    emit began();
}

StationTree::State StationTree::state() const
{
    if (retry.isActive())
        return State::Failed;
    return request.isRunning() || known.UserIP.isEmpty() ? State::Loading : State::Loaded;
}

void StationTree::take(const Loaded& answer)
{
    if (answer.result != KestriloResult::Ok) {
        retry.start(Clock::nap(retryPause));
    } else if (answer.isNew) {
        known = {answer.cache.ModifyTime, answer.cache.UserIP, {}};
        stations.Replace(answer.cache.items);
        if (answer.keeps)
            keep(answer.cache);
        emit changed();
    }
    emit ended(answer.result);
}

void StationTree::keep(const StationCache& cache)
{
    writing.start(
        [cache] {
            QString error;
            return WriteStationCache(cache, &error) ? QString() : error;
        },
        [](const QString& error) {
            if (!error.isEmpty())
                qWarning("The petrol stations could not be kept: %s", qPrintable(error));
        });
}

void StationTree::clear()
{
    request.cancel();
    retry.stop();
    known = {};
    stations.RemoveAll();
    emit changed();
}

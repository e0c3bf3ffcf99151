/*
 * Finds the quickest way between nodes of the town's roads by Dijkstra's algorithm. The
 * constructor turns the roads into a graph that can be driven both ways, weighted by seconds at
 * the speed limit. next() searches once for a destination, backwards from it, and keeps the answer
 * for all nodes in ways, so later steps there are a mere lookup.
 */
#include "demo/fleet/routes.h"

#include <cmath>
#include <limits>
#include <queue>

namespace demo {

namespace {

constexpr double speedLimits[] = {100, 70, 60, 50, 30}; ///< by RoadKind, km/h

double distance(QPointF a, QPointF b)
{
    return std::hypot(a.x() - b.x(), a.y() - b.y());
}

} // namespace

Routes::Routes() : neighbours(Town::instance().nodes.size())
{
    const Town& town = Town::instance();
    for (const Road& road : town.roads) {
        for (size_t i = 1; i < road.nodes.size(); ++i) {
            const int a = road.nodes[i - 1], b = road.nodes[i];
            const double limit = speedLimits[int(road.kind)];
            // Metres by km/h times 3.6 gives seconds: 500 m at 50 km/h take 36.
            const double seconds = distance(town.nodes[size_t(a)], town.nodes[size_t(b)]) / limit * 3.6;
            neighbours[size_t(a)].push_back({b, limit, seconds});
            neighbours[size_t(b)].push_back({a, limit, seconds});
        }
    }
}

int Routes::next(int node, int destination)
{
    constexpr size_t mostDestinations = 1000; // more than there are places: strangers ask for any
    // Checked before the reference below is taken, as clearing would leave it dangling. Tables
    // dropped here are computed again when asked for.
    if (ways.size() > mostDestinations)
        ways.clear();
    std::vector<int>& way = ways[destination];
    if (way.empty()) {
        // From the destination outwards, always on from the nearest node.
        way.resize(neighbours.size(), destination);
        std::vector<double> least(neighbours.size(), std::numeric_limits<double>::max());
        std::priority_queue<std::pair<double, int>> open; // negative, so that the nearest is on top
        least[size_t(destination)] = 0;
        open.push({0, destination});
        while (!open.empty()) {
            const auto [minusSeconds, from] = open.top();
            open.pop();
            // A node is pushed again whenever a shorter way to it turns up; this skips its
            // outdated entries.
            if (-minusSeconds > least[size_t(from)])
                continue;
            for (const Neighbour& neighbour : neighbours[size_t(from)]) {
                const double seconds = neighbour.seconds - minusSeconds;
                if (seconds < least[size_t(neighbour.node)]) {
                    least[size_t(neighbour.node)] = seconds;
                    way[size_t(neighbour.node)] = from;
                    open.push({-seconds, neighbour.node});
                }
            }
        }
    }
    return way[size_t(node)];
}

double Routes::speedLimit(int from, int to) const
{
    for (const Neighbour& neighbour : neighbours[size_t(from)]) {
        if (neighbour.node == to)
            return neighbour.limit;
    }
    return speedLimits[int(RoadKind::Street)];
}

} // namespace demo

/*
 * Moves vehicles along the roads of the town, one call of move() at a time. Routes makes a graph
 * of the roads and tells from node to node how to go on; Traffic keeps a Drive for each vehicle
 * and writes the results into the fleet's DeviceState. A step first uses up a pause, then adapts
 * the speed and hands the metres to advance(), which passes nodes, begins a pause on arrival and
 * calls place() for the position. The vehicles share one random generator, so the order of calls
 * affects the outcome.
 */
#include "demo/fleet/traffic.h"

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
            const double seconds = distance(town.nodes[size_t(a)], town.nodes[size_t(b)]) / limit * 3.6;
            neighbours[size_t(a)].push_back({b, limit, seconds});
            neighbours[size_t(b)].push_back({a, limit, seconds});
        }
    }
}

// The first call for a destination fills a table for all nodes, later ones only read it. Traffic
// asks just for nodes in its destinations, which bounds the number of tables. The destination
// itself and nodes without a connection to it keep the initial value, the destination.
int Routes::next(int node, int destination)
{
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

Traffic::Traffic(Fleet& fleet, quint32 seed)
    : fleet(fleet), random(seed), drives(size_t(fleet.vehicleCount()))
{
    for (const Place& place : town.places) {
        if (place.kind != PlaceKind::City)
            destinations.push_back(place.node);
    }
    for (int i = 0; i < fleet.vehicleCount(); ++i) {
        Drive& drive = drives[size_t(i)];
        DeviceState& state = fleet.state(i);
        drive.destination = anyDestination();
        // Half way on a drive; towards the centre there are more roads and more vehicles.
        drive.from = random.bounded(int(town.nodes.size()));
        drive.to = routes.next(drive.from, drive.destination);
        drive.temper = 0.75 + random.generateDouble() * 0.3;
        state.engine = i % 4 != 3;
        if (state.engine)
            state.speed = routes.speedLimit(drive.from, drive.to) * drive.temper;
        else
            drive.pause = random.bounded(600);
        place(drive, state);
    }
}

// May return the node where the vehicle already stands. Then from and to are equal, the piece has
// length 0, and advance() ends the drive at once with a new pause.
int Traffic::anyDestination()
{
    return destinations[size_t(random.bounded(int(destinations.size())))];
}

// Seconds mustn't be negative, or the bounds given to std::clamp() would be the wrong way round.
void Traffic::move(int vehicle, double seconds)
{
    Drive& drive = drives[size_t(vehicle)];
    DeviceState& state = fleet.state(vehicle);
    if (drive.pause > 0) {
        drive.pause -= seconds;
        drive.stood += seconds;
        // The engine runs on for a moment, and some drivers forget it.
        state.engine = drive.pause <= 0 || drive.stood < 20 || vehicle % 9 == 0;
        if (drive.pause > 0)
            return;
        // Reset on leaving, so standing() is 0 during a drive.
        drive.stood = 0;
        drive.destination = anyDestination();
        drive.to = routes.next(drive.from, drive.destination);
        drive.along = 0;
    }

    // The chance is one in 2400 for each call, not each second, so shorter steps make speeding
    // more frequent.
    if (drive.speeding > 0)
        drive.speeding -= seconds;
    else if (random.bounded(2400) == 0)
        drive.speeding = 20 + random.bounded(60);
    const double wanted =
        routes.speedLimit(drive.from, drive.to) * (drive.speeding > 0 ? 1.35 : drive.temper);
    // At most 6 km/h more or 12 less per second: from 0 to 45 km/h takes 7.5 seconds.
    state.speed += std::clamp(wanted - state.speed, -12 * seconds, 6 * seconds);
    const double metres = state.speed / 3.6 * seconds;
    state.mileage += metres;
    advance(drive, state, metres);
}

void Traffic::advance(Drive& drive, DeviceState& state, double metres)
{
    drive.along += metres;
    // Metres left over at a node count on the next piece: 90 m along and 30 more on a piece of 100
    // m give 20 m on the one after. A long step can pass several nodes.
    while (true) {
        const double length = distance(town.nodes[size_t(drive.from)], town.nodes[size_t(drive.to)]);
        if (drive.along < length)
            break;
        drive.along -= length;
        drive.from = drive.to;
        if (drive.from == drive.destination) {
            drive.along = 0;
            // Mostly 30 to 429 seconds; one stop in eight can last up to 3629.
            drive.pause = 30 + random.bounded(random.bounded(8) == 0 ? 3600 : 400);
            state.speed = 0;
            break;
        }
        drive.to = routes.next(drive.from, drive.destination);
    }
    place(drive, state);
}

void Traffic::place(const Drive& drive, DeviceState& state) const
{
    const QPointF from = town.nodes[size_t(drive.from)];
    const QPointF way = town.nodes[size_t(drive.to)] - from;
    const double length = std::hypot(way.x(), way.y());
    // After an arrival both nodes are the same. The heading then stays as it was, and the division
    // below is avoided.
    if (length > 0)
        state.heading = std::fmod(std::atan2(way.x(), way.y()) * 180 / M_PI + 360, 360);
    const QPointF degrees = Plane::toDegrees(length > 0 ? from + way * (drive.along / length) : from);
    state.lng = degrees.x();
    state.lat = degrees.y();
}

} // namespace demo

#pragma once

#include <unordered_map>

#include <QRandomGenerator>

#include "demo/fleet/fleet.h"
#include "demo/town/town.h"

namespace demo {

/// The quickest way to places from anywhere on the roads.
class Routes
{
public:
    Routes();

    /// The node after this one on the way to a destination.
    int next(int node, int destination);
    /// Limit in km/h on the piece of road between neighbours.
    double speedLimit(int from, int to) const;

private:
    struct Neighbour
    {
        int node;
        double limit;
        double seconds;
    };
    std::vector<std::vector<Neighbour>> neighbours;
    std::unordered_map<int, std::vector<int>> ways; ///< by destination: from each node the next
};

/// Drives the vehicles of a fleet from place to place; there they stand for a while.
class Traffic
{
public:
    /// Spreads the vehicles over the roads.
    Traffic(Fleet& fleet, quint32 seed);

    /// Lets time pass for one vehicle.
    void move(int vehicle, double seconds);

    bool isSpeeding(int vehicle) const { return drives[size_t(vehicle)].speeding > 0; }
    /// How long it has stood, in seconds.
    double standing(int vehicle) const { return drives[size_t(vehicle)].stood; }

private:
    struct Drive
    {
        int from = 0;
        int to = 0;
        double along = 0; ///< metres from the first node
        int destination = 0;
        double pause = 0;    ///< seconds left at a place
        double stood = 0;    ///< seconds since it stopped
        double speeding = 0; ///< seconds left of driving too fast
        double temper = 1;   ///< how much of the limit the driver uses
    };

    int anyDestination();
    void advance(Drive& drive, DeviceState& state, double metres);
    void place(const Drive& drive, DeviceState& state) const;

    Fleet& fleet;
    const Town& town = Town::instance();
    Routes routes;
    QRandomGenerator random;
    std::vector<int> destinations;
    std::vector<Drive> drives;
};

} // namespace demo

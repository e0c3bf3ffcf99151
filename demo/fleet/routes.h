#pragma once

#include <unordered_map>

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

} // namespace demo

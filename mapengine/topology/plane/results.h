#pragma once

#include <exception>

#include "mapengine/topology/plane/parts.h"
#include "mapengine/topology/topo_geometry.h"

/// One geometry of all parts; null when there are none.
std::unique_ptr<CTopoGeometry> geometryOf(Parts parts);

/// What the work gives. Exceptions end here, at the library's border, as an error.
template <typename Work>
TopoResult resultOf(Work work)
{
    try {
        return work();
    } catch (const std::exception& failure) {
        return {.error = failure.what()};
    }
}

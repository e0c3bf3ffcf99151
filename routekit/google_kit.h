#pragma once

#include <QString>

#include "routekit/export.h"
#include "support/geometry/coord_sequence.h"

/// Asks a web directions service for the way through places. Points are longitude and latitude in degrees.
/// The calls wait for the service, on any thread; keep them off the GUI thread.
class TROV_EXPORT CGoogleKit
{
public:
    /// Appends the way through at least two places, in their order, to the route; false when none came. The
    /// address is that of the service without a path: "http://host:port".
    bool GetPath(const QString& address, const CCoordSequence& waypoints, CCoordSequence& route) const;
    /// The same with a whole query of the caller's.
    bool GetPath2(const QString& url, CCoordSequence& route) const;
};

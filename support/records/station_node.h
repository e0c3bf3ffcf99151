#pragma once

#include "support/records/map_objects.h"

enum class StationNodeKind
{
    Domain = 0,
    Area = 1,
    Station = 2
};

/// A node of the tree of petrol stations.
struct StationNode
{
    StationNodeKind kind = StationNodeKind::Domain;
    QString DomainName;
    QString DomainID;
    QString AreaName;
    QString AreaID; ///< of a station: the area that it was listed in
    GIS_FIXED_POINT station;
};

/*
 * Defines the virtual destructor through which collections destroy members of differing classes.
 */
#include "mapengine/topology/topo_geometry.h"

CTopoGeometry::~CTopoGeometry() = default;

/*
 * Defines the defaulted destructor of CTopoGeometry outside its header.
 */
#include "platform/topology/topo_geometry.h"

CTopoGeometry::~CTopoGeometry() = default;

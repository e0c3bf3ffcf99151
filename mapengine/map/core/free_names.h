#pragma once

#include "mapengine/map/core/feild_list.h"

/// The columns as MapInfo files name them: with 31 bytes of code page 936 at most.
MAP_EXPORT CGeoFeildList WithMapInfoNames(CGeoFeildList fields);

/// The columns as new datasets in databases name them: "gid" and others, which a database has itself, become
/// "gid_1".
MAP_EXPORT CGeoFeildList WithFreeNames(CGeoFeildList fields);

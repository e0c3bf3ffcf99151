#pragma once

#include <ogr_spatialref.h>

#include "mapengine/stores/engine/dataset.h"

// What files of features and files of pixels share.

/// Call it before anything of GDAL's.
void PrepareGdal();
/// Throws why the last call failed.
[[noreturn]] void FailInGdal(const QString& what);

/// The definition of a system; empty for none, and for one that maps don't know.
QString SystemOf(const OGRSpatialReference* system);
/// The same of one that other programs define.
QString SystemOf(const QString& definition);
/// False when GDAL doesn't know the system.
bool ReadSystem(const QString& definition, OGRSpatialReference& system);

#pragma once

#include "mapengine/stores/engine/dataset.h"

// What files of features and files of pixels share.

/// Call it before anything of GDAL's.
void PrepareGdal();
/// Throws why the last call failed.
[[noreturn]] void FailInGdal(const QString& what);

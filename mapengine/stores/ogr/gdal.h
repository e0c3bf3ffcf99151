#pragma once

#include "mapengine/stores/engine/dataset.h"

class GDALDataset;

// What files of features and files of pixels share.

/// Call it before anything of GDAL's.
void PrepareGdal();
/// Null when it fails, and when the name is of no file.
GDALDataset* OpenInGdal(const QString& path, unsigned flags, const QByteArray& option = {});
/// How many times a disk has refused what GDAL wrote on this thread: there may be gaps in its file.
int FailedWrites();
/// Throws why the last call failed.
[[noreturn]] void FailInGdal(const QString& what);

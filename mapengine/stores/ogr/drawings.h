#pragma once

#include <QByteArray>

/// Whether a drawing (DXF) does so with its blocks, which may hold others many times, and those others; or
/// whether it was cut off where GDAL would never end either.
bool MakesTooManyShapes(const QByteArray& path);

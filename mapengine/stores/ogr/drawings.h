#pragma once

#include <QString>

/// How many shapes a drawing (DXF) makes from its blocks, which may hold others many times, and those others.
double ShapesFromBlocks(const QString& path);

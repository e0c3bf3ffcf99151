#pragma once

#include <QByteArray>

/// How many shapes a drawing (DXF) makes from its blocks, which may hold others many times, and those others.
/// Without end when one holds itself.
double ShapesFromBlocks(const QByteArray& path);

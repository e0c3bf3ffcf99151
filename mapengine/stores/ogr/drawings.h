#pragma once

#include <QByteArray>

/// Whether a drawing (DXF) does so with its blocks, which may hold others many times, and those others.
bool MakesTooManyShapes(const QByteArray& path);

#pragma once

#include <QString>

class OGRSpatialReference;

// Coordinate systems as maps know them, and as other programs do.

/// The definition of a system; empty for none, and for one that maps don't know.
QString SystemOf(const OGRSpatialReference* system);
/// The same of one that other programs define.
QString SystemOf(const QString& definition);
/// False when GDAL doesn't know the system.
bool ReadSystem(const QString& definition, OGRSpatialReference& system);
/// How far the same coordinates lie from each other in two systems, in the middle of the first one's area; 0
/// where nobody knows that area.
double MetresBetween(const OGRSpatialReference& system, const QString& other);

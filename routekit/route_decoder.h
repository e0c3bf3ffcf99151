#pragma once

#include <QByteArray>

#include "support/geometry/coord_sequence.h"

/// Reads what a directions service answers.

/// The text "points" of the first of the "polylines" in a JSON document, wherever nested objects hold them;
/// empty when there is none.
QByteArray FindPoints(const QByteArray& document);

/// Appends the points of an encoded line: differences of latitude and longitude in steps of 0.00001 degrees,
/// each in groups of 5 bits. What can't be read ends the line with its last whole point.
void DecodePolyline(QByteArrayView text, CCoordSequence& route);

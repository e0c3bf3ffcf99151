#pragma once

#include "mapengine/map/core/feature.h"

/// Well-known text, for people and other programs. Six decimals; a point at (0, 0) counts as empty.
MAP_EXPORT QString ToWkt(const CFeature& feature);

/// Null when the text is no geometry; error then says why. Keywords are upper case, heights are passed over,
/// and so is what follows the geometry. A line or ring ends before its first faulty coordinate.
MAP_EXPORT std::unique_ptr<CFeature> FromWkt(QStringView text, QString* error = nullptr);

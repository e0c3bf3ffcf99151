#pragma once

#include <memory>

#include <QByteArray>

#include "mapengine/map/core/feature.h"

/// Well-known binary, the form in which geometries go to stores and come back.
/// Written little-endian, in two dimensions, rings as they are.
MAP_EXPORT QByteArray ToWkb(const CFeature& feature);

/// Reads either byte order; heights are left out. Null for anything that is no whole geometry. A collection
/// keeps the members that can be read.
MAP_EXPORT std::unique_ptr<CFeature> FromWkb(QByteArrayView wkb);

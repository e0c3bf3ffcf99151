#pragma once

#include <QPixmap>

#include "mapengine/map/core/feature.h"
#include "mapengine/mapwindow/export.h"

/// What features of a kind look like in a style, on a pale ground, as the map is. Large symbols are drawn as
/// small as the picture needs them. The ratio is that of the screen's pixels to those of the size.
MAPWINDOW_EXPORT QPixmap StyleSample(FeatureType kind, const SYMBOL_STYLE& style, const QSize& size,
                                     double ratio);

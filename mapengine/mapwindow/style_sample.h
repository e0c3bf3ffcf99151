#pragma once

#include <QPixmap>

#include "mapengine/map/core/feature.h"
#include "mapengine/mapwindow/export.h"

/// Most styles are black, and the windows may be dark.
constexpr QRgb paleGround = 0xffe8ece2;

/// What features of a kind look like in a style, on a pale ground, as the map is. Large symbols are drawn as
/// small as the picture needs them. The ratio is that of the screen's pixels to those of the size.
MAPWINDOW_EXPORT QPixmap StyleSample(FeatureType kind, const SYMBOL_STYLE& style, const QSize& size,
                                     double ratio);
/// How a label style writes its own name, black and, where it leaves the ground open, on orange.
MAPWINDOW_EXPORT QPixmap LabelStyleSample(int labelStyle, const QSize& size, double ratio);

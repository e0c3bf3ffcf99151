#pragma once

#include "mapengine/projection/projection.h"

// The coordinate systems of web maps, by their own formulas.

constexpr double webMercatorHalfWidth = 20037508.342789244;
constexpr QLatin1StringView webMercatorDefinition("+proj=merc +lon_0=0 +k=1 +x_0=0 +y_0=0 +a=6378137 "
                                                  "+b=6378137 +towgs84=0,0,0,0,0,0,0 +units=m +no_defs");

/// Null when the code, or the text, names none of them.
std::unique_ptr<CProjection> createWebMapProjection(int code);
std::unique_ptr<CProjection> createWebMapProjection(const QString& definition);

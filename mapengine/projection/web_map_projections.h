#pragma once

#include "mapengine/projection/projection.h"

// The coordinate systems of web maps, by their own formulas.

constexpr double webMercatorHalfWidth = 20037508.342789244;

/// Null when the code, or the text, names none of them.
std::unique_ptr<CProjection> createWebMapProjection(int code);
std::unique_ptr<CProjection> createWebMapProjection(const QString& definition);

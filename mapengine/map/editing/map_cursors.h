#pragma once

#include <optional>

#include <QCursor>

#include "mapengine/map/editing/geo_tools.h"

/// None for a type that leaves the cursor as it is.
std::optional<QCursor> MapCursor(CursorType type);

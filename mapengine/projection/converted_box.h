#pragma once

#include <functional>

#include "mapengine/projection/export.h"
#include "support/geometry/rect.h"

/// The box around a converted one, whose edges may turn and bend on the way. Places that the conversion
/// refuses are left out; whole says whether there were none.
RAVELUN_EXPORT RectB ConvertBox(const RectB& box, const std::function<bool(PointD&)>& convert,
                                bool* whole = nullptr);

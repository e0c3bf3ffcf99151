#pragma once

#include <functional>

#include "mapengine/projection/projection.h"

/// The box around a converted one, whose edges may turn and bend on the way. Its system, null for longitude
/// and latitude, tells whether a pole lies in it: then all that is around the pole belongs to it. Places that
/// the conversion refuses are left out; whole says whether there were none.
RAVELUN_EXPORT RectB ConvertBox(const RectB& box, const CProjection* system,
                                const std::function<bool(PointD&)>& convert, bool* whole = nullptr);

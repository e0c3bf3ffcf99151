#pragma once

#include <QImage>

#include "mapengine/render/export.h"

/// A point type drawn once, at the current resolution, for maps that show it thousands of times.
struct RENDER_EXPORT PointPicture
{
    explicit PointPicture(uint32_t pointType);

    QImage image;  ///< empty when nothing is drawn
    QPoint corner; ///< its top-left pixel, seen from the pixel of the point
};

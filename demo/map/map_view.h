#pragma once

#include <cmath>

#include "demo/town/town.h"

namespace demo {

/// From the plane to the pixels of a whole world map at one scale, in the web's own projection or in degrees.
struct MapView
{
    bool inDegrees = false;
    double scaleX = 1; ///< pixels for a metre of the projection, or for a degree
    double scaleY = 1;

    QPointF pixel(QPointF position) const
    {
        const QPointF where = inDegrees ? Plane::toDegrees(position) : Plane::toMercator(position);
        return {where.x() * scaleX, -where.y() * scaleY};
    }
    QPointF position(QPointF pixel) const
    {
        const QPointF where(pixel.x() / scaleX, -pixel.y() / scaleY);
        return inDegrees ? Plane::fromDegrees(where.x(), where.y()) : Plane::fromMercator(where);
    }
    QPolygonF pixels(const QPolygonF& line) const
    {
        QPolygonF result;
        result.reserve(line.size());
        for (const QPointF& point : line)
            result.append(pixel(point));
        return result;
    }
    /// 1 when the world is 256 pixels wide, one more whenever it doubles.
    double level() const
    {
        const double worldWidth = scaleX * (inDegrees ? 360 : 2 * M_PI * 6378137);
        return std::log2(worldWidth / 256) + 1;
    }

    friend bool operator==(const MapView&, const MapView&) = default;
};

} // namespace demo

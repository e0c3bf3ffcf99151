#include "mapengine/map/core/raster_provider.h"

#include <QSize>

PointD GeoTransform::PixelToDs(const QPointF& pixel) const
{
    return {values[0] + pixel.x() * values[1] + pixel.y() * values[2],
            values[3] + pixel.x() * values[4] + pixel.y() * values[5]};
}

QPointF GeoTransform::DsToPixel(const PointD& place) const
{
    const double area = values[1] * values[5] - values[2] * values[4];
    const double x = place.x - values[0], y = place.y - values[3];
    return {(x * values[5] - y * values[2]) / area, (y * values[1] - x * values[4]) / area};
}

RectB CRasterDataProvider::GetBound() const
{
    const QSize size = GetSize();
    RectB bound;
    for (const double x : {0, size.width()}) {
        for (const double y : {0, size.height()}) {
            const PointD corner = transform.PixelToDs({x, y});
            bound.UionBox({corner, corner});
        }
    }
    return bound;
}

/*
 * Converts between pixels, map coordinates and degrees, and derives levels and scales from them.
 * MapPlace does the arithmetic of one scale and origin; MapView adds the window, a table of level
 * scales and the projection. Pixels become map coordinates first and then degrees, and without a
 * projection that second step changes nothing. Print scales also depend on the dpi of the shared
 * render context at the time of the call.
 */
#include "mapengine/map/core/map_view.h"

#include <numbers>

#include "mapengine/projection/converted_box.h"
#include "mapengine/render/render_manager.h"

namespace {

/// Metres of a degree on the equator, as web maps have it.
constexpr double metresPerDegree = 20037508.342789244 / 180;

double dotsPerMetre()
{
    // An inch is 0.0254 metres, so 96 dpi give about 3780.
    return CRenderManager::m_RenderContex.dpiX / 0.0254;
}

} // namespace

QRectF MapPlace::FromPlace(const MapPlace& other, const QRectF& drawn) const
{
    // With scales of 100 before and 200 now, and origins 0 and 50, x = 10 comes to 10 * 2 + 50 =
    // 70, and a width of 30 becomes 60.
    const double zoomX = scaleX / other.scaleX, zoomY = scaleY / other.scaleY;
    return {(drawn.x() - other.originX) * zoomX + originX, (drawn.y() - other.originY) * zoomY + originY,
            drawn.width() * zoomX, drawn.height() * zoomY};
}

MapView::MapView()
{
    // Each level doubles the one before: level 1 has 1 pixel for a map unit, level 8 has 128. All
    // 31 are filled, whatever the level count is.
    for (int level = 1; level <= maxLevels; ++level)
        SetLevelScale(level, std::exp2(level - 1), std::exp2(level - 1));
}

void MapView::SetLevelCount(int count)
{
    levelCount = std::clamp(count, 1, maxLevels);
}

bool MapView::SetLevelScale(int level, double scaleX, double scaleY)
{
    if (!isLevel(level))
        return false;
    scalesX[size_t(level - 1)] = scaleX;
    scalesY[size_t(level - 1)] = scaleY;
    return true;
}

double MapView::FittingScale(const RectB& box) const
{
    // Keeps a box without width or height, a single point say, from dividing by zero. Its scale is
    // then huge.
    constexpr double smallest = 1e-10;
    return std::min(size.height() / std::max(box.Height(), smallest),
                    size.width() / std::max(box.Width(), smallest));
}

int MapView::FittingLevel(const RectB& box) const
{
    const double scale = FittingScale(box);
    // A box of 4 by 2 units in a window of 800 by 600 has the scale 200, so level 8 with 128 fits
    // and level 9 with 256 doesn't. The search ends at the first level that is too large, so
    // scales must rise with the level. If none fits, 0 is left and ClampLevel raises it.
    int level = 0;
    while (level < levelCount && GetLevelScale(level + 1) <= scale)
        ++level;
    return ClampLevel(level);
}

MapPlace MapView::PlaceAt(int level, const PointD& point, const QPointF& pixel) const
{
    // ToPixel solved for the origin: at scale 2, the point (10, 10) on pixel (400, 300) gives the
    // origin (380, 320). The signs differ because map y goes up and pixel y down.
    const double scaleX = GetLevelScale(level), scaleY = GetLevelScaleY(level);
    return {.level = level,
            .originX = pixel.x() - scaleX * point.x,
            .originY = pixel.y() + scaleY * point.y,
            .scaleX = scaleX,
            .scaleY = scaleY};
}

QRectF MapView::PJtoDev(const RectB& box) const
{
    return box.valid ? QRectF(PJtoDev(box.GetLeftTop()), PJtoDev(box.GetRightBottom())) : QRectF();
}

PointD MapView::DevtoPJ(const QPointF& pixel) const
{
    PointD point = place.ToMap(pixel);
    if (projection && projection->GetBound().valid) {
        const RectB& bound = projection->GetBound();
        point.x = std::clamp(point.x, bound.minX, bound.maxX);
        point.y = std::clamp(point.y, bound.minY, bound.maxY);
    }
    return point;
}

RectB MapView::DevtoPJ(const QRectF& pixels) const
{
    // Each corner is held to the projection's bound by itself, so a window wholly beyond it can
    // give a box without extent.
    return {DevtoPJ(pixels.topLeft()), DevtoPJ(pixels.bottomRight())};
}

PointD MapView::PJtoBL(PointD point) const
{
    if (projection)
        projection->PJtoBL(point);
    return point;
}

PointD MapView::BLtoPJ(PointD point) const
{
    if (projection)
        projection->BLtoPJ(point);
    return point;
}

RectB MapView::PJtoBL(const RectB& box) const
{
    if (!projection)
        return box;
    return ConvertBox(box, projection.get(), [this](PointD& point) { return projection->PJtoBL(point); });
}

RectB MapView::BLtoPJ(const RectB& box) const
{
    if (!projection)
        return box;
    return ConvertBox(box, nullptr, [this](PointD& point) { return projection->BLtoPJ(point); });
}

/// Where a scale can be measured: in the map's data, else in what the window shows, else, far away from all,
/// anywhere.
RectB MapView::measurable(const RectB& data) const
{
    if (!data.IsEmpty())
        return data;
    const RectB shown = GetViewBox();
    return shown.IsEmpty() && projection ? projection->GetBound() : shown;
}

double MapView::GetGroundResolution(const RectB& measured) const
{
    // Must have a width, since the result is divided by it.
    const RectB box = measurable(measured);
    const double latitude = PJtoBL(DevtoPJ(QPointF(GetCenter()))).y;
    const double degrees = PJtoBL(box.GetRightBottom()).x - PJtoBL(box.GetLeftTop()).x;
    // Metres across the box over its pixels. The cosine shortens a degree away from the equator:
    // at latitude 60, 10 degrees over 1000 pixels are about 557 metres a pixel.
    return degrees * metresPerDegree * std::cos(latitude * std::numbers::pi / 180) /
           (box.Width() * place.scaleX);
}

double MapView::GetPrintScale(const RectB& measured) const
{
    // At 96 dpi, with 1 pixel for a unit of 1 metre, this is about 3780. ScaleForDenominator turns
    // that back into 1.
    return dotsPerMetre() / place.scaleX * metresPerUnit(measured);
}

double MapView::ScaleForDenominator(double denominator, const RectB& measured) const
{
    return dotsPerMetre() / denominator * metresPerUnit(measured);
}

/// Along the equator. Without a projection map units count as metres.
double MapView::metresPerUnit(const RectB& measured) const
{
    if (!projection)
        return 1;
    const RectB box = measurable(measured);
    return (PJtoBL(PointD(box.maxX, 0)).x - PJtoBL(PointD(box.minX, 0)).x) * metresPerDegree / box.Width();
}

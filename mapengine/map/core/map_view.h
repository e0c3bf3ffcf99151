#pragma once

#include <array>
#include <memory>
#include <optional>

#include <QRectF>

#include "mapengine/map/export.h"
#include "mapengine/projection/projection.h"

/// Of pixels.
inline QRectF SquareAround(const QPointF& middle, double half)
{
    return {middle.x() - half, middle.y() - half, 2 * half, 2 * half};
}

/// Where map coordinates lie in the window: x to the right, y downwards, in pixels.
struct MAP_EXPORT MapPlace
{
    int level = 1;
    double originX = 0; ///< where (0, 0) lies
    double originY = 0;
    double scaleX = 100; ///< pixels for a map unit
    double scaleY = 100;

    QPointF ToPixel(const PointD& point) const
    {
        return {scaleX * point.x + originX, originY - scaleY * point.y};
    }
    PointD ToMap(const QPointF& pixel) const
    {
        return {(pixel.x() - originX) / scaleX, (originY - pixel.y()) / scaleY};
    }
    /// Where something drawn for another place lies now.
    QRectF FromPlace(const MapPlace& other, const QRectF& drawn) const;

    bool SameScale(const MapPlace& other) const { return scaleX == other.scaleX && scaleY == other.scaleY; }
    bool operator==(const MapPlace&) const = default;
};

/// The part of the world that a window shows: its zoom levels, its scale and the map's coordinate system.
///
/// There are three kinds of coordinates: pixels (Qt's types), map coordinates (PJ), and longitude and
/// latitude in degrees (BL). Without a projection map coordinates are the data's own, and BL is the same.
class MAP_EXPORT MapView
{
public:
    static constexpr int maxLevels = 31;

    MapView();

    QSize size; ///< of the window
    MapPlace place;

    // Zoom levels count from 1, the smallest scale.
    int GetLevelCount() const { return levelCount; }
    void SetLevelCount(int count);
    int GetMinVisibleLevel() const { return minVisibleLevel; }
    void SetMinVisibleLevel(int level) { minVisibleLevel = std::max(level, 1); }
    /// To the levels that may be shown.
    int ClampLevel(int level) const { return std::min(std::max(level, minVisibleLevel), levelCount); }
    /// Pixels for a map unit; 0 for a level that doesn't exist.
    double GetLevelScale(int level) const { return isLevel(level) ? scalesX[size_t(level - 1)] : 0; }
    double GetLevelScaleY(int level) const { return isLevel(level) ? scalesY[size_t(level - 1)] : 0; }
    /// False for a level that doesn't exist.
    bool SetLevelScale(int level, double scaleX, double scaleY);
    /// The scale at which a box just fits into the window.
    double FittingScale(const RectB& box) const;
    /// The last level at which a box still fits into the window.
    int FittingLevel(const RectB& box) const;

    /// The place of a level at which a map point lies on a pixel.
    MapPlace PlaceAt(int level, const PointD& point, const QPointF& pixel) const;

    /// Returns the one before.
    std::unique_ptr<const CProjection> SetProjection(std::unique_ptr<const CProjection> newProjection)
    {
        return std::exchange(projection, std::move(newProjection));
    }
    const CProjection* GetProjection() const { return projection.get(); }

    QPointF PJtoDev(const PointD& point) const { return place.ToPixel(point); }
    QRectF PJtoDev(const RectB& box) const;
    /// At most the edge of what the projection can show.
    PointD DevtoPJ(const QPointF& pixel) const;
    RectB DevtoPJ(const QRectF& pixels) const;
    PointD PJtoBL(PointD point) const;
    PointD BLtoPJ(PointD point) const;
    RectB PJtoBL(const RectB& box) const;
    RectB BLtoPJ(const RectB& box) const;

    QRect GetClientBound() const { return {QPoint(0, 0), size}; }
    /// The pixel in the middle.
    QPoint GetCenter() const { return {size.width() / 2, size.height() / 2}; }
    /// What the window shows, in map coordinates.
    RectB GetViewBox() const { return DevtoPJ(QRectF(GetClientBound())); }

    /// Metres for a pixel in the middle of the window. The scale is measured over a box of the map.
    double GetGroundResolution(const RectB& measured) const;
    /// The denominator of the scale, as printed.
    double GetPrintScale(const RectB& measured) const;
    /// Pixels for a map unit at which the scale has that denominator; the other way round.
    double ScaleForDenominator(double denominator, const RectB& measured) const;

private:
    bool isLevel(int level) const { return level >= 1 && level <= maxLevels; }
    RectB measurable(const RectB& data) const;
    double metresPerUnit(const RectB& measured) const;

    int levelCount = maxLevels;
    int minVisibleLevel = 1;
    std::array<double, maxLevels> scalesX;
    std::array<double, maxLevels> scalesY;
    std::unique_ptr<const CProjection> projection;
};

#pragma once

#include <map>
#include <memory>

#include <QImage>

#include "mapengine/map/core/feature.h"
#include "mapengine/map/core/map_host.h"

class CGeoLayer;
class CGeoMap;
class QPainter;

/// A mark that moves on the map for a while: here a circle that grows and fades. Its picture changes every
/// 100 milliseconds.
class MAP_EXPORT CGeoAnimate
{
public:
    /// The size is the largest radius in pixels at 96 DPI, a cycle so many pictures.
    CGeoAnimate(const PointD& position, QRgb fillColor, QRgb outlineColor, int size, int cycle);
    CGeoAnimate(const CGeoAnimate&) = delete;
    CGeoAnimate& operator=(const CGeoAnimate&) = delete;
    virtual ~CGeoAnimate() = default;

    /// How many cycles are shown.
    void SetShowTime(int cycles) { showTime = cycles; }

    virtual void Draw(const CGeoMap& map, QPainter& painter) const;
    /// Goes on to the next picture; false after the last one.
    virtual bool Next(const CGeoMap& map);

protected:
    explicit CGeoAnimate(const PointD& position, int cycle) : position(position), cycle(cycle) {}

    PointD position; ///< in map coordinates
    int cycle;
    int frame = 1; ///< of the cycle
    int showTime = 1;

private:
    QRgb fillColor = 0xff000000;
    QRgb outlineColor = 0xff000000;
    int size = 0;
};

/// A feature that flashes: hidden and shown in turns, each of them one cycle, shown in the last one.
class MAP_EXPORT CGeoFeatureAnimate : public CGeoAnimate
{
public:
    CGeoFeatureAnimate(CGeoLayer& layer, std::unique_ptr<CFeature> feature, QRgb color, int penWidth);

    void SetShowInterval(int milliseconds) { interval = std::chrono::milliseconds(milliseconds); }

    void Draw(const CGeoMap& map, QPainter& painter) const override;
    bool Next(const CGeoMap& map) override;

private:
    const CGeoLayer* layer; ///< ends with it
    std::unique_ptr<CFeature> feature;
    QRgb color;
    int penWidth;
    std::chrono::milliseconds interval{0};
    std::optional<IMapHost::Clock::time_point> begin; ///< of the cycle
};

/// A moving picture.
class MAP_EXPORT CGeoMediaAnimate : public CGeoAnimate
{
public:
    /// Null when the file is no GIF.
    static std::unique_ptr<CGeoMediaAnimate> CreateGif(const PointD& position, const QString& path);

    void Draw(const CGeoMap& map, QPainter& painter) const override;

private:
    CGeoMediaAnimate(const PointD& position, std::vector<QImage> pictures)
        : CGeoAnimate(position, int(pictures.size())), pictures(std::move(pictures))
    {
    }

    std::vector<QImage> pictures;
};

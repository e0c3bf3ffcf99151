// Heat maps: how points warm the pixels around them.

#include <array>
#include <cmath>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/prepared_pass.h"
#include "mapengine/map/themes/color_relief.h"
#include "mapengine/map/themes/point_theme.h"
#include "support/base/parallel.h"

namespace {

/// Colours for every 25 degrees of heat; the first is that of 1.
constexpr std::array<std::array<QRgb, 11>, 3> palettes = {{
    {0x000066, 0x62079a, 0x9a0199, 0xbf0b89, 0xd92c4a, 0xe9530e, 0xf37a00, 0xfca500, 0xfcc900, 0xfde47f,
     0xffffff},
    {0x0000ff, 0x0000f6, 0x01a0f6, 0x00ecec, 0x00ff00, 0xffff00, 0xe7c000, 0xff9000, 0xff0000, 0xff7f7f,
     0xffffff},
    {0x0000ff, 0x0000f9, 0x0000fc, 0x0000ff, 0x5500aa, 0xaa0055, 0xff0000, 0xff5555, 0xffaaaa, 0xffffff,
     0xffffff},
}};

QRgb colorOf(int style, double heat)
{
    const auto& palette = palettes[style >= 0 && style < int(palettes.size()) ? size_t(style) : 0];
    if (heat >= 250)
        return palette.back();
    const size_t below = size_t(heat / 25);
    const double from = below == 0 ? 1 : double(below) * 25, to = double(below + 1) * 25;
    return BlendColors(palette[below], palette[below + 1], std::max(heat - from, 0.0) / (to - from));
}

constexpr int finer = 16; // colours for each degree

/// Full heat is 255.
std::vector<QRgb> colorsOf(int style)
{
    std::vector<QRgb> colors;
    for (int i = 0; i <= 255 * finer; ++i) {
        const double degrees = double(i) / finer;
        const QRgb color = colorOf(style, degrees);
        const int alpha = degrees < 1 ? 0 : std::min(int(degrees), 250);
        colors.push_back(qPremultiply(qRgba(qRed(color), qGreen(color), qBlue(color), alpha)));
    }
    return colors;
}

/// What a point takes from the coldness of the pixels around it, by their distance.
class Kernel
{
public:
    Kernel(int radius, double strength)
        : radius(radius),
          width((2 * radius + lanes - 1) / lanes * lanes),
          shares(size_t(width) * 2 * size_t(radius))
    {
        for (int y = 0; y < 2 * radius; ++y) {
            for (int x = 0; x < 2 * radius; ++x)
                shares[size_t(y) * size_t(width) + size_t(x)] =
                    float(std::max(radius - std::hypot(x - radius, y - radius), 0.0) * strength);
        }
    }

    int GetWidth() const { return width; }

    /// Warms the pixels of a row, from as far left of the point as it reaches.
    void Warm(float* __restrict coldness, int below, float weight) const
    {
        const float* __restrict share = &shares[size_t(below + radius) * size_t(width)];
        for (int x = 0; x < width; x += lanes) {
            for (int i = 0; i < lanes; ++i)
                coldness[x + i] *= std::max(1 - share[x + i] * weight, 0.0f);
        }
    }

private:
    static constexpr int lanes = 8; ///< so many the compiler has computed at once

    int radius;
    int width;
    std::vector<float> shares;
};

/// All in pixels at 96 DPI, so that the picture is the same at every resolution, or in larger ones.
struct Heat
{
    using Point = std::vector<WeightedPoint>::const_iterator;

    std::shared_ptr<const std::vector<WeightedPoint>> points;
    MapPlace place;
    double zoom; ///< pixels of the window for one of those
    QSize window;
    int radius;
    int margin;
    int plotRadius;
    int style;
    std::optional<int> maxWeight; ///< none: to be found

    static int rounded(double pixel)
    {
        constexpr double limit = 1e9;
        return int(std::clamp(pixel, -limit, limit) + std::copysign(0.5, pixel));
    }
    int columnOf(const WeightedPoint& point) const
    {
        return rounded((place.scaleX * point.place.x + place.originX) / zoom);
    }
    int rowOf(const WeightedPoint& point) const
    {
        return rounded((place.originY - place.scaleY * point.place.y) / zoom);
    }
    /// The first point from a column on.
    Point findColumn(int column, Point from) const
    {
        return std::partition_point(from, points->end(), [this, column](const WeightedPoint& point) {
            return columnOf(point) < column;
        });
    }

    static constexpr int parts = 64;
    /// Has the points between two ones visited in parts, at once. All of one column are in the same part.
    void forEachPart(Point first, Point last, const std::function<void(int, Point, Point)>& visit) const
    {
        const auto border = [&](int part) {
            const Point point = first + (last - first) * part / parts;
            return point == first || point == last ? point : findColumn(columnOf(*point), first);
        };
        forEachInParallel(parts, [&](int part) { visit(part, border(part), border(part + 1)); });
    }

    /// A mean of the weights that lie on one pixel, in which the large ones count most.
    int findMaxWeight() const
    {
        std::array<std::vector<double>, parts> sums;
        forEachPart(points->begin(), points->end(), [&](int part, Point point, Point last) {
            std::vector<std::pair<int, double>> column;
            while (point != last) {
                column.clear();
                for (const int x = columnOf(*point); point != last && columnOf(*point) == x; ++point)
                    column.push_back({rowOf(*point), point->weight});
                std::ranges::sort(column, {}, &std::pair<int, double>::first);
                for (size_t i = 0; i < column.size();) {
                    const int y = column[i].first;
                    double sum = 0;
                    for (; i < column.size() && column[i].first == y; ++i)
                        sum += column[i].second;
                    if (sum >= 2)
                        sums[size_t(part)].push_back(sum);
                }
            }
        });
        double mean = 1;
        for (const auto& part : sums) {
            for (const double sum : part)
                mean = (mean * mean * mean + sum * sum * sum) / (mean * mean + sum * sum);
        }
        return int(std::clamp(std::round(mean), 1.0, 1e9));
    }

    struct Result
    {
        QImage picture;
        int maxWeight = 1;
    };
    Result run(const std::atomic<bool>& unwanted) const
    {
        Result result;
        result.maxWeight = maxWeight ? *maxWeight : findMaxWeight();
        constexpr int smooth = 40; // where points warm more than that, larger pixels look the same
        if (const int larger = (radius + smooth - 1) / smooth; larger > 1) {
            Heat coarse = *this;
            coarse.maxWeight = result.maxWeight;
            coarse.zoom *= larger;
            coarse.radius /= larger;
            coarse.margin /= larger;
            return coarse.run(unwanted);
        }
        const QSize size((QSizeF(window) / zoom).toSize().expandedTo({1, 1}));
        const int reach = std::min(margin, radius); // points farther outside warm nothing
        const int wide = size.width() + 2 * reach, high = size.height() + 2 * reach;
        std::vector<float> weights(size_t(wide) * size_t(high));
        const Point first = findColumn(-reach, points->begin());
        forEachPart(first, findColumn(wide - reach, first), [&](int, Point point, Point last) {
            for (; point != last; ++point) {
                const int x = columnOf(*point) + reach, y = rowOf(*point) + reach;
                if (y >= 0 && y < high)
                    weights[size_t(y) * size_t(wide) + size_t(x)] += float(point->weight);
            }
        });

        // Heat grows from h to h + a - h a / 256 with a point that adds a. So of the way to 256, which is the
        // coldness, each point leaves 1 - a / 256, in whatever order.
        const Kernel kernel(radius, 255.0 / 256 / radius / plotRadius / result.maxWeight);
        const std::vector<QRgb> colors = colorsOf(style);
        result.picture = QImage(size, QImage::Format_ARGB32_Premultiplied);
        const std::span pixels(reinterpret_cast<QRgb*>(result.picture.bits()),
                               size_t(size.width()) * size_t(size.height()));
        constexpr int strip = 32; // rows that fit into a processor's own memory
        forEachInParallel((size.height() + strip - 1) / strip, [&](int part) {
            const int top = part * strip, bottom = std::min(top + strip, size.height());
            const int length = wide + kernel.GetWidth();
            std::vector<float> coldness(size_t(length) * strip, 1);
            for (int y = std::max(top - radius + 1, -reach);
                 y < std::min(bottom + radius, size.height() + reach) && !unwanted; ++y) {
                const float* weight = &weights[size_t(y + reach) * size_t(wide)];
                for (int x = 0; x < wide; ++x) {
                    if (weight[x] <= 0)
                        continue;
                    for (int row = std::max(top, y - radius); row < std::min(bottom, y + radius); ++row)
                        kernel.Warm(&coldness[size_t(row - top) * size_t(length) + size_t(x)], row - y,
                                    weight[x]);
                }
            }
            for (int y = top; y < bottom; ++y) {
                const float* cold = &coldness[size_t(y - top) * size_t(length) + size_t(reach + radius)];
                QRgb* pixel = &pixels[size_t(y) * size_t(size.width())];
                for (int x = 0; x < size.width(); ++x)
                    pixel[x] = colors[size_t(std::min(256 * (1 - cold[x]), 255.0f) * finer)];
            }
        });
        if (size != window && !unwanted)
            result.picture = result.picture.scaled(window, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        return result;
    }
};

} // namespace

CGeoPointThemeLayer::WeightOf CGeoHeatMapLayer::weightOf() const
{
    return [](double value) { return value > 1 ? std::floor(std::sqrt(value)) : 1; };
}

std::unique_ptr<ILayerPass> CGeoHeatMapLayer::Draw(const RectB& /*view*/)
{
    if (!points || points->empty())
        return nullptr;

    class Pass : public PreparedPass<Heat::Result>
    {
    public:
        Pass(CGeoHeatMapLayer& layer, const Heat& heat)
            : PreparedPass([heat](const std::atomic<bool>& unwanted) { return heat.run(unwanted); }),
              layer(layer),
              points(heat.points),
              scale(heat.place.scaleX)
        {
        }

    private:
        bool draw(const Heat::Result& heat) override
        {
            layer.maxWeight = heat.maxWeight;
            layer.weighed = points; // the layer may have others by now
            layer.weighedScale = scale;
            layer.GetGeoMap().GetRender().DrawImage(RImage(heat.picture), 0, 0, AlignTopLeft);
            return false;
        }

        CGeoHeatMapLayer& layer;
        Points points;
        double scale;
    };

    constexpr int farthest = 1000; // wider than that no map is readable, but a file may say anything
    const auto usual = [](int value, int standard) { return value < 1 ? standard : value; };
    const MapPlace& place = GetGeoMap().GetPlace();
    Heat heat;
    heat.points = points;
    heat.place = place;
    heat.zoom = CRenderManager::m_RenderContex.Zoom();
    heat.window = GetGeoMap().GetClientBound().size();
    heat.radius = std::min(usual(radio, 20), farthest);
    heat.margin = std::min(usual(maxRadio, 50), farthest);
    heat.plotRadius = usual(plotRadio, 10);
    heat.style = heatStyle;
    if (weighed == points && weighedScale == place.scaleX)
        heat.maxWeight = std::max(maxWeight, 1);
    return std::make_unique<Pass>(*this, heat);
}

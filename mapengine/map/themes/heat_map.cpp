// Heat maps: how points warm the pixels around them.

#include <array>
#include <cmath>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/prepared_pass.h"
#include "mapengine/map/themes/color_relief.h"
#include "mapengine/map/themes/point_theme.h"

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

/// All in pixels at 96 DPI, so that the picture is the same at every resolution.
struct Heat
{
    std::shared_ptr<const std::vector<WeightedPoint>> points;
    MapPlace place;
    double zoom;
    QSize window;
    int radius;
    int margin;
    int plotRadius;
    int style;
    std::optional<int> maxWeight; ///< none: to be found

    QPoint pixelOf(const WeightedPoint& point) const
    {
        const QPointF pixel = place.ToPixel(point.place) / zoom;
        constexpr double limit = 1e9;
        return {int(std::round(std::clamp(pixel.x(), -limit, limit))),
                int(std::round(std::clamp(pixel.y(), -limit, limit)))};
    }

    /// A mean of the weights that lie on one pixel, in which the large ones count most.
    int findMaxWeight() const
    {
        std::vector<std::pair<qint64, double>> pixels;
        pixels.reserve(points->size());
        for (const WeightedPoint& point : *points) {
            const QPoint pixel = pixelOf(point);
            pixels.push_back({(qint64(pixel.x()) << 32) + pixel.y(), point.weight});
        }
        std::ranges::sort(pixels, {}, &std::pair<qint64, double>::first);
        double mean = 1;
        for (size_t i = 0; i < pixels.size();) {
            const qint64 pixel = pixels[i].first;
            double sum = 0;
            for (; i < pixels.size() && pixels[i].first == pixel; ++i)
                sum += pixels[i].second;
            if (sum >= 2)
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
        const QSize size((QSizeF(window) / zoom).toSize().expandedTo({1, 1}));
        const int wide = size.width() + 2 * margin, high = size.height() + 2 * margin;
        std::vector<float> weights(size_t(wide) * size_t(high));
        for (const WeightedPoint& point : *points) {
            const QPoint pixel = pixelOf(point) + QPoint(margin, margin);
            if (QRect(0, 0, wide, high).contains(pixel))
                weights[size_t(pixel.y()) * size_t(wide) + size_t(pixel.x())] += float(point.weight);
        }

        const int side = 2 * radius;
        std::vector<float> kernel(size_t(side) * size_t(side));
        const double strength = 255.0 / radius / plotRadius / result.maxWeight;
        for (int y = 0; y < side; ++y) {
            for (int x = 0; x < side; ++x)
                kernel[size_t(y) * size_t(side) + size_t(x)] =
                    float(std::max(radius - std::hypot(x - radius, y - radius), 0.0) * strength);
        }

        std::vector<float> heat(size_t(size.width()) * size_t(size.height()));
        for (int row = 0; row < high; ++row) {
            if (unwanted)
                return result;
            for (int column = 0; column < wide; ++column) {
                const float weight = weights[size_t(row) * size_t(wide) + size_t(column)];
                if (weight <= 0)
                    continue;
                const QPoint corner(column - margin - radius, row - margin - radius);
                const QRect warmed = QRect(corner, QSize(side, side)).intersected({{0, 0}, size});
                for (int y = warmed.top(); y <= warmed.bottom(); ++y) {
                    float* cell = &heat[size_t(y) * size_t(size.width())];
                    const float* share = &kernel[size_t(y - corner.y()) * size_t(side)] - corner.x();
                    for (int x = warmed.left(); x <= warmed.right(); ++x) {
                        const float more = share[x] * weight;
                        cell[x] = std::min(more + cell[x] - more * cell[x] / 256, 255.0f);
                    }
                }
            }
        }
        result.picture = paint(heat, size);
        if (size != window)
            result.picture = result.picture.scaled(window, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        return result;
    }

    QImage paint(const std::vector<float>& heat, const QSize& size) const
    {
        constexpr int finer = 16; // colours for each degree
        std::vector<QRgb> colors;
        for (int i = 0; i <= 255 * finer; ++i) {
            const double degrees = double(i) / finer;
            const QRgb color = colorOf(style, degrees);
            colors.push_back(degrees < 1 ? 0
                                         : qPremultiply(qRgba(qRed(color), qGreen(color), qBlue(color),
                                                              std::min(int(degrees), 250))));
        }
        QImage picture(size, QImage::Format_ARGB32_Premultiplied);
        for (int y = 0; y < size.height(); ++y) {
            QRgb* pixel = reinterpret_cast<QRgb*>(picture.scanLine(y));
            const float* cell = &heat[size_t(y) * size_t(size.width())];
            for (int x = 0; x < size.width(); ++x)
                pixel[x] = colors[size_t(cell[x] * finer)];
        }
        return picture;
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
              scale(heat.place.scaleX)
        {
        }

    private:
        bool draw(const Heat::Result& heat) override
        {
            layer.maxWeight = heat.maxWeight;
            layer.weighed = layer.points;
            layer.weighedScale = scale;
            layer.GetGeoMap().GetRender().DrawImage(RImage(heat.picture), 0, 0, AlignTopLeft);
            return false;
        }

        CGeoHeatMapLayer& layer;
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

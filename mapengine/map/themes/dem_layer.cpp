/*
 * Paints a grid of heights as shaded and coloured hills. The layer copies its settings into a
 * Relief, whose draw reads the heights, fills gaps if asked to, computes a grid of shades and then
 * lets the view paint each pixel from shade and height. A shade of NaN carries the message that
 * nothing is to be drawn there, whether for a gap or for hidden water or land.
 */
#include "mapengine/map/themes/dem_layer.h"

#include <numbers>

#include "mapengine/map/themes/grid_view.h"

namespace {

constexpr float none = std::numeric_limits<float>::quiet_NaN();

double radians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

/// How a part of a relief looks. Shades go from 1 to 255; NaN is transparent.
struct Relief
{
    bool colored;
    bool shaded;
    bool translucent;
    bool hidesWater;
    bool hidesLand;
    double waterLevel;
    double altitude;
    double azimuth;
    double steepness; ///< what slopes are multiplied by
    double noShade;
    // Used only if the grid takes it for a valid value; otherwise gaps stay NaN.
    float noHeight; ///< what gaps count as, if it is a height
    CColorRelief table;

    bool isHidden(float height) const
    {
        // A height at the water level is water. Both comparisons are false for NaN, so gaps need a
        // check of their own.
        return (hidesWater && double(height) <= waterLevel) || (hidesLand && double(height) > waterLevel);
    }

    GridPart<float> shade(const GridPart<float>& heights, const GeoTransform& transform) const
    {
        // Copied for its size and step; every sample is overwritten below.
        GridPart<float> shades = heights;
        // Steps along rows and columns, in units of the map: a grid may be turned.
        const auto& g = transform.values;
        // The determinant of the grid's axes, needed to turn differences along columns and rows
        // into slopes to the east and north. It is negative for the usual grid whose rows run
        // south.
        const double area = (g[1] * g[5] - g[2] * g[4]) * heights.step;
        const double lowSun = std::cos(radians(altitude)) * steepness, highSun = std::sin(radians(altitude));
        const double sunX = std::sin(radians(azimuth)), sunY = std::cos(radians(azimuth));
        // A noShade of 0 or less leaves those places transparent.
        const double without = noShade > 0 ? noShade : double(none);
        // Beyond the edge there is NaN, which spreads through the sums below, so samples on the
        // outer edge get no slope.
        const auto at = [&heights](int x, int y) {
            return x < 0 || y < 0 || x >= heights.width || y >= heights.height
                       ? none
                       : heights.samples[size_t(y) * size_t(heights.width) + size_t(x)];
        };
        // Rows can run side by side, since each one writes only its own shades and the heights are
        // only read.
        forEachInParallel(heights.height, [&](int y) {
            float* shade = &shades.samples[size_t(y) * size_t(heights.width)];
            for (int x = 0; x < heights.width; ++x, ++shade) {
                const float height = at(x, y);
                // Without shading, what is visible gets full light, so that colours stay undimmed.
                if (!shaded) {
                    *shade = std::isnan(height) || isHidden(height) ? none : 255;
                    continue;
                }
                // The eight neighbours row by row, without the sample itself: 3 is to the left of
                // it and 4 to the right.
                const float z[] = {at(x - 1, y - 1), at(x, y - 1),     at(x + 1, y - 1), at(x - 1, y),
                                   at(x + 1, y),     at(x - 1, y + 1), at(x, y + 1),     at(x + 1, y + 1)};
                // Near neighbours count twice. The sum is eight times the rise per sample: if
                // heights rise by 1 per column, right is 8. The 8 is divided out in steepness.
                const double right = double(z[2] + 2 * z[4] + z[7] - z[0] - 2 * z[3] - z[5]);
                const double down = double(z[5] + 2 * z[6] + z[7] - z[0] - 2 * z[1] - z[2]);
                // The signs differ: east is positive where the ground falls to the east, north
                // where it rises to the north. The formula for light relies on this.
                const double east = -(right * g[5] - down * g[4]) / area,
                             north = (down * g[1] - right * g[2]) / area;
                // The height is part of the sum because the neighbours don't include it; a gap in
                // the middle would go unnoticed.
                if (std::isnan(east + north + double(height)) || isHidden(height)) {
                    *shade = float(without);
                    continue;
                }
                const double slope = steepness * steepness * (east * east + north * north);
                // The cosine of the angle between the sun and the upright of the slope. On flat
                // ground with the sun at 45 degrees it is 0.707, which gives a shade of about 180.
                // Slopes turned away from the sun get 1, as 0 would be transparent.
                const double light = (highSun - lowSun * (north * sunY - east * sunX)) / std::sqrt(1 + slope);
                *shade = float(light <= 0 ? 1 : 1 + 254 * light);
            }
        });
        return shades;
    }

    /// Of whole heights, from the lowest to the highest that grids have.
    static constexpr int lowest = -10000, highest = 32767;
    // Worked out once per drawing, so that a pixel needs only a look into the table. Heights
    // without a colour become opaque black. Empty if colours are off.
    std::vector<QRgb> colorsByHeight() const
    {
        std::vector<QRgb> colors;
        for (int height = lowest; colored && height <= highest; ++height)
            colors.push_back(table.GetRGBA(height).value_or(0xff000000));
        return colors;
    }

    QRgb colorOf(double shade, double height, const std::vector<QRgb>& colors) const
    {
        const int light = std::clamp(int(std::round(shade)), 0, 255);
        if (light == 0)
            return 0;
        if (!colored)
            return qRgb(light, light, light);
        if (std::isnan(height))
            return 0;
        // The height is cut to a whole number: 12.7 uses the entry for 12, at index 10012.
        const QRgb color = colors[size_t(int(height) - lowest)];
        const auto dimmed = [light](int channel) { return channel * light / 255; };
        const QRgb lit = qRgba(dimmed(qRed(color)), dimmed(qGreen(color)), dimmed(qBlue(color)),
                               translucent ? qAlpha(color) : 255);
        return qPremultiply(lit);
    }

    QImage draw(CRasterDataProvider& grid, const GridView& view, const std::atomic<bool>& unwanted,
                QString& error) const
    {
        // Two samples more on each side: shading needs neighbours and leaves the outermost samples
        // without a shade, which must not show at the window's edge.
        const int step = view.GetStep(), around = 2 * step;
        GridPart<float> heights =
            grid.ReadHeights(view.GetGrid().adjusted(-around, -around, around, around), step, unwanted);
        // Passed on before the check for an empty grid, so that a failed read is still told.
        error = heights.error;
        // Done before shading, so filled gaps are shaded and coloured like any other height.
        if (grid.IsValidValue(noHeight)) {
            for (float& height : heights.samples)
                height = std::isnan(height) ? noHeight : height;
        }
        if (heights.samples.empty())
            return {};
        const GridPart<float> shades = shade(heights, grid.GetGeoTransform());
        const std::vector<QRgb> colors = colorsByHeight();
        return view.Paint([&](const QPointF& place) {
            const double shade = SampleAt(shades, place);
            return std::isnan(shade) ? 0 : colorOf(shade, colored ? SampleAt(heights, place) : 0, colors);
        });
    }
};

} // namespace

CGeoDemLayer::CGeoDemLayer(CGeoMap& map, const QString& name) : CGridLayer(map, name, LayerType::Elevation)
{
    constexpr std::pair<double, QRgb> usual[] = {{0, 0xff0000ff},    {1, 0xffe7e7dd},    {500, 0xffa2dc9d},
                                                 {2000, 0xffa8b290}, {3000, 0xff7b896f}, {5000, 0xff7b896f}};
    for (const auto& [height, color] : usual)
        colors.AddElement(height, color);
}

CGridLayer::Maker CGeoDemLayer::maker() const
{
    // All settings are copied, colours included, so the work doesn't look at the layer while it
    // runs. The values must stand in the order of Relief's fields. The 8 makes up for the weights
    // of the neighbours in shade.
    return [relief = Relief{enableColorRelief, enableHillShade, enableAlpha, enableWaterTran, enableLandTran,
                            waterElevation, alt, az, zf / (8 * scale), dstNodataValue, float(srcNodataValue),
                            colors}](CRasterDataProvider& grid, const GridView& view,
                                     const std::atomic<bool>& unwanted,
                                     QString& error) { return relief.draw(grid, view, unwanted, error); };
}

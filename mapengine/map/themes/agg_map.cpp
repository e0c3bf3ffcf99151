// Points that lie near each other, as circles with their sum.

#include <cmath>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/prepared_pass.h"
#include "mapengine/map/themes/point_clusters.h"

namespace {

// One circle is drawn per call of draw, with next as the place in the list. Begin has to run
// first: it sets next to 0 and gives the render the layer's styles.
class CirclePass : public PreparedPass<std::vector<PointCluster>>
{
public:
    CirclePass(const CGeoAggMapLayer& layer, Work clustering)
        : PreparedPass(std::move(clustering)), layer(layer), render(layer.GetGeoMap().GetRender())
    {
    }

    void Begin() override
    {
        next = 0;
        render.SetOutlineMode(OutlineBoth);
        CGeoLayer::UpdateRender(FeatureType::Polygon, layer.layerStyle, render);
        render.UpdateLabelStyle(layer.layerStyle, layer.labelInfo);
    }

private:
    bool draw(const std::vector<PointCluster>& clusters) override
    {
        // False ends the drawing; an empty list ends it at the first call.
        if (next == clusters.size())
            return false;
        const PointCluster& cluster = clusters[next++];
        const double zoom = CRenderManager::m_RenderContex.Zoom();
        const MapPlace& place = layer.GetGeoMap().GetPlace();
        // Cluster centres are in pixels at 96 DPI, counted from the map's origin, so they are
        // zoomed first and then moved by the origin, which is already in device pixels.
        const QPointF center = zoom * cluster.center + QPointF(place.originX, place.originY);
        // The root makes the circle's area grow with the sum: at a factor of 2, a weight of 100
        // wants a radius of 20 and a weight of 400 one of 40.
        const double wanted = std::floor(std::sqrt(cluster.weight) * layer.radioFactor);
        // The lower limit is applied last, so minRadio wins if it is above maxRadio.
        const double radius =
            zoom * std::max(std::min(wanted, double(layer.maxRadio)), double(layer.minRadio));
        const QRectF box(center - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius));
        // True although nothing is drawn, as later clusters may be visible. The negated comparison
        // also skips a radius that is NaN.
        if (!(radius > 0) || !render.RectVisible(box))
            return true;
        constexpr int corners = 72;
        render.FillCircle(center, radius, corners);
        render.DrawCircle(center, radius, corners);
        const int decimals = std::clamp(layer.labelPrec, 0, 15);
        // Without decimals the sum is cut, not rounded: 2.7 is shown as 2.
        const double number = decimals > 0 ? cluster.weight : std::trunc(cluster.weight);
        render.DrawString(center.x(), center.y(), QString::number(number, 'f', decimals),
                          {.align = AlignCenter});
        return true;
    }

    const CGeoAggMapLayer& layer;
    CGeoRender& render;
    size_t next = 0;
};

} // namespace

CGeoPointThemeLayer::WeightOf CGeoAggMapLayer::weightOf() const
{
    // Zero, negative values and NaN count as 1, so such a point still adds to its cluster.
    return [](double value) { return value > 0 ? value : 1; };
}

std::unique_ptr<ILayerPass> CGeoAggMapLayer::Draw(const RectB& /*view*/)
{
    if (!points || points->empty())
        return nullptr;
    const double zoom = CRenderManager::m_RenderContex.Zoom();
    const MapPlace& place = GetGeoMap().GetPlace();
    // Circles whose centre is outside the window can reach into it by their radius, so the area is
    // widened by the largest one.
    const double reach = std::max({minRadio, maxRadio, 0});
    const QRectF window(-QPointF(place.originX, place.originY) / zoom,
                        QSizeF(GetGeoMap().GetClientBound().size()) / zoom);
    return std::make_unique<CirclePass>(
        *this, [points = points, scale = QPointF(place.scaleX, place.scaleY) / zoom,
                area = window.adjusted(-reach, -reach, reach, reach),
                distance = double(radio < 1 ? 100 : radio)](const std::atomic<bool>& unwanted) {
            return ClusterPoints(*points, scale, area, distance, unwanted);
        });
}

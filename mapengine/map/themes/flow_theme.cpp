/*
 * Sets arrows along lines at even distances, turned the way that the attribute's value says. The
 * pass builds both arrow shapes once; for each line it converts the vertices to pixels, reverses
 * them if need be, and walks the segments with the distance from the line's start. Only the parts
 * near the window are walked, yet the arrows stand where they would if all of the line were. Each
 * arrow reserves its place with the map's label manager and is left out if that is taken.
 */
#include "mapengine/map/themes/flow_theme.h"

#include <cmath>

#include <QTransform>

#include "mapengine/map/core/clip.h"
#include "mapengine/map/core/feature_pass.h"
#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/geo_polyline.h"

void CGeoFlowLayer::SetColorFeild(const QString& newField)
{
    // Directions belong to values of the former attribute.
    RemoveAllVal();
    CGeoThemeLayer::SetColorFeild(newField);
}

CGeoFlowLayer::Direction CGeoFlowLayer::GetFlowDir(const QString& value) const
{
    const auto found = directions.find(value);
    return found == directions.end() ? allOtherDir : found->second;
}

namespace {

/// An arrow of some size that points to the right; with a head at each end if it points both ways.
QPolygonF arrow(double width, double height, bool bothWays)
{
    const double end = width / 2;
    // Too short for a shaft: a plain triangle, or a rhombus if it points both ways.
    if (width <= 3 * height) {
        return bothWays ? QPolygonF{{end, 0}, {0, -height}, {-end, 0}, {0, height}, {end, 0}}
                        : QPolygonF{{end, 0}, {-end, -height}, {-end, height}, {end, 0}};
    }
    // The head is 3 heights long. A one-way arrow of width 10 and height 3 has its tip at 5 and
    // the head's back at -4, which leaves a shaft of 1 up to -5.
    const double head = end - 3 * height, wide = 1.5 * height, shaft = 0.5 * height;
    QPolygonF shape{{end, 0}, {head, -wide}, {head, -shaft}};
    if (bothWays)
        shape << QPolygonF{{-head, -shaft}, {-head, -wide}, {-end, 0}, {-head, wide}, {-head, shaft}};
    else
        shape << QPolygonF{{-end, -shaft}, {-end, shaft}};
    shape << QPolygonF{{head, shaft}, {head, wide}, {end, 0}};
    return shape;
}

class FlowPass : public FeaturePass
{
public:
    using Direction = CGeoFlowLayer::Direction;

    // Sizes are zoomed to device pixels here. The interval is at least 1, so the loop that sets
    // arrows always moves on.
    FlowPass(const CGeoFlowLayer& layer, const RectB& box, double zoom)
        : FeaturePass(layer, box,
                      layer.GetDataProvider()->QueryDataByBound(box, QStringList{layer.GetColorFeild()})),
          layer(layer),
          render(map.GetLabelRender()),
          width(zoom * (layer.arrowWid > 0 ? layer.arrowWid : CGeoFlowLayer::usualWid)),
          interval(std::clamp(zoom * (layer.interval > 0 ? layer.interval : CGeoFlowLayer::usualInterval),
                              1.0, 1e9))
    {
        const double height = zoom * (layer.arrowHeight > 0 ? layer.arrowHeight : CGeoFlowLayer::usualHeight);
        oneWay = arrow(width, height, false);
        bothWays = arrow(width, height, true);
    }

    void Begin() override
    {
        FeaturePass::Begin();
        field = rows.GetFeildIndex(layer.GetColorFeild());
        render.UpdateFillStyle(layer.layerStyle);
    }

private:
    void draw(const CFeature& feature) override
    {
        // A null is not looked up as text; it takes the direction for all other values.
        const Direction direction =
            rows.IsNull(field) ? layer.allOtherDir : layer.GetFlowDir(rows.GetFeildString(field));
        if (const auto* line = dynamic_cast<const CGeoPolyLine*>(&feature))
            drawFlowDir(*line, direction);
        // Collections of lines are taken apart, and each line starts counting its distances
        // afresh.
        if (feature.GetType() != FeatureType::MultiPolyline)
            return;
        const auto& lines = static_cast<const CGeoCollection&>(feature);
        for (int i = 0; i < lines.GetFeatureCount(); ++i)
            drawFlowDir(static_cast<const CGeoPolyLine&>(*lines.GetSubFeature(i)), direction);
    }

    void drawFlowDir(const CGeoPolyLine& line, Direction direction)
    {
        QPolygonF way;
        line.ForEachVertex([&](const PointD& point) {
            const QPointF pixel = layer.Ds2Dev(point);
            // Points that have no finite place on the screen are dropped, and their neighbours are
            // joined directly.
            if (std::isfinite(pixel.x()) && std::isfinite(pixel.y()))
                way << pixel;
        });
        // Arrows point along the way, so backward means reversing it. Any number that is neither
        // Both nor Forward ends up here too.
        if (direction != Direction::Both && direction != Direction::Forward)
            std::ranges::reverse(way);
        double length = 0;
        for (qsizetype i = 1; i < way.size(); ++i)
            length += QLineF(way[i - 1], way[i]).length();
        // The first arrow stands one interval from the start. A line shorter than that gets a
        // single arrow in its middle: at an interval of 256, one of 100 pixels has it at 50. A
        // line shorter than the arrow gets none.
        double first = interval;
        if (length < interval) {
            if (length < width)
                return;
            first = length / 2;
        }
        const QPolygonF& shape = direction == Direction::Both ? bothWays : oneWay;
        // Wider than the window by one arrow, so that arrows at its edge are drawn in part.
        const QRectF screen = QRectF(map.GetClientBound()).adjusted(-width, -width, width, width);
        double end = 0; // of a segment, from where the line begins
        for (qsizetype i = 1; i < way.size(); ++i) {
            const QLineF segment(way[i - 1], way[i]);
            // Both distances are kept up before clipping, so segments outside the window still
            // count towards the spacing.
            const double part = segment.length(), start = std::exchange(end, end + part);
            const auto seen = ClipSegmentToBox(segment.p1(), segment.p2(), screen);
            if (!seen)
                continue;
            // From where the segment comes into the window: on a very long one, a pixel more or less is lost.
            const double seenFrom = start + seen->first * part,
                         seenLength = (seen->second - seen->first) * part;
            // How many arrows stand before the visible part. With first and interval at 256 and
            // the part beginning at 600, it is 2; the next arrow is at 768, which is 168 into the
            // part.
            const double passed = std::max(std::ceil((seenFrom - first) / interval), 0.0);
            const double angle = std::atan2(segment.dy(), segment.dx());
            // The end is left out, so an arrow right on a vertex is left to the next segment. A
            // segment of length 0 never enters the loop, which keeps at / part from dividing by 0.
            for (double at = std::max(first + passed * interval - seenFrom, 0.0); at < seenLength;
                 at += interval)
                drawArrow(shape, segment.pointAt(seen->first + at / part), angle);
        }
    }

    void drawArrow(const QPolygonF& shape, const QPointF& place, double angle)
    {
        // A square as wide as the arrow is long, whatever the angle.
        const QRectF box(place - QPointF(width, width) / 2, QSizeF(width, width));
        CLabelManager& labels = map.GetLabelManager();
        if (!render.RectVisible(box) || !labels.TryShowLabel(box, 0, -1, false))
            return;
        // Reserved before the next arrow is tried, so that arrows of crossing lines don't cover
        // each other.
        labels.InsertLabel(box);
        QTransform turn = QTransform::fromTranslate(place.x(), place.y());
        // Points are turned first and then moved, so the arrow turns about its own middle.
        turn.rotateRadians(angle);
        render.BeginPath();
        render.AddPolygonPath(turn.map(shape));
        render.FillPath(box);
    }

    const CGeoFlowLayer& layer;
    CGeoRender& render;
    double width;
    double interval;
    QPolygonF oneWay;
    QPolygonF bothWays;
    int field = -1;
};

} // namespace

std::unique_ptr<ILayerPass> CGeoFlowLayer::Draw(const RectB& view)
{
    if (!provider)
        return nullptr;
    const double zoom = CRenderManager::m_RenderContex.Zoom();
    // The box is widened by an arrow's width, as lines just outside the view can have arrows that
    // reach into it.
    return std::make_unique<FlowPass>(*this, Widened(*this, view, zoom * std::max(usualWid, arrowWid)), zoom);
}

/*
 * Turns the vertices of features into pixels and draws them, either with the map's renderer or
 * with a plain QPainter, and finds places for their names. Shapes go through ToScreen, which drops
 * needless points and cuts what is far larger than the screen; collections are taken apart member
 * by member. For a name, DrawLable hands the feature to a NamePlacer, which tries places and asks
 * the map's label manager about them. Symbols and names that were accepted are entered there, so
 * the order of drawing decides which names still find room.
 */
#include "mapengine/map/core/feature_drawing.h"

#include <cmath>

#include <QPainter>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/label_layout.h"

namespace {

/// False for what the map cannot show.
bool isPlace(const QPointF& pixel)
{
    return std::isfinite(pixel.x()) && std::isfinite(pixel.y());
}

/// The way of a feature's vertices to the screen.
class ToScreen
{
public:
    // A null area stands for the window. The 16 pixels added on each side put the edges made by
    // cutting outside what is seen.
    explicit ToScreen(const CGeoLayer& layer, const QRect& area = {})
        : layer(layer),
          screen(QRectF(area.isNull() ? layer.GetGeoMap().GetClientBound() : area).adjusted(-16, -16, 16, 16))
    {
    }

    /// Without points that the map cannot show, and those that lie within a pixel of the one before. The ends
    /// stay.
    QPolygonF points(const CCoordSequence& sequence) const
    {
        QPolygonF kept;
        kept.reserve(sequence.getSize());
        for (int i = 0; i < sequence.getSize(); ++i) {
            const QPointF pixel = layer.Ds2Dev(sequence.getAt(i));
            if (!isPlace(pixel))
                continue;
            // The distance is taken from the last point kept, not from the vertex before, so small
            // steps add up: of x = 0, 0.6 and 1.2 on a level line the second is dropped and the
            // third stays. The last vertex skips this test, which keeps a closed ring closed.
            if (kept.isEmpty() || i == sequence.getSize() - 1 || std::abs(pixel.x() - kept.last().x()) >= 1 ||
                std::abs(pixel.y() - kept.last().y()) >= 1)
                kept << pixel;
        }
        return kept;
    }

    /// The parts of a line that can be seen.
    std::vector<LinePiece> line(const CCoordSequence& sequence) const
    {
        const QPolygonF whole = points(sequence);
        // An uncut line is one piece that starts at 0, so callers treat both cases alike.
        return isLarge(whole) ? ClipLineToBox(whole, screen) : std::vector{LinePiece{0, whole}};
    }

    QPolygonF ring(const CCoordSequence& sequence) const
    {
        // A ring stays one outline when it is cut, because the caller adds it to a path that is
        // filled.
        const QPolygonF whole = points(sequence);
        return isLarge(whole) ? ClipRingToBox(whole, screen) : whole;
    }

private:
    /// Only lines far larger than the screen are cut.
    bool isLarge(const QPolygonF& line) const
    {
        // Size counts here, not position: a small line beside the screen is passed on whole. The
        // width serves as the measure for both directions: a window 1000 pixels wide has 1032 with
        // its margins, so cutting begins above 2064.
        const QRectF box = line.boundingRect();
        return std::max(box.width(), box.height()) > 2 * screen.width();
    }

    const CGeoLayer& layer;
    QRectF screen;
};

void forEachMember(const CFeature& collection, const std::function<void(const CFeature&)>& visit)
{
    // The cast is unchecked. Callers get here from the default branch of a switch over the type,
    // so a new type that is no collection needs a case of its own there.
    const auto& members = static_cast<const CGeoCollection&>(collection);
    for (int i = 0; i < members.GetFeatureCount(); ++i)
        visit(*members.GetSubFeature(i));
}

} // namespace

void DrawPieces(CGeoRender& render, const std::vector<LinePiece>& pieces)
{
    // Each piece sets the dash origin to its own start, otherwise the pattern would begin anew
    // wherever the line was cut and would jump as the map moves.
    for (const LinePiece& piece : pieces) {
        render.SetDashOrg(piece.start);
        render.DrawLines(piece.points);
    }
}

void DrawFeature(const CFeature& feature, const CGeoLayer& layer, CGeoRender& render, DrawStauts status)
{
    switch (feature.GetType()) {
    case FeatureType::Point: {
        const QPointF place = layer.Ds2Dev(static_cast<const CGeoPoint&>(feature).GetPosition());
        // A casing is an outline, which a point's symbol does not have.
        if (!isPlace(place) || status == DrawStauts::Casing)
            return;
        const QRectF box = SquareAround(place, render.GetCurPointSize() / 2.0);
        // The frame of a selected point returns before InsertSymbol, so marking a selection does
        // not enter the symbol a second time.
        if (status == DrawStauts::Selected)
            return render.DrawRect(box);
        layer.GetGeoMap().GetLabelManager().InsertSymbol(box);
        render.DrawPoint(place, render.GetCurPointAngle(), AlignCenter);
        return;
    }
    case FeatureType::PolyLine:
        return DrawPieces(render,
                          ToScreen(layer).line(static_cast<const CGeoPolyLine&>(feature).GetCoordPairs()));
    case FeatureType::Polygon: {
        const auto& polygon = static_cast<const CGeoPolygon&>(feature);
        // Fewer than three vertices enclose no area; the holes are then skipped as well.
        if (polygon.GetExteriorRing().getSize() < 3)
            return;
        const ToScreen screen(layer);
        // The outer ring and the holes share one path, so that they are filled and outlined
        // together.
        render.BeginPath();
        render.AddPolygonPath(screen.ring(polygon.GetExteriorRing()));
        for (const CCoordSequence& hole : polygon.GetInteriorRings())
            render.AddPolygonPath(screen.ring(hole));
        // The box is that of the whole polygon, not of its cut rings, and so does not depend on
        // the cutting. Filling comes before the outline, which would otherwise be partly covered.
        if (status != DrawStauts::Casing)
            render.FillPath(layer.Ds2Dev(feature.GetEnvelope()));
        if (status != DrawStauts::Selected)
            render.DrawPath();
        return;
    }
    case FeatureType::None:
        return;
    default:
        forEachMember(feature, [&](const CFeature& member) { DrawFeature(member, layer, render, status); });
    }
}

void DrawFeature(const CFeature& feature, const CGeoLayer& layer, QPainter& painter, const QRect& area)
{
    // Takes pieces as ToScreen::line gives them, one polyline for each, so that no stroke joins
    // two pieces across a gap.
    const auto draw = [&painter](const std::vector<LinePiece>& pieces) {
        for (const LinePiece& piece : pieces)
            painter.drawPolyline(piece.points);
    };
    switch (feature.GetType()) {
    case FeatureType::Point: {
        const QPointF place = layer.Ds2Dev(static_cast<const CGeoPoint&>(feature).GetPosition());
        // A QPainter knows no symbol size, so it comes from the map's own renderer.
        if (isPlace(place))
            painter.drawRect(SquareAround(place, layer.GetGeoMap().GetRender().GetCurPointSize() / 2.0));
        return;
    }
    case FeatureType::PolyLine:
        return draw(ToScreen(layer, area).line(static_cast<const CGeoPolyLine&>(feature).GetCoordPairs()));
    case FeatureType::Polygon: {
        const auto& polygon = static_cast<const CGeoPolygon&>(feature);
        const ToScreen screen(layer, area);
        // Rings are cut as lines here, not with ring(): nothing is filled, and a ring cut as an
        // area would show strokes along the edge of the box.
        draw(screen.line(polygon.GetExteriorRing()));
        for (const CCoordSequence& hole : polygon.GetInteriorRings())
            draw(screen.line(hole));
        return;
    }
    case FeatureType::None:
        return;
    default:
        forEachMember(feature, [&](const CFeature& member) { DrawFeature(member, layer, painter, area); });
    }
}

// Names

namespace {

// Places the name of one feature that is no collection. The placeAt and placeOnLine methods choose
// the anchors, and the two place methods check the room, enter the boxes and draw. A result of
// false means that nothing was placed.
class NamePlacer
{
public:
    NamePlacer(const CFeature& feature, const QString& first, const QString& second, const CGeoLayer& layer,
               CGeoRender& render, const LABEL_INFO& wanted)
        : feature(feature),
          first(first),
          second(second),
          layer(layer),
          render(render),
          style(wanted),
          labels(layer.GetGeoMap().GetLabelManager())
    {
        // The offset is scaled in the placer's own copy: 4 at a zoom of 1.5 becomes 6. The
        // caller's style stays unscaled, so members of a collection, which each get a new placer,
        // do not scale it twice.
        style.FontOffset = qRound(wanted.FontOffset * CRenderManager::m_RenderContex.Zoom());
    }

    /// Beside a point, or in an area.
    bool placeAt(const QPointF& anchor, double symbolSize)
    {
        constexpr int longestName = 64; // characters; anything longer is no name
        // A name that is too long and a point that cannot be shown count as done, not as a lack of
        // room. The offset is measured from the middle of the symbol: 4 pixels beside a symbol of
        // 16 make 12.
        return first.size() > longestName || !isPlace(anchor) ||
               place(layOut(), anchor, int(style.FontOffset + symbolSize / 2));
    }

    bool placeOnLine(const CGeoPolyLine& line)
    {
        if (line.GetCoordPairs().getSize() < 2)
            return false;
        // The points are thinned but not cut; the window is handed over separately to the
        // functions that choose the places.
        const QPolygonF points = ToScreen(layer).points(line.GetCoordPairs());
        if (points.size() < 2)
            return false;
        const QRectF screen = layer.GetGeoMap().GetClientBound();
        bool placed = false;
        if (!style.FontAline) {
            // The layout does not depend on the anchor, so one serves all stations.
            const LabelBox label = layOut();
            // With |= the call on the right is made each time, so a success does not end the
            // search: a long line can bear its name several times.
            for (const QPointF& anchor : LabelStations(style, points, screen))
                placed |= place(label, anchor, style.FontOffset);
            return placed;
        }
        // Scattering takes the first text alone; the second appears when the name is laid along
        // the line.
        for (const LabelRun& run : style.LabelScatter
                                       ? ScatterAlongLine(render, style, first, points, screen)
                                       : LayAlongLine(render, style, first, second, points, screen))
            placed |= place(run);
        return placed;
    }

private:
    LabelBox layOut()
    {
        // A single text may be split in two according to LabelLineWords. When a second text is
        // given, both stay as they are.
        const auto [upper, lower] = second.isEmpty() ? CLabelManager::SplitLabel(first, style.LabelLineWords)
                                                     : std::pair(first, second);
        return LayoutLabel(render, style, upper, lower);
    }

    bool isDuplicate(const QRectF& box) const
    {
        // When LabelDup is set, repeats are allowed: nothing is looked up here and nothing is
        // noted by remember(). Both must test the same flag.
        return !style.LabelDup && labels.IsLabelDup(layer.GetLayerID(), feature.GetGraphID(), first, box);
    }

    void remember(const QRectF& box)
    {
        // The box is entered even if this name may overlap others, so that names which may not can
        // still keep clear of it.
        labels.InsertLabel(box);
        if (!style.LabelDup)
            labels.InsertLabelDupInfo(layer.GetLayerID(), feature.GetGraphID(), first, box);
    }

    bool place(const LabelBox& label, const QPointF& anchor, int offset)
    {
        const QRectF wanted = label.box.translated(anchor);
        // If overlapping is allowed, the position follows from the style alone. Otherwise the
        // manager looks for room, and an empty result means there is none.
        const std::optional<QRectF> box =
            style.LabelOverlap ? CLabelManager::PlaceLabel(wanted, offset, style.LabelPos)
                               : labels.TryShowLabel(wanted, offset, style.LabelPos, style.LabelAutoAdjust);
        if (!box || isDuplicate(*box))
            return false;
        remember(*box);
        // A name outside the visible part has its room and counts as placed; just the drawing is
        // spared.
        if (!render.RectVisible(*box))
            return true;
        for (const LabelBox::Line& line : label.lines) {
            // Lines and separator are relative to the corner of the box that was found, which may
            // lie elsewhere than the wanted one.
            const QPointF start = box->topLeft() + line.start;
            render.DrawString(start.x(), start.y(), line.text, LabelTextInfo(style));
        }
        if (!label.separator.isNull()) {
            const QLineF line = label.separator.translated(box->topLeft());
            RPen pen = render.GetRender()->GetPen(); // in the colour of the text
            pen.SetWidth(float(CRenderManager::m_RenderContex.Zoom()));
            render.GetRender()->DrawLine(pen, line.x1(), line.y1(), line.x2(), line.y2());
        }
        return true;
    }

    bool place(const LabelRun& run)
    {
        QRectF all;
        // All boxes are tested before the first is entered. So a run that fails leaves nothing
        // behind, and its own neighbouring boxes do not block each other.
        for (const QRectF& box : run.boxes) {
            if (!style.LabelOverlap && !labels.TryShowLabel(box, 0, -1, false))
                return false;
            all |= box;
        }
        if (isDuplicate(all))
            return false;
        // The boxes are entered singly, because the box around a bent run would also take the free
        // room beside it. That larger box serves just for finding repeats.
        for (const QRectF& box : run.boxes)
            labels.InsertLabel(box);
        if (!style.LabelDup)
            labels.InsertLabelDupInfo(layer.GetLayerID(), feature.GetGraphID(), first, all);
        TextInfo_st info = LabelTextInfo(style);
        info.vertical = false;
        for (const LabelRun::Piece& piece : run.pieces) {
            info.angle = float(piece.angle);
            render.DrawString(piece.start.x(), piece.start.y(), piece.text, info);
        }
        return true;
    }

    const CFeature& feature;
    // The texts, the feature and the layer are references to what the caller holds, so a placer
    // must not outlive the call that made it.
    const QString& first;
    const QString& second;
    const CGeoLayer& layer;
    CGeoRender& render;
    LABEL_INFO style;
    CLabelManager& labels;
};

} // namespace

bool DrawLable(const CFeature& feature, const QString& first, const QString& second, const CGeoLayer& layer,
               CGeoRender& render, const LABEL_INFO& style)
{
    // Having no name is a success: false is kept for names that found no place.
    if (first.isEmpty())
        return true;
    NamePlacer placer(feature, first, second, layer, render, style);
    switch (feature.GetType()) {
    case FeatureType::None:
        return true;
    case FeatureType::Point:
        return placer.placeAt(layer.Ds2Dev(static_cast<const CGeoPoint&>(feature).GetPosition()),
                              layer.GetGeoMap().GetRender().GetCurPointSize());
    case FeatureType::Polygon:
        // An area has no symbol to keep clear of, hence the size 0.
        return placer.placeAt(layer.Ds2Dev(static_cast<const CGeoPolygon&>(feature).CalLabelPos()), 0);
    case FeatureType::PolyLine:
        return placer.placeOnLine(static_cast<const CGeoPolyLine&>(feature));
    default: {
        // One member that got its name is enough for true; a collection without members gives
        // false.
        bool placed = false;
        forEachMember(feature, [&](const CFeature& member) {
            placed |= DrawLable(member, first, second, layer, render, style);
        });
        return placed;
    }
    }
}

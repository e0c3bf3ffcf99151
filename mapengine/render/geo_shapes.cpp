// The lines and areas of CGeoRender.

#include "mapengine/render/geo_render.h"
#include "mapengine/render/line_offset.h"
#include "mapengine/render/marker_line.h"

namespace {

constexpr uint32_t dashedType = 2;      ///< built-in
constexpr uint32_t barsType = 7;        ///< built-in, but drawn by its part
constexpr double largestPattern = 2048; ///< pixels
constexpr double far = 1e9;             ///< pixels; patterns begin no farther away

// Corners start at angle 0, and the first is not repeated at the end, so callers have to close the
// ring. Radius 10 with 6 corners begins at 10,0 and goes on to about 5,8.66 from the centre.
QPolygonF circle(const QPointF& center, double radius, int corners)
{
    corners = std::max(corners, 6);
    QPolygonF points;
    for (int i = 0; i < corners; ++i) {
        const double angle = 2 * M_PI * i / corners;
        points << center + radius * QPointF(std::cos(angle), std::sin(angle));
    }
    return points;
}

// Enlarges a pattern of bits to the screen's zoom, in two colours and without smoothing.
RImage hatch(const CGeoFillType& type, QRgb frontColor, QRgb backColor)
{
    // Each row fills whole bytes: 8 columns take one, 9 take two. A width of 0 has to leave here,
    // since the row size is a divisor below.
    const qsizetype rowSize = (qsizetype(type.patternWidth) + 7) / 8;
    if (rowSize == 0)
        return {};
    // Counts only the rows that the data holds: 10 bytes in rows of 2 give 5 rows, even if the
    // height says 8.
    const qsizetype rows = std::min(qsizetype(type.patternHeight), type.pattern.size() / rowSize);
    const double zoom = CRenderManager::m_RenderContex.Zoom();
    RImage image;
    image.Create(qRound(std::min(largestPattern, double(type.patternWidth) * zoom)),
                 qRound(std::min(largestPattern, double(rows) * zoom)), true);
    for (int y = 0; y < image.GetHeight(); ++y) {
        // Each pixel looks up the pattern row it falls in: at a zoom of 1.5, 8 rows become 12, and
        // pixel row 11 shows pattern row 7.
        const char* row = type.pattern.data() + std::min(qsizetype(y / zoom), rows - 1) * rowSize;
        for (int x = 0; x < image.GetWidth(); ++x) {
            const qsizetype column = std::min(qsizetype(x / zoom), qsizetype(type.patternWidth) - 1);
            // The lowest bit is the leftmost column, so column 10 is bit 2 of the second byte.
            const bool set = row[column / 8] >> column % 8 & 1;
            image.SetPixel(y, x, set ? frontColor : backColor);
        }
    }
    return image;
}

/// In the size that it has on the screen.
RImage scaled(const RImage& picture)
{
    RImage image = picture;
    if (!picture.IsNull())
        image.GetImage() =
            picture.GetImage().scaled(picture.GetImage().size() * CRenderManager::m_RenderContex.Zoom(),
                                      Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    return image;
}

/// A symbol in the middle of a cell.
RImage symbolCell(const CGeoFillType& type, QRgb frontColor, QRgb backColor)
{
    const std::shared_ptr<const CShape> shape = CRenderManager::GetRenderManager().GetShape(type.shape);
    if (!shape)
        return {};
    const RenderContex& context = CRenderManager::m_RenderContex;
    // The cell is never smaller than its symbol, except for the limit on patterns. The height
    // counts when it is stored as a negative number: -50 means 50, while a positive one gives way
    // to the symbol's height.
    const double width = context.PixelsX(std::max(double(type.cellWidth), shape->bounds.width()));
    const double height = context.PixelsX(std::max(double(-type.cellHeight), shape->bounds.height()));
    CGeoRender cell;
    if (!cell.CreateRender(int(std::min(width, largestPattern)), int(std::min(height, largestPattern))))
        return {};
    // Only a type with a background of its own gets an opaque or tinted cell; otherwise what lies
    // below the pattern shows between the symbols.
    cell.ClearRender(qAlpha(type.backColor) ? backColor : 0);
    cell.GetRender()->GetPen() = RPen(frontColor, float(context.Zoom()));
    // DrawShape draws around the origin, so the origin moves to the middle of the cell.
    cell.GetRender()->Translation(int(width / 2), int(height / 2));
    cell.DrawShape(*shape);
    // The copy has to outlive the cell, whose renderer goes at the end of this function.
    return RImage(cell.GetRender()->GetImage().copy());
}

} // namespace

// Lines

RPen& CGeoRender::plainPen()
{
    // Needs a renderer and a line type; callers check both.
    RPen& pen = render->GetPen();
    // A whole new pen drops the dashes, cap and join that partPen may have left behind.
    pen = RPen(frontColor, float(sized(lineWidth)));
    if (lineType.style->id == dashedType) {
        const auto pixel = float(CRenderManager::m_RenderContex.Zoom());
        // At a zoom of 2 this is 8 pixels drawn and 4 left out.
        pen.SetDashPattern({4 * pixel, 2 * pixel});
        pen.SetLineCap(LineCap::Butt); // round ones would close the gaps
    }
    return pen;
}

// Changes the existing pen rather than replacing it, so each property that a part can have is set
// every time.
RPen& CGeoRender::partPen(const CGeoLineType::Part& part)
{
    const bool casing = part.kind == CGeoLineType::Part::Casing;
    // A style colour with alpha 0 counts as not given, and the feature's colour takes its place.
    const auto orElse = [](QRgb color, QRgb own) { return qAlpha(color) ? color : own; };
    RPen& pen = render->GetPen();
    pen.SetColor(orElse(part.penColor, casing ? outlineColor : frontColor));
    // Widths are stored in tenths, so 5 is passed on as 0.5. A width of 0 takes the feature's
    // width, which is in pixels already.
    pen.SetWidth(part.width ? float(CRenderManager::m_RenderContex.PixelsX(part.width * 0.1))
                 : casing   ? outlineWidth
                            : lineWidth);
    pen.SetLineCap(part.cap);
    pen.SetLineJoin(part.join);
    // A copy, because the part belongs to the style and its lengths must stay unconverted for the
    // next call.
    std::vector<float> dashes = part.dashes;
    for (float& length : dashes)
        length = float(CRenderManager::m_RenderContex.PixelsX(length));
    // An empty list is passed on too, so that dashes of the part before do not remain.
    pen.SetDashPattern(dashes);
    render->GetBrush() = orElse(part.brushColor, backColor);
    return pen;
}

void CGeoRender::DrawLine(const QPointF& from, const QPointF& to)
{
    // Draws with the pen that SetLineType or a later DrawLines set up, and does not build it anew.
    if (render && lineType.style && lineType.style->id < firstFileId)
        render->DrawLine(render->GetPen(), from.x(), from.y(), to.x(), to.y());
}

void CGeoRender::DrawLines(std::span<const QPointF> points, bool closed)
{
    if (!render || !lineType.style || points.size() < 2)
        return;
    if (lineType.style->id < firstFileId && lineType.style->id != barsType) {
        if (outlineMode & OutlineBody)
            render->DrawLines(plainPen(), points, closed);
        return;
    }
    for (const CGeoLineType::Part& part : lineType.style->parts) {
        if (part.offset == 0) {
            drawPart(part, points, closed);
            continue;
        }
        // offsetLine is not told whether the line is closed, so a ring gets its first point again:
        // 4 corners become 5 points.
        QPolygonF around(points.begin(), points.end());
        if (closed)
            around << around.first();
        // Offsets are in tenths like widths: 15 is passed on as 1.5.
        const QPolygonF beside =
            offsetLine(around, CRenderManager::m_RenderContex.PixelsX(part.offset * 0.1));
        if (!beside.isEmpty())
            drawPart(part, beside, closed);
    }
}

void CGeoRender::drawPart(const CGeoLineType::Part& part, std::span<const QPointF> points, bool closed)
{
    using Part = CGeoLineType::Part;
    // The casing pass lets only casings through, the body pass all other kinds, and OutlineBoth
    // has both bits set.
    if (!(outlineMode & (part.kind == Part::Casing ? OutlineCasing : OutlineBody)))
        return;
    const RPen& pen = partPen(part);
    switch (part.kind) {
    case Part::Casing:
    case Part::Stroke:
        render->DrawLines(pen, points, closed);
        break;
    case Part::Double:
        // Unlike widths and offsets, the distance is not in tenths.
        render->DrawParralLines(pen, points, CRenderManager::m_RenderContex.PixelsX(part.distance), closed);
        break;
    case Part::Marker:
        // layMarkers finds the places and calls back, with lines for the pen or with a symbol, its
        // position and its direction.
        layMarkers(
            points, part, [&](const std::vector<QPolygonF>& lines) { render->DrawLines(pen, lines); },
            [&](const CShape::Placement& placed, const QPointF& at, const QPointF& direction) {
                drawPlaced(placed, at, direction);
            });
        break;
    }
}

void CGeoRender::drawPlaced(const CShape::Placement& placed, const QPointF& at, const QPointF& direction)
{
    const std::shared_ptr<const CShape> shape = CRenderManager::GetRenderManager().GetShape(placed.shape);
    // Leaves before PutAffine, so that the matrix is put and popped in pairs.
    if (!shape)
        return;
    render->PutAffine();
    // Scaling and turning come before the move, so they act around the symbol's own origin. After
    // it, they would shift the place as well.
    render->Scale(placed.scale, placed.scale);
    if (placed.turned)
        render->Rotate(direction.x(), direction.y());
    // Also in tenths; 0 leaves the renderer's font height alone.
    if (placed.fontHeight)
        render->SetFontHeight(int(CRenderManager::m_RenderContex.PixelsX(placed.fontHeight * 0.1)));
    render->Translation(at.x(), at.y());
    DrawShape(*shape);
    render->PopAffine();
}

void CGeoRender::DrawRect(const QRectF& rect)
{
    DrawLines(std::array{rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft()}, true);
}

void CGeoRender::DrawCircle(const QPointF& center, double radius, int corners)
{
    DrawLines(circle(center, radius, corners), true);
}

void CGeoRender::DrawPath()
{
    if (!render || !lineType.style)
        return;
    if (lineType.style->id < firstFileId) {
        if (!(outlineMode & OutlineBody))
            return;
        render->DrawPath(plainPen());
    }
    // Along a path only casings and strokes are drawn. Offsets, double lines and markers take
    // effect in DrawLines alone.
    for (const CGeoLineType::Part& part : lineType.style->parts) {
        if ((part.kind == CGeoLineType::Part::Casing && outlineMode & OutlineCasing) ||
            (part.kind == CGeoLineType::Part::Stroke && outlineMode & OutlineBody))
            render->DrawPath(partPen(part));
    }
}

// Areas

void CGeoRender::BeginPath()
{
    if (render)
        render->BeginPath();
}

void CGeoRender::AddPolygonPath(std::span<const QPointF> points)
{
    if (render)
        render->AddPolygonPath(points);
}

void CGeoRender::FillPolygon(std::span<const QPointF> points)
{
    // Fewer than 3 points enclose no area. A polygon counts as a body, so the casing pass skips
    // it.
    if (!render || !fillType.style || points.size() < 3 || !(outlineMode & OutlineBody))
        return;
    const CGeoFillType& type = *fillType.style;
    // Built-in types take the feature's colour, solid ones from a file prefer their own. Other
    // kinds draw nothing here; patterns go through FillPath.
    if (type.id < firstFileId)
        render->FillPolygon(backColor, points);
    else if (type.kind == CGeoFillType::Solid)
        render->FillPolygon(qAlpha(type.backColor) ? type.backColor : backColor, points);
}

void CGeoRender::FillPath(const QRectF& box)
{
    // The functions use the renderer without a check, because fill calls them only after its own.
    // The shadow takes the outline colour here.
    fill(
        box, outlineMode, outlineColor, [&](QRgb color) { render->FillPath(color); },
        [&](const RImage& pattern, const QPoint& origin) { render->FillPath(pattern, origin); });
}

void CGeoRender::FillRect(const QRectF& rect)
{
    // Shadow and body are drawn together whatever the outline mode, and the shadow falls back to
    // the background colour.
    fill(
        rect, OutlineBoth, backColor, [&](QRgb color) { render->FillRect(color, rect); },
        [&](const RImage& pattern, const QPoint& origin) { render->FillRect(rect, pattern, origin); });
}

void CGeoRender::FillCircle(const QPointF& center, double radius, int corners)
{
    // Starts a new path in the renderer, so do not call this while another one is being built.
    BeginPath();
    AddPolygonPath(circle(center, radius, corners));
    FillPath({center.x() - radius, center.y() - radius, 2 * radius, 2 * radius});
}

/// Fills by the kind of the current type; shown are the bits of outerline_e.
void CGeoRender::fill(const QRectF& box, int shown, QRgb shadowColor,
                      const std::function<void(QRgb color)>& plain,
                      const std::function<void(const RImage& pattern, const QPoint& origin)>& patterned)
{
    if (!render || !fillType.style)
        return;
    // Not const, because the finished pattern is kept in the style, for all that hold it.
    CGeoFillType& type = *fillType.style;
    const QRgb front = qAlpha(type.frontColor) ? type.frontColor : frontColor;
    const QRgb back = qAlpha(type.backColor) ? type.backColor : backColor;
    // Shadows belong to the casing pass, so that on a map they lie below all bodies and not on top
    // of a neighbour.
    if (type.kind == CGeoFillType::Shadowed && shown & OutlineCasing) {
        render->PutAffine();
        const double zoom = CRenderManager::m_RenderContex.Zoom();
        // The same outline is filled twice, first moved: a shadow of 2 at a zoom of 1.5 lies 3
        // pixels away.
        render->Translation(type.shadowX * zoom, type.shadowY * zoom);
        // In a shadowed type the background colour is that of the shadow; its body uses the front
        // colour.
        plain(qAlpha(type.backColor) ? type.backColor : shadowColor);
        render->PopAffine();
    }
    if (!(shown & OutlineBody))
        return;
    switch (type.kind) {
    case CGeoFillType::Solid:
        return plain(back);
    case CGeoFillType::Shadowed:
        return plain(front);
    case CGeoFillType::Bits:
    case CGeoFillType::Symbols:
    case CGeoFillType::Picture: {
        CGeoFillType::Look look{.zoom = CRenderManager::m_RenderContex.Zoom()};
        // Pictures bring their own colours. Leaving these out of the look keeps a change of colour
        // from scaling the picture again.
        if (type.kind != CGeoFillType::Picture) {
            look.frontColor = front;
            look.backColor = back;
        }
        // The pattern is made again only when the zoom or its colours differ from the last time,
        // so drawing features grouped by colour saves work.
        if (type.imageLook != look) {
            type.image = type.kind == CGeoFillType::Bits      ? hatch(type, front, back)
                         : type.kind == CGeoFillType::Symbols ? symbolCell(type, front, back)
                                                              : scaled(type.picture);
            type.imageLook = look;
        }
        // Rounding gives an int, which ends near 2.1e9. The limit keeps a box far outside the
        // picture from overflowing it: 5e9 becomes 1e9.
        return patterned(type.image,
                         {qRound(qBound(-far, box.x(), far)), qRound(qBound(-far, box.y(), far))});
    }
    case CGeoFillType::Empty:
        return;
    }
}

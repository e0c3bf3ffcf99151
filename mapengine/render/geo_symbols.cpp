// The points, shapes and labels of CGeoRender.

#include "mapengine/render/arc.h"
#include "mapengine/render/geo_render.h"

namespace {

/// From where the anchor lies to the middle, in halves of the size, by Align_Type.
constexpr QPoint sides[] = {{0, 0}, {1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {-1, 1}, {1, -1}, {-1, -1}};

} // namespace

// Points

void CGeoRender::DrawShape(const CShape& shape)
{
    if (!render)
        return;
    // Moves, lines and arcs only gather polylines, which are stroked in one call after the last
    // command. Fills, pictures and characters are issued at once, so the strokes come after them
    // whatever the order of the commands.
    const RenderContex& context = CRenderManager::m_RenderContex;
    const RPen& pen = render->GetPen();
    std::vector<QPolygonF> lines;
    bool drawing = false;
    QPointF at;
    // Offsets count from the current position, with dy upwards while pixels count downwards: at y
    // = 10, a dy worth 4 pixels ends at y = 6.
    const auto end = [&](const auto& command) {
        return at + QPointF(context.PixelsX(command.dx), -context.PixelsY(command.dy));
    };
    // A polyline begins only when something is drawn after a move, so moves in a row leave no
    // empty lines. The reference points into the vector and must not be kept across another call.
    const auto currentLine = [&]() -> QPolygonF& {
        if (!std::exchange(drawing, true))
            lines.push_back({at});
        return lines.back();
    };
    const ForEachKind draw{
        [&](const CShape::Move& c) {
            at = end(c);
            drawing = false;
        },
        [&](const CShape::Line& c) {
            // The line is fetched before the position changes, because a new one has to begin at
            // the old position.
            QPolygonF& line = currentLine();
            line << (at = end(c));
        },
        [&](const CShape::Arc& c) {
            // Turning dy around mirrors the arc, so its bulge changes sign.
            appendArc(currentLine(), at, end(c), -c.bulge);
            at = end(c);
        },
        [&](const CShape::Segment& c) {
            QPolygonF segment{at};
            appendArc(segment, at, end(c), -c.bulge);
            render->FillPolygon(pen.GetColor(), segment);
            at = end(c);
            drawing = false;
        },
        [&](const CShape::Circle& c) {
            const double radius = context.PixelsX(c.radius);
            const auto fillGradient = [&](Gradient gradient) {
                render->FillCircle(0xffffffff, render->GetBrush(), at, radius, gradient);
            };
            switch (c.style) {
            case CShape::Outline:
                return render->DrawCircle(pen, at, radius);
            case CShape::Filled:
                return render->FillCircle(render->GetBrush(), at, radius);
            case CShape::HorizontalGradient:
                return fillGradient(Gradient::Horizontal);
            case CShape::VerticalGradient:
                return fillGradient(Gradient::Vertical);
            case CShape::RadialGradient:
                return fillGradient(Gradient::Radial);
            case CShape::FilledWithPen:
                return render->FillCircle(pen.GetColor(), at, radius);
            }
        },
        [&](const CShape::Rectangle& c) {
            const QPointF half(context.PixelsX(c.halfWidth), context.PixelsX(c.halfHeight));
            const QRectF rect(at - half, at + half);
            switch (c.style) {
            case CShape::Outline:
                return render->DrawRect(pen, rect.x(), rect.y(), rect.width(), rect.height());
            case CShape::Filled:
                return render->FillRect(render->GetBrush(), rect);
            case CShape::FilledWithPen:
                return render->FillRect(pen.GetColor(), rect);
            }
        },
        [&](const CShape::Picture& c) { render->DrawImage(c.image, at, context.Zoom()); },
        [&](const CShape::Character& c) {
            // The font stays changed in the renderer after the shape, so a caller that writes text
            // next has to set its own again, as DrawString does.
            render->SetFontName(c.faceName);
            render->SetFontSize(c.fontSize);
            render->DrawChar(pen.GetColor(), c.character, at.x(), at.y());
        },
        [&](const CShape::Arrow& c) {
            render->DrawArrow(pen.GetColor(), at, context.PixelsX(c.length), context.PixelsX(c.halfWidth),
                              context.PixelsX(c.notch));
        },
        [](const CShape::Placement&) {},
    };
    for (const CShape::Command& command : shape.commands)
        std::visit(draw, command);
    render->DrawLines(pen, lines);
}

// A type with an id from firstFileId on and a size of its own counts in tenths of the unit that
// PixelsX takes: size 50 with enlargement 2 asks for PixelsX(10). In any other case, also without
// a type, the result is pointWidth as it stands.
float CGeoRender::GetCurPointSize() const
{
    const CGeoPointType* type = pointType.style.get();
    if (!type || type->id < firstFileId || type->size == 0)
        return float(pointWidth);
    return float(CRenderManager::m_RenderContex.PixelsX(type->size * type->enlargement * 0.1));
}

// Multiplies the factor into the style itself, so it lasts until UnUpdatePointSize takes it out,
// and calls add up: 2 and then 3 enlarge six times. A factor of 0 cannot be undone.
void CGeoRender::UpdatePointSize(double factor)
{
    if (pointType.style)
        pointType.style->enlargement *= factor;
}

// Needs the same factor and the same style as the call it undoes; if the style was exchanged in
// between, the wrong one is shrunk.
void CGeoRender::UnUpdatePointSize(double factor)
{
    if (pointType.style)
        pointType.style->enlargement /= factor;
}

// Finds the middle of the symbol from the alignment, then either hands over to drawBuiltInPoint or
// draws the parts of the type in order, later ones over earlier ones.
void CGeoRender::DrawPoint(const QPointF& point, double angle, Align_Type align)
{
    if (!render || !pointType.style)
        return;
    const CGeoPointType& type = *pointType.style;
    QSize size(int(sized(pointWidth)), int(sized(pointHeight)));
    // An alignment outside the table counts as centred instead of reading past its end.
    const QPoint side = align >= AlignCenter && align <= AlignBottomRight ? sides[align] : QPoint();
    // The halves are whole pixels: with a side of {1, 0} and a width of 9, the middle lies 4
    // pixels to the right of the point.
    const QPointF center = point + QPoint(side.x() * (size.width() / 2), side.y() * (size.height() / 2));
    // Set before the branch, since drawBuiltInPoint outlines with this pen and the shapes below
    // keep its width.
    render->GetPen() = RPen(frontColor, float(sized(lineWidth)));
    if (type.id < firstFileId)
        return drawBuiltInPoint(type.id, center, angle, size);

    if (type.size)
        size = QSize(1, 1) * int(GetCurPointSize());
    render->SetFontHeight(size.width());
    for (const CGeoPointType::Part& part : type.parts) {
        if (const auto* square = std::get_if<CGeoPointType::Square>(&part)) {
            // The square is laid around the origin, turned there and only then moved to its place,
            // so it turns about its own middle.
            render->PutAffine();
            render->Rotate(angle);
            render->Translation(center.x(), center.y());
            // A colour with alpha 0 stands for none of its own, here and in the shapes below, and
            // the current colours step in.
            render->FillRect(
                qAlpha(square->color) ? square->color : backColor,
                {-size.width() / 2.0, -size.height() / 2.0, double(size.width()), double(size.height())});
            render->PopAffine();
            continue;
        }
        const auto& symbol = std::get<CGeoPointType::Shape>(part);
        if (!symbol.shape)
            return;
        const double scale = symbol.scale * type.enlargement;
        const double dx = symbol.dx * type.enlargement, dy = symbol.dy * type.enlargement;
        const RenderContex& context = CRenderManager::m_RenderContex;
        // DrawShape takes pen and brush from the renderer, so both have to be set before it is
        // called.
        render->GetPen().SetColor(qAlpha(symbol.penColor) ? symbol.penColor : frontColor);
        render->GetBrush() = qAlpha(symbol.brushColor) ? symbol.brushColor : backColor;
        render->PutAffine();
        render->Translation(dx, dy);
        render->Scale(scale, scale);
        render->Rotate(angle + symbol.rotation);
        render->Translation(center.x() + context.PixelsX(dx), center.y() + context.PixelsX(dy));
        DrawShape(*symbol.shape);
        render->PopAffine();
    }
}

void CGeoRender::drawBuiltInPoint(uint32_t id, const QPointF& point, double angle, const QSize& size)
{
    const RPen& pen = render->GetPen();
    const QPointF half = QPoint(size.width() / 2, size.height() / 2);
    // The rim of symbols 5 and 6 grows with the zoom. It is filled first, so that the symbol
    // covers all but its edge.
    const double rim = CRenderManager::m_RenderContex.Zoom();
    const QRectF rect(point - half, point + half);
    render->GetBrush() = backColor;
    // The mode is put back at the end, so the cases must leave the switch by break and not return.
    const RenderMode before = render->GetRenderMode();
    render->SetRenderMode(RenderMode::Overlay);
    render->PutAffine();
    // The point goes to the origin, is turned there and goes back; without the first move the
    // symbol would swing around the origin. Angles up to 0.01 count as none.
    if (std::abs(angle) > 0.01) {
        render->Translation(-point.x(), -point.y());
        render->Rotate(angle);
        render->Translation(point.x(), point.y());
    }
    switch (id) {
    case 1:
        render->FillCircle(frontColor, point, half.x());
        break;
    case 2:
        render->DrawCircle(pen, point, half.x());
        break;
    case 3:
        render->FillRect(frontColor, rect);
        break;
    case 4:
        render->DrawRect(pen, rect.x(), rect.y(), rect.width(), rect.height());
        break;
    case 5:
        render->FillCircle(backColor, point, half.x() + rim);
        render->FillCircle(frontColor, point, half.x());
        break;
    case 6:
        render->FillRect(backColor, rect.adjusted(-rim, -rim, rim, rim));
        render->FillRect(frontColor, rect);
        break;
    }
    render->PopAffine();
    render->SetRenderMode(before);
}

// Measures the first character found in the shapes of the parts and looks no further; a type
// without one has no bound. The character's font stays set in the renderer.
std::optional<QRectF> CGeoRender::GetPointBound()
{
    if (!render || !pointType.style)
        return {};
    for (const CGeoPointType::Part& part : pointType.style->parts) {
        const auto* symbol = std::get_if<CGeoPointType::Shape>(&part);
        if (!symbol || !symbol->shape)
            continue;
        for (const CShape::Command& command : symbol->shape->commands) {
            const auto* character = std::get_if<CShape::Character>(&command);
            if (!character)
                continue;
            render->SetFontName(character->faceName);
            render->SetFontSize(character->fontSize);
            return render->CalcText(QStringView(&character->character, 1), {.angle = pointAngle});
        }
    }
    return {};
}

// Labels

/// The style's font; what it leaves open comes from the current one.
LogFont CGeoRender::labelFont() const
{
    // The style is used unchecked: callers make sure that it is set.
    const CLabelStyle& style = *labelStyle.style;
    LogFont used = font;
    if (!style.faceName.isEmpty())
        used.faceName = style.faceName;
    // The weight counts only together with a size; at size 0 both stay those of the current font.
    if (style.fontSize) {
        used.height = CRenderManager::m_RenderContex.FontHeight(style.fontSize);
        used.weight = int(style.weight);
    }
    return used;
}

// Draws the decoration first and the text last, on top of it.
void CGeoRender::DrawString(double x, double y, QStringView text, const TextInfo_st& info)
{
    if (!render || !labelStyle.style)
        return;
    const CLabelStyle& style = *labelStyle.style;
    const QRgb color = qAlpha(style.penColor) ? style.penColor : labelFrontColor;
    const QRgb ground = qAlpha(style.brushColor) ? style.brushColor : labelBackColor;
    const double zoom = CRenderManager::m_RenderContex.Zoom();
    const int size = qRound(style.decorationSize * zoom);
    const double limit = style.widthLimit * zoom;
    TextInfo_st layout = info;
    // The slant that the caller passed in is replaced: the style's counts, or the font's when that
    // is 0.
    layout.slant = style.slant ? style.slant : font.slant;
    render->GetPen() = RPen(color, float(zoom));
    render->GetBrush() = ground;
    render->SetFont(labelFont());

    switch (style.decoration) {
    case CLabelStyle::Plain:
        break;
    case CLabelStyle::Box:
    case CLabelStyle::FramedBox:
        render->FillTextBkg(ground, x, y, text, size, layout, limit);
        if (style.decoration == CLabelStyle::FramedBox)
            render->DrawTextBkg(render->GetPen(), x, y, text, size, layout, limit);
        break;
    case CLabelStyle::Frame:
        render->DrawTextFrame(ground, x, y, text, layout);
        break;
    case CLabelStyle::Halo:
        render->DrawTextHalo(ground, x, y, text, size, layout);
        break;
    case CLabelStyle::Shape:
    case CLabelStyle::StretchedShape: {
        // Holding the pointer keeps the shape alive while it is drawn. If there is none, the text
        // is still written, undecorated.
        const std::shared_ptr<const CShape> shape = CRenderManager::GetRenderManager().GetShape(style.shape);
        if (!shape)
            break;
        const QRectF box = render->CalcText(text, layout);
        const bool tooWide = limit > 0 && box.width() > limit;
        render->PutAffine();
        // Only the width stretches: text 150 wide with a limit of 100 widens the shape 1.5 times.
        if (tooWide && style.decoration == CLabelStyle::StretchedShape)
            render->Scale(box.width() / limit, 1);
        // The offset comes before the turn, so the shape turns about the anchor together with its
        // label; the last step moves the anchor to (x, y).
        const QPointF middle = layout.align == AlignCenter ? QPointF() : box.center();
        render->Translation(middle.x() + style.shapeX * zoom, middle.y() + style.shapeY * zoom);
        render->Rotate(layout.angle);
        render->Translation(x, y);
        DrawShape(*shape);
        render->PopAffine();
        render->SetFont(labelFont()); // the shape may have written something
        // Here the text gives way instead of the shape: 150 wide with a limit of 100, it is
        // squeezed to two thirds and moved 25 pixels, half of what it loses, along its own
        // direction.
        if (tooWide && style.decoration == CLabelStyle::Shape) {
            const double angle = layout.angle * M_PI / 180, moved = (box.width() - limit) / 2;
            layout.xscale = float(limit / box.width());
            x += std::cos(angle) * moved;
            y += std::sin(angle) * moved;
        }
        break;
    }
    // An unknown decoration suppresses the text as well.
    default:
        return;
    }
    render->DrawTextW(color, x, y, text, layout);
}

void CGeoRender::DrawStringEx(double x, double y, char32_t character, const TextInfo_st& info)
{
    DrawString(x, y, QString::fromUcs4(&character, 1), info);
}

void CGeoRender::DrawStringFrame(double x, double y, QStringView text, const TextInfo_st& info)
{
    if (!render || !labelStyle.style)
        return;
    render->SetFont(labelFont());
    render->DrawTextFrame(backColor, x, y, text, info);
}

QRectF CGeoRender::GetStringRect(QStringView text, const TextInfo_st& info)
{
    if (!render || !labelStyle.style)
        return {};
    render->SetFont(labelFont());
    return render->CalcText(text, info);
}

// Works without a label style: an empty face name or 0 points leaves that part to the current
// font, and the weight counts only when points are given.
QRectF CGeoRender::GetStringRect(QStringView text, const QString& faceName, int points, int weight)
{
    if (!render)
        return {};
    LogFont used = font;
    if (!faceName.isEmpty())
        used.faceName = faceName;
    if (points) {
        used.height = CRenderManager::m_RenderContex.FontHeight(points);
        used.weight = weight;
    }
    render->SetFont(used);
    return render->CalcText(text, TextInfo_st());
}

// Pictures

void CGeoRender::DrawImage(const RImage& image, int x, int y, Align_Type align)
{
    if (render)
        render->DrawImage(image, x, y, align);
}

void CGeoRender::DrawImage(const RImage& image, const QRectF& rect)
{
    if (render)
        render->DrawImage(image, rect);
}

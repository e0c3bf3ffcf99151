// The texts of the renderer.

#include <functional>

#include <agg2/agg_conv_stroke.h>
#include <agg2/agg_conv_transform.h>
#include <agg2/agg_pixfmt_gray.h>
#include <agg2/agg_renderer_scanline.h>

#include "mapengine/render/agg_render.h"
#include "mapengine/render/render_manager.h"

namespace {

/// Takes the first character off a text.
char32_t takeCharacter(QStringView& text)
{
    // The text must not be empty. At least one unit is always taken, which is what ends the loops
    // that call this.
    const QChar first = text.front();
    text = text.sliced(1);
    // Characters beyond U+FFFF are stored as two units: D83D DE00 comes back as the single
    // character U+1F600. Half a pair on its own is returned as it stands.
    if (first.isHighSurrogate() && !text.isEmpty() && text.front().isLowSurrogate()) {
        const QChar second = text.front();
        text = text.sliced(1);
        return QChar::surrogateToUcs4(first, second);
    }
    return first.unicode();
}

// Angles within about 1.2e-7 degrees of zero give the exact identity, which lets drawGlyph take
// its short way for upright glyphs.
RMatrix rotation(const TextInfo_st& info)
{
    return std::abs(info.angle) > 1.1920929e-7f ? rmatrix_rotation(agg::deg2rad(info.angle)) : RMatrix();
}

// Moves x by the sine of the slant for each unit of y, then scales x; y stays. With a slant of 30
// degrees and a scale of 1, a point 10 above the baseline, (0, -10), goes to (-5, -10).
RMatrix slanted(const TextInfo_st& info, double scale = 1)
{
    return {scale, 0, scale * std::sin(agg::deg2rad(info.slant)), 1, 0, 0};
}

QPointF transformed(const RMatrix& matrix, QPointF point)
{
    matrix.transform(&point.rx(), &point.ry());
    return point;
}

} // namespace

void CAggRender::SetFontSize(int points)
{
    // The height is worked out now and kept, so a later change in the render context does not
    // reach a font size already set.
    font.height = CRenderManager::m_RenderContex.FontHeight(points);
}

Fonts& CAggRender::selectFont()
{
    // Creation is put off until a text needs it, but the selection is repeated on every call,
    // since the font may have been changed in between.
    if (!fonts)
        fonts = std::make_unique<Fonts>();
    fonts->select(font);
    return *fonts;
}

template <typename Visit>
void CAggRender::run(QStringView text, const TextInfo_st& info, const RMatrix& shape, QPointF at, Visit visit)
{
    // Walks along the baseline and calls visit with each glyph and its origin. Drawing and
    // measuring both go through here, so they agree on the positions.
    selectFont();
    while (!text.isEmpty()) {
        const Glyph* glyph = fonts->find(takeCharacter(text));
        // A character without a glyph is skipped and takes up no room, not even the spacing.
        if (!glyph)
            continue;
        visit(*glyph, at);
        // Vertical texts step straight down by the font height and the spacing; the shape affects
        // the glyphs but not the step.
        if (info.vertical) {
            at.ry() += font.height + info.spacing;
            continue;
        }
        // The advance goes through the shape, so the baseline follows the turn and scale. The
        // spacing is then added in pixels along that direction: a step 10 long with a spacing of 2
        // is multiplied by 1.2. A step of length zero is left alone, since it has no direction and
        // would divide by zero.
        const QPointF step = transformed(shape, {glyph->advance, 0});
        const double length = std::hypot(step.x(), step.y());
        at += length > 0 ? step * (1 + info.spacing / length) : step;
    }
}

template <typename Target, typename Color>
void CAggRender::drawGlyph(Target& target, const Color& color, const Glyph& glyph, const RMatrix& shape,
                           QPointF at)
{
    const agg::rect_i& box = glyph.bounds;
    // No corner of the shaped glyph can lie farther from its origin than this, along either axis:
    // the largest coordinate times the sum of the matrix entries. With a largest coordinate of 20
    // and the identity, the reach is 40.
    const double reach =
        std::max({std::abs(box.x1), std::abs(box.y1), std::abs(box.x2), std::abs(box.y2)}) *
        (std::abs(shape.sx) + std::abs(shape.shx) + std::abs(shape.shy) + std::abs(shape.sy));
    // Written as a negated condition so that a position that is not a number is turned away too.
    if (!(std::abs(at.x()) < target.width() + reach && std::abs(at.y()) < target.height() + reach))
        return; // nowhere near
    // An unshaped glyph can use its ready coverage; any other has its outline rasterized again.
    if (shape.is_identity()) {
        Glyph::Coverage coverage = glyph.coverageAt(at.x(), at.y());
        Glyph::Coverage::embedded_scanline line;
        agg::render_scanlines_aa_solid(coverage, line, target, color);
        return;
    }
    Glyph::Outline outline = glyph.outlineAtOrigin();
    agg::conv_curve curves(outline);
    // The shape comes first and the position second; the other way round, the position itself
    // would be slanted and turned.
    const RMatrix place = shape * rmatrix_translation(at.x(), at.y());
    agg::conv_transform placed(curves, place);
    rasterizer.reset();
    rasterizer.add_path(placed);
    agg::render_scanlines_aa_solid(rasterizer, scanline, target, color);
}

/// The box of all characters, seen from the start of the text.
QRectF CAggRender::boundsOf(QStringView text, const TextInfo_st& info, const RMatrix& shape)
{
    // All four corners are collected because a turned box can have any of them outermost. A text
    // without glyphs gives an empty box at the origin.
    QPolygonF corners;
    run(text, info, shape, {}, [&](const Glyph& glyph, QPointF at) {
        const agg::rect_i& box = glyph.bounds;
        for (const QPointF corner : {QPointF(box.x1, box.y1), QPointF(box.x2, box.y1),
                                     QPointF(box.x2, box.y2), QPointF(box.x1, box.y2)})
            corners.append(transformed(shape, corner) + at);
    });
    return corners.boundingRect();
}

QRectF CAggRender::CalcText(QStringView text, const TextInfo_st& info)
{
    // Overlay boxes stand on y = 0 and are as tall as the font, whatever the characters: an ascent
    // of 12 and a descent of 4 give a box from -16 to 0. This fits placeText, which raises the
    // baseline by the descent.
    if (mode == RenderMode::Overlay) {
        const double height = selectFont().ascent() + fonts->descent();
        return {0, -height, CalcText(height, text).width(), height};
    }
    // The box is that of the text before it is turned, with one pixel added above and below.
    return boundsOf(text, info, slanted(info)).adjusted(0, -1, 0, 1);
}

/// Lays out text of several lines, wrapped in the width of the box; returns the box used.
template <typename Visit>
QRectF CAggRender::runLines(const QRectF& box, double lineHeight, QStringView text, int limit, Visit visit)
{
    selectFont();
    // The position is on the baseline, so the first line starts one line height below the top of
    // the box.
    QPointF at(box.x(), box.y() + lineHeight);
    double right = box.x();
    while (!text.isEmpty()) {
        const char32_t character = takeCharacter(text);
        if (character == U'\r')
            continue;
        if (character == U'\n') {
            at = {box.x(), at.y() + lineHeight};
            continue;
        }
        // Line breaks do not count towards the limit, but characters without a glyph do. A limit
        // of 3 on "ab", a line break and "cd" shows a, b and c. Starting from -1, the count moves
        // away from zero and nothing is cut off.
        if (limit-- == 0)
            break;
        const Glyph* glyph = fonts->find(character);
        if (!glyph)
            continue;
        // Lines break between any two characters, not just between words. In a box 100 wide, a
        // glyph with an advance of 8 at 95 moves to the next line. The test is made once per
        // glyph, so one wider than the box is still placed.
        if (at.x() + glyph->advance > box.right())
            at = {box.x(), at.y() + lineHeight};
        visit(*glyph, at);
        at.rx() += glyph->advance;
        right = std::max(right, at.x());
    }
    // The height ends at the last baseline, without the descent: two lines of height 20 give 40.
    // An empty text still counts as one line, of width zero.
    return {box.x(), box.y(), right - box.x(), at.y() - box.y()};
}

QRectF CAggRender::CalcText(double lineHeight, QStringView text)
{
    // With no right edge to reach, only line breaks start a new line, and the width is that of the
    // longest one.
    const double anyWidth = std::numeric_limits<double>::max();
    return runLines({0, 0, anyWidth, 0}, lineHeight, text, -1, [](const Glyph&, QPointF) {});
}

QRectF CAggRender::DrawTextW(QRgb color, const QRectF& box, double lineHeight, QStringView text, int limit)
{
    empty = false;
    return runLines(box, lineHeight, text, limit, [&](const Glyph& glyph, QPointF at) {
        // The empty shape is the identity, and the renderer's matrix is not applied: the box is in
        // pixels of the picture.
        drawGlyph(canvas().pixels, aggColor(color), glyph, {}, at);
    });
}

/// From the point given to the start of the baseline, before the text is turned.
QPointF CAggRender::alignText(QStringView text, const TextInfo_st& info)
{
    // The start of the baseline is already the anchor here, so the text need not be measured.
    if (info.align == AlignBottomLeft)
        return {};
    const QRectF box = CalcText(text, info);
    QPointF offset;
    switch (info.align) {
    case AlignCenter:
    case AlignTop:
    case AlignBottom:
        offset.setX(-box.width() / 2);
        break;
    case AlignRight:
    case AlignTopRight:
    case AlignBottomRight:
        offset.setX(-box.width());
        break;
    default:
        break;
    }
    // Boxes reach upwards from the baseline into negative y. For one from -12 to 4, centring moves
    // the text down by 4 and top alignment by 12; the bottom alignments leave the baseline on the
    // anchor.
    switch (info.align) {
    case AlignCenter:
    case AlignLeft:
    case AlignRight:
        offset.setY(-box.center().y());
        break;
    case AlignTop:
    case AlignTopLeft:
    case AlignTopRight:
        offset.setY(-box.y());
        break;
    default:
        break;
    }
    return offset;
}

/// How a text is drawn whose anchor is (x, y). Overlays only turn it, about the bottom-left corner of its
/// box.
CAggRender::PlacedText CAggRender::placeText(double x, double y, QStringView text, const TextInfo_st& info)
{
    const bool overlay = mode == RenderMode::Overlay;
    const TextInfo_st used = overlay ? TextInfo_st{.angle = info.angle} : info;
    const QPointF offset = overlay ? QPointF(0, -selectFont().descent()) : alignText(text, info);
    const RMatrix turned = rotation(info);
    // The offset is turned along with the glyphs, so the text turns about its anchor and not about
    // the start of its baseline.
    return {used, slanted(used, used.xscale) * turned, QPointF(x, y) + transformed(turned, offset)};
}

void CAggRender::DrawTextW(QRgb color, double x, double y, QStringView text, const TextInfo_st& info)
{
    const PlacedText placed = placeText(x, y, text, info);
    run(text, placed.info, placed.shape, placed.start, [&](const Glyph& glyph, QPointF at) {
        drawGlyph(canvas().pixels, aggColor(color), glyph, placed.shape, at);
    });
    empty = false;
}

/// Calls draw for the box around a text, under a matrix that turns it with the text.
template <typename Draw>
void CAggRender::aroundText(double x, double y, QStringView text, int margin, const TextInfo_st& info,
                            Draw draw)
{
    // The sides get a little more room than top and bottom: a margin of 3 at a zoom of 1.5 gives 6
    // beside the text and 3 above and below.
    const double beside = margin + 2 * CRenderManager::m_RenderContex.Zoom();
    const QRectF box = CalcText(text, info).adjusted(-beside, -margin, beside, margin);
    // Kept in a local variable, because PutAffine would overwrite the matrix the caller may have
    // saved.
    const RMatrix before = matrix;
    // Moving the anchor to the origin, turning and moving back makes (x, y) the centre of the
    // turn.
    Translation(-x, -y);
    Rotate(info.angle);
    Translation(x, y);
    draw(box.translated(QPointF(x, y) + alignText(text, info)));
    matrix = before;
}

void CAggRender::DrawTextBkg(const RPen& pen, double x, double y, QStringView text, int margin,
                             const TextInfo_st& info, double radius)
{
    aroundText(x, y, text, margin, info, [&](const QRectF& box) { DrawRoundRect(pen, box, radius); });
}

void CAggRender::FillTextBkg(QRgb color, double x, double y, QStringView text, int margin,
                             const TextInfo_st& info, double radius)
{
    aroundText(x, y, text, margin, info, [&](const QRectF& box) { FillRoundRect(color, box, radius); });
}

void CAggRender::DrawTextFrame(QRgb color, double x, double y, QStringView text, const TextInfo_st& info)
{
    // The glyphs are drawn in the eight neighbouring positions and not in the middle, so the text
    // itself has to be drawn afterwards, on top.
    static constexpr QPoint around[] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}, {1, 1}, {1, -1}, {-1, -1}, {-1, 1}};
    const double width = CRenderManager::m_RenderContex.Zoom();
    const PlacedText placed = placeText(x, y, text, info);
    run(text, placed.info, placed.shape, placed.start, [&](const Glyph& glyph, QPointF at) {
        for (const QPoint& step : around)
            drawGlyph(canvas().pixels, aggColor(color), glyph, placed.shape, at + width * step.toPointF());
    });
    empty = false;
}

void CAggRender::DrawTextHalo(QRgb color, double x, double y, QStringView text, int width,
                              const TextInfo_st& info)
{
    const PlacedText placed = placeText(x, y, text, info);
    const int margin = 4 * width;
    const QRectF around = boundsOf(text, placed.info, placed.shape)
                              .translated(placed.start)
                              .adjusted(-margin, -margin, margin, margin);
    if (!RectVisible(around))
        return;
    const int blur = qRound(2 * CRenderManager::m_RenderContex.Zoom());
    // Keeps the mask near the picture even for a huge text, with a border so that ink just outside
    // still counts in the blur at the edge.
    const QRectF reach = QRectF(extent).adjusted(-4 * blur, -4 * blur, 4 * blur, 4 * blur);
    const QRect area = (around & reach).toAlignedRect();

    // The text four times, moved by the width, then blurred.
    std::vector<agg::int8u> ink(size_t(area.width()) * size_t(area.height()));
    agg::rendering_buffer inkBuffer(ink.data(), unsigned(area.width()), unsigned(area.height()),
                                    area.width());
    agg::pixfmt_gray8 inkPixels(inkBuffer);
    agg::renderer_base inkBase(inkPixels);
    // The colour's alpha goes into the mask here, which is why the colour is made opaque when the
    // halo is blended; otherwise it would count twice.
    const agg::gray8 opacity(255, unsigned(qAlpha(color)));
    // The glyphs now go into the mask, which has its own size and origin. The clip box must be set
    // back after the loop, or later shapes would be cut to the size of the mask.
    rasterizer.clip_box(0, 0, area.width(), area.height());
    for (const QPoint step : {QPoint(-width, 0), QPoint(width, 0), QPoint(0, -width), QPoint(0, width)}) {
        run(text, placed.info, placed.shape, placed.start - area.topLeft() + step,
            [&](const Glyph& glyph, QPointF at) { drawGlyph(inkBase, opacity, glyph, placed.shape, at); });
    }
    rasterizer.clip_box(0, 0, extent.width(), extent.height());

    const size_t side = 2 * size_t(blur) + 1;
    // Four times the plain average over the square window, so a window only a quarter full already
    // gives the full colour. With a blur of 2 the side is 5 and the weight 0.16; larger results
    // are capped at 255.
    const float weight = 4 / float(side * side);
    std::vector<int> columns(size_t(area.width())); // sums of pixels above each other
    std::vector<agg::int8u> halo(columns.size());
    // Leaves out the rows whose window would reach beyond the mask.
    for (int row = blur; row < area.height() - blur; ++row) {
        std::fill(columns.begin(), columns.end(), 0);
        for (int y = row - blur; y <= row + blur; ++y)
            std::transform(columns.begin(), columns.end(), inkBuffer.row_ptr(y), columns.begin(),
                           std::plus());
        int sum = 0;
        for (size_t x = 0; x < columns.size(); ++x) {
            // Slides the window along: the new column comes in and the one a full side back drops
            // out, so the cost per pixel does not grow with the blur.
            sum += columns[x] - (x >= side ? columns[x - side] : 0);
            // The window ends at x, so its result belongs to the pixel a blur further left: with a
            // side of 5, x = 4 covers columns 0 to 4 and fills pixel 2. The outermost pixels stay
            // zero.
            if (x + 1 >= side)
                halo[x - size_t(blur)] = agg::int8u(std::min(255.f, float(sum) * weight));
        }
        canvas().pixels.blend_solid_hspan(area.x(), area.y() + row, area.width(),
                                          aggColor(color | 0xff000000), halo.data());
    }
    empty = false;
}

void CAggRender::DrawChar(QRgb color, char32_t character, double x, double y)
{
    const QString text = QString::fromUcs4(&character, 1);
    // Centring is done before the transformation, so the offset is scaled and turned too and the
    // character stays centred on its point.
    const QPointF start = Transform(QPointF(x, y) + alignText(text, {.align = AlignCenter}));
    // The translation is left out because the start has already been through the whole matrix.
    const RMatrix shape(matrix.sx, matrix.shy, matrix.shx, matrix.sy, 0, 0);
    run(text, {}, shape, start, [&](const Glyph& glyph, QPointF at) {
        drawGlyph(canvas().pixels, aggColor(color), glyph, shape, at);
    });
    empty = false;
}

#include "mapengine/render/agg_render.h"

#include <array>

#include <agg2/agg_conv_clip_polyline.h>
#include <agg2/agg_conv_stroke.h>
#include <agg2/agg_conv_transform.h>
#include <agg2/agg_ellipse.h>
#include <agg2/agg_image_accessors.h>
#include <agg2/agg_rasterizer_outline.h>
#include <agg2/agg_renderer_primitives.h>
#include <agg2/agg_renderer_scanline.h>
#include <agg2/agg_rounded_rect.h>
#include <agg2/agg_span_allocator.h>
#include <agg2/agg_span_gouraud_rgba.h>
#include <agg2/agg_span_gradient.h>
#include <agg2/agg_span_image_filter_rgba.h>
#include <agg2/agg_span_interpolator_linear.h>

#include <QPainter>

#include "mapengine/render/image.h"
#include "mapengine/render/render_manager.h"

namespace {

constexpr double thinnestPen = 0.1;
constexpr unsigned circleSteps = 100;

/// Points as vertices for AGG.
class PointSource
{
public:
    PointSource(std::span<const QPointF> points, bool closed) : points(points), closed(closed) {}

    void rewind(unsigned) { next = 0; }
    unsigned vertex(double* x, double* y)
    {
        if (next < points.size()) {
            *x = points[next].x();
            *y = points[next].y();
            return next++ == 0 ? agg::path_cmd_move_to : agg::path_cmd_line_to;
        }
        if (next++ == points.size() && closed) {
            *x = *y = 0; // AGG keeps them, even of a ring without points
            return unsigned(agg::path_cmd_end_poly) | unsigned(agg::path_flags_close);
        }
        return agg::path_cmd_stop;
    }

private:
    std::span<const QPointF> points;
    bool closed;
    size_t next = 0;
};

std::array<QPointF, 4> cornersOf(const QRectF& rect)
{
    return {rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft()};
}

/// Where the anchor lies in a thing of that size, from its top-left corner.
QPoint anchorIn(const QSize& size, Align_Type align)
{
    const int middleX = size.width() / 2, middleY = size.height() / 2;
    switch (align) {
    case AlignCenter:
        return {middleX, middleY};
    case AlignLeft:
        return {0, middleY};
    case AlignRight:
        return {size.width(), middleY};
    case AlignTop:
        return {middleX, 0};
    case AlignBottom:
        return {middleX, size.height()};
    case AlignTopRight:
        return {size.width(), 0};
    case AlignBottomLeft:
        return {0, size.height()};
    case AlignBottomRight:
        return {size.width(), size.height()};
    default:
        return {0, 0};
    }
}

agg::rounded_rect roundRect(const QRectF& rect, double radius)
{
    agg::rounded_rect shape(rect.left(), rect.top(), rect.right(), rect.bottom(), radius);
    shape.normalize_radius();
    return shape;
}

/// A pattern repeated over the picture.
class PatternSpans
{
public:
    PatternSpans(const RImage& image, int shiftX, int shiftY)
        : pattern(image.GetImage().convertToFormat(QImage::Format_ARGB32_Premultiplied)),
          shiftX(shiftX),
          shiftY(shiftY)
    {
    }

    void prepare() {}
    void generate(agg::rgba8* span, int x, int y, unsigned length) const
    {
        const auto* row =
            reinterpret_cast<const QRgb*>(pattern.constScanLine(wrapped(y + shiftY, pattern.height())));
        for (int column = wrapped(x + shiftX, pattern.width()); length > 0; --length, ++span) {
            const QRgb c = row[column];
            *span = {unsigned(qRed(c)), unsigned(qGreen(c)), unsigned(qBlue(c)), unsigned(qAlpha(c))};
            if (++column == pattern.width())
                column = 0;
        }
    }

private:
    static int wrapped(int value, int size) { return (value % size + size) % size; }

    QImage pattern;
    int shiftX, shiftY;
};

/// The pen of overlays for single lines, circles and frames.
RPen plain(RPen pen)
{
    pen.SetLineCap(LineCap::Butt);
    pen.SetLineJoin(LineJoin::Miter);
    return pen;
}

} // namespace

std::unique_ptr<IRender> IRender::CreateRender(RenderMode mode, int width, int height)
{
    auto render = std::make_unique<CAggRender>();
    if (!render->CreateObject(width, height))
        return nullptr;
    render->SetRenderMode(mode);
    return render;
}

// The picture

bool CAggRender::CreateObject(int width, int height)
{
    QImage& image = drawnSoFar.image;
    image = QImage(std::max(width, 1), std::max(height, 1), QImage::Format_ARGB32_Premultiplied);
    if (image.isNull())
        return false;
    extent = image.rect();
    drawnSoFar.buffer.attach(image.bits(), unsigned(extent.width()), unsigned(extent.height()),
                             int(image.bytesPerLine()));
    drawnSoFar.format.attach(drawnSoFar.buffer);
    drawnSoFar.pixels.attach(drawnSoFar.format);
    queue.setSize(extent.width(), extent.height());
    rasterizer.clip_box(0, 0, extent.width(), extent.height());
    saved = {};
    Clear(0);
    return true;
}

CAggRender::Canvas& CAggRender::canvas() const
{
    queue.draw(drawnSoFar.pixels);
    return drawnSoFar;
}

void CAggRender::Clear(QRgb color)
{
    queue.clear();
    canvas().pixels.clear(aggColor(color));
    empty = qAlpha(color) == 0;
}

bool CAggRender::RectVisible(const QRectF& rect) const
{
    return rect.left() < extent.width() && rect.top() < extent.height() && rect.right() > 0 &&
           rect.bottom() > 0;
}

QImage CAggRender::GetImage()
{
    empty = false; // it may be painted on
    Canvas& drawn = canvas();
    return {drawn.buffer.buf(), extent.width(), extent.height(), drawn.image.bytesPerLine(),
            drawn.image.format()};
}

void CAggRender::SaveBuffer()
{
    saved = canvas().image.copy();
    Clear(0);
}

void CAggRender::RestoreBuffer(int x, int y)
{
    QImage target = GetImage();
    QPainter painter(&target);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(x, y, saved);
}

void CAggRender::OutputToDC(QPainter& painter, const RectL& target, const RectL& source, int alpha)
{
    if (empty)
        return;
    const double opacity = painter.opacity();
    painter.setOpacity(opacity * alpha / 255);
    painter.drawImage(QRect(target.left, target.top, target.Width(), target.Height()), canvas().image,
                      QRect(source.left, source.top, source.Width(), source.Height()));
    painter.setOpacity(opacity);
}

void CAggRender::OutputToDib(RImage& image, int x, int y, const RectL& source, int alpha)
{
    QPainter painter(&image.GetImage());
    OutputToDC(painter, {x, y, x + source.Width(), y + source.Height()}, source, alpha);
}

void CAggRender::SetToDC(QPainter& painter, const RectL& target, const RectL& source)
{
    const QPainter::CompositionMode composition = painter.compositionMode();
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(QRect(target.left, target.top, target.Width(), target.Height()), canvas().image,
                      QRect(source.left, source.top, source.Width(), source.Height()));
    painter.setCompositionMode(composition);
}

QImage CAggRender::CWRotate90() const
{
    return canvas().image.transformed(QTransform().rotate(90));
}

QImage CAggRender::CCRotate90() const
{
    return canvas().image.transformed(QTransform().rotate(-90));
}

// The matrix

void CAggRender::Rotate(double x, double y)
{
    matrix.rotate(std::atan2(y, x));
}

QPointF CAggRender::Transform(const QPointF& point) const
{
    double x = point.x(), y = point.y();
    matrix.transform(&x, &y);
    return {x, y};
}

// What all shapes go through

template <typename Source>
void CAggRender::add(Source& source, ShapeQueue::Look look)
{
    queue.add(source, std::move(look));
    if (queue.isFull())
        canvas();
    empty = false;
}

template <typename Source>
void CAggRender::fill(Source& source, QRgb color, agg::filling_rule_e rule)
{
    add(source, {.color = aggColor(color), .matrix = matrix, .rule = rule});
}

template <typename Source, typename Spans>
void CAggRender::fill(Source& source, Spans& spans)
{
    rasterize(source, matrix, rasterizer);
    agg::span_allocator<agg::rgba8> allocator;
    agg::render_scanlines_aa(rasterizer, scanline, canvas().pixels, allocator, spans);
    empty = false;
}

template <typename Source>
void CAggRender::stroke(Source& source, const RPen& pen, double dashStart, double miterLimit)
{
    add(source, {.color = aggColor(pen.GetColor()),
                 .matrix = matrix,
                 .pen = pen,
                 .dashStart = dashStart,
                 .miterLimit = miterLimit});
}

// Lines

void CAggRender::DrawLine(const RPen& pen, double x1, double y1, double x2, double y2)
{
    const QPointF ends[] = {{x1, y1}, {x2, y2}};
    PointSource line(ends, false);
    stroke(line, mode == RenderMode::Overlay ? plain(pen) : pen);
}

void CAggRender::DrawLines(const RPen& pen, std::span<const QPointF> points, bool closed)
{
    if (points.size() < 2 || pen.GetWidth() < thinnestPen)
        return;
    PointSource line(points, closed);
    stroke(line, pen, std::abs(dashOrigin));
}

void CAggRender::DrawLines(const RPen& pen, std::span<const QPolygonF> lines)
{
    agg::path_storage all;
    for (const QPolygonF& points : lines) {
        PointSource line(points, false);
        all.concat_path(line);
    }
    stroke(all, pen, 0, 4);
}

void CAggRender::DrawParralLines(const RPen& pen, std::span<const QPointF> points, double distance,
                                 bool closed)
{
    if (points.size() < 2)
        return;
    PointSource center(points, closed);
    agg::conv_stroke sides(center);
    sides.width(distance);
    sides.line_cap(agg::butt_cap);
    sides.line_join(agg::line_join_e(pen.GetLineJoin()));
    stroke(sides, pen, 10);
}

void CAggRender::DrawCircle(const RPen& pen, const QPointF& center, double radius)
{
    agg::ellipse circle(center.x(), center.y(), radius, radius, circleSteps);
    stroke(circle, mode == RenderMode::Overlay ? plain(pen) : pen);
}

void CAggRender::DrawRect(const RPen& pen, double x, double y, double width, double height)
{
    DrawLines(mode == RenderMode::Overlay ? plain(pen) : pen, cornersOf({x, y, width, height}), true);
}

void CAggRender::DrawRect(const RPen& pen, const QRectF& rect)
{
    if (pen.GetWidth() < thinnestPen)
        return;
    const auto corners = cornersOf(rect);
    PointSource frame(corners, true);
    outlineOf(frame, pen, std::abs(dashOrigin), 10, [&](auto& outline) {
        agg::conv_transform moved(outline, matrix);
        agg::conv_clip_polyline visible(moved);
        visible.clip_box(-1, -1, extent.width() + 1, extent.height() + 1);
        agg::renderer_primitives thinLines(canvas().pixels);
        thinLines.line_color(aggColor(pen.GetColor()));
        agg::rasterizer_outline(thinLines).add_path(visible);
    });
    empty = false;
}

void CAggRender::DrawRoundRect(const RPen& pen, const QRectF& rect, double radius)
{
    agg::rounded_rect shape = roundRect(rect, radius);
    RPen line(pen.GetColor(), pen.GetWidth());
    line.SetLineCap(LineCap::Butt);
    line.SetLineJoin(LineJoin::Miter);
    stroke(shape, line, 0, 4);
}

// Areas

void CAggRender::FillRect(QRgb color, const QRectF& rect)
{
    const auto corners = cornersOf(rect);
    PointSource shape(corners, true);
    fill(shape, color);
}

void CAggRender::FillRect(const QRectF& rect, const RImage& pattern, const QPoint& origin)
{
    if (pattern.IsNull())
        return;
    const auto corners = cornersOf(rect);
    PointSource shape(corners, true);
    PatternSpans spans(pattern, extent.width() - origin.x(), extent.height() - origin.y());
    fill(shape, spans);
}

void CAggRender::FillRoundRect(QRgb color, const QRectF& rect, double radius)
{
    agg::rounded_rect shape = roundRect(rect, radius);
    fill(shape, color);
}

void CAggRender::FillPolygon(QRgb color, std::span<const QPointF> points)
{
    if (points.size() < 2)
        return;
    PointSource shape(points, true);
    fill(shape, color, mode == RenderMode::Overlay ? agg::fill_even_odd : agg::fill_non_zero);
}

void CAggRender::FillPolygons(QRgb color, std::span<const QPolygonF> rings)
{
    agg::path_storage all;
    for (const QPolygonF& points : rings) {
        PointSource ring(points, true);
        all.concat_path(ring);
    }
    fill(all, color);
}

void CAggRender::FillCircle(QRgb color, const QPointF& center, double radius)
{
    agg::ellipse circle(center.x(), center.y(), radius, radius, circleSteps);
    fill(circle, color);
}

void CAggRender::FillCircle(QRgb inner, QRgb outer, const QPointF& center, double radius, Gradient gradient)
{
    std::array<agg::rgba8, 256> colors;
    for (int i = 0; i < 256; ++i) {
        const auto between = [i](int from, int to) { return from + (to - from) * i / 255; };
        colors[size_t(i)] =
            aggColor(qRgba(between(qRed(inner), qRed(outer)), between(qGreen(inner), qGreen(outer)),
                           between(qBlue(inner), qBlue(outer)), between(qAlpha(inner), qAlpha(outer))));
    }
    agg::ellipse circle(center.x(), center.y(), radius, radius, circleSteps);
    const QPointF origin = Transform(center);
    RMatrix fromOrigin = rmatrix_translation(-origin.x(), -origin.y());
    agg::span_interpolator_linear<> interpolator(fromOrigin);
    const auto fillBy = [&](auto shape, double length) {
        agg::span_gradient<agg::rgba8, agg::span_interpolator_linear<>, decltype(shape), decltype(colors)>
            spans(interpolator, shape, colors, 0, length);
        fill(circle, spans);
    };
    const double zoom = CRenderManager::m_RenderContex.Zoom();
    switch (gradient) {
    case Gradient::Horizontal:
        return fillBy(agg::gradient_x(), 50 * zoom);
    case Gradient::Vertical:
        return fillBy(agg::gradient_y(), 50 * zoom);
    case Gradient::Radial:
        return fillBy(agg::gradient_radial_d(), radius + 4 * zoom);
    }
}

void CAggRender::Triangle(const QPointF& p1, const QPointF& p2, const QPointF& p3, QRgb c1, QRgb c2, QRgb c3)
{
    agg::span_gouraud_rgba<agg::rgba8> shape(aggColor(c1), aggColor(c2), aggColor(c3), p1.x(), p1.y(), p2.x(),
                                             p2.y(), p3.x(), p3.y(), 0.175);
    const RMatrix current = std::exchange(matrix, {});
    fill(shape, shape);
    matrix = current;
}

void CAggRender::DrawArrow(QRgb color, const QPointF& tip, double length, double halfWidth, double notch)
{
    const double back = tip.x() - length;
    const QPointF corners[] = {tip,
                               {back, tip.y() - halfWidth},
                               {length > 0 ? back + notch : back - notch, tip.y()},
                               {back, tip.y() + halfWidth}};
    PointSource shape(corners, true);
    fill(shape, color);
}

// The current path

void CAggRender::AddPolygonPath(std::span<const QPointF> points)
{
    if (points.size() < 2)
        return;
    PointSource ring(points, true);
    path.concat_path(ring);
}

void CAggRender::FillPath(QRgb color)
{
    fill(path, color);
}

void CAggRender::FillPath(const RImage& pattern, const QPoint& origin)
{
    if (pattern.IsNull())
        return;
    PatternSpans spans(pattern, extent.width() - origin.x(), extent.height() - origin.y());
    fill(path, spans);
}

void CAggRender::DrawPath(const RPen& pen)
{
    stroke(path, pen, 0, 4);
}

// Pictures

void CAggRender::DrawImage(const RImage& image, int x, int y, Align_Type align)
{
    if (image.IsNull())
        return;
    QImage source = image.GetImage().convertToFormat(QImage::Format_ARGB32_Premultiplied);
    const QPoint anchor = anchorIn(source.size(), align);
    if (!RectVisible({QPointF(x, y) - anchor, source.size()}))
        return;
    const QPoint corner = QPoint(x, y) - anchor;
    agg::rendering_buffer sourceBuffer(const_cast<uchar*>(source.constBits()), unsigned(source.width()),
                                       unsigned(source.height()), int(source.bytesPerLine()));
    if (image.hasAlpha)
        canvas().pixels.blend_from(PixelFormat(sourceBuffer), nullptr, corner.x(), corner.y());
    else
        canvas().pixels.copy_from(sourceBuffer, nullptr, corner.x(), corner.y());
    empty = false;
}

void CAggRender::DrawImage(const RImage& image, const QPointF& center, double zoom)
{
    if (image.IsNull() || zoom <= 0)
        return;
    const Align_Type align = mode == RenderMode::Overlay ? AlignTopLeft : AlignCenter;
    const RMatrix size(matrix.sx * zoom, matrix.shy, matrix.shx, matrix.sy * zoom, 0, 0);
    if (size.is_identity()) {
        const QPointF at = Transform(center);
        constexpr double inexact = 1e-3; // in positions that were millimetres
        return DrawImage(image, int(at.x() + inexact), int(at.y() + inexact), align);
    }
    QRectF rect(center - zoom * QPointF(anchorIn(image.GetImage().size(), align)),
                zoom * QSizeF(image.GetImage().size()));
    if (matrix.shx == 0 && matrix.shy == 0 && matrix.determinant() != 0) {
        const QPointF corner = Transform(rect.topLeft());
        rect.translate((std::round(corner.x()) - corner.x()) / matrix.sx,
                       (std::round(corner.y()) - corner.y()) / matrix.sy);
    }
    fillStretched(image, rect);
}

void CAggRender::DrawImage(const RImage& image, const QRectF& rect)
{
    if (image.IsNull() || mode != RenderMode::Map)
        return;
    if (std::abs(rect.width() - image.GetWidth()) <= 0.01 &&
        std::abs(rect.height() - image.GetHeight()) <= 0.01)
        DrawImage(image, int(rect.x()), int(rect.y()), AlignTopLeft);
    else
        fillStretched(image, rect);
}

void CAggRender::fillStretched(const RImage& image, const QRectF& rect)
{
    RMatrix toImage = rmatrix_scaling(rect.width() / image.GetWidth(), rect.height() / image.GetHeight());
    toImage.translate(rect.x(), rect.y());
    toImage *= matrix;
    if (toImage.determinant() == 0)
        return;
    toImage.invert();

    QImage source = image.GetImage().convertToFormat(QImage::Format_ARGB32_Premultiplied);
    agg::rendering_buffer sourceBuffer(const_cast<uchar*>(source.constBits()), unsigned(source.width()),
                                       unsigned(source.height()), int(source.bytesPerLine()));
    PixelFormat sourcePixels(sourceBuffer);
    agg::image_accessor_clip<PixelFormat> accessor(sourcePixels, aggColor(0));
    agg::span_interpolator_linear<> interpolator(toImage);
    agg::span_image_filter_rgba_bilinear<decltype(accessor), decltype(interpolator)> spans(accessor,
                                                                                           interpolator);
    const auto corners = cornersOf(rect);
    PointSource shape(corners, true);
    fill(shape, spans);
}

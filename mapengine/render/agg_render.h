/*
 * Draws shapes, pictures and texts into one picture, with settings that last from call to call: a
 * matrix, a pen, a brush, a path, a font and a mode. Texts are laid out as runs of glyphs, and
 * each glyph is blended straight into the canvas instead of being queued. Asking for the canvas
 * first draws the shapes that still wait, so a text lands on top of what was drawn before it. The
 * matrix, the font and the rasterizer are shared working state, so two threads must not draw
 * through one object at the same time.
 */
#pragma once

#include <memory>

#include <agg2/agg_path_storage.h>
#include <agg2/agg_pixfmt_rgba.h>
#include <agg2/agg_rasterizer_scanline_aa.h>
#include <agg2/agg_renderer_base.h>
#include <agg2/agg_rendering_buffer.h>
#include <agg2/agg_scanline_u.h>

#include <QImage>

#include "mapengine/render/fonts.h"
#include "mapengine/render/matrix.h"
#include "mapengine/render/render.h"
#include "mapengine/render/shape_queue.h"

/// The renderer: AGG draws into the pixels of a QImage. Lines and areas of one colour wait in a queue, for
/// all processors to draw together; whatever else needs the pixels gets them from canvas(), which draws them
/// first.
class RENDER_EXPORT CAggRender : public IRender
{
public:
    /// False when there is no memory for the picture; nothing may be drawn then.
    bool CreateObject(int width, int height);

    // The mode changes how texts are measured and placed: in Overlay, CalcText returns a box from
    // the font's ascent and descent, and placeText keeps only the angle of the text's settings.
    void SetRenderMode(RenderMode newMode) override { mode = newMode; }
    RenderMode GetRenderMode() const override { return mode; }

    void Clear(QRgb color) override;
    bool IsBitmapEmpty() const override { return empty; }
    bool RectVisible(const QRectF& rect) const override;
    QImage GetImage() override;
    void SaveBuffer() override;
    void RestoreBuffer(int x, int y) override;
    void OutputToDC(QPainter& painter, const RectL& target, const RectL& source, int alpha) override;
    void OutputToDib(RImage& image, int x, int y, const RectL& source, int alpha) override;
    void SetToDC(QPainter& painter, const RectL& target, const RectL& source) override;
    QImage CWRotate90() const override;
    QImage CCRotate90() const override;

    // There is one slot, not a stack: a second PutAffine overwrites the first, so pairs of
    // PutAffine and PopAffine cannot be nested.
    void PutAffine() override { savedMatrix = matrix; }
    void PopAffine() override { matrix = savedMatrix; }
    void Normalize() override { matrix.reset(); }
    // Each of these steps is applied after those already in the matrix. Translation(10, 0)
    // followed by Scale(2, 2) takes the point (1, 0) to (22, 0); in the other order it would go to
    // (12, 0).
    void Translation(double dx, double dy) override { matrix.translate(dx, dy); }
    void Rotate(double degrees) override { matrix.rotate(agg::deg2rad(degrees)); }
    void Rotate(double x, double y) override;
    void Scale(double x, double y) override { matrix.scale(x, y); }
    QPointF Transform(const QPointF& point) const override;
    double GetRotation() const override { return matrix.rotation(); }

    // Hands out the pen itself, so whatever the caller changes through the reference stays until
    // it is changed again.
    RPen& GetPen() override { return pen; }
    void SetDashOrg(double origin) override { dashOrigin = origin; }
    void DrawLine(const RPen& pen, double x1, double y1, double x2, double y2) override;
    void DrawLines(const RPen& pen, std::span<const QPointF> points, bool closed) override;
    void DrawLines(const RPen& pen, std::span<const QPolygonF> lines) override;
    void DrawParralLines(const RPen& pen, std::span<const QPointF> points, double distance,
                         bool closed) override;
    void DrawCircle(const RPen& pen, const QPointF& center, double radius) override;
    void DrawRect(const RPen& pen, double x, double y, double width, double height) override;
    void DrawRect(const RPen& pen, const QRectF& rect) override;
    void DrawRoundRect(const RPen& pen, const QRectF& rect, double radius) override;

    QRgb& GetBrush() override { return brush; }
    void FillRect(QRgb color, const QRectF& rect) override;
    void FillRect(const QRectF& rect, const RImage& pattern, const QPoint& origin) override;
    void FillRoundRect(QRgb color, const QRectF& rect, double radius) override;
    void FillPolygon(QRgb color, std::span<const QPointF> points) override;
    void FillPolygons(QRgb color, std::span<const QPolygonF> rings) override;
    void FillCircle(QRgb color, const QPointF& center, double radius) override;
    void FillCircle(QRgb inner, QRgb outer, const QPointF& center, double radius, Gradient gradient) override;
    void Triangle(const QPointF& p1, const QPointF& p2, const QPointF& p3, QRgb c1, QRgb c2,
                  QRgb c3) override;
    void DrawArrow(QRgb color, const QPointF& tip, double length, double halfWidth, double notch) override;

    // Drops the vertices collected so far; otherwise the polygons of an earlier path could be
    // drawn again with the new ones.
    void BeginPath() override { path.remove_all(); }
    void AddPolygonPath(std::span<const QPointF> points) override;
    void FillPath(QRgb color) override;
    void FillPath(const RImage& pattern, const QPoint& origin) override;
    void DrawPath(const RPen& pen) override;

    void DrawImage(const RImage& image, int x, int y, Align_Type align) override;
    void DrawImage(const RImage& image, const QPointF& center, double zoom) override;
    void DrawImage(const RImage& image, const QRectF& rect) override;

    // Only stores the font. It is selected when a text is next measured or drawn, so several
    // settings can be changed in a row at no cost.
    void SetFont(const LogFont& newFont) override { font = newFont; }
    void SetFontName(const QString& faceName) override { font.faceName = faceName; }
    void SetFontSize(int points) override;
    void SetFontHeight(int pixels) override { font.height = pixels; }
    QRectF CalcText(QStringView text, const TextInfo_st& info) override;
    QRectF CalcText(double lineHeight, QStringView text) override;
    void DrawTextW(QRgb color, double x, double y, QStringView text, const TextInfo_st& info) override;
    QRectF DrawTextW(QRgb color, const QRectF& box, double lineHeight, QStringView text, int limit) override;
    void DrawTextBkg(const RPen& pen, double x, double y, QStringView text, int margin,
                     const TextInfo_st& info, double radius) override;
    void FillTextBkg(QRgb color, double x, double y, QStringView text, int margin, const TextInfo_st& info,
                     double radius) override;
    void DrawTextFrame(QRgb color, double x, double y, QStringView text, const TextInfo_st& info) override;
    void DrawTextHalo(QRgb color, double x, double y, QStringView text, int width,
                      const TextInfo_st& info) override;
    void DrawChar(QRgb color, char32_t character, double x, double y) override;

private:
    using PixelFormat = agg::pixfmt_bgra32_pre;

    // The order of the members matters: the format is built on the buffer and the pixels on the
    // format. AGG's pixel formats keep a pointer to their buffer, so a copied Canvas would still
    // refer to the buffer of the one it came from.
    struct Canvas
    {
        QImage image;
        agg::rendering_buffer buffer;
        PixelFormat format{buffer};
        ShapeQueue::Pixels pixels{format};
    };
    /// The picture with all that was drawn. Nothing else may touch its pixels.
    Canvas& canvas() const;

    // The pixel format holds premultiplied colours, so the channels are multiplied by alpha here.
    // Half-transparent red, 0x80ff0000, becomes red 128 with alpha 128; passed on unchanged, it
    // would come out too bright.
    static agg::rgba8 aggColor(QRgb color)
    {
        const QRgb c = qPremultiply(color);
        return {unsigned(qRed(c)), unsigned(qGreen(c)), unsigned(qBlue(c)), unsigned(qAlpha(c))};
    }

    // Every shape is a source of vertices that ends in one of these.
    template <typename Source>
    void add(Source& source, ShapeQueue::Look look);
    // With the non-zero rule, overlapping rings that run the same way merge into one area, while a
    // ring that runs the other way inside another cuts a hole.
    template <typename Source>
    void fill(Source& source, QRgb color, agg::filling_rule_e rule = agg::fill_non_zero);
    template <typename Source, typename Spans>
    void fill(Source& source, Spans& spans);
    template <typename Source>
    void stroke(Source& source, const RPen& pen, double dashStart = 0, double miterLimit = 10);
    void fillStretched(const RImage& image, const QRectF& rect);

    // Texts are runs of characters, each of them shaped by a matrix without translation.
    struct PlacedText
    {
        // In Overlay these are not the caller's settings but defaults with only the angle taken
        // over, so run() must be given these.
        TextInfo_st info;
        RMatrix shape;
        QPointF start; ///< of the baseline
    };
    // Has to come before any use of the fonts, because it creates them and makes the current font
    // the selected one.
    Fonts& selectFont();
    template <typename Visit>
    void run(QStringView text, const TextInfo_st& info, const RMatrix& shape, QPointF at, Visit visit);
    template <typename Visit>
    QRectF runLines(const QRectF& box, double lineHeight, QStringView text, int limit, Visit visit);
    QRectF boundsOf(QStringView text, const TextInfo_st& info, const RMatrix& shape);
    QPointF alignText(QStringView text, const TextInfo_st& info);
    PlacedText placeText(double x, double y, QStringView text, const TextInfo_st& info);
    template <typename Draw>
    void aroundText(double x, double y, QStringView text, int margin, const TextInfo_st& info, Draw draw);
    template <typename Target, typename Color>
    void drawGlyph(Target& target, const Color& color, const Glyph& glyph, const RMatrix& shape, QPointF at);

    QRect extent;              ///< of the picture
    // Mutable, because canvas() is const and still has to bring the picture up to date.
    mutable Canvas drawnSoFar; ///< without what waits: only for canvas()
    mutable ShapeQueue queue;
    QImage saved;
    // Cleared by the text calls even if no character had a glyph, so false does not prove that a
    // pixel has changed.
    bool empty = true;
    RenderMode mode = RenderMode::Map;

    // Its clip box outlasts a reset. Whoever narrows it, as DrawTextHalo does, has to set it back
    // to the size of the picture.
    RRasterizer rasterizer;
    agg::scanline_u8 scanline;

    agg::path_storage path;
    RMatrix matrix;
    RMatrix savedMatrix;
    RPen pen;
    QRgb brush = 0xffffffff;
    double dashOrigin = 0;

    LogFont font;
    std::unique_ptr<Fonts> fonts; ///< from the first text on
};

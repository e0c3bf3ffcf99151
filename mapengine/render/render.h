#pragma once

#include <memory>
#include <span>

#include <QPolygonF>
#include <QStringView>

#include "mapengine/render/export.h"
#include "mapengine/render/pen.h"
#include "mapengine/render/text_info.h"
#include "support/geometry/rect.h"

class QImage;
class QPainter;
class RImage;

enum class RenderMode
{
    Map = 1,
    /// For tools and overlays: areas are filled by the even-odd rule; lines of DrawLine, DrawCircle and
    /// DrawRect end flat with sharp corners; pictures have their top-left corner, texts the bottom-left
    /// corner of their box at the point given.
    Overlay = 3
};

/// How FillCircle goes from one colour to another.
enum class Gradient
{
    Horizontal = 0,
    Vertical = 1,
    Radial = 3
};

/// Draws anti-aliased lines, areas, pictures and texts into a picture of its own, which is then put on a
/// window or another picture.
///
/// Coordinates are the picture's pixels, x to the right, y downwards; colours are ARGB. Lines, areas and
/// pictures go through the current matrix unless something else is said; texts don't.
class RENDER_EXPORT IRender
{
public:
    /// Sizes below 1 count as 1; null when there is no memory for the picture.
    static std::unique_ptr<IRender> CreateRender(RenderMode mode, int width, int height);
    virtual ~IRender() = default;

    virtual void SetRenderMode(RenderMode mode) = 0;
    virtual RenderMode GetRenderMode() const = 0;

    // The picture
    virtual void Clear(QRgb color = 0) = 0;
    /// Nothing has been drawn since the picture was made transparent.
    virtual bool IsBitmapEmpty() const = 0;
    virtual bool RectVisible(const QRectF& rect) const = 0;
    /// The picture itself, to look at or to paint on while the renderer lives; copy() what is to be kept. Ask
    /// for it again after more was drawn: what is drawn may wait until then.
    virtual QImage GetImage() = 0;
    /// Keeps the picture and clears it.
    virtual void SaveBuffer() = 0;
    /// Puts the kept picture back, moved by (x, y); what it doesn't cover stays.
    virtual void RestoreBuffer(int x, int y) = 0;
    /// Blends a part of the picture, stretched if need be; alpha is the opacity, 0 to 255.
    virtual void OutputToDC(QPainter& painter, const RectL& target, const RectL& source, int alpha = 255) = 0;
    /// Blends a part of the picture, its top-left corner at (x, y) of the image.
    virtual void OutputToDib(RImage& image, int x, int y, const RectL& source, int alpha = 255) = 0;
    /// Copies a part of the picture, replacing what was there.
    virtual void SetToDC(QPainter& painter, const RectL& target, const RectL& source) = 0;
    /// The picture turned by a quarter, clockwise and counter-clockwise.
    virtual QImage CWRotate90() const = 0;
    virtual QImage CCRotate90() const = 0;

    // The matrix
    /// Keeps the matrix for PopAffine; a second call replaces what was kept.
    virtual void PutAffine() = 0;
    virtual void PopAffine() = 0;
    virtual void Normalize() = 0;
    virtual void Translation(double dx, double dy) = 0;
    virtual void Rotate(double degrees) = 0;
    /// Turns the x axis into the direction (x, y).
    virtual void Rotate(double x, double y) = 0;
    virtual void Scale(double x, double y) = 0;
    virtual QPointF Transform(const QPointF& point) const = 0;
    /// Radians.
    virtual double GetRotation() const = 0;

    // Lines
    /// The renderer's own pen, to change and to draw with.
    virtual RPen& GetPen() = 0;
    /// How far into the dashes DrawLines starts, in pixels.
    virtual void SetDashOrg(double origin) = 0;
    virtual void DrawLine(const RPen& pen, double x1, double y1, double x2, double y2) = 0;
    virtual void DrawLines(const RPen& pen, std::span<const QPointF> points, bool closed) = 0;
    /// Open lines drawn as one, so that a translucent pen does not show where they meet.
    virtual void DrawLines(const RPen& pen, std::span<const QPolygonF> lines) = 0;
    /// Two lines, half the distance to each side.
    virtual void DrawParralLines(const RPen& pen, std::span<const QPointF> points, double distance,
                                 bool closed) = 0;
    virtual void DrawCircle(const RPen& pen, const QPointF& center, double radius) = 0;
    virtual void DrawRect(const RPen& pen, double x, double y, double width, double height) = 0;
    /// Traces the edges of the frame with thin lines that are not anti-aliased.
    virtual void DrawRect(const RPen& pen, const QRectF& rect) = 0;
    virtual void DrawRoundRect(const RPen& pen, const QRectF& rect, double radius) = 0;

    // Areas
    /// The renderer's own colour for areas.
    virtual QRgb& GetBrush() = 0;
    virtual void FillRect(QRgb color, const QRectF& rect) = 0;
    /// Repeats the pattern, counted from origin.
    virtual void FillRect(const QRectF& rect, const RImage& pattern, const QPoint& origin) = 0;
    virtual void FillRoundRect(QRgb color, const QRectF& rect, double radius) = 0;
    virtual void FillPolygon(QRgb color, std::span<const QPointF> points) = 0;
    /// A ring inside another one is a hole when it runs the other way round.
    virtual void FillPolygons(QRgb color, std::span<const QPolygonF> rings) = 0;
    virtual void FillCircle(QRgb color, const QPointF& center, double radius) = 0;
    virtual void FillCircle(QRgb inner, QRgb outer, const QPointF& center, double radius,
                            Gradient gradient) = 0;
    /// Blends the colours of the corners; not taken through the matrix.
    virtual void Triangle(const QPointF& p1, const QPointF& p2, const QPointF& p3, QRgb c1, QRgb c2,
                          QRgb c3) = 0;
    /// An arrowhead that points to +x, or to -x for a negative length; the notch is cut out of its back.
    virtual void DrawArrow(QRgb color, const QPointF& tip, double length, double halfWidth, double notch) = 0;

    // The current path: rings that are filled and drawn together
    virtual void BeginPath() = 0;
    virtual void AddPolygonPath(std::span<const QPointF> points) = 0;
    virtual void FillPath(QRgb color) = 0;
    virtual void FillPath(const RImage& pattern, const QPoint& origin) = 0;
    virtual void DrawPath(const RPen& pen) = 0;

    // Pictures
    /// Not taken through the matrix.
    virtual void DrawImage(const RImage& image, int x, int y, Align_Type align) = 0;
    /// Centred on the point. Unless it is turned, it stays on whole pixels.
    virtual void DrawImage(const RImage& image, const QPointF& center, double zoom = 1) = 0;
    /// Stretched into the rectangle; nothing in overlays.
    virtual void DrawImage(const RImage& image, const QRectF& rect) = 0;

    // Text
    virtual void SetFont(const LogFont& font) = 0;
    virtual void SetFontName(const QString& faceName) = 0;
    virtual void SetFontSize(int points) = 0;
    virtual void SetFontHeight(int pixels) = 0;
    /// The box of a line of text, seen from the start of its baseline; angle, scale and alignment don't
    /// count.
    virtual QRectF CalcText(QStringView text, const TextInfo_st& info) = 0;
    /// The size of text of several lines.
    virtual QRectF CalcText(double lineHeight, QStringView text) = 0;
    virtual void DrawTextW(QRgb color, double x, double y, QStringView text, const TextInfo_st& info) = 0;
    /// Wraps the text in the width of the box and returns the box used. A limit that is not negative ends the
    /// text after that many characters.
    virtual QRectF DrawTextW(QRgb color, const QRectF& box, double lineHeight, QStringView text,
                             int limit = -1) = 0;
    /// What stands around a text; the text itself is drawn afterwards by DrawTextW.
    virtual void DrawTextBkg(const RPen& pen, double x, double y, QStringView text, int margin,
                             const TextInfo_st& info, double radius) = 0;
    virtual void FillTextBkg(QRgb color, double x, double y, QStringView text, int margin,
                             const TextInfo_st& info, double radius) = 0;
    /// One pixel around the characters, more at higher resolutions.
    virtual void DrawTextFrame(QRgb color, double x, double y, QStringView text, const TextInfo_st& info) = 0;
    virtual void DrawTextHalo(QRgb color, double x, double y, QStringView text, int width,
                              const TextInfo_st& info) = 0;
    /// One character centred on the point, turned and scaled by the matrix.
    virtual void DrawChar(QRgb color, char32_t character, double x, double y) = 0;
};

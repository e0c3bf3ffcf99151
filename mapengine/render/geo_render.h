#pragma once

#include <functional>
#include <optional>

#include "mapengine/render/render.h"
#include "mapengine/render/render_manager.h"
#include "mapengine/render/style_records.h"

class QScreen;

/// What is drawn of symbols that have casings: a map draws all casings before all bodies, so that roads
/// cross.
enum outerline_e
{
    OutlineCasing = 1,
    OutlineBody = 2,
    OutlineBoth = 3
};

/// Draws map features in the styles of the symbol library, into a renderer of its own. Coordinates are
/// pixels. The Update operations take what a feature's style record says; a scale of -1 stands for the one of
/// SetScale. Without a renderer nothing is drawn.
class RENDER_EXPORT CGeoRender
{
public:
    CGeoRender();
    ~CGeoRender();
    CGeoRender(const CGeoRender&) = delete;
    CGeoRender& operator=(const CGeoRender&) = delete;

    /// Takes the resolution of a screen for all drawing from now on; null is the first screen.
    static void InitRenderContext(const QScreen* screen = nullptr);

    /// Makes the picture, a new one each time. False when there is no memory for it.
    bool CreateRender(int width, int height);
    IRender* GetRender() { return render.get(); }

    void ClearRender(QRgb color = 0);
    bool RectVisible(const QRectF& rect) const;
    void OutputToDC(QPainter& painter, const RectL& target, const RectL& source, int alpha = 255);
    void OutputToDib(RImage& image, int x, int y, const RectL& source, int alpha = 255);
    /// Keeps the picture and clears it; RestoreBit puts it back, moved.
    void SaveAndClean();
    void RestoreBit(int x, int y);

    // Styles
    void SetScale(int denominator) { scale = denominator; }
    void UpdateLineStyle(const SYMBOL_STYLE& style, int scale = -1);
    void UpdateFillStyle(const SYMBOL_STYLE& style, int scale = -1);
    void UpdatePointStyle(const SYMBOL_STYLE& style, int scale = -1);
    void UpdateLabelStyle(const SYMBOL_STYLE& style, const LABEL_INFO& label, int scale = -1);
    void SetLineType(uint32_t id, int scale);
    void SetFillType(uint32_t id, int scale);
    void SetPointType(uint32_t id, int scale);
    void SetLabelStyle(uint32_t id, int scale);

    void SetOutlineMode(outerline_e mode) { outlineMode = mode; }
    outerline_e GetOutLineMode() const { return outlineMode; }
    void SetLineWidth(float pixels) { lineWidth = pixels; }
    void SetOutlineWidth(float pixels) { outlineWidth = pixels; }
    void SetFrontColor(QRgb color) { frontColor = color; }
    void SetBkColor(QRgb color) { backColor = color; }
    void SetOutlineColor(QRgb color) { outlineColor = color; }
    void SetLabelFrontColor(QRgb color) { labelFrontColor = color; }
    void SetLabelBkColor(QRgb color) { labelBackColor = color; }
    void SetLogFont(const LogFont& newFont) { font = newFont; }
    void SetDashOrg(double origin);
    void SetPointSize(int width, int height);
    void SetPointAngle(float degrees) { pointAngle = degrees; }
    float GetCurPointAngle() const { return pointAngle; }
    float GetCurPointSize() const;
    /// Enlarges the current point type for everybody, until it is undone with the same factor.
    void UpdatePointSize(double factor);
    void UnUpdatePointSize(double factor);
    /// 1: line widths and point sizes are multiplied by the ratio.
    void SetMode(int mode) { sizeMode = mode; }
    void SetRatio(double newRatio) { ratio = newRatio; }

    // Lines
    /// Plain line types only.
    void DrawLine(const QPointF& from, const QPointF& to);
    void DrawLines(std::span<const QPointF> points, bool closed = false);
    void DrawRect(const QRectF& rect);
    /// Circles have at least 6 corners.
    void DrawCircle(const QPointF& center, double radius, int corners);

    // Areas
    void BeginPath();
    void AddPolygonPath(std::span<const QPointF> points);
    /// Fills the path; the box around it anchors patterns.
    void FillPath(const QRectF& box);
    void DrawPath();
    /// Fills in one colour.
    void FillPolygon(std::span<const QPointF> points);
    void FillRect(const QRectF& rect);
    void FillCircle(const QPointF& center, double radius, int corners);

    // Points
    void DrawPoint(const QPointF& point, double angle, Align_Type align);
    /// Draws around the origin of the renderer's matrix.
    void DrawShape(const CShape& shape);
    /// The box of a symbol that is a character; none for any other.
    std::optional<QRectF> GetPointBound();

    // Pictures
    void DrawImage(const RImage& image, int x, int y, Align_Type align);
    void DrawImage(const RImage& image, const QRectF& rect);

    // Labels
    void DrawString(double x, double y, QStringView text, const TextInfo_st& info = {});
    void DrawStringEx(double x, double y, char32_t character, const TextInfo_st& info);
    void DrawStringFrame(double x, double y, QStringView text, const TextInfo_st& info);
    /// The box of a text in the current label style, seen from the start of its baseline.
    QRectF GetStringRect(QStringView text, const TextInfo_st& info = {});
    /// In another font; no face or size means the current one.
    QRectF GetStringRect(QStringView text, const QString& faceName, int points, int weight);

private:
    /// A style, and the version of the symbol library it was chosen from.
    template <typename Type>
    struct Chosen
    {
        std::shared_ptr<Type> style;
        int version = -1;

        bool is(int id) const
        {
            return style && int(style->id) == id && version == CRenderManager::GetVersion();
        }
    };

    double sized(double value) const { return sizeMode == 1 ? value * ratio : value; }
    // Both set up the renderer's own pen.
    RPen& plainPen();
    RPen& partPen(const CGeoLineType::Part& part);
    void drawPart(const CGeoLineType::Part& part, std::span<const QPointF> points, bool closed);
    void drawPlaced(const CShape::Placement& placed, const QPointF& at, const QPointF& direction);
    void fill(const QRectF& box, int shown, QRgb shadowColor, const std::function<void(QRgb color)>& plain,
              const std::function<void(const RImage& pattern, const QPoint& origin)>& patterned);
    void drawBuiltInPoint(uint32_t id, const QPointF& point, double angle, const QSize& size);
    LogFont labelFont() const;

    Chosen<CGeoLineType> lineType;
    Chosen<CGeoFillType> fillType;
    Chosen<CGeoPointType> pointType;
    Chosen<CLabelStyle> labelStyle;

    LogFont font{.height = 9};
    int pointWidth = 16; ///< pixels
    int pointHeight = 16;
    float pointAngle = 0; ///< degrees
    outerline_e outlineMode = OutlineBoth;
    float outlineWidth = 1;
    float lineWidth = 1;
    QRgb outlineColor = 0xffffffff;
    QRgb frontColor = 0xff000000;
    QRgb backColor = 0xffffffff;
    QRgb labelFrontColor = 0xff000000;
    QRgb labelBackColor = 0xffffffff;
    std::unique_ptr<IRender> render;
    int scale = 0;
    int sizeMode = 0;
    double ratio = 1;
};

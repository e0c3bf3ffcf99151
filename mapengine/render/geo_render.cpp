/*
 * Keeps the state that map symbols are drawn with, and passes operations on the picture to the
 * renderer that CreateRender makes. The Update methods copy colours, widths and sizes from a style
 * record, and fetch a type from the render manager only if the chosen one has another id or comes
 * from another version of the library. The methods that set a type fetch it at once. Styles can be
 * chosen before there is a renderer, while operations on the picture then do nothing.
 */
#include "mapengine/render/geo_render.h"

#include <QGuiApplication>
#include <QScreen>

// There is no renderer yet, so SetLineType only stores the type and sets up no pen.
CGeoRender::CGeoRender()
{
    SetLineType(1, 0);
    SetFillType(1, 0);
    SetPointType(1, 0);
    SetLabelStyle(1, 0);
}

CGeoRender::~CGeoRender() = default;

void CGeoRender::InitRenderContext(const QScreen* screen)
{
    if (!screen && qGuiApp)
        screen = QGuiApplication::primaryScreen();
    // Without a screen or a GUI application the resolution stays as it was.
    if (!screen)
        return;
    // Logical resolution counts device-independent pixels; the ratio turns it into real ones: 96
    // at a ratio of 2 gives 192.
    CRenderManager::SetDpi(qRound(screen->logicalDotsPerInchX() * screen->devicePixelRatio()),
                           qRound(screen->logicalDotsPerInchY() * screen->devicePixelRatio()));
}

bool CGeoRender::CreateRender(int width, int height)
{
    // Destroys the renderer before it, so pointers from GetRender do not outlive this call.
    render = IRender::CreateRender(RenderMode::Map, width, height);
    return render != nullptr;
}

void CGeoRender::ClearRender(QRgb color)
{
    if (render)
        render->Clear(color);
}

bool CGeoRender::RectVisible(const QRectF& rect) const
{
    return render && render->RectVisible(rect);
}

void CGeoRender::OutputToDC(QPainter& painter, const RectL& target, const RectL& source, int alpha)
{
    if (render)
        render->OutputToDC(painter, target, source, alpha);
}

void CGeoRender::OutputToDib(RImage& image, int x, int y, const RectL& source, int alpha)
{
    if (render)
        render->OutputToDib(image, x, y, source, alpha);
}

void CGeoRender::SaveAndClean()
{
    if (render)
        render->SaveBuffer();
}

void CGeoRender::RestoreBit(int x, int y)
{
    if (render)
        render->RestoreBuffer(x, y);
}

// Styles

void CGeoRender::SetLineType(uint32_t id, int newScale)
{
    lineType = {CRenderManager::GetRenderManager().GetLineType(id, newScale), CRenderManager::GetVersion()};
    // DrawLine uses the renderer's pen as it stands, so a built-in type sets it up here. Types
    // from a file set it for each of their parts.
    if (render && lineType.style && lineType.style->id < firstFileId)
        plainPen();
}

void CGeoRender::SetFillType(uint32_t id, int newScale)
{
    fillType = {CRenderManager::GetRenderManager().GetFillType(id, newScale), CRenderManager::GetVersion()};
}

void CGeoRender::SetPointType(uint32_t id, int newScale)
{
    pointType = {CRenderManager::GetRenderManager().GetPointType(id, newScale), CRenderManager::GetVersion()};
}

void CGeoRender::SetLabelStyle(uint32_t id, int newScale)
{
    labelStyle = {CRenderManager::GetRenderManager().GetLabelStyle(id, newScale),
                  CRenderManager::GetVersion()};
}

void CGeoRender::UpdateLineStyle(const SYMBOL_STYLE& style, int newScale)
{
    // Colour and width go first, because SetLineType may build the pen from them.
    frontColor = style.FrontColor;
    lineWidth = style.LineWidth;
    outlineWidth = style.BoundWidth;
    outlineColor = style.BoundColor;
    if (!lineType.is(style.LineStyle))
        SetLineType(uint32_t(style.LineStyle), newScale == -1 ? scale : newScale);
}

void CGeoRender::UpdateFillStyle(const SYMBOL_STYLE& style, int newScale)
{
    frontColor = style.FrontColor;
    backColor = style.BackColor;
    lineWidth = style.LineWidth;
    if (!fillType.is(style.FillStyle))
        SetFillType(uint32_t(style.FillStyle), newScale == -1 ? scale : newScale);
}

void CGeoRender::UpdatePointStyle(const SYMBOL_STYLE& style, int newScale)
{
    frontColor = style.FrontColor;
    backColor = style.BackColor;
    lineWidth = style.LineWidth;
    pointWidth = style.PointWidth;
    pointHeight = style.PointHeight;
    pointAngle = style.PointDir;
    if (!pointType.is(style.PointStyle))
        SetPointType(uint32_t(style.PointStyle), newScale == -1 ? scale : newScale);
}

void CGeoRender::UpdateLabelStyle(const SYMBOL_STYLE& style, const LABEL_INFO& label, int newScale)
{
    if (!labelStyle.is(style.LabelStyle))
        SetLabelStyle(uint32_t(style.LabelStyle), newScale == -1 ? scale : newScale);
    labelFrontColor = label.FontFrontColor;
    labelBackColor = label.FontBackColor;
    // The size becomes a height with the resolution of this moment; a later InitRenderContext does
    // not change it. Members not named here return to their defaults.
    font = {.faceName = label.FontName,
            .height = CRenderManager::m_RenderContex.FontHeight(label.FontSize),
            .weight = label.FontWeight,
            .slant = label.FontAngle};
}

void CGeoRender::SetDashOrg(double origin)
{
    // Only the renderer keeps the origin, so it has to be set again after CreateRender.
    if (render)
        render->SetDashOrg(origin);
}

void CGeoRender::SetPointSize(int width, int height)
{
    pointWidth = width;
    pointHeight = height;
}

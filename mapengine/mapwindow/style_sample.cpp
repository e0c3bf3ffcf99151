/*
 * Draws a style into an off-screen image and returns it as a pixmap for a widget to paint.
 * StyleSample and LabelStyleSample turn the size into device pixels, prepare a local renderer with
 * ground and style, draw one feature or name, and leave the rest to pictureOf. When no renderer
 * can be created, the pixmap is null.
 */
#include "mapengine/mapwindow/style_sample.h"

#include "mapengine/map/core/geo_layer.h"
#include "mapengine/render/geo_render.h"

static QPixmap pictureOf(CGeoRender& render, const QSize& pixels, double ratio)
{
    const QImage& drawn = render.GetRender()->GetImage();
    // The deep copy shares no memory with the renderer's image, as the renderer goes when the
    // caller returns. Another size occurs when a label needed a larger image.
    QPixmap sample = QPixmap::fromImage(
        drawn.size() == pixels ? drawn.copy()
                               : drawn.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    sample.setDevicePixelRatio(ratio);
    return sample;
}

QPixmap StyleSample(FeatureType kind, const SYMBOL_STYLE& style, const QSize& size, double ratio)
{
    const QSize pixels = size * ratio;
    CGeoRender render;
    if (!render.CreateRender(pixels.width(), pixels.height()))
        return {};
    render.ClearRender(paleGround);

    const int room = std::min(size.width(), size.height()) - 2;
    SYMBOL_STYLE fitting = style;
    // In a picture of 60 by 34 the room is 32, so a symbol of 64 by 40 shrinks by 0.5 to 32 by 20.
    // Smaller symbols keep their size, and the 1 prevents a division by zero for those without
    // one.
    const double shrink = std::min(1.0, double(room) / std::max({style.PointWidth, style.PointHeight, 1}));
    fitting.PointWidth = qRound(style.PointWidth * shrink);
    fitting.PointHeight = qRound(style.PointHeight * shrink);
    fitting.LineWidth = std::min(style.LineWidth, float(room) / 2);
    constexpr int townScale = 20000; // small streets aren't drawn on smaller ones
    CGeoLayer::UpdateRender(kind, fitting, render, townScale);

    const double margin = 4 * ratio;
    const QRectF inside = QRectF({}, pixels).adjusted(margin, margin, -margin, -margin);
    switch (kind) {
    case FeatureType::Point:
    case FeatureType::MultiPoint:
        render.DrawPoint(inside.center(), style.PointDir, AlignCenter);
        break;
    case FeatureType::PolyLine:
    case FeatureType::MultiPolyline:
        render.DrawLines(std::array{QPointF(inside.left(), inside.center().y()),
                                    QPointF(inside.right(), inside.center().y())});
        break;
    // The remaining kinds are shown as an area, with the outline drawn over the fill.
    default:
        render.FillRect(inside);
        render.DrawRect(inside);
    }
    return pictureOf(render, pixels, ratio);
}

QPixmap LabelStyleSample(int labelStyle, const QSize& size, double ratio)
{
    const auto style = CRenderManager::GetRenderManager().GetLabelStyle(uint32_t(labelStyle), 0);
    const QSize pixels = size * ratio;
    // A style that comes back under another id doesn't count; the picture is then the bare ground.
    const bool isKnown = style && int(style->id) == labelStyle;
    CGeoRender render;
    const auto begin = [&](const QSize& room) {
        if (!render.CreateRender(room.width(), room.height()))
            return false;
        render.ClearRender(paleGround);
        constexpr QRgb orange = 0xffffa500;
        if (isKnown)
            render.UpdateLabelStyle({.LabelStyle = labelStyle}, {.FontBackColor = orange}, 0);
        return true;
    };
    if (!begin(pixels))
        return {};
    if (isKnown) {
        QSizeF room = pixels;
        // Can only be measured after begin, which gives the renderer the label style.
        const double needed = render.GetStringRect(style->name).width() + 8 * ratio;
        if (needed > room.width()) { // drawn smaller as a whole
            // A name needing 200 pixels in a picture of 100 by 40 is drawn at 200 by 80; pictureOf
            // then halves it. Equal proportions keep the letters undistorted.
            room *= needed / room.width();
            if (!begin(room.toSize()))
                return {};
        }
        render.DrawString(room.width() / 2, room.height() / 2, style->name, {.align = AlignCenter});
    }
    return pictureOf(render, pixels, ratio);
}

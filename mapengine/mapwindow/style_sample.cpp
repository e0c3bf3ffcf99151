#include "mapengine/mapwindow/style_sample.h"

#include "mapengine/map/core/geo_layer.h"
#include "mapengine/render/geo_render.h"

QPixmap StyleSample(FeatureType kind, const SYMBOL_STYLE& style, const QSize& size, double ratio)
{
    constexpr QRgb paleGround = 0xffe8ece2;
    const QSize pixels = size * ratio;
    CGeoRender render;
    if (!render.CreateRender(pixels.width(), pixels.height()))
        return {};
    render.ClearRender(paleGround);

    const int room = std::min(size.width(), size.height()) - 2;
    SYMBOL_STYLE fitting = style;
    const double shrink = std::min(1.0, double(room) / std::max({style.PointWidth, style.PointHeight, 1}));
    fitting.PointWidth = qRound(style.PointWidth * shrink);
    fitting.PointHeight = qRound(style.PointHeight * shrink);
    fitting.LineWidth = std::min(style.LineWidth, float(room) / 2);
    CGeoLayer::UpdateRender(kind, fitting, render);

    const double margin = 4 * ratio;
    const QRectF inside = QRectF({}, pixels).adjusted(margin, margin, -margin, -margin);
    switch (kind) {
    case FeatureType::Point:
    case FeatureType::MultiPoint:
        render.DrawPoint(inside.center(), style.PointDir, AlignCenter);
        break;
    case FeatureType::PolyLine:
    case FeatureType::MultiPolyline:
        render.DrawLine({inside.left(), inside.center().y()}, {inside.right(), inside.center().y()});
        break;
    default:
        render.FillRect(inside);
        render.DrawRect(inside);
    }
    QPixmap sample = QPixmap::fromImage(render.GetRender()->GetImage());
    sample.setDevicePixelRatio(ratio);
    return sample;
}

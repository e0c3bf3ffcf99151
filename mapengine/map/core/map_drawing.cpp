/*
 * Draws a map piece by piece, so that the window stays responsive. Layers and overlays are two
 * pictures, each made from a list of passes that draw into renderers. Redraw and RedrawOverlay
 * start them anew, and the timer calls DrawSlice until both are done; Finish does the same without
 * returning in between. A finished picture marks its area as stale, and GetPicture puts ground,
 * tiles, layers and overlays together there. DrawLayout runs the passes at once, into an image of
 * its own.
 */
#include "mapengine/map/core/map_drawing.h"

#include <QPainter>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/log_center.h"
#include "mapengine/map/core/map_decorations.h"
#include "mapengine/render/image.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using Progress = MapPicture::Progress;

namespace {

/// How long the window waits at most for the drawing of layers.
constexpr auto sliceTime = 8ms;
/// After so long, what is drawn so far is shown instead of a stretched picture.
constexpr auto patience = 300ms;
/// Milliseconds between two looks whether a store has its data, and one that has not answered for long.
constexpr int storeInterval = 10;
constexpr int silentInterval = 100;

/// The less there is, the faster the map moves. The offset says where the part lies.
QImage cut(const QImage& picture, const QRect& part)
{
    if (part.isEmpty())
        return {};
    QImage image = picture.copy(part);
    // The image has lost its place by the cut; the offset keeps it for painting.
    image.setOffset(part.topLeft());
    return image;
}

/// Something that is drawn at once.
class Drawn : public ILayerPass
{
public:
    explicit Drawn(std::function<void()> draw) : draw(std::move(draw)) {}
    bool Step() override
    {
        draw();
        return false;
    }

private:
    std::function<void()> draw;
};

/// Clears a renderer, and lets it choose its symbols anew for the scale.
void prepare(CGeoRender& render, double scale)
{
    render.ClearRender();
    // Cut to the largest int first, as a greater double has no defined result in the conversion.
    render.SetScale(int(std::min(scale, double(std::numeric_limits<int>::max()))));
    render.SetLineType(1, 0);
    render.SetFillType(1, 0);
    render.SetPointType(1, 0);
    render.SetLabelStyle(1, 0);
    render.SetOutlineMode(OutlineBoth);
}

} // namespace

// The functions of both pictures capture this, so the object has to stay where it was made.
MapDrawing::MapDrawing(CGeoMap& map)
    : map(map),
      layers([this] { return askLayers(); }, [this] { clearLayers(); }, [this] { return takeLayers(); }),
      overlays([this] { return askOverlays(); }, [this] { prepare(overlay, this->map.GetPrintScale()); },
               [this] { return takeOverlays(); })
{
}

void MapDrawing::SetSize(const QSize& size)
{
    // Comes first, since running passes draw into the renderers that are created anew below.
    Restart();
    picture = QImage(size, QImage::Format_RGB32);
    const auto create = [&size](CGeoRender& render, const QString& name) {
        if (render.CreateRender(size.width(), size.height()))
            return true;
        if (!size.isEmpty())
            CLogCenter::GetInstance().WriteLog(
                u"Create %1 Render faild, w=%2, h=%3"_s.arg(name).arg(size.width()).arg(size.height()));
        return false;
    };
    // A null picture stands for having nothing to draw into: Redraw, RedrawOverlay and step return
    // at once.
    if (!create(features, u"Main"_s) || !create(names, u"Label"_s) || !create(overlay, u"extern"_s))
        picture = {};
}

void MapDrawing::Redraw()
{
    if (picture.isNull())
        return;
    layers.Redraw(map.view.place, map.view.size);
    previewTime = map.host->Now() + patience;
    // This also starts the timer, which the layers need as well.
    RedrawOverlay();
    Refresh(picture.rect());
}

void MapDrawing::RedrawOverlay()
{
    if (picture.isNull())
        return;
    overlays.Redraw(map.view.place, map.view.size);
    map.host->StartMapTimer(DrawingTimer, 0);
}

void MapDrawing::Restart()
{
    layers.Restart();
    overlays.Restart();
}

void MapDrawing::Drop(std::unique_ptr<CGeoLayer> layer)
{
    // Lets go of the passes, which refer to the layer. While busy, one of its passes may still be
    // running further up the stack, so the layer is kept; otherwise it is deleted on return.
    Restart();
    if (busy)
        dropped.push_back(std::move(layer));
}

void MapDrawing::Refresh(const QRect& area)
{
    const QRect part = area & picture.rect();
    if (part.isEmpty())
        return;
    stale += part;
    map.host->RepaintMap(part.translated(map.corner));
}

// In slices

/// Overlays come first: they are quick, and say what the operator has just done.
Progress MapDrawing::step(bool wait)
{
    if (picture.isNull())
        return Progress::Done;
    const Busy drawing(*this);
    const auto now = map.host->Now();
    const Progress overlay = overlays.Step(map.view.place, now, wait);
    // Layers get a step only when the overlays have nothing more to do right now. std::max needs
    // Done to be the lowest value of Progress, or the timer would stop while one of the two still
    // waits.
    return overlay == Progress::More ? overlay : std::max(overlay, layers.Step(map.view.place, now, wait));
}

void MapDrawing::DrawSlice()
{
    const auto end = map.host->Now() + sliceTime;
    // At least one step is made, and a long one is not interrupted: the time is looked at only
    // between steps.
    Progress progress;
    do
        progress = step(false);
    while (progress == Progress::More && map.host->Now() < end);

    // With a redraw at 0 ms, unfinished layers appear at 300 ms at the earliest, and then at most
    // once in 300 ms.
    if (layers.IsOutgrown() && map.host->Now() >= previewTime) {
        layers.Publish();
        previewTime = map.host->Now() + patience;
    }
    if (progress == Progress::Done)
        map.host->StopMapTimer(DrawingTimer);
    else
        map.host->StartMapTimer(DrawingTimer, progress == Progress::LeftOut   ? silentInterval
                                              : progress == Progress::Waiting ? storeInterval
                                                                              : 0);
}

void MapDrawing::Finish()
{
    map.useResolution();
    // Also ends for a null picture, for which step says Done.
    while (step(true) != Progress::Done) {
    }
}

void MapDrawing::clearLayers()
{
    map.OnPreRender();
    map.forgetDrawn();
    prepare(features, map.GetPrintScale());
    prepare(names, map.GetPrintScale());
}

std::vector<MapPicture::Part> MapDrawing::askLayers()
{
    std::vector<MapPicture::Part> parts;
    const RectB view = map.GetViewBox();
    for (const auto& [layer, casing] : map.layers.GetDrawOrder())
        parts.push_back({layer, casing ? layer->DrawBound(view) : layer->Draw(view)});
    parts.push_back({this, std::make_unique<Drawn>([this] {
                         // Passes before this one may have set another mode.
                         features.SetOutlineMode(OutlineBoth);
                         map.DrawUserData(features);
                         map.GetCoordProvider().RedrawDone();
                     })});
    // Has to stay the last part, because DrawLayout leaves the last one out. The same goes for the
    // tool in askOverlays.
    parts.push_back({this, std::make_unique<Drawn>([this] { drawWatermark(); })});
    return parts;
}

std::vector<MapPicture::Part> MapDrawing::askOverlays()
{
    std::vector<MapPicture::Part> parts;
    for (int i = 0; i < map.layers.GetLayerCount(); ++i) {
        CGeoLayer* layer = map.layers.GetLayer(i);
        if (layer->visible && layer->selectable && layer->InSight())
            parts.push_back({layer, layer->DrawSelect(overlay, map.GetViewBox())});
    }
    parts.push_back({this, std::make_unique<Drawn>([this] { map.OnDrawExtern(overlay); })});
    parts.push_back({this, map.DrawExternPass(overlay)});
    parts.push_back({this, std::make_unique<Drawn>([this] {
                         if (CGeoTools* tool = map.GetCurToolObject())
                             tool->Draw(overlay);
                     })});
    return parts;
}

QImage MapDrawing::DrawLayout()
{
    QImage layout(picture.size(), QImage::Format_ARGB32_Premultiplied);
    layout.fill(QColor::fromRgba(mapColor));
    if (layout.isNull())
        return layout;
    // While busy, Drop keeps removed layers in dropped. So a pass may remove its own layer, and
    // isDropped can still tell by the pointer that its remaining steps must not run.
    const Busy drawing(*this);
    const auto isDropped = [this](const void* owner) {
        return std::ranges::any_of(dropped, [owner](const auto& layer) { return layer.get() == owner; });
    };
    const auto draw = [&isDropped](std::vector<MapPicture::Part> parts) {
        parts.pop_back(); // the watermark, the tool
        for (const MapPicture::Part& part : parts) {
            if (!part.pass || isDropped(part.owner))
                continue;
            part.pass->Begin();
            while (part.pass->Step() && !isDropped(part.owner)) {
            }
        }
    };
    clearLayers();
    draw(askLayers());
    prepare(overlay, map.GetPrintScale());
    draw(askOverlays());
    QPainter painter(&layout);
    for (CGeoRender* render : {&features, &names, &overlay})
        painter.drawImage(0, 0, render->GetRender()->GetImage());
    return layout;
}

void MapDrawing::drawWatermark()
{
    features.SetLabelStyle(1, 0);
    features.SetLogFont({.height = CRenderManager::m_RenderContex.FontHeight(48), .weight = 700});
    features.SetLabelFrontColor(0x05c0c0c0);
    const QPoint middle = map.view.GetCenter();
    // Goes into the renderer of the features after all of them, so it covers them but lies below
    // the names.
    features.DrawString(middle.x(), middle.y(), watermark, {.align = AlignCenter});
}

QImage MapDrawing::takeLayers()
{
    // The whole picture, not just the drawn part: where the new one is empty, the old one has to
    // vanish.
    Refresh(picture.rect());
    const QImage below = features.GetRender()->GetImage(), above = names.GetRender()->GetImage();
    const QRect part = DrawnPart(below) | DrawnPart(above);
    QImage drawn = cut(below, part);
    // The cut image begins at the corner of the part: if that is (100, 50), this pixel of the
    // names goes to (0, 0). A null image cannot be painted on.
    if (!drawn.isNull())
        QPainter(&drawn).drawImage(QPoint(), above, part);
    return drawn;
}

QImage MapDrawing::takeOverlays()
{
    Refresh(picture.rect());
    IRender& drawn = *overlay.GetRender();
    if (drawn.IsBitmapEmpty())
        return {};
    const QImage image = drawn.GetImage();
    return cut(image, DrawnPart(image));
}

// Put together

void MapDrawing::PaintGround(QPainter& painter, const QRect& area) const
{
    painter.fillRect(area, QColor(background));
    // Blends with the first fill, as fromRgba keeps the alpha of mapColor.
    painter.fillRect(area, QColor::fromRgba(mapColor));
}

const QImage& MapDrawing::GetPicture()
{
    if (stale.isEmpty())
        return picture;
    // Emptied before painting, so that an area refreshed meanwhile is kept for the next call.
    const QRegion region = std::exchange(stale, QRegion());
    const QRect box = region.boundingRect();
    QPainter painter(&picture);
    // The box may hold pixels that are still valid. Without the clip, they would be painted over
    // with tiles and layers for nothing.
    painter.setClipRegion(region);
    PaintGround(painter, box);
    map.layers.DrawGridTileLayer(painter, map.DevtoPJ(QRectF(box)));
    layers.Paint(painter, map.view.place);
    overlays.Paint(painter, map.view.place);
    map.OnDrawUserGraph(painter);
    if (map.versionMark)
        DrawVersion(painter, picture.size());
    return picture;
}

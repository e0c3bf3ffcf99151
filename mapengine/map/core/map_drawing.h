#pragma once

#include <QRegion>

#include "mapengine/map/core/map_host.h"
#include "mapengine/map/core/map_picture.h"
#include "mapengine/render/geo_render.h"

/// How the picture of a map comes to be. From below: background, tiles, layers with their names, selections
/// and other overlays, what the host paints.
///
/// Layers and overlays are drawn in slices of a few milliseconds while the window lives on. Everything else
/// is put together when the window is painted, as far as it has changed.
class MAP_EXPORT MapDrawing
{
public:
    explicit MapDrawing(CGeoMap& map);

    /// Makes pictures of a size. Nothing is drawn before, and without memory for them.
    void SetSize(const QSize& size);

    /// Layers and overlays are drawn anew.
    void Redraw();
    void RedrawOverlay();
    /// What is being drawn lets go of layers and stores, and begins anew.
    void Restart();
    /// Drops a layer that the map has no more. A host may remove one while it is being drawn: then it goes
    /// right after.
    void Drop(std::unique_ptr<CGeoLayer> layer);
    /// That part of the picture is put together anew.
    void Refresh(const QRect& area);

    /// Called by the timer.
    void DrawSlice();
    void Finish();

    /// The picture as far as it is drawn.
    const QImage& GetPicture();
    /// Layers and overlays at the map's present place, at once, without watermark and tool.
    QImage DrawLayout();

    // What layers draw on: themselves, their names, and what lies above.
    CGeoRender features;
    CGeoRender names;
    CGeoRender overlay;

    void PaintGround(QPainter& painter, const QRect& area) const;

    QRgb background = 0xffffffff;
    QRgb mapColor = 0; ///< over it
    QString watermark = QStringLiteral("VELMORA");

private:
    /// While one lives, dropped layers are kept.
    class Busy
    {
    public:
        explicit Busy(MapDrawing& drawing) : drawing(drawing) { ++drawing.busy; }
        ~Busy()
        {
            if (--drawing.busy == 0)
                drawing.dropped.clear();
        }

    private:
        MapDrawing& drawing;
    };

    void clearLayers();
    std::vector<MapPicture::Part> askLayers();
    std::vector<MapPicture::Part> askOverlays();
    QImage takeLayers();
    QImage takeOverlays();
    void drawWatermark();
    MapPicture::Progress step(bool wait);

    CGeoMap& map;
    MapPicture layers;
    MapPicture overlays;
    int busy = 0;
    std::vector<std::unique_ptr<CGeoLayer>> dropped;
    IMapHost::Clock::time_point previewTime;
    QImage picture;
    QRegion stale; ///< of the picture
};

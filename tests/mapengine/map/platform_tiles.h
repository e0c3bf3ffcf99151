#pragma once

#include "demo/demo_platform.h"
#include "mapengine/map/tiles/wms_tile_provider.h"

/// The map of a demo platform, in the grid of web maps.
inline std::unique_ptr<CWMSTileProvider> PlatformTiles(const DemoPlatform& platform)
{
    constexpr double half = 20037508.3427892;
    auto source = CWMSTileProvider::CreateObject();
    source->SetFirstLevel(1, 1, RectB(-half, -half, half, half),
                          CProjection::CreateProjection(900913)->GetDefinition());
    source->AddHttpServer(QStringLiteral("http://127.0.0.1:%1/Hallowel.exe").arg(platform.mapPort()));
    return source;
}

/// Where the town of the demo platform lies, in degrees.
inline const PointD townCenter(113.25, 25.35);

/// How much of a picture still shows the map's background.
inline int CountPixels(const QImage& picture, QRgb background)
{
    int count = 0;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x)
            count += picture.pixel(x, y) == background;
    }
    return count;
}

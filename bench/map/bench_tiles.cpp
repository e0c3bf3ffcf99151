// A window of 1920 x 1080 pixels with a map and names over it, both of tiles: a step of a drag (at most 5
// ms).

#include <chrono>
#include <cstdio>

#include <QApplication>

#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/map/tiles/tms_tile_provider.h"
#include "mapengine/mapwindow/map_widget.h"

using namespace Qt::StringLiterals;

namespace {

/// Tiles that come at once, with or without something to see through.
class ReadyTiles : public CTileProvider
{
public:
    // Only a fully opaque colour gets the format without alpha. The second colour in main has
    // alpha 40, so its tiles need a format that can be blended.
    explicit ReadyTiles(const QColor& color)
        : CTileProvider(TileType::Common, TileStyle::Map),
          grid(CTMSTileProvider::CreateCommon()),
          image(256, 256, color.alpha() == 255 ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied)
    {
        image.fill(color);
    }
    const CProjection* GetSpatialRef() const override { return nullptr; }
    int GetTileSize() const override { return 256; }
    TileRange GetLevelRowCols(int level) const override { return grid->GetLevelRowCols(level); }
    RectB GetBound(int level) const override { return grid->GetBound(level); }
    // The copy shares its pixels with the member, so handing out a tile costs no loading.
    TilePicture PreLoad(const TileId&) const override { return {image, true}; }
    QImage Load(const TileId&, HttpClient&, QString&) const override { return image; }

private:
    std::unique_ptr<CTMSTileProvider> grid;
    QImage image;
};

} // namespace

// Stacks an opaque and a see-through layer of tiles, then times 50 steps of a drag in each of five
// rounds. The result is the average step of the best round.
int main(int argc, char** argv)
{
    using Clock = std::chrono::steady_clock;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);

    MapWidget window;
    for (const QColor& color : {QColor(200, 220, 240), QColor(0, 0, 0, 40)}) {
        auto* layer = window.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(window, u"tiles"_s));
        layer->SetTileProvider(std::make_unique<ReadyTiles>(color));
        window.AdjustToTileLayer(*layer);
    }
    window.resize(1920, 1080);
    window.show();
    window.ShowLevel(12, {10, 10});
    // Events are handled for a second first, so that work queued by showing the window and the
    // level falls before the timing.
    for (const auto start = Clock::now(); Clock::now() - start < std::chrono::seconds(1);)
        QCoreApplication::processEvents();

    double best = 1e9;
    for (int round = 0; round < 5; ++round) {
        constexpr int steps = 50;
        const auto start = Clock::now();
        for (int i = 0; i < steps; ++i) {
            // Horizontally 25 steps of 3 and 25 of -3 cancel out in a round, while the other axis
            // moves on by 50.
            window.OffsetOrg({i < steps / 2 ? 3 : -3, 1});
            // Paints before it returns, where update() would only queue a paint and could join
            // several steps into one.
            window.repaint();
        }
        best =
            std::min(best, std::chrono::duration<double, std::milli>(Clock::now() - start).count() / steps);
    }
    std::printf("a step of a drag with two layers of tiles: %.1f ms\n", best);
}

/*
 * Paints the layer's picture from samples of colour, and puts that picture on the map by two known
 * points. The function that maker() returns reads the samples for a view's grid and step, then has
 * the view ask for the colour of its places, which colorAt blends. Rectifier gives the provider a
 * new transform; bound and projection are brought up to date after it, and the map is redrawn
 * last.
 */
#include "mapengine/map/themes/raster_layer.h"

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/themes/grid_view.h"

namespace {

/// The colour of a place, between those of the four pixels around it.
QRgb colorAt(const GridPart<QRgb>& part, const QPointF& place)
{
    // Samples stand for the centres of their cells, hence the half: with origin 0 and step 2,
    // place 3 gives u = 1, the centre of column 1.
    const double u = (place.x() - part.origin.x()) / part.step - 0.5;
    const double v = (place.y() - part.origin.y()) / part.step - 0.5;
    const int column = int(std::floor(u)), row = int(std::floor(v));
    const int right = int((u - column) * 256), down = int((v - row) * 256);
    const auto sample = [&](int x, int y) {
        return part.samples[size_t(std::clamp(y, 0, part.height - 1)) * size_t(part.width) +
                            size_t(std::clamp(x, 0, part.width - 1))];
    };
    const QRgb corners[] = {sample(column, row), sample(column + 1, row), sample(column, row + 1),
                            sample(column + 1, row + 1)};
    // The four weights add up to 65536, so the shift by 16 below divides by their sum, and 1 << 15
    // rounds. With right = 64 and down = 0, channels of 100 and 200 give 125.
    const int weights[] = {(256 - right) * (256 - down), right * (256 - down), (256 - right) * down,
                           right * down};
    QRgb color = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        int sum = 1 << 15;
        for (int i = 0; i < 4; ++i)
            sum += int(corners[i] >> shift & 0xff) * weights[i];
        color |= QRgb(sum >> 16) << shift;
    }
    return color;
}

} // namespace

CGridLayer::Maker CRasterLayer::maker() const
{
    return [](CRasterDataProvider& grid, const GridView& view, const std::atomic<bool>& unwanted,
              QString& error) {
        const GridPart<QRgb> part = grid.ReadColors(view.GetGrid(), view.GetStep(), unwanted);
        error = part.error;
        return part.samples.empty()
                   ? QImage()
                   : view.Paint([&part](const QPointF& place) { return colorAt(part, place); });
    };
}

bool CRasterLayer::Rectifier(const std::vector<PointD>& pixels, const std::vector<PointD>& places)
{
    // Equal x or equal y would divide by zero below. Points after the second are not used.
    if (!GetDataProvider() || pixels.size() != places.size() || pixels.size() < 2 ||
        pixels[0].x == pixels[1].x || pixels[0].y == pixels[1].y)
        return false;
    const double scaleX = (places[1].x - places[0].x) / (pixels[1].x - pixels[0].x);
    const double scaleY = (places[1].y - places[0].y) / (pixels[1].y - pixels[0].y);
    GetDataProvider()->SetGeoTransform(
        {{places[0].x - scaleX * pixels[0].x, scaleX, 0, places[0].y - scaleY * pixels[0].y, 0, scaleY}});
    MakeBound();
    MapProjUpdate();
    GetGeoMap().RedrawMap();
    return true;
}

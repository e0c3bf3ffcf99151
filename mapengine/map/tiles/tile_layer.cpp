#include "mapengine/map/tiles/tile_layer.h"

#include <QPainter>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/tiles/visible_tiles.h"

using namespace Qt::StringLiterals;

namespace {

/// Public services answer nobody but browsers.
constexpr char userAgent[] = "Mozilla/5.0 (Windows NT 6.3; WOW64; Trident/7.0; rv:11.0) like Gecko";

void drawImage(QPainter& painter, const QRect& area, const QImage& image)
{
    // Smooth drawing is slow even where nothing is stretched.
    const bool stretched = image.size() != area.size();
    painter.setRenderHint(QPainter::SmoothPixmapTransform, stretched);
    if (stretched)
        painter.drawImage(area, image);
    else
        painter.drawImage(area.topLeft(), image);
}

} // namespace

CGeoTileLayer::CGeoTileLayer(CGeoMap& map, const QString& name) : CGeoLayer(map, name, LayerType::Tile) {}

CGeoTileLayer::~CGeoTileLayer() = default;

void CGeoTileLayer::SetTileProvider(std::unique_ptr<CTileProvider> newProvider)
{
    opening.cancel();
    ClearCache();
    setFailing(false);
    provider = std::move(newProvider);
    bound = provider ? provider->GetBound(GetGeoMap().GetCurLevel()) : RectB();
    offset = {};
    MapProjUpdate();
}

void CGeoTileLayer::SetTimeOut(std::chrono::milliseconds longest)
{
    timeOut = longest;
    ClearCache();
}

void CGeoTileLayer::setFailing(bool now)
{
    if (std::exchange(failing, now) != now && failingChanged)
        failingChanged(now);
}

void CGeoTileLayer::ClearCache()
{
    tiles.reset();
}

bool CGeoTileLayer::Open(const QString& source, const QString& dataset)
{
    if (!provider)
        return false;
    setSource(source, dataset);
    opening.start(
        [provider = provider, source, options = HttpOptions{.timeout = timeOut, .userAgent = userAgent}] {
            HttpClient http(options);
            return provider->Open(source, http);
        },
        [this](bool there) {
            bound = provider->GetBound(GetGeoMap().GetCurLevel());
            MapProjUpdate();
            opened(there ? QString() : u"no map service at "_s + GetDbFileName());
            GetGeoMap().FreshDynamic();
        });
    return true;
}

const CProjection* CGeoTileLayer::GetSpatialRef() const
{
    return provider ? provider->GetSpatialRef() : nullptr;
}

/// How much larger than its own pixels a tile is on the screen. In quarters, as desktops are scaled: on a
/// screen that is hardly finer than usual the tiles stay sharp.
static double tileZoom()
{
    return std::max(std::round(CRenderManager::m_RenderContex.Zoom() * 4) / 4, 1.0);
}

std::optional<QSizeF> CGeoTileLayer::GetTileScale(int level) const
{
    const RectB box = provider ? Ds2PJ(provider->GetBound(level)) : RectB();
    if (box.IsEmpty())
        return {};
    const QSizeF all = provider->GetLevelPixels(level) * tileZoom();
    return QSizeF(all.width() / box.Width(), all.height() / box.Height());
}

void CGeoTileLayer::LoadData(const RectB& /*view*/, bool before)
{
    CGeoMap& map = GetGeoMap();
    if (!before || !provider || !provider->HasOwnScales())
        return;
    if (const auto scale = GetTileScale(map.GetCurLevel()))
        map.SetLevelScale(map.GetCurLevel(), scale->width(), scale->height());
}

// Drawing

void CGeoTileLayer::Draw(QPainter& painter, const RectB& part)
{
    if (!provider)
        return;
    CGeoMap& map = GetGeoMap();
    if (!tiles || tiles->GetZoom() != tileZoom()) {
        tiles = std::make_unique<VisibleTiles>(
            provider, HttpOptions{.timeout = timeOut, .userAgent = userAgent},
            [this](const TileId& tile) { GetGeoMap().FreshDynamic(pixelsOf(tile)); }, tileZoom());
        tiles->failing = failing;
        tiles->failingChanged = [this](bool now) { setFailing(now); };
    }
    const int level = fittingLevel();
    shift = currentOffset(level);
    tiles->HoldServers(opening.isRunning());
    tiles->Show(level, tilesIn(level, QRectF(map.GetClientBound())));

    painter.save();
    painter.setOpacity(transparency / 255.0);
    for (const TileId& tile : tilesIn(level, map.PJtoDev(part)).OnLevel(level))
        drawTile(painter, tile);
    painter.restore();
}

/// The level whose tiles are closest to their own size. With the scales of the tiles it is the map's level.
/// Where that one is missing, a far finer one would need thousands of tiles: then a coarser one is shown, or
/// none.
int CGeoTileLayer::fittingLevel() const
{
    constexpr int most = 1000; // of tiles; a large screen has 200
    const CGeoMap& map = GetGeoMap();
    const QRectF window(map.GetClientBound());
    const double scale = map.PJtoDev(PointD(1, 0)).x() - map.PJtoDev(PointD(0, 0)).x();
    int fitting = 0;
    double smallest = std::numeric_limits<double>::max();
    for (int level = 1; level <= MapView::maxLevels; ++level) {
        const auto own = GetTileScale(level);
        if (!own)
            continue;
        const double stretched = std::abs(std::log(own->width() / scale));
        if (stretched < smallest && tilesIn(level, window).Count() <= most) {
            smallest = stretched;
            fitting = level;
        }
    }
    return fitting;
}

/// The tiles move as the middle of the window says.
QPointF CGeoTileLayer::currentOffset(int level) const
{
    constexpr int levelOfOffset = 19;
    if (provider->GetMarsType() == MarsType::None)
        return QPointF(offset) * std::exp2(level - levelOfOffset) * tileZoom();
    const CGeoMap& map = GetGeoMap();
    const PointD center = map.GetScreenCenter();
    const PointD moved = map.BLtoPJ(WgsToMarsByType(provider->GetMarsType(), map.PJtoBL(center)));
    return map.PJtoDev(center) - map.PJtoDev(moved);
}

TileRange CGeoTileLayer::tilesIn(int level, const QRectF& pixels) const
{
    return provider->GetTilesIn(level, Dev2Ds(pixels.translated(-shift)));
}

/// Neighbours share their edges.
QRect CGeoTileLayer::pixelsOf(const TileId& tile) const
{
    const QRectF area = Ds2Dev(provider->GetTileBound(tile)).translated(shift);
    const auto edge = [](double value) {
        constexpr double far = 1e9; // after a jump, tiles come from where the map was
        // Half a pixel is where most maps lie, with tiny errors to both sides.
        return int(std::floor(std::clamp(value, -far, far) + 0.5 + 1e-3));
    };
    return {QPoint(edge(area.left()), edge(area.top())),
            QPoint(edge(area.right()) - 1, edge(area.bottom()) - 1)};
}

void CGeoTileLayer::drawTile(QPainter& painter, const TileId& tile)
{
    const QRect area = pixelsOf(tile);
    if (const QImage* own = tiles->Find(tile))
        drawImage(painter, area, *own);
    else
        drawSubstitute(painter, tile, area);
}

/// Finer tiles if they fill the place, else a part of a coarser one, else the finer ones that there are.
void CGeoTileLayer::drawSubstitute(QPainter& painter, const TileId& tile, const QRect& area)
{
    RectB inside = provider->GetTileBound(tile);
    inside.Inflate(-inside.Width() / 100, -inside.Height() / 100);
    // The next level may be cut finer by far: then its tiles are no help.
    constexpr int most = 16;
    const TileRange finer = provider->GetTilesIn(tile.level + 1, inside);
    const std::vector<TileId> parts =
        finer.Count() <= most ? finer.OnLevel(tile.level + 1) : std::vector<TileId>();
    const auto isHere = [this](const TileId& part) { return tiles->Find(part) != nullptr; };
    if (parts.empty() || !std::all_of(parts.begin(), parts.end(), isHere)) {
        if (const QImage* fromDisk = tiles->FindSubstitute(tile))
            return drawImage(painter, area, *fromDisk);
        for (const TileId& coarser : provider->GetCoarserTiles(tile)) {
            if (const QImage* image = tiles->Find(coarser)) {
                painter.save();
                painter.setClipRect(area, Qt::IntersectClip);
                drawImage(painter, pixelsOf(coarser), *image);
                painter.restore();
                return;
            }
        }
    }
    for (const TileId& part : parts) {
        if (const QImage* image = tiles->Find(part))
            drawImage(painter, pixelsOf(part), *image);
    }
}

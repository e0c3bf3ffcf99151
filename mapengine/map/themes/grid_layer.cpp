/*
 * Opens a grid in the background and draws pictures of it that are prepared off the drawing path.
 * Open drops the old provider at once and starts a request; its result goes to setProvider, which
 * renews the system and the bound. Draw hands a pass copies of what its work needs, so the layer
 * may change meanwhile, and GridPass puts the finished picture on the map.
 */
#include "mapengine/map/themes/grid_layer.h"

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/prepared_pass.h"
#include "mapengine/map/themes/grid_view.h"

namespace {

struct Drawn
{
    QImage picture; ///< begins at its offset in the window
    QString error;
};

class GridPass : public PreparedPass<Drawn>
{
public:
    GridPass(const CGeoLayer& layer, Work work) : PreparedPass(std::move(work)), layer(layer) {}

private:
    bool draw(const Drawn& drawn) override
    {
        if (!drawn.error.isEmpty())
            layer.TellError(drawn.error);
        const QPoint corner = drawn.picture.offset();
        layer.GetGeoMap().GetRender().DrawImage(RImage(drawn.picture), corner.x(), corner.y(), AlignTopLeft);
        return false;
    }

    const CGeoLayer& layer;
};

} // namespace

bool CGridLayer::Open(const QString& source, const QString& dataset)
{
    // Otherwise an earlier request could still deliver its grid after the source has changed.
    opening.cancel();
    setSource(source, dataset);
    setProvider(nullptr);
    if (source.isEmpty())
        return false;
    struct Opened
    {
        std::shared_ptr<CRasterDataProvider> provider;
        QString error;
    };
    opening.start(
        [source] {
            Opened result;
            result.provider = CRasterDataProvider::Open(source, result.error);
            return result;
        },
        [this](const Opened& result) {
            // On failure the provider stays null, as Open left it, and opened still gets the
            // error.
            if (result.provider)
                setProvider(result.provider);
            opened(result.error);
        });
    // True says only that opening has begun.
    return true;
}

void CGridLayer::setProvider(std::shared_ptr<CRasterDataProvider> opened)
{
    GetGeoMap().RestartDrawing();
    provider = std::move(opened);
    // Must follow the move above, since it reads the new provider, as MakeBound does next.
    system = provider ? CProjection::CreateProjection(provider->GetSpatialRef()) : nullptr;
    MakeBound();
    MapProjUpdate();
}

const CProjection* CGridLayer::GetSpatialRef() const
{
    return provider ? system.get() : CGeoLayer::GetSpatialRef();
}

void CGridLayer::MakeBound()
{
    bound = provider ? provider->GetBound() : RectB();
}

std::unique_ptr<ILayerPass> CGridLayer::Draw(const RectB& /*view*/)
{
    if (!provider)
        return nullptr;
    const CGeoMap& map = GetGeoMap();
    // The shared pointer keeps the grid alive if the layer lets go of it. Systems travel as
    // definitions, from which GridView creates its own projections.
    return std::make_unique<GridPass>(
        *this, [grid = provider, transform = provider->GetGeoTransform(), place = map.GetPlace(),
                window = map.GetClientBound().size(), mapSystem = DefinitionOf(map.GetSpatialRef()),
                gridSystem = DefinitionOf(system.get()), make = maker()](const std::atomic<bool>& unwanted) {
            Drawn drawn;
            const GridView view(place, window, transform, grid->GetSize(), mapSystem, gridSystem);
            if (!unwanted && !view.GetWindow().isEmpty() && !view.GetGrid().isEmpty())
                drawn.picture = make(*grid, view, unwanted, drawn.error);
            return drawn;
        });
}

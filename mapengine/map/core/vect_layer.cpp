/*
 * Carries out edits, selections and searches on a vector layer through its data provider, and
 * keeps the layer's own state in step with what the provider accepted. An edit goes to the
 * provider first; after it succeeds the bound grows or deleted ids leave the selection, and adding
 * or deleting also tells the map. The operator's edits build on these plain ones: they hand out
 * commands that take them back, or report a failure through refused. Boxes and points from the map
 * or window are turned into the layer's coordinates before the store is asked, and searches by
 * distance get their box from reachOf.
 */
#include "mapengine/map/core/vect_layer.h"

#include <array>
#include <numbers>
#include <span>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/core/wrapping_visitors.h"
#include "mapengine/map/editing/edit_commands.h"
#include "mapengine/map/editing/snap_manager.h"
#include "support/geometry/geo_algorithm.h"

using namespace Qt::StringLiterals;

namespace {

// The reciprocal of the Degree entry in metresOf, 1 / 111319.49. The two have to change together,
// or a box and the distance tested inside it would disagree.
constexpr double degreesPerMetre = 8.983152841195214e-6;

double metresOf(MapUnit unit)
{
    // Indexed by the value of MapUnit, so the order must be that of the enum: Inch is 2 and gives
    // 0.0254. A unit added there needs its entry at the same place here, or the lookup reads the
    // wrong factor or past the end.
    constexpr std::array metres = {1609.344, 1000.0, 0.0254, 0.001, 0.01, 1.0, 111319.49079327357, 1852.0};
    return metres[size_t(unit)];
}

} // namespace

std::unique_ptr<CGeoVectLayer> CGeoVectLayer::CreateMemLayer(CGeoMap& map, const QString& name,
                                                             const QString& spatialRef)
{
    auto store = std::make_unique<CGeoMemDataProvider>();
    // The index and the coordinate system are set while the store is still held here; after the
    // move below, the pointer is null.
    store->BuildRTreeSpatialIndex();
    store->SetSpatialRef(spatialRef);
    auto layer = std::make_unique<CGeoVectLayer>(map, name);
    layer->SetDataProvider(std::move(store));
    return layer;
}

bool CGeoVectLayer::AddFeature(CFeature& feature, const std::vector<FieldAttrib>& values)
{
    if (!provider || !provider->InsertElement(feature, values))
        return false;
    // The bound is only ever widened here, also by UpdateFeature, which leaves the old place of a
    // feature inside it. It may therefore be larger than the features need, which reachOf can live
    // with: a higher latitude just makes its box wider.
    bound.UionBox(feature.GetEnvelope());
    GetGeoMap().OnFeatureAdd(feature.GetGraphID(), *this);
    return true;
}

bool CGeoVectLayer::UpdateFeature(const CFeature& feature)
{
    if (!provider || !provider->UpdateFeature(feature))
        return false;
    bound.UionBox(feature.GetEnvelope());
    return true;
}

bool CGeoVectLayer::UpdateAttribute(int id, const std::vector<FieldAttrib>& values)
{
    return provider && provider->UpdateAttribute(id, values);
}

std::vector<int> CGeoVectLayer::DeleteFeatures(const std::vector<int>& ids)
{
    const std::vector<int> removed = provider ? provider->RemoveFeatures(ids) : std::vector<int>();
    // Goes by what the provider says is gone, not by what was asked for. Ids that it refused stay
    // in the selection, and DeleteSelected relies on that to see that something went wrong.
    for (const int id : removed) {
        selection.erase(id);
        GetGeoMap().OnFeatureRemove(id, *this);
    }
    return removed;
}

bool CGeoVectLayer::RestoreFeatures(const std::vector<StoredFeature>& features)
{
    if (!provider || !provider->RestoreFeatures(features))
        return false;
    // Restored features are not selected again here, even if they were when they were deleted.
    for (const StoredFeature& each : features) {
        bound.UionBox(each.feature->GetEnvelope());
        GetGeoMap().OnFeatureAdd(each.feature->GetGraphID(), *this);
    }
    return true;
}

// Selecting

void CGeoVectLayer::ReverseSelect()
{
    if (!provider || selection.empty())
        return;
    // Built from the ids in the store, so a selected id that no longer exists there is dropped as
    // well. The old selection stays as it was if the store fails.
    std::set<int> others;
    const std::vector<int> all = provider->GetAllFeatureId();
    if (all.empty()) // the store could not say
        return TellError(provider->GetError());
    for (const int id : all) {
        if (!selection.contains(id))
            others.insert(id);
    }
    selection = std::move(others);
}

void CGeoVectLayer::SelectFeaturesByBound(const RectB& box, bool append)
{
    if (!append)
        selection.clear();
    if (!provider)
        return;
    // The margin is in pixels, so the box is widened in window coordinates and only then turned
    // into those of the layer. With a LineWidth of 3 and a zoom of 2 it is (3 + 1) * 2 = 8 pixels
    // on each side, so that a line is caught by its drawn edge too.
    const double margin = (layerStyle.LineWidth + 1) * CRenderManager::m_RenderContex.Zoom();
    const RectB area = Dev2Ds(GetGeoMap().PJtoDev(box).adjusted(-margin, -margin, margin, margin));
    CGeoDataSets rows = provider->QueryDataByBound(area, QStringList());
    while (const CFeature* feature = rows.GetNext()) {
        // The query goes by bounds, so a long diagonal line may be among the rows though it passes
        // the area by. This tests the shape itself.
        if (feature->RectCross(area))
            SelectFeature(feature->GetGraphID());
    }
}

std::unique_ptr<CGeoCommand> CGeoVectLayer::AddDrawn(std::unique_ptr<CFeature> feature)
{
    // The points are snapped and converted before the feature is stored, and the command is made
    // after that, as it needs the id of the stored feature.
    feature->ConvertPoints(
        [this](const PointD& point) { return GetGeoMap().GetSnapManager().PlaceIn(*this, point); });
    if (AddFeature(*feature))
        return std::make_unique<CGeoInsertCommand>(*this, feature->GetGraphID());
    refused(provider ? provider->GetError() : QString());
    return nullptr;
}

/// Tells why an edit of the operator's was not made.
void CGeoVectLayer::refused(const QString& reason)
{
    TellError(reason);
    GetGeoMap().OnEditRefused(*this, reason);
}

// Reads the selected features in full, deletes them, and makes a command from the copies of those
// that are really gone. The caller's error must be empty on entry: with text in it the reading
// loop does not run and nothing is deleted.
std::unique_ptr<CGeoCommand> CGeoVectLayer::DeleteSelected(QString& error)
{
    if (!provider)
        return nullptr;
    // In parts, as a store has two seconds for each.
    constexpr size_t most = 500;
    const std::vector<int> selected(selection.begin(), selection.end());
    std::map<int, StoredFeature> found;
    // With 1200 selected, the parts are 500, 500 and 200. The first error ends the loop.
    for (size_t next = 0; next < selected.size() && error.isEmpty(); next += most) {
        const auto part = std::span(selected).subspan(next).first(std::min(most, selected.size() - next));
        CGeoDataSets rows = provider->GetFeatureById({part.begin(), part.end()});
        while (const CFeature* feature = rows.GetNext())
            found[feature->GetGraphID()] = {feature->Clone(), rows.GetFeildValues()};
        error = rows.GetError();
    }
    if (!error.isEmpty()) { // what can't be put back isn't deleted
        TellError(error);
        return nullptr;
    }
    std::erase_if(selection, [&](int id) { return !found.contains(id); }); // somebody else has deleted them

    std::vector<StoredFeature> deleted;
    // The ids are passed as a copy, because DeleteFeatures erases from the selection while it
    // walks through its result.
    for (const int id : DeleteFeatures({selection.begin(), selection.end()}))
        deleted.push_back(std::move(found[id]));
    // Stale ids were dropped above and deleted ones by DeleteFeatures, so what is left was
    // refused. The command returned still covers the others.
    if (!selection.empty()) {
        error = provider->GetError();
        TellError(error);
    }
    return deleted.empty() ? nullptr : std::make_unique<CGeoDeleteManyCommand>(*this, std::move(deleted));
}

static std::vector<std::unique_ptr<CFeature>> copiesOf(CGeoDataSets& rows)
{
    std::vector<std::unique_ptr<CFeature>> copies;
    while (const CFeature* feature = rows.GetNext())
        copies.push_back(feature->Clone());
    return copies;
}

std::vector<std::unique_ptr<CFeature>> CGeoVectLayer::CopySelected() const
{
    CGeoDataSets rows = GetSelectFeatures();
    return copiesOf(rows);
}

void CGeoVectLayer::MoveSelected(const PointD& from, const PointD& to, CGeoBatchCommand& step)
{
    const CSnapManager& snapping = GetGeoMap().GetSnapManager();
    std::optional<QString> reason; // why some were not moved
    // Both ends are snapped in the same way, so the shift applied is the one between the snapped
    // places, not the raw drag.
    const PointD start = snapping.PlaceIn(*this, from), end = snapping.PlaceIn(*this, to);
    CGeoDataSets rows = GetSelectFeatures();
    const std::vector<std::unique_ptr<CFeature>> selected = copiesOf(rows);
    // Asked after the rows have been read to the end, as a failure while reading looks like the
    // end of the rows. Nothing has been moved yet at this point.
    if (const QString error = rows.GetError(); !error.isEmpty())
        return refused(error);
    // One refusal does not stop the rest. If 2 of 5 are refused, the step gains 3 commands and the
    // operator is told once, with the first reason.
    for (const std::unique_ptr<CFeature>& before : selected) {
        const std::unique_ptr<CFeature> moved = before->Clone();
        moved->Move(start, end);
        if (UpdateFeature(*moved))
            step.AddCmd(std::make_unique<CGeoMoveCommand>(*this, *before, start, end));
        else if (!reason)
            reason = provider->GetError();
    }
    if (reason)
        refused(*reason);
}

std::unique_ptr<CGeoCommand> CGeoVectLayer::MoveVertex(int feature, int vertex, const PointD& from,
                                                       const PointD& to)
{
    CGeoDataSets rows = SearchByFsId(feature);
    const CFeature* stored = rows.GetNext();
    if (!stored) {
        if (const QString error = rows.GetError(); !error.isEmpty())
            refused(error);
        return nullptr;
    }
    const std::unique_ptr<CFeature> before = stored->Clone(), after = stored->Clone();
    // Only the copy has been changed so far. If the vertex was not at the place the caller started
    // from, the edit is dropped without a message and the store keeps its feature.
    if (after->UpdatePoint(vertex, GetGeoMap().GetSnapManager().PlaceIn(*this, to)) != from)
        return nullptr;
    if (UpdateFeature(*after))
        return std::make_unique<CGeoUpdateFeatureCommand>(*this, *after, *before);
    refused(provider->GetError());
    return nullptr;
}

int CGeoVectLayer::GetFeatureAtPoint(const QPoint& pixel)
{
    constexpr double symbol = 16; // half a pin
    return findAt(pixel, symbol);
}

bool CGeoVectLayer::CanFeaturePicked(const CFeature& feature, const QPoint& pixel) const
{
    const bool isPoint =
        feature.GetType() == FeatureType::Point || feature.GetType() == FeatureType::MultiPoint;
    // Points are picked within a fixed reach, as they have no extent of their own to hit; other
    // shapes use the layer's tolerance.
    return feature.RectCross(around(pixel, isPoint ? 10 : pickTolerance()));
}

// Searching

CGeoDataSets CGeoVectLayer::SearchByBound(const RectB& box) const
{
    return provider ? provider->QueryDataByBound(PJ2Ds(box)) : CGeoDataSets();
}

CGeoDataSets CGeoVectLayer::SearchByFeature(const CFeature& shape, SearchTypeConstants relation,
                                            const QString& condition) const
{
    return provider ? provider->QueryByFeature(shape, relation, condition) : CGeoDataSets();
}

CGeoDataSets CGeoVectLayer::SearchBySql(const QString& sql) const
{
    return provider ? provider->QueryDataBySql(sql) : CGeoDataSets();
}

CGeoDataSets CGeoVectLayer::SearchByFsId(int id) const
{
    return provider ? provider->GetFeatureById({id}) : CGeoDataSets();
}

CGeoDataSets CGeoVectLayer::SearchAllFeature() const
{
    return provider ? provider->FetchAll() : CGeoDataSets();
}

/// A distance in the layer's own terms, and the box that it reaches.
struct CGeoVectLayer::Reach
{
    RectB box;
    double distance;
    bool inMetres; ///< between coordinates in degrees
};

// Turns a distance into the layer's terms. Without a coordinate system the number is taken as it
// is and the unit is ignored; projected coordinates are taken as metres; degrees stay degrees if
// asked for in degrees, and otherwise the distance is kept in metres and only the box is in
// degrees.
std::optional<CGeoVectLayer::Reach> CGeoVectLayer::reachOf(const CFeature& feature, double distance,
                                                           MapUnit unit) const
{
    if (!provider)
        return {};
    Reach reach{feature.GetEnvelope(), distance, false};
    const CProjection* system = GetSpatialRef();
    if (system && !system->IsLatLong())
        reach.distance *= metresOf(unit);
    if (!system || !system->IsLatLong() || unit == MapUnit::Degree) {
        reach.box.Inflate(reach.distance, reach.distance);
        return reach;
    }
    // A metre is more degrees of longitude the farther from the equator.
    reach.distance *= metresOf(unit);
    reach.inMetres = true;
    // Uses the latitude of the layer's bound farthest from the equator, where a metre spans the
    // most longitude. At 60 degrees, 1000 metres are about 0.009 degrees high and 0.018 wide. The
    // limit of 89.9 keeps the cosine away from zero.
    const double latitude = std::min(std::max(std::abs(bound.minY), std::abs(bound.maxY)), 89.9);
    const double high = reach.distance * degreesPerMetre;
    reach.box.Inflate(high / std::cos(latitude * std::numbers::pi / 180), high);
    return reach;
}

CGeoDataSets CGeoVectLayer::SearchByDistance(const CFeature& feature, double distance, MapUnit unit) const
{
    const auto reach = reachOf(feature, distance, unit);
    if (!reach)
        return {};
    // The box only narrows the candidates. For a point and a distance of 10, a corner of the box
    // is about 14.1 away, so the visitor gets the distance to test each row.
    return CGeoDataSets(std::make_unique<CDistanceVisitor>(provider->QueryDataByBound(reach->box), feature,
                                                           reach->distance, reach->inMetres));
}

int CGeoVectLayer::SearchNearestFeature(const CFeature& feature, double distance, MapUnit unit) const
{
    const auto reach = reachOf(feature, distance, unit);
    if (!reach)
        return -1;
    int nearest = -1;
    double shortest = reach->distance;
    CGeoDataSets rows = provider->QueryDataByBound(reach->box, QStringList());
    while (const CFeature* candidate = rows.GetNext()) {
        const auto closest = feature.ClosestPoints(*candidate);
        if (!closest)
            return candidate->GetGraphID(); // they meet
        const double apart = reach->inMetres
                                 ? CGeoAlgorithm::getDistanceByLonLat(closest->first, closest->second)
                                 : closest->first.Distance(closest->second);
        // Starts from the limit itself, so a feature exactly at that distance still counts as long
        // as none has been found. Among equally near ones the first row wins.
        if (apart < shortest || (nearest == -1 && apart == shortest)) {
            nearest = candidate->GetGraphID();
            shortest = apart;
        }
    }
    return nearest;
}

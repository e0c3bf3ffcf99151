#include "mapengine/map/editing/snap_manager.h"

#include <cmath>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/topology/topo_algorithms.h"
#include "support/geometry/geo_algorithm.h"

using namespace std::chrono_literals;

namespace {

/// So long the mouse rests on a point that lines are to go through.
constexpr auto restTime = 500ms;

int rank(int type)
{
    switch (type) {
    case SNAP_VERTEX:
        return 4;
    case SNAP_MIDPOINT:
    case SNAP_INTERSECTION:
    case SNAP_PERPENDICULAR:
        return 3;
    case SNAP_NEAREST:
        return 2;
    default:
        return type == SNAP_TRACKING ? 1 : 0;
    }
}

double zoom()
{
    return CRenderManager::m_RenderContex.Zoom();
}

PointD along(const PointD& a, const PointD& b, double part)
{
    if (part <= 0)
        return a;
    if (part >= 1)
        return b;
    return {a.x + part * (b.x - a.x), a.y + part * (b.y - a.y)};
}

/// How far along a segment a point lies on it.
double partOf(const SnapSegment& segment, const PointD& point)
{
    const PointD step = segment.b - segment.a, to = point - segment.a;
    const double length2 = step.x * step.x + step.y * step.y;
    return length2 > 0 ? (to.x * step.x + to.y * step.y) / length2 : 0;
}

/// Its system, by which places of other layers can be taken as they are. Empty: that of the map.
QString systemOf(const CGeoLayer& layer)
{
    return layer.GetSpatialRef() ? layer.GetSpatialRef()->GetDefinition() : QString();
}

} // namespace

// What is drawn

void CSnapManager::Shapes::add(int layerId, const PointD* line, size_t count)
{
    RectB box;
    for (size_t i = 0; i < count; ++i)
        box.UionPoint(line[i]);
    if (!box.valid)
        return;
    lines.push_back({layerId, box, points.size(), count});
    points.insert(points.end(), line, line + count);
}

void CSnapManager::AddFeature(const CGeoLayer* layer, const CFeature* feature)
{
    if (!layer) {
        coming = {};
        drawing = true;
    } else if (enabled && layer->snap) {
        addShape(layer->GetLayerID(), *feature);
    }
}

void CSnapManager::addShape(int layerId, const CFeature& feature)
{
    // Layers whose stores are late come after the others.
    Shapes& target = drawing ? coming : shapes;
    const auto addLine = [&](const CCoordSequence& line) {
        if (line.getSize() > 1)
            target.add(layerId, line.toArray(), size_t(line.getSize()));
    };
    switch (feature.GetType()) {
    case FeatureType::Point:
        target.add(layerId, &static_cast<const CGeoPoint&>(feature).GetPosition(), 1);
        break;
    case FeatureType::PolyLine:
        addLine(static_cast<const CGeoPolyLine&>(feature).GetCoordPairs());
        break;
    case FeatureType::Polygon: {
        const auto& area = static_cast<const CGeoPolygon&>(feature);
        addLine(area.GetExteriorRing());
        for (const CCoordSequence& hole : area.GetInteriorRings())
            addLine(hole);
        break;
    }
    default:
        if (const auto* collection = dynamic_cast<const CGeoCollection*>(&feature)) {
            for (int i = 0; i < collection->GetFeatureCount(); ++i)
                addShape(layerId, *collection->GetSubFeature(i));
        }
    }
}

void CSnapManager::RedrawDone()
{
    if (!std::exchange(drawing, false))
        return;
    shapes = std::exchange(coming, {});
    // What was caught may have been changed or deleted.
    if (!held || held->segments.empty() || held->segments.front().IsTracking())
        return;
    const SnapSegment& source = held->segments.front();
    const std::vector<SnapSegment> now = gather(map.DevtoPJ(SquareAround(map.PJtoDev(held->point), 1)));
    if (std::none_of(now.begin(), now.end(), [&](const SnapSegment& segment) {
            return segment.layerId == source.layerId && segment.HasEnds(source.a, source.b);
        }))
        letGo();
}

// Settings

void CSnapManager::EnableSnap(int changed, bool on)
{
    modes = on ? modes | changed : modes & ~changed;
    if (!on && changed == SNAP_TRACKING) {
        tracked.clear();
        map.FreshToolsDraw();
    }
}

void CSnapManager::ShutSnap(bool off)
{
    enabled = !off;
    shapes = coming = {};
    tracked.clear();
    letGo();
    if (enabled)
        map.RedrawMap(); // to hear of the features
    else
        map.FreshToolsDraw();
}

bool CSnapManager::isSnapping() const
{
    return enabled && modes && map.GetCurToolObject() && snapTools.contains(map.GetCurTool());
}

// The place that the mouse means

/// The map may have moved under the mouse.
bool CSnapManager::isNearHeld() const
{
    const QPointF offset = map.PJtoDev(held->point) - map.PJtoDev(map.GetMousePlace());
    return std::max(std::abs(offset.x()), std::abs(offset.y())) <= clearance * zoom();
}

PointD CSnapManager::GetCoord() const
{
    return held && isSnapping() && isNearHeld() ? held->point : map.GetMousePlace();
}

void CSnapManager::Keep(const PointD& point)
{
    if (held && held->original && held->point == point)
        kept[point] = *held->original;
}

PointD CSnapManager::PlaceIn(const CGeoLayer& layer, const PointD& point) const
{
    const auto known = kept.find(point);
    const Original* original = known != kept.end()                              ? &known->second
                               : held && held->original && held->point == point ? &*held->original
                                                                                : nullptr;
    return original && original->system == systemOf(layer) ? original->place : layer.PJ2Ds(point);
}

void CSnapManager::MovePoints(const PointMove& move)
{
    if (held && !movePoints(*held, move))
        letGo();
    for (auto& [point, candidate] : std::exchange(tracked, {})) {
        if (movePoints(candidate, move))
            tracked.emplace(candidate.point, std::move(candidate));
    }
    for (auto& [point, original] : std::exchange(kept, {})) {
        if (PointD moved = point; move(moved))
            kept.emplace(moved, std::move(original));
    }
}

bool CSnapManager::movePoints(Candidate& candidate, const PointMove& move) const
{
    for (SnapSegment& segment : candidate.segments) {
        if (const CGeoLayer* layer = map.GetGeoLayerList()->GetLayerByID(segment.layerId)) {
            // As they will be found: they are compared.
            segment.a = layer->Ds2PJ(segment.ownA);
            segment.b = layer->Ds2PJ(segment.ownB);
        } else if (!move(segment.a) || !move(segment.b) || !move(segment.c)) {
            return false;
        }
    }
    return move(candidate.point);
}

void CSnapManager::letGo()
{
    held.reset();
    map.GetHeldPointer().LetGo(this);
}

void CSnapManager::OnMouseMove(const MapMouse& mouse)
{
    if (mouse.buttons & Qt::MiddleButton)
        return;
    HeldPointer& pointer = map.GetHeldPointer();
    if (!isSnapping() || !(pointer.IsFree() || pointer.IsHeldBy(this)))
        return letGo();
    if (held) {
        if (held->holdsPointer() && isNearHeld()) {
            const HeldPointer::Grip grip = pointer.Resist(mouse.point);
            if (grip == HeldPointer::Held)
                return;
            toggleTracking();
            letGo();
            if (grip == HeldPointer::Thrown)
                return map.FreshToolsDraw();
        } else {
            toggleTracking();
            letGo();
        }
    }
    search(mouse.point);
    map.FreshToolsDraw();
}

void CSnapManager::search(const QPoint& mouse)
{
    // Nothing farther away can be caught.
    const double reach = markSize * zoom();
    const RectB box = map.DevtoPJ(SquareAround(mouse, reach + 1));
    candidates.clear();
    std::vector<SnapSegment> segments = gather(box);
    for (const auto& [point, candidate] : tracked)
        addTracking(candidate, segments);
    find(segments, box);

    const Candidate* best = nullptr;
    double nearest = 0;
    for (const auto& [point, candidate] : candidates) {
        const QPointF offset = map.PJtoDev(point) - mouse;
        if (std::max(std::abs(offset.x()), std::abs(offset.y())) > reach)
            continue;
        const double distance = QPointF::dotProduct(offset, offset);
        const int better = best ? rank(candidate.type) - rank(best->type) : 1;
        if (better > 0 || (better == 0 && distance < nearest)) {
            best = &candidate;
            nearest = distance;
        }
    }
    if (!best)
        return;
    held = *best;
    heldSince = map.GetHost()->Now();
    if (held->holdsPointer())
        map.GetHeldPointer().Hold(this, map.PJtoDev(held->point).toPoint(), 3, clearance);
}

std::vector<SnapSegment> CSnapManager::gather(const RectB& box) const
{
    std::vector<SnapSegment> found;
    const CGeoLayer* layer = nullptr;
    int layerId = -1;
    RectB own; // the box in the layer's coordinates
    for (const Shapes::Line& line : shapes.lines) {
        if (line.layerId != layerId) {
            layerId = line.layerId;
            layer = map.GetGeoLayerList()->GetLayerByID(layerId);
            own = layer ? layer->PJ2Ds(box) : RectB();
        }
        if (!line.box.Intersect(own))
            continue;
        const PointD* points = &shapes.points[line.first];
        if (line.count == 1) {
            const PointD place = layer->Ds2PJ(*points);
            found.push_back({SnapSegment::Place, place, place, {}, layerId, *points, *points});
        }
        for (size_t i = 1; i < line.count; ++i) {
            const PointD &from = points[i - 1], &to = points[i];
            if (!RectB(from, to).Intersect(own))
                continue;
            const SnapSegment segment{
                SnapSegment::Edge, layer->Ds2PJ(from), layer->Ds2PJ(to), {}, layerId, from, to};
            if (CGeoAlgorithm::LineCrossBox(segment.a.x, segment.a.y, segment.b.x, segment.b.y, box))
                found.push_back(segment);
        }
    }
    return found;
}

// Lines through points on which the mouse has rested

/// When a point is let go, it becomes one, or is one no more.
void CSnapManager::toggleTracking()
{
    const bool rested = map.GetHost()->Now() - heldSince > restTime;
    if (held->type == SNAP_NEAREST) { // of these there is one at most
        if (rested &&
            !std::erase_if(tracked, [](const auto& each) { return each.second.type == SNAP_NEAREST; }))
            tracked[held->point] = *held;
    } else if (held->type != SNAP_INTERSECTION && held->type != SNAP_TRACKING && modes & SNAP_TRACKING) {
        if (!tracked.erase(held->point) && rested)
            tracked[held->point] = *held;
    }
}

void CSnapManager::addTracking(const Candidate& candidate, std::vector<SnapSegment>& segments) const
{
    const RectB view = map.GetViewBox();
    const double length = std::hypot(view.Width(), view.Height());
    const PointD& point = candidate.point;
    const auto add = [&](SnapSegment::Kind kind, const PointD& a, const PointD& b) {
        segments.push_back({kind, a, b, point, 0, {}, {}});
    };
    const auto shifted = [&](const PointD& from, const PointD& direction, double distance) {
        return PointD(from.x + direction.x * distance, from.y + direction.y * distance);
    };
    const bool tracks = modes & SNAP_TRACKING;
    if (tracks && candidate.type != SNAP_PERPENDICULAR) {
        add(SnapSegment::Horizontal, {view.minX, point.y}, {view.maxX, point.y});
        add(SnapSegment::Vertical, {point.x, view.minY}, {point.x, view.maxY});
    }
    const std::vector<PointD>& drawn = map.GetCurToolObject()->GetPoints();
    for (const SnapSegment& edge : candidate.segments) {
        if (edge.kind != SnapSegment::Edge || edge.a == edge.b)
            continue;
        PointD direction = edge.b - edge.a;
        direction.Normarize();
        const PointD normal(-direction.y, direction.x);
        if (tracks && candidate.type == SNAP_VERTEX)
            add(SnapSegment::Extension, point, shifted(point, direction, -length));
        if (tracks)
            add(SnapSegment::Perpendicular, shifted(point, normal, length), shifted(point, normal, -length));
        if (modes & SNAP_PARALLEL && candidate.type == SNAP_NEAREST && !drawn.empty())
            add(SnapSegment::Parallel, shifted(drawn.back(), direction, length),
                shifted(drawn.back(), direction, -length));
    }
}

// Candidates

std::optional<CSnapManager::Original> CSnapManager::originalOf(const SnapSegment& segment,
                                                               const PointD& own) const
{
    const CGeoLayer* layer = map.GetGeoLayerList()->GetLayerByID(segment.layerId);
    if (!layer || !layer->GetSpatialRef())
        return {}; // its coordinates are those of the map
    return Original{systemOf(*layer), own};
}

void CSnapManager::find(const std::vector<SnapSegment>& segments, const RectB& box)
{
    CSNSweepLineIntersector intersector([this](const PointD& trackingPoint, const SnapSegment& segment) {
        const auto source = tracked.find(trackingPoint);
        return source != tracked.end() &&
               std::any_of(source->second.segments.begin(), source->second.segments.end(),
                           [&](const SnapSegment& each) { return each.HasEnds(segment.a, segment.b); });
    });
    const PointD mouse = map.GetMousePlace();
    const std::vector<PointD>& drawn = map.GetCurToolObject()->GetPoints();
    for (const SnapSegment& segment : segments) {
        if (segment.kind == SnapSegment::Place || segment.a == segment.b) {
            if (modes & SNAP_VERTEX)
                addCandidate(SNAP_VERTEX, segment.a, segment, originalOf(segment, segment.ownA));
            continue;
        }
        intersector.Add(segment);
        if (segment.IsTracking()) {
            const PointD nearest = CGeoAlgorithm::closestPoint(mouse, segment.a, segment.b);
            if (box.ptInRect(nearest))
                addCandidate(SNAP_TRACKING, nearest, segment);
            continue;
        }
        if (modes & SNAP_VERTEX) {
            SnapSegment back = segment; // from the end that is caught
            std::swap(back.a, back.b);
            std::swap(back.ownA, back.ownB);
            for (const SnapSegment& from : {segment, back}) {
                if (box.ptInRect(from.a))
                    addCandidate(SNAP_VERTEX, from.a, from, originalOf(from, from.ownA));
            }
        }
        if (modes & SNAP_MIDPOINT)
            addOnEdge(SNAP_MIDPOINT, segment, along(segment.a, segment.b, 0.5), box);
        if (modes & SNAP_PERPENDICULAR && !drawn.empty()) {
            if (const auto foot = CGeoAlgorithm::getPerpendicular(drawn.back(), segment.a, segment.b))
                addOnEdge(SNAP_PERPENDICULAR, segment, *foot, box);
        }
        if (modes & (SNAP_NEAREST | SNAP_PARALLEL))
            addOnEdge(SNAP_NEAREST, segment, CGeoAlgorithm::closestPoint(mouse, segment.a, segment.b), box);
    }
    if (!(modes & SNAP_INTERSECTION))
        return;
    intersector.Compute([&](const PointD& point, const SnapSegment& one, const SnapSegment& other) {
        if (!box.ptInRect(point))
            return;
        const SnapSegment& edge = one.IsTracking() ? other : one;
        std::optional<Original> original;
        if (!edge.IsTracking())
            original = originalOf(edge, along(edge.ownA, edge.ownB, partOf(edge, point)));
        if (original && !one.IsTracking() && !other.IsTracking()) {
            const auto second = originalOf(other, other.ownA);
            // Straight edges of datasets are not quite straight on the map.
            const auto exact =
                CTopoAlgorithms::computeSegmentIntersection(one.ownA, one.ownB, other.ownA, other.ownB);
            if (second && second->system == original->system && exact)
                original->place = *exact;
        }
        addCandidate(SNAP_INTERSECTION, point, one, original);
        addCandidate(SNAP_INTERSECTION, point, other, original);
    });
}

/// A place on an edge of the map is one on the edge of its dataset.
void CSnapManager::addOnEdge(int type, const SnapSegment& edge, const PointD& place, const RectB& box)
{
    if (box.ptInRect(place))
        addCandidate(type, place, edge, originalOf(edge, along(edge.ownA, edge.ownB, partOf(edge, place))));
}

void CSnapManager::addCandidate(int type, const PointD& point, const SnapSegment& segment,
                                const std::optional<Original>& original)
{
    const auto [entry, isNew] = candidates.try_emplace(point, Candidate{type, point, {}, original});
    Candidate& candidate = entry->second;
    if (!isNew) {
        if (rank(type) < rank(candidate.type))
            return;
        if (rank(type) > rank(candidate.type)) {
            candidate.type = type;
            candidate.original = original;
            std::erase_if(candidate.segments, [](const SnapSegment& each) { return each.IsTracking(); });
        }
    }
    if (segment.kind == SnapSegment::Place || segment.a != segment.b)
        candidate.segments.push_back(segment);
}

#include "platform/topology/overlay_op.h"

#include "platform/topology/plane/guarded.h"
#include "platform/topology/plane/kept_geometry.h"
#include "platform/topology/plane/shape_index.h"

namespace {
Kept keptBy(COverlayOp::OpCode op)
{
    switch (op) {
    case COverlayOp::Intersection:
        return {.first = false, .second = false, .both = true};
    case COverlayOp::Union:
        return {.first = true, .second = true, .both = true};
    case COverlayOp::Difference:
        return {.first = true, .second = false, .both = false};
    case COverlayOp::SymmetricDifference:
        return {.first = true, .second = true, .both = false};
    }
    return {};
}

TopoResult overlay(const CGeometryGraph::Parts& first, const CGeometryGraph::Parts& second,
                   COverlayOp::OpCode op)
{
    if (op == COverlayOp::Intersection || op == COverlayOp::Union) {
        switch (ShapeIndex::position(first.getIndex(), second.getIndex())) {
        case ShapeIndex::Apart:
            return {.disposition = TopoResult::Disjoint};
        case ShapeIndex::FirstAroundSecond:
            return {.disposition = TopoResult::FirstContainsSecond};
        case ShapeIndex::SecondAroundFirst:
            return {.disposition = TopoResult::SecondContainsFirst};
        default:
            break;
        }
    }
    Drawing drawing;
    drawing.add(first, 0);
    drawing.add(second, 1);
    const std::optional<Arrangement> plane = Arrangement::make(drawing);
    return plane ? TopoResult{.geometry = keptGeometry(*plane, keptBy(op))} : notComputed();
}
} // namespace

TopoResult COverlayOp::getOpResult(OpCode op) const
{
    if (!first.getParts().isFinite || !second.getParts().isFinite)
        return notComputed();
    return guarded(notComputed(), [&] { return overlay(first.getParts(), second.getParts(), op); });
}

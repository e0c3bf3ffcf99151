/*
 * Overlays two shapes and keeps the pieces that an operation asks for. Intersection and union
 * first compare the indexes of both shapes; if these lie apart or one around the other, that
 * relation is the whole answer and nothing is drawn. Otherwise both go into one drawing as shapes
 * 0 and 1, and keptBy() says which pieces of the arrangement remain.
 */
#include "mapengine/topology/overlay_op.h"

#include "mapengine/topology/plane/kept_parts.h"
#include "mapengine/topology/plane/results.h"
#include "mapengine/topology/plane/shape_index.h"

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

TopoResult overlay(const CGeometryGraph::Content& first, const CGeometryGraph::Content& second,
                   COverlayOp::OpCode op)
{
    // The differences are always drawn, as a disposition alone would not give their result: a
    // second shape inside the first leaves a hole.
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
    drawing.add(first.getParts(), 0);
    drawing.add(second.getParts(), 1);
    return {.geometry = geometryOf(keptParts(Arrangement(drawing), keptBy(op)))};
}
} // namespace

TopoResult COverlayOp::getOpResult(OpCode op) const
{
    return resultOf([&] { return overlay(first.getContent(), second.getContent(), op); });
}

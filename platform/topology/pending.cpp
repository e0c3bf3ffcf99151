// The operations that are still being written: they answer that they cannot.

#include "platform/topology/buffer_op.h"
#include "platform/topology/merge.h"
#include "platform/topology/overlay_op.h"
#include "platform/topology/relate_op.h"

namespace {
TopoResult missing()
{
    return {.error = "not available yet"};
}
} // namespace

std::optional<bool> CRelateOp::getResult(int) const
{
    return std::nullopt;
}

std::optional<ClosestPoints> getGeomClosetPoints(const CGeometryGraph&, const CGeometryGraph&)
{
    return std::nullopt;
}

TopoResult COverlayOp::getOpResult(OpCode) const
{
    return missing();
}

TopoResult CBufferOp::Buffer(const CGeometryGraph&) const
{
    return missing();
}

void CHugeLineMerge::AddGeometry(const CGeometryGraph&) {}

TopoResult CHugeLineMerge::getResult()
{
    return missing();
}

void CHugePolygonMerge::AddGeometry(const CGeometryGraph&) {}

TopoResult CHugePolygonMerge::getResult() const
{
    return missing();
}

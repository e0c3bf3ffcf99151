#include <cstring>

#include "mapengine/topology/buffer_op.h"
#include "mapengine/topology/merge.h"
#include "mapengine/topology/overlay_op.h"
#include "mapengine/topology/relate_op.h"

namespace {
/// Reads parts of a shape: one byte for the kind, with the number of points in its upper half, then the
/// points, as small numbers or (kind 8 and above) as any numbers at all.
class Reader
{
public:
    Reader(const uint8_t* data, size_t size) : data(data), size(size) {}

    CGeometryGraph shape()
    {
        CGeometryGraph graph;
        while (size > 0) {
            const uint8_t head = take<uint8_t>();
            isWide = isWide || head & 8;
            CCoordSequence points;
            for (int i = 0; i <= head >> 4; ++i) {
                const double x = head & 8 ? take<double>() : take<int8_t>(),
                             y = head & 8 ? take<double>() : take<int8_t>();
                points.insert(x, y);
            }
            switch (head & 7) {
            case 0:
                return graph;
            case 1:
                graph.AddPoint(points.getStart());
                break;
            case 2:
                graph.AddLineString(points);
                break;
            case 3:
                graph.AddInteriorRing(points);
                break;
            default:
                graph.AddExteriorRing(points);
            }
        }
        return graph;
    }

    bool hasWideNumbers() const { return isWide; }

private:
    const uint8_t* data;
    size_t size;
    bool isWide = false;

    template <typename Value>
    Value take()
    {
        Value value{};
        const size_t count = std::min(size, sizeof value);
        std::memcpy(&value, data, count);
        data += count;
        size -= count;
        return value;
    }
};

void require(bool holds)
{
    if (!holds)
        __builtin_trap();
}
} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    Reader reader(data, size);
    const CGeometryGraph a = reader.shape(), b = reader.shape();
    const COverlayOp overlay(a, b);
    const TopoResult common = overlay.getOpResult(COverlayOp::Intersection),
                     onlyA = overlay.getOpResult(COverlayOp::Difference);
    overlay.getOpResult(COverlayOp::SymmetricDifference);

    // Either both can tell, or neither.
    const CRelateOp relation(a, b);
    const std::optional<bool> meet = relation.getResult(CRelateOp::Intersects),
                              contains = relation.getResult(CRelateOp::Contains);
    require(meet.has_value() == common.error.empty() && contains.has_value() == onlyA.error.empty());
    // With numbers so far apart that rounding the large ones moves them by more than the small ones, anything
    // goes.
    if (!reader.hasWideNumbers()) {
        require(*meet == (common.geometry || common.disposition > TopoResult::Disjoint));
        require(*contains == !onlyA.geometry);
    }
    relation.getResult(CRelateOp::Touches);
    getGeomClosetPoints(a, b);

    CHugePolygonMerge polygons;
    polygons.AddGeometry(a);
    polygons.AddGeometry(b);
    polygons.getResult();
    CHugeLineMerge lines;
    lines.AddGeometry(a);
    lines.getResult();
    CBufferOp{double(int8_t(size * 7)), 3}.Buffer(b);
    return 0;
}

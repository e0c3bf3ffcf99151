/*
 * Turns geometries into well-known binary and back. Writing recurses by the feature's class and
 * appends to one ByteWriter. Reading uses one WkbReader: readFeature takes a geometry's header,
 * sets byte order and point size from it, and leaves the rest to a function for that kind.
 * Collections come back to readFeature for their members, so these fields hold for the geometry
 * whose header was read last. Failures are kept in the ByteReader, which ends the loops at every
 * depth.
 */
#include "mapengine/map/core/wkb.h"

#include <cmath>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "support/base/bytes.h"

namespace {
const char littleEndian = 1;
const int deepestNesting = 32;

void writePoint(ByteWriter& writer, const PointD& point)
{
    writer.write(point.x);
    writer.write(point.y);
}

void writePoints(ByteWriter& writer, const CCoordSequence& points)
{
    writer.write(uint32_t(points.getSize()));
    for (const PointD& point : points)
        writePoint(writer, point);
}

void writeFeature(ByteWriter& writer, const CFeature& feature)
{
    writer.write(littleEndian);
    // The enumerator's number goes out as the type code and readFeature casts it back, so the
    // values of FeatureType are part of the stored format.
    writer.write(uint32_t(feature.GetType()));
    if (const auto* point = dynamic_cast<const CGeoPoint*>(&feature)) {
        writePoint(writer, point->GetPosition());
    } else if (const auto* line = dynamic_cast<const CGeoPolyLine*>(&feature)) {
        writePoints(writer, line->GetCoordPairs());
    } else if (const auto* polygon = dynamic_cast<const CGeoPolygon*>(&feature)) {
        // The exterior ring counts too: two holes give 3. A polygon without points still says 1,
        // followed by a ring of 0 points.
        writer.write(uint32_t(1 + polygon->GetInteriorRings().size()));
        writePoints(writer, polygon->GetExteriorRing());
        for (const CCoordSequence& hole : polygon->GetInteriorRings())
            writePoints(writer, hole);
    } else if (const auto* collection = dynamic_cast<const CGeoCollection*>(&feature)) {
        writer.write(uint32_t(collection->GetFeatureCount()));
        for (int i = 0; i < collection->GetFeatureCount(); ++i)
            writeFeature(writer, *collection->GetSubFeature(i));
    }
}

/// Reads one geometry after the other. A member is read by the same reader, because it ends where it says.
class WkbReader
{
public:
    explicit WkbReader(QByteArrayView wkb) : reader(wkb) {}

    std::unique_ptr<CFeature> readFeature(int depth = 0)
    {
        // Any byte other than 1 counts as big-endian. The mark is a single byte, so it can be read
        // before swapped is known.
        swapped = reader.read<char>() != littleEndian;
        auto type = readNumber<uint32_t>();
        // Heights and measures are passed over. The highest bit says that every point has a height; newer
        // writers say it with thousands: 1 for heights, 2 for measures, 3 for both.
        const uint32_t flag = type >> 31, thousands = (type & 0x7FFFFFFF) / 1000;
        // Bytes per point, worked out before the type is cut down to its kind: 1 gives 16, 1001
        // and 2001 give 24, 3001 gives 32, and 0x80000001 gives 24.
        pointSize = (2 + flag + (thousands + 1) / 2) * sizeof(double);
        type = (type & 0x7FFFFFFF) % 1000;
        // Reset for each geometry, so that a point with an infinite coordinate is dropped alone
        // and its neighbours in a collection stay.
        finite = true;
        if (!reader.ok() || thousands > 3 || depth > deepestNesting)
            return fail();

        switch (FeatureType(type)) {
        case FeatureType::Point: {
            const PointD point = readPoint();
            return whole() ? std::make_unique<CGeoPoint>(point) : nullptr;
        }
        case FeatureType::PolyLine: {
            CCoordSequence points = readPoints();
            return whole() ? std::make_unique<CGeoPolyLine>(std::move(points)) : nullptr;
        }
        case FeatureType::Polygon:
            return readPolygon();
        case FeatureType::MultiPoint:
            return readMembers(std::make_unique<CGeoMultiPoint>(), depth);
        case FeatureType::MultiPolyline:
            return readMembers(std::make_unique<CGeoMultiPolyline>(), depth);
        case FeatureType::MultiPolygon:
            return readMembers(std::make_unique<CGeoMultiPolygon>(), depth);
        case FeatureType::Collection:
            return readMembers(std::make_unique<CGeoCollection>(), depth);
        case FeatureType::None:
            break;
        }
        return fail();
    }

private:
    std::unique_ptr<CFeature> readPolygon()
    {
        const uint32_t rings = readCount(sizeof(uint32_t));
        // A stated 0 leaves the reader intact, so a collection goes on with its next member; a
        // failed count ends it.
        if (rings == 0)
            return nullptr;
        auto polygon = std::make_unique<CGeoPolygon>(readPoints());
        for (uint32_t i = 1; i < rings && reader.ok(); ++i)
            polygon->AddInteriorRing(readPoints());
        return whole() ? std::move(polygon) : nullptr;
    }

    std::unique_ptr<CFeature> readMembers(std::unique_ptr<CGeoCollection> collection, int depth)
    {
        // The smallest member has 9 bytes: byte order, type and a count of 0.
        const uint32_t count = readCount(sizeof(char) + 2 * sizeof(uint32_t));
        if (!reader.ok())
            return nullptr;
        // After a member that is cut off or of an unknown kind, nobody knows where the next one begins.
        for (uint32_t i = 0; i < count && reader.ok(); ++i) {
            if (auto member = readFeature(depth + 1))
                collection->AddFeature(std::move(member));
        }
        return collection;
    }

    CCoordSequence readPoints()
    {
        std::vector<PointD> points(readCount(pointSize));
        for (PointD& point : points)
            point = readPoint();
        return CCoordSequence(std::move(points));
    }

    PointD readPoint()
    {
        const double x = readNumber<double>(), y = readNumber<double>();
        reader.skip(pointSize - 2 * qsizetype(sizeof(double)));
        finite = finite && std::isfinite(x) && std::isfinite(y);
        return {x, y};
    }

    /// A number of elements that follow; 0, and a failure, when there is no room for so many.
    uint32_t readCount(qsizetype elementSize)
    {
        const auto count = readNumber<uint32_t>();
        // Checked before anyone allocates by it. With 40 bytes left and 16 per point, 2 passes and
        // 3 fails. Dividing avoids a product that could overflow.
        if (qsizetype(count) <= reader.remaining() / elementSize)
            return count;
        fail();
        return 0;
    }

    template <typename Number>
    Number readNumber()
    {
        Number number = reader.read<Number>();
        if (swapped)
            std::reverse(reinterpret_cast<char*>(&number), reinterpret_cast<char*>(&number + 1));
        return number;
    }

    bool whole() const { return reader.ok() && finite; }
    std::nullptr_t fail()
    {
        // whole() and the loops look only at the reader, so a failure has to be recorded there and
        // not just returned as null.
        reader.skip(-1);
        return nullptr;
    }

    ByteReader reader;
    qsizetype pointSize = 0;
    bool swapped = false;
    bool finite = true; ///< so far, the coordinates of this geometry
};
} // namespace

QByteArray ToWkb(const CFeature& feature)
{
    ByteWriter writer;
    writeFeature(writer, feature);
    return writer.bytes();
}

std::unique_ptr<CFeature> FromWkb(QByteArrayView wkb)
{
    return WkbReader(wkb).readFeature();
}

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    CGeoCollection feature;
    feature.AddFeature(std::make_unique<CGeoPolygon>());
    feature.AddFeature(std::make_unique<CGeoPolyLine>());
    if (feature.SetExternData(QByteArrayView(data, qsizetype(size)))) {
        // What was read is written and read alike.
        const QByteArray written = feature.GetExternData();
        if (!feature.SetExternData(written) || feature.GetExternData() != written)
            __builtin_trap();
    }
    return 0;
}

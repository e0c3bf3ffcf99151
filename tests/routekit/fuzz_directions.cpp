#include "routekit/route_decoder.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const QByteArray document(reinterpret_cast<const char*>(data), qsizetype(size));
    CCoordSequence route;
    DecodePolyline(FindPoints(document), route);
    DecodePolyline(document, route);
    return 0;
}

#include "mapengine/map/core/wkt.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const QString text = QString::fromUtf8(reinterpret_cast<const char*>(data), qsizetype(size));
    if (const auto feature = FromWkt(text)) {
        if (!FromWkt(ToWkt(*feature)))
            __builtin_trap();
    }
    return 0;
}

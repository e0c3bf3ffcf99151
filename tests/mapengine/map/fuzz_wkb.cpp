#include "mapengine/map/core/wkb.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    // What is read can be written, and then reads whole.
    if (const auto feature = FromWkb(QByteArrayView(data, qsizetype(size)))) {
        const QByteArray wkb = ToWkb(*feature);
        const auto again = FromWkb(wkb);
        if (!again || ToWkb(*again) != wkb)
            __builtin_trap();
    }
    return 0;
}

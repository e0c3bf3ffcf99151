// Frames of recorded tracks may hold anything.

#include "support/records/track_frame.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const QByteArrayView frame(data, qsizetype(size));
    ReadTrackPosition(frame);
    ReadTrackAlarm(frame);
    ReadTrackLocks(frame);
    return 0;
}

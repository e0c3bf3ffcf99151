/*
 * Feeds arbitrary bytes to the device list reader and, where they parse as XML, to the readers of
 * positions, alarms and upgrades.
 */
#include "netclient/services/device_list_reader.h"
#include "netclient/session/push_reader.h"

/// Documents as the platform pushes or answers them.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const QByteArray document(reinterpret_cast<const char*>(data), qsizetype(size));
    readDeviceList(document);
    if (const auto root = parseXml(document)) {
        readPositions(*root);
        readAlarm(*root);
        readUpgrade(*root);
    }
    return 0;
}

#pragma once

#include "netclient/session/session.h"
#include "support/records/device_node.h"

/// How a camera colours its picture: each value from 0 to 63.
struct VxPlat_SoleColorSet_t
{
    quint8 Chroma = 31; ///< hue
    quint8 Brightness = 28;
    quint8 contrast = 24;
    quint8 saturation = 31;

    bool operator==(const VxPlat_SoleColorSet_t&) const = default;
};
KESTRILO_EXPORT Answer<VxPlat_SoleColorSet_t> GetColorParam(LibInstance& instance,
                                                            const VideoRequest& camera);
KESTRILO_EXPORT KestriloResult SetColorParam(LibInstance& instance, const VideoRequest& camera,
                                             const VxPlat_SoleColorSet_t& colours);

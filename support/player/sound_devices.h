#pragma once

#include <functional>
#include <memory>
#include <span>

#include "support/base/seam.h"
#include "support/player/export.h"

/// A loudspeaker or microphone, in use as long as this lives.
class SoundDevice
{
public:
    virtual ~SoundDevice() = default;
};

/// Both give null on a machine without the device. Sound has one channel and 8,000 samples a second; the
/// function is called on a thread of the device's own.
extern VXPLAY_EXPORT Seam<std::unique_ptr<SoundDevice>(std::function<void(std::span<qint16> wanted)> fill)>
    openLoudspeaker;
extern VXPLAY_EXPORT
    Seam<std::unique_ptr<SoundDevice>(std::function<void(std::span<const qint16> heard)> take)>
        openMicrophone;

/// Lets the two use the machine's devices.
void provideSoundDevices();

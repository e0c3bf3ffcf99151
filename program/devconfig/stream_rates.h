#pragma once

#include <span>

#include "netclient/devcontrol/stream_param.h"

/// What a recorder's main streams can be.

/// Texts that stand behind their values, and behind those of other streams.
inline constexpr quint32 frameRateUnit = 2615, bitrateUnit = 2620;

/// In kbit/s; VxPlat_SoleMainStreamSet_t::MainBitrate is a position in it.
std::span<const int> mainBitrates();

/// Frames a second that a device offers.
struct FrameRates
{
    int first = 1;
    int last = 25;
};
FrameRates mainFrameRates(const MainStreamParam& device);

/// Positions of the bit rates that go with a resolution (its position in the page's list) and a frame rate;
/// empty, with the last below the first, when there are none.
struct BitrateRange
{
    int first = 0;
    int last = -1;
};
BitrateRange mainBitrateRange(const MainStreamParam& device, int resolution, int framesPerSecond);

#include "program/devconfig/stream_rates.h"

#include <array>

namespace {
/// All cameras of this type have one frame rate, the highest.
constexpr quint64 singleRateDevice = 0x5678000000010300;
constexpr BitrateRange singleRateRange{8, 13};

constexpr std::array bitrates{32,  48,  64,  80,  96,  128, 160,  192,  224,  256,  320,
                              384, 448, 512, 640, 768, 896, 1024, 1280, 1536, 1792, 2048};

/// For each resolution, from 1 frame a second up.
using Ranges = std::array<std::array<BitrateRange, 30>, 3>;
constexpr std::array<Ranges, 2> ranges{{
    {{
        {{{0, 6},   {2, 10},  {3, 13},  {5, 14},  {6, 16},  {6, 17},  {7, 18},  {8, 18},  {9, 19},
          {10, 20}, {10, 20}, {10, 21}, {11, 21}, {11, 21}, {11, 21}, {12, 21}, {13, 21}, {13, 21},
          {13, 21}, {14, 21}, {14, 21}, {14, 21}, {14, 21}, {14, 21}, {15, 21}}},
        {{{0, 0},  {0, 3},  {0, 5},  {0, 6},  {1, 8},  {1, 9},  {1, 10}, {2, 10}, {2, 11},
          {3, 12}, {3, 12}, {3, 13}, {4, 13}, {4, 14}, {5, 14}, {5, 14}, {5, 15}, {5, 15},
          {5, 15}, {6, 16}, {6, 16}, {6, 16}, {6, 16}, {6, 17}, {7, 17}}},
        {{{0, 0},  {0, 1},  {0, 2},  {1, 3},  {1, 4},  {1, 5},  {2, 6},  {2, 7},  {2, 7},
          {3, 7},  {3, 8},  {3, 9},  {3, 9},  {4, 9},  {4, 10}, {4, 10}, {5, 11}, {5, 12},
          {5, 12}, {6, 12}, {6, 13}, {6, 13}, {7, 14}, {7, 15}, {8, 15}}},
    }},
    {{
        {{{0, 6},   {2, 10},  {3, 13},  {5, 14},  {6, 16},  {6, 17},  {7, 18},  {7, 18},
          {8, 18},  {8, 18},  {9, 19},  {9, 19},  {10, 20}, {10, 20}, {10, 21}, {11, 21},
          {11, 21}, {11, 21}, {12, 21}, {12, 21}, {12, 21}, {13, 21}, {13, 21}, {13, 21},
          {14, 21}, {14, 21}, {14, 21}, {14, 21}, {14, 21}, {15, 21}}},
        {{{0, 0},  {0, 3},  {0, 5},  {0, 6},  {1, 8},  {1, 8},  {1, 9},  {1, 9},  {1, 10}, {2, 10},
          {2, 11}, {2, 11}, {2, 11}, {3, 12}, {3, 12}, {3, 12}, {3, 13}, {4, 13}, {4, 14}, {5, 14},
          {5, 14}, {5, 15}, {5, 15}, {5, 15}, {6, 16}, {6, 16}, {6, 16}, {6, 16}, {6, 17}, {7, 17}}},
        {{{0, 0},  {0, 1},  {0, 2},  {1, 3},  {1, 3},  {1, 4},  {1, 5},  {2, 5},  {2, 6},  {2, 7},
          {2, 7},  {3, 7},  {3, 8},  {3, 8},  {3, 9},  {3, 9},  {4, 9},  {4, 9},  {4, 10}, {4, 10},
          {5, 10}, {5, 11}, {5, 12}, {6, 12}, {6, 13}, {6, 13}, {7, 13}, {7, 14}, {7, 15}, {8, 15}}},
    }},
}};
} // namespace

std::span<const int> mainBitrates()
{
    return bitrates;
}

FrameRates mainFrameRates(const MainStreamParam& device)
{
    const int highest = device.VideoFormat == 1 ? 30 : 25;
    return {device.DeviceType == singleRateDevice ? highest : 1, highest};
}

BitrateRange mainBitrateRange(const MainStreamParam& device, int resolution, int framesPerSecond)
{
    if (device.VideoFormat < 0 || size_t(device.VideoFormat) >= ranges.size())
        return {};
    if (device.DeviceType == singleRateDevice)
        return singleRateRange;
    const Ranges& ofFormat = ranges[size_t(device.VideoFormat)];
    const bool isListed = resolution >= 0 && size_t(resolution) < ofFormat.size() && framesPerSecond >= 1 &&
                          framesPerSecond <= mainFrameRates(device).last;
    return isListed ? ofFormat[size_t(resolution)][size_t(framesPerSecond - 1)] : BitrateRange{};
}

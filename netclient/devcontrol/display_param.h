#pragma once

#include "netclient/devcontrol/parameter_values.h"

/// What a camera's picture says about itself.
struct VxPlat_SoleOsdSet_t
{
    int channel = 0;
    quint8 Position = 0; ///< of the name
    quint8 Preview = 0;  ///< the name is in the live picture
    QString ChnName;

    bool operator==(const VxPlat_SoleOsdSet_t&) const = default;
    static auto parts(auto& r) { return apart(r.Position, r.Preview, r.ChnName); }
};
struct OsdParam
{
    quint8 PreviewTimeSet = 0; ///< the time is in live pictures
    quint8 RecordTimeSet = 0;  ///< the time is in recordings
    std::vector<VxPlat_SoleOsdSet_t> channels;

    bool operator==(const OsdParam&) const = default;
    static auto parts(auto& r) { return apart(r.PreviewTimeSet, r.RecordTimeSet, r.channels); }
};
KESTRILO_EXPORT Answer<OsdParam> GetOsdParam(LibInstance& instance, const VideoRequest& device,
                                             const std::vector<int>& channels);
KESTRILO_EXPORT KestriloResult SetOsdParam(LibInstance& instance, const VideoRequest& device,
                                           const OsdParam& param);

/// A rectangle that hides a part of a picture, which counts as 704 by 576 whatever its size.
struct CoverArea
{
    int CoverSwitch = 0; ///< 1 in use; else all is 0
    int x = 0;
    int y = 0;
    int w = 0;
    int h = 0;

    bool operator==(const CoverArea&) const = default;
    /// Devices may switch on covers without a size, which hide nothing.
    bool isFree() const { return CoverSwitch == 0 || w <= 0 || h <= 0; }
    bool isSame(const CoverArea& other) const { return *this == other; }
};
struct VxPlat_SoleVideoCover_t
{
    int channel = 0;
    qint8 VideoCoverSwitch = 0; ///< 0 turns all covers of the camera off
    std::array<CoverArea, 4> areas{};

    bool operator==(const VxPlat_SoleVideoCover_t&) const = default;
    static auto parts(auto& r) { return apart(r.VideoCoverSwitch, r.areas); }
};
struct VideoCoverParam
{
    std::vector<VxPlat_SoleVideoCover_t> channels;

    bool operator==(const VideoCoverParam&) const = default;
    static auto parts(auto& r) { return apart(r.channels); }
};
KESTRILO_EXPORT Answer<VideoCoverParam> GetVideoCover(LibInstance& instance, const VideoRequest& device,
                                                      const std::vector<int>& channels);
KESTRILO_EXPORT KestriloResult SetVideoCover(LibInstance& instance, const VideoRequest& device,
                                             const VideoCoverParam& param);

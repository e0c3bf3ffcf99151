#pragma once

#include <memory>

#include "mapengine/projection/projection.h"

class ProjTransform;

/// Converts points from one coordinate system to another. Making one may take some milliseconds: keep it.
/// Only one thread at a time may use it.
class RAVELUN_EXPORT CCoordConvert
{
public:
    /// Null when both systems are the same, so that there is nothing to convert, and when there is no way
    /// from one to the other; failed tells which. The projections may go away afterwards.
    static std::unique_ptr<CCoordConvert> Create(const CProjection& source, const CProjection& target,
                                                 bool* failed = nullptr);
    ~CCoordConvert();

    /// False, and the point stays, where the target cannot show it.
    bool Convert(PointD& point) const;

private:
    CCoordConvert();

    // The steps from source to target; each is left out where it is not needed.
    std::unique_ptr<const CProjection> fromWebMap;
    bool fromTwd67 = false;
    std::unique_ptr<const ProjTransform> transform;
    bool toTwd67 = false;
    std::unique_ptr<const CProjection> toWebMap;
};

#pragma once

#include <memory>

#include <QString>

#include "mapengine/projection/export.h"
#include "support/geometry/rect.h"

/// A coordinate system, and how its coordinates relate to longitude and latitude in degrees.
/// It never changes, but only one thread at a time may convert points with it.
class RAVELUN_EXPORT CProjection
{
public:
    /// From a PROJ definition ("+proj=utm +zone=50 ..."). Null for an empty text and for one that PROJ
    /// rejects.
    static std::unique_ptr<CProjection> CreateProjection(const QString& definition);
    /// From an EPSG code, or one of the system's own: 900913 web Mercator, 910001 a local grid, 920001 Baidu,
    /// 920002 Mapbar. Null for an unknown code.
    static std::unique_ptr<CProjection> CreateProjection(int code);

    virtual ~CProjection() = default;
    CProjection(const CProjection&) = delete;
    CProjection& operator=(const CProjection&) = delete;

    /// From the system's coordinates to longitude and latitude on its own datum, and back. False, and the
    /// point stays, where the system cannot show it.
    virtual bool PJtoBL(PointD& point) const = 0;
    virtual bool BLtoPJ(PointD& point) const = 0;

    /// Equal texts mean equal systems. Gives the same system back when passed to CreateProjection.
    const QString& GetDefinition() const { return definition; }
    /// The widest extent that coordinates may have.
    const RectB& GetBound() const { return bound; }
    /// Whether the coordinates themselves are longitude and latitude.
    bool IsLatLong() const { return latLong; }
    /// The code it was made from, or else the first code with its definition; -1 when there is none.
    int GetEpsgCode() const { return code; }

protected:
    CProjection(const QString& definition, int code, const RectB& bound, bool latLong = false)
        : definition(definition), bound(bound), code(code), latLong(latLong)
    {
    }

private:
    QString definition;
    RectB bound;
    int code;
    bool latLong;
};

/// Of a system that may be missing: empty then.
inline QString DefinitionOf(const CProjection* system)
{
    return system ? system->GetDefinition() : QString();
}

#pragma once

#include <memory>

#include <proj.h>
#include <QString>

#include "support/geometry/point.h"

/// A transformation by PROJ between two coordinate systems; angles are degrees, longitude first.
/// Making one takes milliseconds, a point some 100 ns. One thread at a time may use it.
class ProjTransform
{
public:
    /// Between two systems, with the datum shift that their definitions state.
    static ProjTransform between(const QString& source, const QString& target);
    /// Between a system and longitude and latitude on its own datum.
    static ProjTransform fromLongitudeLatitude(const QString& target);
    /// The one spelling of a definition, so that equal systems have equal texts. Empty when PROJ rejects it.
    static QString normalDefinition(const QString& definition);

    /// False when PROJ rejects a definition or knows no way.
    explicit operator bool() const { return operation != nullptr; }

    /// In place. False, and the point stays, where the result is no place.
    bool forward(PointD& point) const { return transform(point, PJ_FWD); }
    bool inverse(PointD& point) const { return transform(point, PJ_INV); }

private:
    struct Free
    {
        void operator()(PJ_CONTEXT* context) const { proj_context_destroy(context); }
        void operator()(PJ* object) const { proj_destroy(object); }
    };
    using Context = std::unique_ptr<PJ_CONTEXT, Free>;
    using Object = std::unique_ptr<PJ, Free>;

    ProjTransform(Context context, const Object& source, const Object& target);
    static Context makeContext();
    static Object makeSystem(const Context& context, const QString& definition);
    bool transform(PointD& point, PJ_DIRECTION direction) const;

    Context context; ///< of its own, because a context belongs to one thread
    Object operation;
};

#include "mapengine/projection/proj_transform.h"

#include <cmath>

#include <QStringList>

using namespace Qt::StringLiterals;

ProjTransform::Context ProjTransform::makeContext()
{
    Context context(proj_context_create());
    proj_log_level(context.get(), PJ_LOG_NONE);            // callers learn of every failure by its result
    proj_context_set_enable_network(context.get(), false); // definitions of others may name addresses
    return context;
}

ProjTransform::Object ProjTransform::makeSystem(const Context& context, const QString& definition)
{
    return Object(proj_create(context.get(), (definition + " +type=crs"_L1).toUtf8().constData()));
}

ProjTransform::ProjTransform(Context newContext, const Object& source, const Object& target)
    : context(std::move(newContext))
{
    if (!source || !target)
        return;
    const Object found(
        proj_create_crs_to_crs_from_pj(context.get(), source.get(), target.get(), nullptr, nullptr));
    if (found)
        operation.reset(proj_normalize_for_visualization(context.get(), found.get()));
}

ProjTransform ProjTransform::between(const QString& source, const QString& target)
{
    Context context = makeContext();
    const Object from = makeSystem(context, source), to = makeSystem(context, target);
    return ProjTransform(std::move(context), from, to);
}

ProjTransform ProjTransform::fromLongitudeLatitude(const QString& target)
{
    Context context = makeContext();
    Object system = makeSystem(context, target);
    if (system && proj_get_type(system.get()) == PJ_TYPE_BOUND_CRS) // leave the shift to WGS 84 out
        system.reset(proj_get_source_crs(context.get(), system.get()));
    const Object geographic(system ? proj_crs_get_geodetic_crs(context.get(), system.get()) : nullptr);
    return ProjTransform(std::move(context), geographic, system);
}

bool ProjTransform::transform(PointD& point, PJ_DIRECTION direction) const
{
    const PJ_COORD result = proj_trans(operation.get(), direction, proj_coord(point.x, point.y, 0, 0));
    if (!std::isfinite(result.xy.x) || !std::isfinite(result.xy.y))
        return false;
    point = {result.xy.x, result.xy.y};
    return true;
}

QString ProjTransform::normalDefinition(const QString& definition)
{
    QStringList parts = definition.simplified().split(u' ');
    parts.removeAll("+type=crs"_L1);
    // Older texts repeat the shift that a named datum implies; PROJ would take it for another datum.
    if (parts.contains("+datum=WGS84"_L1) || parts.contains("+datum=NAD83"_L1)) {
        parts.removeAll("+towgs84=0,0,0"_L1);
        parts.removeAll("+towgs84=0,0,0,0,0,0,0"_L1);
    } else if (parts.contains("+datum=NAD27"_L1)) {
        parts.removeAll("+nadgrids=@conus,@alaska,@ntv2_0.gsb,@ntv1_can.dat"_L1);
    }

    static thread_local const Context context = makeContext(); // each new one opens the database
    const Object system = makeSystem(context, parts.join(u' '));
    if (!system)
        return {};
    QString text = QString::fromUtf8(proj_as_proj_string(context.get(), system.get(), PJ_PROJ_4, nullptr));
    text.remove(" +type=crs"_L1);

    // PROJ writes only a few datums by name; without it the others would lose their shift.
    const QStringList datum = parts.filter("+datum="_L1);
    if (!datum.isEmpty() && !text.contains("+datum="_L1) && !text.contains("+towgs84="_L1) &&
        !text.contains("+nadgrids="_L1) && !text.isEmpty())
        text += u' ' + datum.first();
    return text;
}

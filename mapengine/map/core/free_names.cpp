#include "mapengine/map/core/free_names.h"

#include <QStringList>

using namespace Qt::StringLiterals;

CGeoFeildList WithFreeNames(CGeoFeildList fields)
{
    static const QStringList taken = {u"gid"_s,    u"the_geom"_s, u"externdata"_s, u"zlevel"_s, // all of them
                                      u"g_minx"_s, u"g_miny"_s,   u"g_maxx"_s,     u"g_maxy"_s, // SQL Server
                                      u"xmin"_s,   u"xmax"_s,     u"cmin"_s,       u"cmax"_s,
                                      u"ctid"_s,   u"oid"_s,      u"tableoid"_s, // PostgreSQL
                                      u"rowid"_s,  u"_rowid_"_s};                // SQLite
    for (CFeildDef& field : fields) {
        if (!taken.contains(field.name, Qt::CaseInsensitive))
            continue;
        QString name;
        for (int n = 1; name.isEmpty() || GetFeildIndex(fields, name) >= 0; ++n)
            name = field.name + u'_' + QString::number(n);
        field.name = name;
    }
    return fields;
}

#include "mapengine/map/core/free_names.h"

#include <QStringList>

#include "support/base/text.h"

using namespace Qt::StringLiterals;

CGeoFeildList WithCutNames(CGeoFeildList fields, qsizetype longest, const NameCut& cut)
{
    CGeoFeildList named;
    for (CFeildDef& field : fields) {
        const QString whole = field.name;
        field.name = cut(whole, longest);
        for (int n = 1; GetFeildIndex(named, field.name) >= 0; ++n) {
            const QString number = QString::number(n);
            field.name = cut(whole, longest - number.size()) + number;
        }
        named.push_back(field);
    }
    return named;
}

CGeoFeildList WithMapInfoNames(CGeoFeildList fields)
{
    return WithCutNames(std::move(fields), 31, [](const QString& name, qsizetype bytes) {
        return fromGbk(toGbk(name, bytes).replace('?', '_')); // a letter that it lacks
    });
}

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

/*
 * Gives columns names that a new dataset can take: plain letters, a limited length, or none that a
 * database uses itself. Each function works on its own copy of the list and returns it; clashes
 * are found with GetFeildIndex, so names that differ just in case count as alike.
 */
#include "mapengine/map/core/free_names.h"

#include <algorithm>
#include <functional>

#include <QStringList>

#include "support/base/text.h"

using namespace Qt::StringLiterals;

static bool isPlain(QChar letter)
{
    // Half of a surrogate pair is no letter by itself, so both halves are let through.
    return letter.isLetterOrNumber() || letter == u'_' || letter.isSurrogate();
}

bool IsPlainName(const QString& name)
{
    return !name.isEmpty() && std::all_of(name.begin(), name.end(), isPlain);
}

/// With a number behind it as long as a column has that name.
static QString freeName(const CGeoFeildList& fields, const QString& wanted)
{
    QString name = wanted;
    for (int n = 1; GetFeildIndex(fields, name) >= 0; ++n)
        name = wanted + u'_' + QString::number(n);
    return name;
}

CGeoFeildList WithPlainNames(CGeoFeildList fields)
{
    for (CFeildDef& field : fields) {
        QString name = field.name;
        std::replace_if(name.begin(), name.end(), std::not_fn(isPlain), u'_');
        // Unchanged names must be left out: freeName would find the column itself and number it
        // needlessly.
        if (name != field.name)
            field.name = freeName(fields, name);
    }
    return fields;
}

CGeoFeildList WithCutNames(CGeoFeildList fields, qsizetype longest, const NameCut& cut)
{
    CGeoFeildList named;
    for (CFeildDef& field : fields) {
        const QString whole = field.name;
        field.name = cut(whole, longest);
        // The number takes its room from the name: with ten bytes, a second "population" becomes
        // "populatio1". Comparing with the finished names alone keeps a column from clashing with
        // itself.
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
        if (taken.contains(field.name, Qt::CaseInsensitive))
            field.name = freeName(fields, field.name);
    }
    return fields;
}

#include "mapengine/stores/sql/sql_dialect.h"

#include <array>
#include <utility>

using namespace Qt::StringLiterals;

static constexpr std::array names = {
    "GEOMETRY"_L1,   "POINT"_L1,           "LINESTRING"_L1,   "POLYGON"_L1,
    "MULTIPOINT"_L1, "MULTILINESTRING"_L1, "MULTIPOLYGON"_L1, "GEOMETRYCOLLECTION"_L1};

QString Quoted(const QString& name)
{
    return u'"' + QString(name).replace(u'"', u"\"\""_s) + u'"';
}

QString Literal(const QString& text)
{
    return u'\'' + QString(text).replace(u'\'', u"''"_s) + u'\'';
}

int IdOf(const QVariant& value)
{
    bool isWhole = false;
    const qint64 id = value.toLongLong(&isWhole);
    return isWhole && std::in_range<int>(id) ? int(id) : -1;
}

bool HoldsIds(const QVariant& least, const QVariant& greatest)
{
    return !least.isValid() ||
           (std::in_range<int>(least.toLongLong()) && std::in_range<int>(greatest.toLongLong()));
}

bool HasEnd(const CFeildDef& field)
{
    constexpr int endless = 1024;
    return field.declaredLength > 0 && field.declaredLength < endless;
}

QString GeometryName(FeatureType type)
{
    return names[size_t(type)];
}

FeatureType GeometryType(const QString& name)
{
    for (size_t i = 1; i < names.size(); ++i) {
        if (name.compare(names[i], Qt::CaseInsensitive) == 0)
            return FeatureType(i);
    }
    return FeatureType::None;
}

void SqlDialect::SetSystem(ISqlConnection&, const SqlTable&, const QString&) const
{
    throw StoreError{u"the coordinate system of this dataset is fixed"_s};
}

void SqlDialect::BuildFullTextIndex(ISqlConnection&, const SqlTable&, const QString&) const
{
    throw StoreError{u"not supported by this kind of dataset"_s};
}

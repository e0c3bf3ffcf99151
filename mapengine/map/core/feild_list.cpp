/*
 * Looks up the names and lengths of column types in a table, finds columns by name and shortens
 * names for shapefiles.
 */
#include "mapengine/map/core/feild_list.h"

#include <iterator>

#include "mapengine/map/core/free_names.h"

using namespace Qt::StringLiterals;

namespace {
struct TypeTraits
{
    QLatin1StringView name;
    int length; ///< -1: as declared
};
// The type is the index, so the rows must keep the order of FeildType: Double is 7 and finds
// "double" with 8 bytes.
const TypeTraits traits[] = {{"char"_L1, -1},    {"bool"_L1, 1},   {"tinyint"_L1, 1}, {"smallint"_L1, 2},
                             {"integer"_L1, 4},  {"bigint"_L1, 8}, {"float"_L1, 4},   {"double"_L1, 8},
                             {"datetime"_L1, 4}, {"blob"_L1, -1}};
} // namespace

QString CFeildDef::GetTypeName() const
{
    return traits[size_t(type)].name;
}

int CFeildDef::GetLength() const
{
    const int length = traits[size_t(type)].length;
    return length < 0 ? declaredLength : length;
}

CGeoFeildList WithShortNames(CGeoFeildList fields)
{
    return WithCutNames(std::move(fields), 10, [](QString name, qsizetype bytes) {
        // Counts UTF-8 bytes, not letters: four letters of three bytes become three, with 9 bytes.
        // Surrogate pairs go whole, so no half remains.
        while (name.toUtf8().size() > bytes)
            name.chop(name.back().isLowSurrogate() ? 2 : 1);
        return name;
    });
}

int GetFeildIndex(const CGeoFeildList& fields, QStringView name)
{
    const auto found = std::find_if(fields.begin(), fields.end(), [name](const CFeildDef& field) {
        return name.compare(field.name, Qt::CaseInsensitive) == 0;
    });
    return found == fields.end() ? -1 : int(found - fields.begin());
}

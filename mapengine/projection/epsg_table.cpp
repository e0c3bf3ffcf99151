/*
 * Finds definitions by code and codes by definition in one constant table. The search by code is
 * binary and needs the ascending order; the other compares whole texts from the start.
 */
#include "mapengine/projection/epsg_table.h"

#include <algorithm>
#include <iterator>

using namespace Qt::StringLiterals;

namespace {
struct Entry
{
    int code;
    QLatin1StringView definition;
};

constexpr Entry table[] = {
#include "epsg_table.inc" // {code, definition}, by ascending code
};
} // namespace

QLatin1StringView epsgDefinition(int code)
{
    const auto entry = std::ranges::lower_bound(table, code, {}, &Entry::code);
    // For an absent code lower_bound stops at the next greater one, hence the comparison.
    return entry != std::end(table) && entry->code == code ? entry->definition : QLatin1StringView();
}

int epsgCode(const QString& definition)
{
    const auto entry = std::ranges::find(table, definition, &Entry::definition);
    return entry != std::end(table) ? entry->code : -1;
}

#include "mapengine/stores/sql/past_rows.h"

#include "mapengine/map/core/wkb.h"
#include "mapengine/stores/engine/field_value.h"

using namespace Qt::StringLiterals;

/// Whether a value that was read would be stored as what it was.
static bool comesBack(const QVariant& value, const QVariant& whole, const CFeildDef& field)
{
    try {
        const QVariant stored = FitValue(value, field);
        return stored.typeId() == whole.typeId() && stored == whole;
    } catch (const StoreError&) {
        return false;
    }
}

std::vector<std::pair<int, PastRows::Row>> PastRows::Read(ISqlConnection& connection, const SqlTable& table,
                                                          const QString& condition)
{
    const auto orNull = [](const QString& text) { return text.isEmpty() ? u"NULL"_s : text; };
    QStringList columns = {Quoted(table.gid), orNull(table.ownSystem), orNull(table.heights)};
    std::vector<const CFeildDef*> fields;
    for (size_t i = 0; i < table.fields.size(); ++i) {
        const auto whole = table.whole.find(table.fields[i].name);
        if (whole == table.whole.end())
            continue;
        columns << table.select[i] << whole->second;
        fields.push_back(&table.fields[i]);
    }
    const auto found =
        connection.Query(u"SELECT "_s + columns.join(u',') + u" FROM "_s + Quoted(table.name) + condition);
    std::vector<std::pair<int, Row>> rows;
    while (found->Next()) {
        Row row;
        int place = 1;
        if (const QVariant srid = found->GetValue(place); srid.isValid())
            row.srid = srid.toInt();
        if (const QVariant shape = found->GetValue(++place); shape.isValid()) {
            const auto flat = FromWkb(shape.toByteArray());
            row.columns[table.geometry] = {flat ? ToWkb(*flat) : QVariant(), shape};
        }
        for (const CFeildDef* field : fields) {
            const QVariant value = found->GetValue(++place), whole = found->GetValue(++place);
            if (!comesBack(value, whole, *field))
                row.columns[field->name] = {value, whole};
        }
        rows.emplace_back(IdOf(found->GetValue(0)), std::move(row));
    }
    return rows;
}

void PastRows::Keep(int id, Row row)
{
    if (row.columns.empty() && !row.srid)
        return;
    row.columns.merge(rows[id].columns);
    rows[id] = std::move(row);
}

std::optional<QVariant> PastRows::Find(int id, const QString& column, const QVariant& value) const
{
    const auto row = rows.find(id);
    if (row == rows.end())
        return {};
    const auto& columns = row->second.columns;
    const auto held = columns.find(column);
    return held != columns.end() && held->second.known == value ? std::optional(held->second.whole)
                                                                : std::nullopt;
}

std::optional<int> PastRows::FindSrid(int id) const
{
    const auto row = rows.find(id);
    return row == rows.end() ? std::nullopt : row->second.srid;
}

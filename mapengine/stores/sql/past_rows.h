#pragma once

#include <map>

#include "mapengine/stores/sql/sql_dialect.h"

/// Rows of other programs may hold more than a feature and its values: heights, fractions of seconds, texts
/// in columns of numbers, coordinate systems of their own. This remembers it when they change or go, so that
/// it comes back when that is undone.
class PastRows
{
public:
    struct Column
    {
        QVariant known; ///< to the feature, or as its value
        QVariant whole; ///< as it is stored
    };
    struct Row
    {
        std::map<QString, Column> columns; ///< those of which features know only a part
        std::optional<int> srid;           ///< where each row may have its own
    };

    /// Those that a condition finds, with their ids.
    static std::vector<std::pair<int, Row>> Read(ISqlConnection& connection, const SqlTable& table,
                                                 const QString& condition);
    void Keep(int id, Row row);
    /// All that a column held, if a value is what was known of it.
    std::optional<QVariant> Find(int id, const QString& column, const QVariant& value) const;
    /// The coordinate system that a row had, where each may have its own.
    std::optional<int> FindSrid(int id) const;

private:
    std::map<int, Row> rows;
};

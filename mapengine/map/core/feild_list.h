#pragma once

#include <vector>

#include <QString>
#include <QVariant>

#include "mapengine/map/export.h"

enum class FeildType
{
    Char,
    Bool,
    TinyInt,
    SmallInt,
    Integer,
    BigInt,
    Float,
    Double,
    DateTime,
    Blob
};

/// One column of a dataset's attributes.
struct MAP_EXPORT CFeildDef
{
    QString name;
    FeildType type = FeildType::Char;
    int declaredLength = 0; ///< counts for Char and Blob
    bool nullable = true;
    int index = 0; ///< 0: none; what other kinds there are is the store's affair

    QString GetTypeName() const;
    /// In bytes.
    int GetLength() const;
    bool IsNumric() const { return type >= FeildType::Bool && type <= FeildType::Double; }
};

/// The columns of a dataset or of a query's result, in order.
using CGeoFeildList = std::vector<CFeildDef>;
/// Position of a column by name, in any case; -1 when there is none.
MAP_EXPORT int GetFeildIndex(const CGeoFeildList& fields, QStringView name);

/// The columns as shapefiles name them: with ten bytes at most.
MAP_EXPORT CGeoFeildList WithShortNames(CGeoFeildList fields);

/// A value to write into a column.
struct FieldAttrib
{
    QString name;
    FeildType type = FeildType::Char;
    /// Text (a DateTime's as "2026-03-01 08:00:00"), qint64, double or bytes; not valid for none.
    QVariant value;
};

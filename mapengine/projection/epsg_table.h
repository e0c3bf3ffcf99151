#pragma once

#include <QString>

// The EPSG codes that maps, documents and databases may name. Generated from PROJ's database at build time.

/// The definition of a code, in its normal form; null for an unknown code.
QLatin1StringView epsgDefinition(int code);
/// The first code with a definition in its normal form, -1 when there is none.
int epsgCode(const QString& definition);

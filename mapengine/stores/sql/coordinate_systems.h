#pragma once

#include "mapengine/stores/sql/sql_connection.h"

// The table spatial_ref_sys, in which databases keep coordinate systems by number.

/// The definition of a system; empty when there is none of that number.
QString SystemOfSrid(ISqlConnection& database, int srid);
/// The number of a system, under which it is put into the table when it isn't there; none for an empty
/// definition.
std::optional<int> SridOfSystem(ISqlConnection& database, const QString& definition);

#pragma once

struct sqlite3;

/// Gives a connection SpatiaLite's functions, until it is closed. Views, triggers and columns of a file call
/// whatever their connection has, so it is left with what keeps a dataset's tables, and with plain ones:
/// nothing runs statements, fetches, reads other files or stops the program. No other file can be attached.
/// False when others may be left: a statement is running, or the memory is full.
bool AddSpatialFunctions(sqlite3* database, bool isGeoPackage = false);

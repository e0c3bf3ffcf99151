#pragma once

#include "mapengine/map/documents/stored_map.h"

// A workspace is a binary file with all layers of a map but those of tiles: where their data lies, and their
// settings (see layer_settings.h).

/// Nothing when it isn't one. Of a damaged one, what comes before the damage: the log tells.
MAP_EXPORT std::optional<StoredMap> ReadWorkspace(QByteArrayView file, const QString& path, CGeoMap& map);
/// To be stored at a path. Passwords of databases are left out (see KeepPasswords).
QByteArray WriteWorkspace(CGeoMap& map, const QString& path);

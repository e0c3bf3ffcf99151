#pragma once

#include "mapengine/map/documents/stored_map.h"

// A map document is XML that people can read and write: what a workspace holds, and also tile layers, levels
// and the view. Its elements are found in any case.

/// Nothing, and error says why, when it is no XML.
std::optional<StoredMap> ReadMapDocument(const QByteArray& file, const QString& path, CGeoMap& map,
                                         QString& error);
/// To be stored at a path. Layers that aren't in the arrangement, and the decoration layer, are left out.
/// Passwords of databases are left out (see KeepPasswords).
QByteArray WriteMapDocument(const CGeoMap& map, const std::vector<ArrangedLayer>& arrangement,
                            const QString& path);

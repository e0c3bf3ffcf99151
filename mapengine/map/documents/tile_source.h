#pragma once

#include "mapengine/map/documents/document_elements.h"
#include "mapengine/map/tiles/tile_provider.h"

// Where the tiles of a layer come from, as documents say it. Other programs know fewer services, and one
// style of each: what they don't is in elements of our own.

/// Null when the element names none; nothing when it is one that there isn't.
std::optional<std::unique_ptr<CTileProvider>> ReadTileSource(const XmlElement& layer);
void WriteTileSource(const CTileProvider& tiles, XmlElement& layer);

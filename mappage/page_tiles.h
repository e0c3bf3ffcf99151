#pragma once

#include "mappage/map_source.h"

class CGeoMap;
class CGeoTileLayer;

/// The layers of a map that show a source of tiles: the map itself, and names over it.
class PageTiles
{
public:
    explicit PageTiles(CGeoMap& map);

    /// The map takes the coordinate system and the scales of the source. Show it a place afterwards.
    void Show(MapSource source);
    /// Nothing has been shown yet.
    bool IsEmpty() const;
    CGeoTileLayer& GetMapLayer() { return *tiles; }

private:
    CGeoMap& map;
    CGeoTileLayer* tiles;
    CGeoTileLayer* names;
};

#pragma once

#include <functional>

#include "mapengine/map/core/geo_map.h"
#include "mappage/name_plate.h"
#include "support/records/map_objects.h"

/// Draws its parts one by one, so that the window never waits for all of them.
class OverlayPass : public ILayerPass
{
public:
    explicit OverlayPass(std::vector<std::function<void()>> parts) : parts(std::move(parts)) {}
    void Begin() override { next = 0; }
    bool Step() override;

private:
    std::vector<std::function<void()>> parts;
    size_t next = 0;
};

/// The plates with lengths at the points of route lines. They are made in small numbers beside the drawing of
/// the lines, and kept, since the map is painted whenever a vehicle moves.
class LengthPlates
{
public:
    /// Begins anew; what is shown stays until Show.
    void Begin();
    /// Of some points of a line, as far as they can be seen.
    void Add(const CGeoMap& map, const GIS_PRELINE& line, size_t first, size_t end);
    void Show() { shown = coming; }
    void Paint(const CGeoMap& map, QPainter& painter) const;

private:
    struct Mark
    {
        PointD place; ///< in map coordinates
        NamePlate plate;
    };

    std::vector<Mark> shown;
    std::vector<Mark> coming;
    std::map<QString, NamePlate> plates;
    double zoom = 0; ///< at which they are drawn
};

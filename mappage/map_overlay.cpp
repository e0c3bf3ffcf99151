/*
 * Splits drawing into steps and keeps the length plates in two lists. Add fills the coming list
 * piece by piece while Paint still draws the shown one, until Show copies it over. Finished plates
 * are kept by their text, so equal lengths are drawn only once.
 */
#include "mappage/map_overlay.h"

#include <QPainter>

#include "mappage/object_drawing.h"

bool OverlayPass::Step()
{
    if (next < parts.size())
        parts[next++]();
    return next < parts.size();
}

void LengthPlates::Begin()
{
    constexpr size_t most = 10'000;
    // Plates fit one zoom only. The exchange stands first so that the new zoom is stored in any
    // case.
    if (std::exchange(zoom, ScreenZoom()) != ScreenZoom() || plates.size() > most)
        plates.clear();
    coming.clear();
}

void LengthPlates::Add(const CGeoMap& map, const GIS_PRELINE& line, size_t first, size_t end)
{
    constexpr int reach = 200; // pixels around the window, for the first moments of a drag
    const QRectF near = QRectF(map.GetClientBound()).adjusted(-reach, -reach, reach, reach);
    for (size_t i = first; i < std::min(end, line.points.size()); ++i) {
        const PointD place = map.BLtoPJ({line.points[i].lng, line.points[i].lat});
        if (!near.contains(map.PJtoDev(place)))
            continue;
        const QString text = LengthText(line, i);
        const auto [plate, isNew] = plates.try_emplace(text);
        if (isNew)
            plate->second = NamePlate(text, NamePlate::offLine);
        coming.push_back({place, plate->second});
    }
}

void LengthPlates::Paint(const CGeoMap& map, QPainter& painter) const
{
    const QRectF seen = painter.clipBoundingRect();
    for (const auto& [place, plate] : shown) {
        // Places are in map coordinates, so the plates follow the map between two passes.
        const QRect box(map.PJtoDev(place).toPoint() + plate.corner, plate.image.size());
        if (seen.intersects(box))
            painter.drawImage(box.topLeft(), plate.image);
    }
}

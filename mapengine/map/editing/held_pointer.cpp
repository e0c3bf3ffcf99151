#include "mapengine/map/editing/held_pointer.h"

#include <cmath>

#include "mapengine/map/core/geo_map.h"

void HeldPointer::Hold(const void* newHolder, const QPoint& newPixel, int newReach, int newClearance)
{
    const double zoom = CRenderManager::m_RenderContex.Zoom();
    holder = newHolder;
    pixel = newPixel;
    reach = int(newReach * zoom);
    clearance = int(newClearance * zoom);
    count = 0;
    movable = map.MovePointer(pixel);
}

HeldPointer::Grip HeldPointer::Resist(const QPoint& mouse)
{
    const QPoint offset = mouse - pixel;
    const int distance = std::max(std::abs(offset.x()), std::abs(offset.y()));
    // On a screen of high resolution the pointer reaches only some of the map's pixels.
    if (distance < std::ceil(CRenderManager::m_RenderContex.Zoom()))
        return Held;
    if (!movable && distance < clearance)
        return Held;
    if (movable && distance <= reach && count <= 10) {
        ++count;
        map.MovePointer(pixel);
        return Held;
    }
    holder = nullptr;
    if (!movable || distance >= clearance)
        return Free;
    const bool sideways = std::abs(offset.x()) >= std::abs(offset.y());
    const int away = (sideways ? offset.x() : offset.y()) > 0 ? clearance : -clearance;
    map.MovePointer(pixel + (sideways ? QPoint(away, 0) : QPoint(0, away)));
    return Thrown;
}

void HeldPointer::LetGo(const void* formerHolder)
{
    if (holder == formerHolder)
        holder = nullptr;
}

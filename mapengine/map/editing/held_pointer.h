#pragma once

#include <QPoint>

#include "mapengine/map/export.h"

class CGeoMap;

/// Keeps the mouse pointer on a place that something on the map has caught: small movements bring it back, a
/// larger one sets it free. Each map has one, so that those who catch places don't pull against each other.
class MAP_EXPORT HeldPointer
{
public:
    explicit HeldPointer(CGeoMap& map) : map(map) {}

    /// Puts the pointer on a pixel of the map, and takes it from who held it before. In pixels at 96 DPI:
    /// movements up to the reach bring it back, eleven of them at most; after that it is thrown as far as the
    /// clearance, so that it isn't caught again at once. Where programs cannot move the pointer, it counts as
    /// held until it is so far away.
    void Hold(const void* newHolder, const QPoint& newPixel, int newReach, int newClearance);
    bool IsHeldBy(const void* anyone) const { return holder == anyone; }
    bool IsFree() const { return !holder; }

    enum Grip
    {
        Held,
        Thrown, ///< free, and about to move again
        Free
    };
    /// The mouse has moved to a pixel of the map.
    Grip Resist(const QPoint& mouse);
    /// Without effect when somebody else holds it.
    void LetGo(const void* formerHolder);

private:
    CGeoMap& map;
    const void* holder = nullptr;
    QPoint pixel;
    int reach = 0;
    int clearance = 0;
    int count = 0; ///< of movements that were taken back
    bool movable = true;
};

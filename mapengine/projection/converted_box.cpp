#include "mapengine/projection/converted_box.h"

RectB ConvertBox(const RectB& box, const CProjection* system, const std::function<bool(PointD&)>& convert,
                 bool* whole)
{
    constexpr int steps = 20; // along an edge, and around a pole
    RectB converted;
    bool refused = false;
    const auto add = [&](PointD point) {
        if (convert(point))
            converted.UionPoint(point);
        else
            refused = true;
    };
    for (int i = 0; box.valid && i <= steps; ++i) {
        // Corners stay as they are to the last bit.
        const double x = i == steps ? box.maxX : box.minX + box.Width() * i / steps,
                     y = i == steps ? box.maxY : box.minY + box.Height() * i / steps;
        add({x, box.minY});
        add({x, box.maxY});
        add({box.minX, y});
        add({box.maxX, y});
    }
    // At a pole all longitudes meet, though no edge may be near it.
    const auto holds = [&](PointD& place) { return system->BLtoPJ(place) && box.ptInRect(place); };
    for (const double pole : {-90.0, 90.0}) {
        constexpr double near = 1e-7; // degrees, a centimetre
        PointD middle(0, pole);
        if (!system || !box.valid || !holds(middle))
            continue;
        add(middle);
        for (int i = 0; i <= steps; ++i) {
            PointD around((180 - near) * (2.0 * i / steps - 1), pole * (1 - near / 90));
            if (holds(around))
                add(around);
        }
    }
    if (whole)
        *whole = !refused;
    return converted;
}

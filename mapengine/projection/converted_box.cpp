#include "mapengine/projection/converted_box.h"

RectB ConvertBox(const RectB& box, const std::function<bool(PointD&)>& convert, bool* whole)
{
    constexpr int steps = 20; // along an edge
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
    if (whole)
        *whole = !refused;
    return converted;
}

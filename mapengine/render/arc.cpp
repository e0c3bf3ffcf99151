#include "mapengine/render/arc.h"

#include <algorithm>
#include <cmath>

void appendArc(QPolygonF& line, const QPointF& start, const QPointF& end, double bulge)
{
    const QPointF chord = end - start;
    const double angle = 4 * std::atan(bulge);
    if (std::abs(angle) > 1e-6 && !chord.isNull()) {
        const double height = 1 / (2 * std::tan(angle / 2)); // of the centre over the chord, in chords
        const QPointF center = (start + end) / 2 + QPointF(-chord.y(), chord.x()) * height;
        const QPointF radius = start - center;
        // Steps that leave no more than a twentieth of a pixel between the arc and its chords.
        const double step = 2 * std::acos(std::max(0.0, 1 - 0.05 / std::hypot(radius.x(), radius.y())));
        const int steps = std::clamp(int(std::abs(angle) / std::max(step, 1e-3)) + 1, 4, 256);
        for (int i = 1; i < steps; ++i) {
            const double c = std::cos(angle * i / steps), s = std::sin(angle * i / steps);
            line << center + QPointF(radius.x() * c - radius.y() * s, radius.x() * s + radius.y() * c);
        }
    }
    line << end;
}

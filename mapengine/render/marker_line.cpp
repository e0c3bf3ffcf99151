/*
 * Lays a pattern of steps along a polyline so that it bends with the line. stepsOf turns the
 * commands into pixel moves once; layMarkers then walks the segments with a pen whose x runs along
 * the current segment and whose y lies to its right. Line pieces gather until a shape is placed or
 * the walk ends, and then go to drawLines.
 */
#include "mapengine/render/marker_line.h"

#include <algorithm>
#include <cmath>

#include "mapengine/render/arc.h"
#include "mapengine/render/render_manager.h"

namespace {

constexpr double shortestPattern = 0.25; ///< pixels; anything shorter is laid once
constexpr int maxSteps = 1000000;        ///< along one line

/// A command in pixels along the line and to its right.
struct Step
{
    QPointF move;
    bool drawn = false;
    const CShape::Placement* shape = nullptr;
};

std::vector<Step> stepsOf(const std::vector<CShape::Command>& commands)
{
    const RenderContex& context = CRenderManager::m_RenderContex;
    const auto pixels = [&](const auto& c) { return QPointF(context.PixelsX(c.dx), -context.PixelsY(c.dy)); };
    std::vector<Step> steps;
    const ForEachKind add{
        [&](const CShape::Move& c) { steps.push_back({pixels(c)}); },
        [&](const CShape::Line& c) {
            steps.push_back({pixels(c), true});
        },
        [&](const CShape::Arc& c) {
            // In short lines, which bend with the line they are laid on.
            QPolygonF arc;
            appendArc(arc, {}, pixels(c), -c.bulge);
            QPointF last;
            for (const QPointF& point : arc) {
                steps.push_back({point - last, true});
                last = point;
            }
        },
        [&](const CShape::Segment& c) { steps.push_back({pixels(c)}); },
        [&](const CShape::Placement& c) {
            // Points into the commands of the part, so the steps must not outlive it.
            steps.push_back({{}, false, &c});
        },
        [](const auto&) {},
    };
    for (const CShape::Command& command : commands)
        std::visit(add, command);
    return steps;
}

} // namespace

void layMarkers(std::span<const QPointF> points, const CGeoLineType::Part& part,
                const std::function<void(const std::vector<QPolygonF>& lines)>& drawLines,
                const std::function<void(const CShape::Placement& shape, const QPointF& at,
                                         const QPointF& direction)>& placeShape)
{
    const std::vector<Step> steps = stepsOf(part.commands);
    if (steps.empty())
        return;
    double patternLength = 0;
    for (const Step& step : steps)
        patternLength += step.move.x();
    // The minimum makes sure that each round of the pattern moves on; without it, one of length 0
    // would stay on the spot until maxSteps.
    const bool repeated = part.direction == CGeoLineType::Part::Repeated && patternLength >= shortestPattern;

    std::vector<QPolygonF> lines;
    bool drawing = false;
    const auto lineTo = [&](const QPointF& start, const QPointF& end) {
        if (!std::exchange(drawing, true))
            lines.push_back({start});
        lines.back() << end;
    };

    QPointF pen; // where the current step begins: along the segment and to its right
    size_t next = 0;
    int taken = 0;
    bool done = false;
    for (size_t i = 1; i < points.size() && !done; ++i) {
        // From the end, the points are taken in reverse, so right is seen walking back.
        const bool backwards = part.direction == CGeoLineType::Part::OnceFromEnd;
        const QPointF& from = backwards ? points[points.size() - i] : points[i - 1];
        const QPointF& to = backwards ? points[points.size() - i - 1] : points[i];
        const double length = std::hypot(to.x() - from.x(), to.y() - from.y());
        if (!(length > 0))
            continue;
        const QPointF direction = (to - from) / length;
        const auto onMap = [&](const QPointF& place) {
            return from + place.x() * direction + place.y() * QPointF(-direction.y(), direction.x());
        };
        // A step that ends exactly on the segment's end is left to the next one.
        while (!done && pen.x() + steps[next].move.x() < length) {
            const Step& step = steps[next];
            if (step.shape) {
                // The lines so far go out first to keep their order with the shape; the bundle may
                // be empty.
                drawLines(std::exchange(lines, {}));
                drawing = false;
                placeShape(*step.shape, onMap(pen), direction);
            } else if (step.drawn) {
                lineTo(onMap(pen), onMap(pen + step.move));
            } else {
                drawing = false;
            }
            pen += step.move;
            if (++next == steps.size()) {
                next = 0;
                done = !repeated;
            }
            done = done || ++taken == maxSteps;
        }
        // The step is drawn as far as the corner and finished on the next segment: with the pen at
        // 8, a move of 5 and a length of 10, it stops at 10, the pen becomes -2 and the step ends
        // at 3.
        if (!done && steps[next].drawn && steps[next].move.x() > 0) { // goes on around the corner
            const QPointF& move = steps[next].move;
            lineTo(onMap(pen), onMap({length, pen.y() + move.y() * (length - pen.x()) / move.x()}));
        }
        pen.rx() -= length;
    }
    // Also called when nothing is left to draw, then with an empty bundle.
    drawLines(lines);
}

#include "mapengine/map/core/clip.h"

#include <cmath>

namespace {
/// The stretch of a segment that lies in a box, as parts of its length.
struct Stretch
{
    double from = 0;
    double to = 1;

    Stretch(const QPointF& start, const QPointF& step, const QRectF& box)
    {
        narrow(-step.x(), start.x() - box.left());
        narrow(step.x(), box.right() - start.x());
        narrow(-step.y(), start.y() - box.top());
        narrow(step.y(), box.bottom() - start.y());
    }
    bool isEmpty() const { return !(from <= to); }

private:
    /// One edge: how fast the segment goes out there, and how far inside it starts.
    void narrow(double outward, double inside)
    {
        if (outward > 0)
            to = std::min(to, inside / outward);
        else if (outward < 0)
            from = std::max(from, inside / outward);
        else if (inside < 0)
            to = -1;
    }
};

template <typename Inside, typename Crossing>
QPolygonF clipToEdge(const QPolygonF& ring, Inside inside, Crossing crossing)
{
    QPolygonF clipped;
    for (qsizetype i = 0; i < ring.size(); ++i) {
        const QPointF &before = ring[i == 0 ? ring.size() - 1 : i - 1], &point = ring[i];
        if (inside(before) != inside(point))
            clipped << crossing(before, point);
        if (inside(point))
            clipped << point;
    }
    return clipped;
}
} // namespace

std::optional<std::pair<double, double>> ClipSegmentToBox(const QPointF& from, const QPointF& to,
                                                          const QRectF& box)
{
    const Stretch stretch(from, to - from, box);
    return stretch.isEmpty() ? std::nullopt : std::optional(std::pair(stretch.from, stretch.to));
}

std::vector<LinePiece> ClipLineToBox(std::span<const QPointF> line, const QRectF& box)
{
    std::vector<LinePiece> pieces;
    bool open = false; // the last piece ends where the next segment starts
    double passed = 0;
    for (size_t i = 1; i < line.size(); ++i) {
        const QPointF step = line[i] - line[i - 1];
        const double length = std::hypot(step.x(), step.y()), start = std::exchange(passed, passed + length);
        const Stretch stretch(line[i - 1], step, box);
        if (stretch.isEmpty()) {
            open = false;
            continue;
        }
        if (!open || stretch.from > 0)
            pieces.push_back({start + stretch.from * length, {line[i - 1] + stretch.from * step}});
        pieces.back().points << (stretch.to < 1 ? line[i - 1] + stretch.to * step : line[i]);
        open = stretch.to == 1;
    }
    return pieces;
}

QPolygonF ClipRingToBox(std::span<const QPointF> ring, const QRectF& box)
{
    const auto atX = [](double x) {
        return [x](const QPointF& a, const QPointF& b) {
            return QPointF(x, a.y() + (b.y() - a.y()) * (x - a.x()) / (b.x() - a.x()));
        };
    };
    const auto atY = [](double y) {
        return [y](const QPointF& a, const QPointF& b) {
            return QPointF(a.x() + (b.x() - a.x()) * (y - a.y()) / (b.y() - a.y()), y);
        };
    };
    QPolygonF clipped(QList<QPointF>(ring.begin(), ring.end()));
    clipped = clipToEdge(
        clipped, [&](const QPointF& p) { return p.x() < box.right(); }, atX(box.right()));
    clipped = clipToEdge(
        clipped, [&](const QPointF& p) { return p.y() >= box.top(); }, atY(box.top()));
    clipped = clipToEdge(
        clipped, [&](const QPointF& p) { return p.x() >= box.left(); }, atX(box.left()));
    return clipToEdge(
        clipped, [&](const QPointF& p) { return p.y() < box.bottom(); }, atY(box.bottom()));
}

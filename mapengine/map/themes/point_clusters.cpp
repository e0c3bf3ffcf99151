/*
 * Groups weighted points into clusters with the help of square cells as wide as the wanted
 * distance. ClusterPoints first sums the points of each cell, one column after another, which
 * relies on their order by x. Then merge joins clusters of adjoining cells for a few passes. An
 * unmerged cluster is kept under the cell of its centre, so that looking at eight neighbours finds
 * whatever is near enough.
 */
#include "mapengine/map/themes/point_clusters.h"

#include <cmath>
#include <map>
#include <unordered_map>

namespace {

struct Cluster : PointCluster
{
    bool merged = false; ///< into another one

    // The centre is the weighted mean: weight 1 at x = 0 and weight 3 at x = 8 give 24 / 4 = 6. It
    // needs the old weight, which therefore changes last.
    void add(const Cluster& other)
    {
        const double sum = weight + other.weight;
        center = (weight * center + other.weight * other.center) / sum;
        weight = sum;
    }
    bool isNear(const Cluster& other, double distance) const
    {
        const QPointF way = center - other.center;
        return QPointF::dotProduct(way, way) < distance * distance;
    }
};

/// Row and column.
using Cell = std::pair<qint64, qint64>;
using Cells = std::map<Cell, Cluster>;

// Rounds down, not towards zero: at a distance of 40, y = -5 belongs to row -1, or row 0 would be
// twice as high.
Cell cellOf(const Cluster& cluster, double distance)
{
    return {qint64(std::floor(cluster.center.y() / distance)),
            qint64(std::floor(cluster.center.x() / distance))};
}

/// False when there was nothing to merge.
bool merge(Cells& cells, double distance)
{
    constexpr Cell around[] = {{0, 1}, {0, -1}, {1, 0}, {-1, 0}, {1, 1}, {-1, 1}, {1, -1}, {-1, -1}};
    bool any = false;
    for (auto& [cell, cluster] : cells) {
        if (cluster.merged)
            continue;
        for (const auto& [row, column] : around) {
            const auto other = cells.find({cell.first + row, cell.second + column});
            if (other == cells.end() || other->second.merged || !other->second.isNear(cluster, distance))
                continue;
            // This moves the centre, so the neighbours still to come are compared with the new
            // one.
            cluster.add(other->second);
            // Clusters are marked, not erased, so the loop over the map can go on.
            other->second.merged = true;
            any = true;
        }
        const Cell now = cellOf(cluster, distance);
        if (now == cell)
            continue;
        // Inserting leaves references into the map valid. A cell ahead in the order is visited
        // again in this pass.
        const auto [place, isNew] = cells.try_emplace(now, cluster);
        if (!isNew && place->second.merged)
            place->second = cluster;
        else if (!isNew)
            place->second.add(cluster);
        // Set only after the copy above, which would otherwise be marked as merged too.
        cluster.merged = true;
    }
    return any;
}

} // namespace

std::vector<PointCluster> ClusterPoints(const std::vector<WeightedPoint>& points, const QPointF& scale,
                                        const QRectF& area, double distance,
                                        const std::atomic<bool>& unwanted)
{
    // Neighbours outside decide how those inside are put together.
    const double margin = 10 * distance;
    const QRectF wide = area.adjusted(-margin, -margin, margin, margin);
    const auto isBefore = [&scale](double pixel) {
        return [&scale, pixel](const WeightedPoint& point) { return scale.x() * point.place.x < pixel; };
    };
    auto point = std::ranges::partition_point(points, isBefore(wide.left()));
    const auto last = std::ranges::partition_point(points, isBefore(wide.right()));

    Cells cells;
    const auto cellAt = [distance](double pixel) { return qint64(std::floor(pixel / distance)); };
    std::unordered_map<qint64, Cluster> column; // the cells of one, by row
    while (point != last && !unwanted) {
        const qint64 at = cellAt(scale.x() * point->place.x);
        for (; point != last && cellAt(scale.x() * point->place.x) == at; ++point) {
            const QPointF pixel(scale.x() * point->place.x, -scale.y() * point->place.y);
            if (pixel.y() < wide.top() || pixel.y() > wide.bottom())
                continue;
            Cluster& cluster = column[cellAt(pixel.y())];
            // Until the column is complete, center holds a weighted sum and not yet a place.
            cluster.center += point->weight * pixel;
            cluster.weight += point->weight;
        }
        for (auto& [row, cluster] : column) {
            cluster.center /= cluster.weight;
            cells[{row, at}] = cluster;
        }
        column.clear();
    }
    constexpr int passes = 3;
    // Merged centres move and may come near others, so one pass may not be enough.
    for (int i = 0; i < passes && !unwanted && merge(cells, distance); ++i) {
    }

    std::vector<PointCluster> clusters;
    for (const auto& [cell, cluster] : cells) {
        if (!cluster.merged)
            clusters.push_back(cluster);
    }
    return clusters;
}

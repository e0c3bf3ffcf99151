// Overlays, merges and buffers of growing size on one core, the best of several rounds each, beside what they
// may take.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <numbers>
#include <random>

#include <malloc.h>

#ifdef WITH_CLIPPER
#include <clipper.hpp>
#endif

#include "mapengine/topology/buffer_op.h"
#include "mapengine/topology/merge.h"
#include "mapengine/topology/overlay_op.h"

namespace {
/// Of this process, so that others on the machine matter little. Each round has to get its memory from the
/// system, or small sizes would live on what the rounds before them left.
template <typename Work>
double milliseconds(int rounds, Work work)
{
    double best = 1e9;
    for (int round = 0; round < rounds; ++round) {
        malloc_trim(0);
        const std::clock_t start = std::clock();
        work();
        best = std::min(best, double(std::clock() - start) * 1000 / CLOCKS_PER_SEC);
    }
    return best;
}

// The corners lie alternately at radius 1000 and inner * 1000, so their number should be even.
// Four corners with inner 0.5 and no turn give (1000, 0), (0, 500), (-1000, 0) and (0, -500), up
// to rounding. The first corner is not repeated at the end; graphOf closes the ring.
std::vector<PointD> star(int corners, const PointD& centre, double inner, double turn)
{
    std::vector<PointD> ring;
    for (int i = 0; i < corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / corners + turn, radius = i % 2 ? inner * 1000 : 1000;
        ring.emplace_back(centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle));
    }
    return ring;
}

// Takes a copy, as closing the ring changes it. The ring must not be empty, since its first corner
// is read.
CGeometryGraph graphOf(std::vector<PointD> ring)
{
    ring.push_back(PointD(ring.front()));
    CGeometryGraph graph;
    graph.AddExteriorRing(CCoordSequence(std::move(ring)));
    return graph;
}

// The graphs are built anew in each round, so their construction is part of the time and no round
// profits from what an earlier one left in them.
double intersect(const std::vector<PointD>& a, const std::vector<PointD>& b, int rounds)
{
    return milliseconds(rounds, [&] {
        const CGeometryGraph first = graphOf(a), second = graphOf(b);
        if (!COverlayOp(first, second).getOpResult(COverlayOp::Intersection).geometry)
            std::puts("no intersection!");
    });
}

void intersectStars()
{
    for (const double inner : {0.9, 0.7, 0.5, 0.3}) {
        // The shift and the small turn, about a sixth of the angle between two corners, keep the
        // two outlines from lying on each other.
        const auto a = star(1000, {0, 0}, inner, 0), b = star(1000, {100, 70}, inner, 0.001);
        const double ours = intersect(a, b, 20);
        std::printf("two 1,000-corner stars, inner radius %.1f: %6.2f ms", inner, ours);
#ifdef WITH_CLIPPER
        // Clipper calculates with integers, so seven decimals are kept by scaling: 1000 becomes
        // 10,000,000,000. The conversion is timed as well, like graphOf on the other side.
        const auto path = [](const std::vector<PointD>& ring) {
            ClipperLib::Path path;
            for (const PointD& point : ring)
                path.emplace_back(ClipperLib::cInt(point.x * 1e7), ClipperLib::cInt(point.y * 1e7));
            return path;
        };
        const double theirs = milliseconds(20, [&] {
            ClipperLib::Clipper clipper;
            clipper.AddPath(path(a), ClipperLib::ptSubject, true);
            clipper.AddPath(path(b), ClipperLib::ptClip, true);
            ClipperLib::Paths result;
            clipper.Execute(ClipperLib::ctIntersection, result);
        });
        std::printf(", Clipper %6.2f ms: %.2f times its time (at most 2)", theirs, ours / theirs);
#endif
        std::puts("");
    }
}

/// Two maps of side x side bordering parcels with crooked borders, one shifted over the other.
double mergeParcels(int side, int rounds)
{
    std::mt19937 random(1);
    // In parts of a parcel's side of 20, so a corner moves by up to 6 each way and neighbouring
    // corners stay at least 8 apart.
    std::uniform_real_distribution<double> crook(-0.3, 0.3);
    CHugePolygonMerge merge;
    // The second map lies 0.4 * 20 = 8 further along both axes. It also gets other crooked
    // borders, as the generator runs on.
    for (const double shift : {0.0, 0.4}) {
        std::vector<PointD> corners;
        for (int y = 0; y <= side; ++y) {
            for (int x = 0; x <= side; ++x)
                corners.emplace_back(500000 + 20 * (x + crook(random) + shift),
                                     4000000 + 20 * (y + crook(random) + shift));
        }
        for (int y = 0; y < side; ++y) {
            for (int x = 0; x < side; ++x) {
                const auto corner = [&](int dx, int dy) {
                    // A row has side + 1 corners. With side 100, the corner (1, 1) of the parcel
                    // at x = 2, y = 3 is 4 * 101 + 3 = 407. Neighbours read the same entries, so
                    // their common borders match exactly.
                    return corners[size_t((y + dy) * (side + 1) + x + dx)];
                };
                merge.AddGeometry(graphOf({corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)}));
            }
        }
    }
    // The parcels were added before, so just the work of getResult is timed.
    return milliseconds(rounds, [&] {
        if (!merge.getResult().geometry)
            std::puts("no union!");
    });
}

/// Two rough circles that cross at every other corner.
double intersectCoasts(int segments, int rounds)
{
    std::mt19937 random(1);
    const auto coast = [&] {
        // An inner radius of 1 makes the star a circle. Each coast gets half of the segments, so
        // both together have the number asked for.
        std::vector<PointD> ring = star(segments / 2, {0, 0}, 1, 0);
        // The roughness shrinks as fast as the segments do: at 10,000 it is up to 1 on sides of
        // about 1.26, at 100,000 up to 0.1 on 0.126. The shape of the crossings thus stays alike
        // while their number grows.
        std::uniform_real_distribution<double> rough(1, 1 + 10.0 / segments);
        for (PointD& point : ring) {
            const double radius = rough(random);
            point.Set(point.x * radius, point.y * radius);
        }
        return ring;
    };
    return intersect(coast(), coast(), rounds);
}

/// Fifty crowds of places one above the other, with a circle of 120 segments around each place.
double bufferCrowds(int segments, int rounds)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> beside(0, 1);
    CGeometryGraph places;
    // The crowds are 1000 apart and the distance is 100, so circles of different crowds do not
    // meet. 10,000 segments give 83 places, 1,000,000 give 8333, or about 167 in each crowd.
    for (int i = 0; i < segments / 120; ++i)
        places.AddPoint({beside(random), 1000 * (i % 50) + beside(random)});
    return milliseconds(rounds, [&] {
        if (!CBufferOp{.distance = 100}.Buffer(places).geometry)
            std::puts("no buffer!");
    });
}

// Each size is ten times the one before. The bound of 20 leaves room for somewhat more than linear
// growth, while quadratic growth would show as about 100. The bound is printed and does not change
// the exit code.
template <typename Measure>
void grow(const char* what, Measure measure)
{
    double last = 0;
    for (const int segments : {10'000, 100'000, 1'000'000}) {
        const double time = measure(segments, segments < 1'000'000 ? 10 : 3);
        std::printf("%s, %7d segments: %8.1f ms", what, segments, time);
        if (last > 0)
            std::printf(", %.1f times as long (at most 20)", time / last);
        std::puts("");
        last = time;
    }
}
} // namespace

int main()
{
    intersectStars();
    std::printf("merging two maps of 10,000 parcels: %.0f ms (under 1000)\n", mergeParcels(100, 5));
    // Two maps with four sides to a parcel make 8 * side * side segments. For 10,000 the side is
    // 35, which gives 9800.
    grow("merging parcels",
         [](int segments, int rounds) { return mergeParcels(int(std::sqrt(segments / 8)), rounds); });
    grow("intersecting coasts", intersectCoasts);
    grow("buffering crowds", bufferCrowds);
}

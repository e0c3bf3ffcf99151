// A million boxes inserted into the R-tree one by one (at most 1.5 seconds), then queries that find 100 of
// them each (at least 35,000 a second). The best of five rounds.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>

#include "mapengine/map/core/r_tree.h"

// Draws all boxes and search areas once from a fixed seed, so every round does the same work. Each
// round fills a fresh tree and then searches it, timed apart, and the least of each is kept, so
// the two figures may come from different rounds.
int main()
{
    const int boxCount = 1000000, queryCount = 35000;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> coordinate(0, 1000), size(0, 0.5);
    const auto anyBox = [&](double width, double height) {
        const double x = coordinate(random), y = coordinate(random);
        return RectB(x, y, x + width, y + height);
    };
    std::vector<RectB> boxes, wanted;
    for (int i = 0; i < boxCount; ++i)
        boxes.push_back(anyBox(size(random), size(random)));
    // The boxes lie about one to a unit of area and are 0.25 wide and high on average, so a search
    // meets about (9.8 + 0.25) squared = 101 of them.
    for (int i = 0; i < queryCount; ++i)
        wanted.push_back(anyBox(9.8, 9.8));

    using Clock = std::chrono::steady_clock;
    using Seconds = std::chrono::duration<double>;
    double inserting = 1e9, querying = 1e9;
    size_t found = 0;
    for (int round = 0; round < 5; ++round) {
        CRTree tree;
        const auto start = Clock::now();
        for (int i = 0; i < boxCount; ++i)
            tree.RTreeInsertRect(boxes[size_t(i)], i);
        const auto filled = Clock::now();
        // Set back, because the average below divides by the searches of one round.
        found = 0;
        for (const RectB& box : wanted)
            found += tree.Query(box).size();
        querying = std::min(querying, Seconds(Clock::now() - filled).count());
        inserting = std::min(inserting, Seconds(filled - start).count());
    }
    std::printf("%d boxes inserted in %.2f s\n", boxCount, inserting);
    std::printf("%.0f queries a second, %.0f hits each\n", queryCount / querying, double(found) / queryCount);
}

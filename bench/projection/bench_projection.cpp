// A million points through CCoordConvert and through PROJ on one kept transformation, the best of five rounds
// each.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include <proj.h>

#include "mapengine/projection/coord_convert.h"

namespace {
std::vector<PointD> pointsAcrossChina()
{
    std::vector<PointD> points;
    for (int row = 0; row < 1000; ++row) {
        for (int column = 0; column < 1000; ++column)
            points.emplace_back(110 + column * 0.012, 20 + row * 0.02);
    }
    return points;
}

template <typename Convert>
double milliseconds(const std::vector<PointD>& points, Convert convert)
{
    std::vector<PointD> work = points;
    const auto start = std::chrono::steady_clock::now();
    for (PointD& point : work)
        convert(point);
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void compare(int from, int to, const char* projFrom, const char* projTo, const std::vector<PointD>& points)
{
    const auto source = CProjection::CreateProjection(from), target = CProjection::CreateProjection(to);
    const auto convert = CCoordConvert::Create(*source, *target);
    PJ* plain = proj_create_crs_to_crs(nullptr, projFrom, projTo, nullptr);
    PJ* proj = proj_normalize_for_visualization(nullptr, plain);

    double ours = 1e9, theirs = 1e9;
    for (int round = 0; round < 5; ++round) {
        ours = std::min(ours, milliseconds(points, [&](PointD& point) { convert->Convert(point); }));
        theirs = std::min(theirs, milliseconds(points, [&](PointD& point) {
                              const PJ_COORD moved =
                                  proj_trans(proj, PJ_FWD, proj_coord(point.x, point.y, 0, 0));
                              point.Set(moved.xy.x, moved.xy.y);
                          }));
    }
    std::printf("%6d to %6d: %6.1f ms, PROJ %6.1f ms, %5.2f times as fast\n", from, to, ours, theirs,
                theirs / ours);
    proj_destroy(proj);
    proj_destroy(plain);
}
} // namespace

int main()
{
    const std::vector<PointD> lonLat = pointsAcrossChina();
    const auto in = [&](int code) {
        const auto projection = CProjection::CreateProjection(code);
        std::vector<PointD> points = lonLat;
        for (PointD& point : points)
            projection->BLtoPJ(point);
        return points;
    };
    compare(900913, 4326, "EPSG:3857", "EPSG:4326", in(900913));
    compare(4326, 900913, "EPSG:4326", "EPSG:3857", lonLat);
    compare(32650, 4326, "EPSG:32650", "EPSG:4326", in(32650));
    compare(4326, 32650, "EPSG:4326", "EPSG:32650", lonLat);
    compare(32650, 32651, "EPSG:32650", "EPSG:32651", in(32650));
    compare(4326, 2363, "EPSG:4326", "EPSG:2363", lonLat);
}

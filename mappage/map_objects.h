#pragma once

#include <array>
#include <map>

#include "mappage/tamsel.h"

/// Fences, route lines and fixed points. All pages show the same ones.
class MapObjects
{
public:
    static constexpr int kinds = 3; ///< of fences

    /// How many a page lets in.
    struct Limits
    {
        std::array<int, kinds> fences{NoLimit, NoLimit, NoLimit};
        int lines = NoLimit;
    };

    AddResult Add(const GIS_ENCLOSURE& fence, const Limits& limits);
    AddResult Add(const GIS_PRELINE& line, const Limits& limits);

    int CountFences(EnclosureKind kind) const;
    /// Larger than all in use.
    int NextFenceId() const { return fences.empty() ? 0 : fences.rbegin()->first + 1; }
    int NextLineId() const { return lines.empty() ? 0 : lines.rbegin()->first + 1; }

    std::map<int, GIS_ENCLOSURE> fences;
    std::map<int, GIS_PRELINE> lines;
    std::vector<GIS_FIXED_POINT> points;
};

/// The places of points in signed degrees.
std::vector<PointD> PlacesOf(const std::vector<GIS_LINE_NODE>& points);
/// The corners of a fence in signed degrees, the first one again at the end.
std::vector<PointD> FenceRing(const GIS_ENCLOSURE& fence);
/// A closed circle around a place, in metres.
std::vector<PointD> GeodesicCircle(const PointD& center, double radius);
/// Fills in how far each point lies from the first one along a line, unless it has been told.
void MeasureLine(GIS_PRELINE& line);

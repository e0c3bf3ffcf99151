#pragma once

#include <random>
#include <string>

#include "mapengine/topology/overlay_op.h"

/// A shape of a test, written as "polygon 0 0, 0 9, 9 0; hole 1 1, 2 1, 1 2; line 3 3, 4 4; point 5 5". Rings
/// are written without their last point.
struct Shape
{
    struct Polygon
    {
        CCoordSequence exterior;
        std::vector<CCoordSequence> holes;
    };

    std::vector<Polygon> polygons;
    std::vector<CCoordSequence> lines;
    std::vector<PointD> points;

    Shape() = default;
    explicit Shape(const std::string& text);
    explicit Shape(const CTopoGeometry* geometry);

    bool isEmpty() const { return polygons.empty() && lines.empty() && points.empty(); }
    /// Whether the place lies in one of the polygons.
    bool covers(const PointD& place) const;
    std::string text() const;
    CGeometryGraph graph() const;
    /// Of all polygons, which do not overlap.
    double area() const;
    double length() const; ///< of all rings and lines
    RectB envelope() const;
    void append(const Shape& other);
};

/// What the map engine makes of an overlay: the geometry, or what the disposition stands for.
Shape combined(const Shape& first, const Shape& second, COverlayOp::OpCode op);

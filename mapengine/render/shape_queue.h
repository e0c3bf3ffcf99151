#pragma once

#include <array>
#include <deque>
#include <optional>
#include <span>

#include <agg2/agg_pixfmt_rgba.h>
#include <agg2/agg_renderer_base.h>

#include "mapengine/render/outline.h"
#include "support/base/parallel.h"

/// Shapes of one colour each that wait to be drawn, by all processors. While more shapes come, helpers find
/// out which pixels those before cover. At last each processor colours bands of the picture, shape by shape
/// in the order in which they came: every pixel gets exactly what it would have got from one shape after the
/// other.
///
/// The queue copies what it needs of a shape. It belongs to one thread, like its renderer.
class ShapeQueue
{
public:
    using Pixels = agg::renderer_base<agg::pixfmt_bgra32_pre>;

    struct Look
    {
        agg::rgba8 color;
        RMatrix matrix;
        agg::filling_rule_e rule = agg::fill_non_zero;
        std::optional<RPen> pen = {}; ///< of a line; an area has none
        double dashStart = 0;
        double miterLimit = 0;
    };

    /// Of the picture. What waits is dropped.
    void setSize(int newWidth, int newHeight);
    template <typename Source>
    void add(Source& source, Look look)
    {
        std::vector<Vertex>& vertices = openPart().vertices;
        const size_t first = vertices.size();
        Vertex next;
        source.rewind(0);
        while (!agg::is_stop(next.command = source.vertex(&next.x, &next.y)))
            vertices.push_back(next);
        if (vertices.size() > first)
            finishShape({std::move(look), first, vertices.size() - first});
    }
    /// Time to draw: more shapes would hold up the caller, or need too much memory.
    bool isFull() const;
    void draw(Pixels& pixels);
    void clear();

private:
    static constexpr int bandCount = 32;

    struct Vertex
    {
        double x, y;
        unsigned command; ///< of AGG
    };
    /// As a source for AGG.
    class Vertices
    {
    public:
        explicit Vertices(std::span<const Vertex> all) : all(all) {}
        void rewind(unsigned) { next = 0; }
        unsigned vertex(double* x, double* y)
        {
            if (next == all.size())
                return agg::path_cmd_stop;
            *x = all[next].x;
            *y = all[next].y;
            return all[next++].command;
        }

    private:
        std::span<const Vertex> all;
        size_t next = 0;
    };
    struct Shape
    {
        Look look;
        size_t first, count; ///< vertices
    };
    /// Pixels side by side that a shape covers. There are millions of them.
    struct Span
    {
        int y;
        int16_t x;
        uint16_t length;
        uint32_t shape;
        uint32_t covers; ///< where they begin: how far each pixel is covered
    };
    /// Shapes that one processor traces.
    struct Part
    {
        std::vector<Vertex> vertices;
        std::vector<Shape> shapes;
        size_t work = 0;

        std::vector<Span> spans;                      ///< band by band, in each of them shape by shape
        std::array<size_t, bandCount + 1> bands = {}; ///< where each one begins
        std::vector<agg::int8u> covers;
    };
    struct Tracer;

    Part& openPart();
    void finishShape(Shape shape);
    size_t workOf(const Part& part, const Shape& shape) const;
    template <typename Visit>
    void rasterizeEach(const Part& part, Tracer& tracer, Visit visit) const;
    void trace(Part& part) const;

    int width = 0, height = 0;
    std::deque<Part> parts; ///< kept for the next shapes; those from the open one on are empty or half full
    size_t open = 0;
    size_t work = 0;    ///< all that waits
    size_t ownWork = 0; ///< what the caller had to trace, because no helper had time
    SharedWork helpers; ///< last, so that it ends before what it uses
};

#include "mapengine/render/shape_queue.h"

#include <numeric>

#include <agg2/agg_bounding_rect.h>
#include <agg2/agg_conv_transform.h>
#include <agg2/agg_renderer_scanline.h>
#include <agg2/agg_scanline_u.h>

namespace {
// Work is counted in vertices, and in pixels that take as long. Found by trying on 8 processors.
constexpr double pixelsPerVertex = 500;
constexpr size_t partWork = 2000;
constexpr size_t mostWork = 60 * partWork;
constexpr size_t mostOwnWork = 8 * partWork; ///< then a window has waited for some 10 ms

/// Large shapes are rare: their memory is not to be kept, by each part and each thread.
template <typename Type>
void empty(std::vector<Type>& records)
{
    constexpr size_t mostKept = 1'000'000; // bytes
    if (records.capacity() * sizeof(Type) > mostKept)
        records = std::vector<Type>(); // {} would keep its room
    records.clear();
}
} // namespace

void ShapeQueue::setSize(int newWidth, int newHeight)
{
    clear();
    width = newWidth;
    height = newHeight;
}

void ShapeQueue::clear()
{
    helpers.finish();
    for (size_t i = 0; i <= open && i < parts.size(); ++i) {
        empty(parts[i].vertices);
        empty(parts[i].shapes);
        empty(parts[i].spans);
        empty(parts[i].covers);
        parts[i].work = 0;
    }
    open = work = ownWork = 0;
}

bool ShapeQueue::isFull() const
{
    return work >= mostWork || ownWork >= mostOwnWork;
}

ShapeQueue::Part& ShapeQueue::openPart()
{
    return open < parts.size() ? parts[open] : parts.emplace_back();
}

void ShapeQueue::finishShape(Shape shape)
{
    Part& part = openPart();
    part.work += workOf(part, shape);
    part.shapes.push_back(std::move(shape));
    if (part.work < partWork)
        return;
    ++open;
    work += part.work;
    if (!helpers.start([this, &part] { trace(part); }))
        ownWork += part.work;
}

/// Areas without many corners can be large: they count by the box around them.
size_t ShapeQueue::workOf(const Part& part, const Shape& shape) const
{
    Vertices source(std::span(part.vertices).subspan(shape.first, shape.count));
    agg::conv_transform moved(source, shape.look.matrix);
    agg::rect_d box;
    agg::bounding_rect_single(moved, 0, &box.x1, &box.y1, &box.x2, &box.y2);
    const double margin = shape.look.pen ? shape.look.pen->GetWidth() / 2 : 0;
    box = {box.x1 - margin, box.y1 - margin, box.x2 + margin, box.y2 + margin};
    const bool isVisible = box.clip({0, 0, double(width), double(height)});
    const double pixels = isVisible ? (box.x2 - box.x1) * (box.y2 - box.y1) : 0;
    return shape.count + size_t(pixels / pixelsPerVertex);
}

/// What a thread needs to find out which pixels a shape covers. It is large, so each thread has only one.
struct ShapeQueue::Tracer
{
    RRasterizer rasterizer;
    agg::scanline_u8 scanline;
    std::vector<Span> spans;
    std::vector<agg::int8u> covers;

    static Tracer& ofThread()
    {
        static thread_local Tracer tracer;
        return tracer;
    }
};

template <typename Visit>
void ShapeQueue::rasterizeEach(const Part& part, Tracer& tracer, Visit visit) const
{
    RRasterizer& rasterizer = tracer.rasterizer;
    rasterizer.clip_box(0, 0, width, height);
    for (const Shape& shape : part.shapes) {
        const Look& look = shape.look;
        Vertices source(std::span(part.vertices).subspan(shape.first, shape.count));
        rasterizer.filling_rule(look.rule);
        if (look.pen)
            outlineOf(source, *look.pen, look.dashStart, look.miterLimit,
                      [&](auto& outline) { rasterize(outline, look.matrix, rasterizer); });
        else
            rasterize(source, look.matrix, rasterizer);
        visit(shape);
    }
}

/// Finds out which pixels the shapes cover, and sorts them by bands.
void ShapeQueue::trace(Part& part) const
{
    Tracer& tracer = Tracer::ofThread();
    rasterizeEach(part, tracer, [&](const Shape& shape) {
        if (!tracer.rasterizer.rewind_scanlines())
            return;
        tracer.scanline.reset(tracer.rasterizer.min_x(), tracer.rasterizer.max_x());
        while (tracer.rasterizer.sweep_scanline(tracer.scanline)) {
            const int y = tracer.scanline.y();
            if (y < 0 || y >= height)
                continue;
            auto span = tracer.scanline.begin();
            for (unsigned left = tracer.scanline.num_spans(); left > 0; --left, ++span) {
                tracer.spans.push_back({y, span->x, uint16_t(span->len),
                                        uint32_t(&shape - part.shapes.data()),
                                        uint32_t(tracer.covers.size())});
                tracer.covers.insert(tracer.covers.end(), span->covers, span->covers + span->len);
            }
        }
    });

    // The parts get vectors of the right length: growing ones would take several times the memory.
    part.covers = tracer.covers;
    part.spans.resize(tracer.spans.size());
    part.bands.fill(0);
    const auto bandOf = [bandHeight = (height + bandCount - 1) / bandCount](const Span& span) {
        return size_t(span.y / bandHeight);
    };
    for (const Span& span : tracer.spans)
        ++part.bands[bandOf(span) + 1];
    std::partial_sum(part.bands.begin(), part.bands.end(), part.bands.begin());
    std::array<size_t, bandCount + 1> next = part.bands;
    for (const Span& span : tracer.spans)
        part.spans[next[bandOf(span)]++] = span;
    empty(tracer.spans);
    empty(tracer.covers);
}

void ShapeQueue::draw(Pixels& pixels)
{
    if (open == 0) { // at most a few shapes, which are drawn sooner than helpers are called
        if (parts.empty() || parts.front().shapes.empty())
            return;
        Tracer& tracer = Tracer::ofThread();
        rasterizeEach(parts.front(), tracer, [&](const Shape& shape) {
            agg::render_scanlines_aa_solid(tracer.rasterizer, tracer.scanline, pixels, shape.look.color);
        });
        return clear();
    }
    trace(openPart());
    helpers.finish();
    forEachInParallel(bandCount, [this, &pixels](int band) {
        for (size_t i = 0; i <= open; ++i) {
            const Part& part = parts[i];
            for (size_t next = part.bands[size_t(band)]; next < part.bands[size_t(band) + 1]; ++next) {
                const Span& span = part.spans[next];
                pixels.blend_solid_hspan(span.x, span.y, span.length, part.shapes[span.shape].look.color,
                                         part.covers.data() + span.covers);
            }
        }
    });
    clear();
}

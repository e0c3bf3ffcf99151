#pragma once

#include <agg2/agg_conv_dash.h>
#include <agg2/agg_conv_stroke.h>
#include <agg2/agg_path_length.h>
#include <agg2/agg_rasterizer_scanline_aa.h>

#include "mapengine/render/matrix.h"
#include "mapengine/render/pen.h"

// From the vertices of a shape to the pixels that it covers.

using RRasterizer = agg::rasterizer_scanline_aa<agg::rasterizer_sl_clip_dbl>;

/// Hands on the outline of the area that a pen covers.
template <typename Source, typename Draw>
void outlineOf(Source& source, const RPen& pen, double dashStart, double miterLimit, Draw draw)
{
    constexpr double widestPen = 1e5;  ///< covers every picture; AGG's round ends never end beyond
    constexpr size_t maxDashes = 32;   ///< lengths of one pattern
    constexpr double maxRepeats = 1e5; ///< of a pattern along one line; more would take too long
    const auto drawStroke = [&](auto& line) {
        agg::conv_stroke<std::remove_reference_t<decltype(line)>> stroke(line);
        stroke.width(std::clamp(double(pen.GetWidth()), -widestPen, widestPen));
        stroke.line_cap(agg::line_cap_e(pen.GetLineCap()));
        stroke.line_join(agg::line_join_e(pen.GetLineJoin()));
        stroke.miter_limit(miterLimit);
        draw(stroke);
    };
    const std::vector<float>& lengths = pen.GetDashPattern();
    const size_t count = std::min(lengths.size(), maxDashes);
    agg::conv_dash<Source> dashes(source);
    double pattern = 0;
    for (size_t i = 0; i < count; i += 2) {
        const double dash = std::max(0.f, lengths[i]);
        const double gap = i + 1 < count ? std::max(0.f, lengths[i + 1]) : dash;
        dashes.add_dash(dash, gap);
        pattern += dash + gap;
    }
    if (count == 0 || !(agg::path_length(source) <= pattern * maxRepeats))
        return drawStroke(source);
    dashes.dash_start(std::fmod(dashStart, pattern)); // it would count the patterns one by one
    drawStroke(dashes);
}

/// Finds out which pixels lie within an outline. Vertices too far away for a picture are left out.
template <typename Source>
void rasterize(Source& source, const RMatrix& matrix, RRasterizer& rasterizer)
{
    constexpr double farAway = 1e12; ///< pixels
    const bool moved = !matrix.is_identity();
    double x = 0, y = 0;
    bool begins = false; // a ring whose first vertex was left out
    rasterizer.reset();
    source.rewind(0);
    for (unsigned command = source.vertex(&x, &y); !agg::is_stop(command); command = source.vertex(&x, &y)) {
        if (agg::is_vertex(command)) {
            if (moved)
                matrix.transform(&x, &y);
            begins |= agg::is_move_to(command);
            if (!(std::abs(x) < farAway && std::abs(y) < farAway))
                continue;
            if (std::exchange(begins, false))
                command = agg::path_cmd_move_to; // else the rasterizer goes on from the shape before
        }
        rasterizer.add_vertex(x, y, command);
    }
}

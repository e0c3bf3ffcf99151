// How fast maps are drawn: areas and styled lines beside AGG doing the same work by itself, and labels. Each
// figure is the best of five rounds. AGG has one processor; so have we with taskset -c 0.

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <random>

#include <agg2/agg_conv_stroke.h>
#include <agg2/agg_path_storage.h>
#include <agg2/agg_pixfmt_rgba.h>
#include <agg2/agg_rasterizer_scanline_aa.h>
#include <agg2/agg_renderer_scanline.h>
#include <agg2/agg_scanline_u.h>

#include "mapengine/render/geo_render.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int width = 1920, height = 1080;

template <typename Work>
double milliseconds(Work work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

template <typename Ours, typename Theirs>
void compare(const char* name, Ours ours, Theirs theirs)
{
    double our = 1e9, their = 1e9;
    for (int round = 0; round < 5; ++round) {
        our = std::min(our, milliseconds(ours));
        their = std::min(their, milliseconds(theirs));
    }
    std::printf("%-34s %7.1f ms, AGG %7.1f ms, %3.0f %% of its speed\n", name, our, their, 100 * their / our);
}

/// AGG as a program would use it that draws nothing else. It clips too: places far outside would take for
/// ever.
struct Agg
{
    Agg() { rasterizer.clip_box(0, 0, width, height); }

    std::vector<uint32_t> memory = std::vector<uint32_t>(size_t(width) * height);
    agg::rendering_buffer buffer{reinterpret_cast<agg::int8u*>(memory.data()), width, height, width * 4};
    agg::pixfmt_bgra32_pre pixels{buffer};
    agg::renderer_base<agg::pixfmt_bgra32_pre> base{pixels};
    agg::rasterizer_scanline_aa<> rasterizer;
    agg::scanline_u8 scanline;

    void fill(const QPolygonF& ring, const agg::rgba8& color)
    {
        rasterizer.reset();
        rasterizer.move_to_d(ring[0].x(), ring[0].y());
        for (qsizetype i = 1; i < ring.size(); ++i)
            rasterizer.line_to_d(ring[i].x(), ring[i].y());
        agg::render_scanlines_aa_solid(rasterizer, scanline, base, color);
    }

    void stroke(const QPolygonF& line, double lineWidth, const agg::rgba8& color)
    {
        agg::path_storage path;
        path.move_to(line[0].x(), line[0].y());
        for (qsizetype i = 1; i < line.size(); ++i)
            path.line_to(line[i].x(), line[i].y());
        agg::conv_stroke<agg::path_storage> outline(path);
        outline.width(lineWidth);
        outline.line_cap(agg::round_cap);
        outline.line_join(agg::round_join);
        outline.miter_limit(10);
        rasterizer.reset();
        rasterizer.add_path(outline);
        agg::render_scanlines_aa_solid(rasterizer, scanline, base, color);
    }
};

} // namespace

int main()
{
    CRenderManager::GetRenderManager().InitRoot(QStringLiteral(SYMBOL_ROOT));
    CRenderManager::GetRenderManager().Load(u"every_kind"_s);
    CGeoRender render;
    render.CreateRender(width, height);
    Agg agg;

    std::mt19937 random(1);
    const auto place = [&](int margin) {
        return QPointF(margin + double(random() % (width - 2 * margin)),
                       margin + double(random() % (height - 2 * margin)));
    };

    std::vector<QPolygonF> rings(100000);
    for (QPolygonF& ring : rings) {
        const QPointF center = place(12);
        for (int i = 0; i < 16; ++i) {
            const double radius = i % 2 ? 10 : 8;
            ring << center + radius * QPointF(std::cos(i * M_PI / 8), std::sin(i * M_PI / 8));
        }
    }
    IRender& plain = *render.GetRender();
    compare(
        "100,000 areas of 16 corners",
        [&] {
            for (const QPolygonF& ring : rings)
                plain.FillPolygon(0xff9fbfd5, ring);
            plain.GetImage();
        },
        [&] {
            for (const QPolygonF& ring : rings)
                agg.fill(ring, {0x9f, 0xbf, 0xd5});
        });

    std::vector<QPolygonF> lines(10000);
    for (QPolygonF& line : lines) {
        QPointF at = place(200);
        for (int i = 0; i < 12; ++i)
            line << (at += QPointF(int(random() % 30) - 12, int(random() % 30) - 14));
    }
    render.SetLineType(3001, 0);
    const CGeoLineType& motorway = *CRenderManager::GetRenderManager().GetLineType(3001, 0);
    const RenderContex& context = CRenderManager::m_RenderContex;
    compare(
        "10,000 motorways of 12 points",
        [&] {
            for (const QPolygonF& line : lines)
                render.DrawLines(line);
            plain.GetImage();
        },
        [&] {
            for (const QPolygonF& line : lines) {
                agg.stroke(line, context.PixelsX(motorway.parts[0].width * 0.1), {0x6e, 0x7e, 0xa0});
                agg.stroke(line, context.PixelsX(motorway.parts[1].width * 0.1), {0xb4, 0xbf, 0xd6});
            }
        });

    constexpr int labelCount = 20000;
    const std::array fonts = {LogFont{.faceName = u"Open Sans"_s, .height = 12},
                              LogFont{.faceName = u"DejaVu Sans"_s, .height = 14}};
    const std::array names = {u"Station Rd"_s, u"人民南路 2050 号"_s};
    std::vector<QPointF> places(labelCount);
    std::generate(places.begin(), places.end(), [&] { return place(100); });
    render.SetLabelStyle(1, 0);
    double time = 1e9;
    for (int round = 0; round < 5; ++round) {
        time = std::min(time, milliseconds([&] {
                            for (int i = 0; i < labelCount; ++i) {
                                render.SetLogFont(fonts[size_t(i % 2)]);
                                render.DrawString(places[size_t(i)].x(), places[size_t(i)].y(),
                                                  names[size_t(i / 2 % 2)]);
                            }
                        }));
    }
    std::printf("%-34s %7.0f a second\n", "labels of 10 characters, 2 fonts", labelCount * 1000 / time);
}

// A window of 1920 x 1080 pixels with 100,000 lines of ten points: a redraw on 8 processors beside AGG
// drawing the same lines by itself on one (at most a fifth as long), how long the mouse waits meanwhile (at
// most 15 ms, also with taskset -c 0), and a step of a drag (at most 5 ms). The medians of five rounds. The
// same redraw for the mouse to snap to (at most a quarter longer), and how long 99 of 100 movements then look
// for their point (at most 2 ms); a step of dragging 10,000 selected lines (99 of 100 in 20 ms).
// Then the lines and 50,000 named points as a drawing for CAD programs (at most 1.5 s).

#include <chrono>
#include <cstdio>
#include <random>
#include <thread>

#include <agg2/agg_conv_stroke.h>
#include <agg2/agg_path_storage.h>
#include <agg2/agg_pixfmt_rgba.h>
#include <agg2/agg_rasterizer_scanline_aa.h>
#include <agg2/agg_renderer_scanline.h>
#include <agg2/agg_scanline_u.h>

#include <QApplication>
#include <QMouseEvent>
#include <QTemporaryDir>

#include "bench/map/many_lines.h"
#include "bench/program_run.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/editing/snap_manager.h"
#include "tests/mapengine/map_dxf.h"

using namespace Qt::StringLiterals;
using Clock = std::chrono::steady_clock;

namespace {

double milliseconds(Clock::duration time)
{
    return std::chrono::duration<double, std::milli>(time).count();
}

// Takes a copy, so sorting leaves the caller's rounds in their order.
double median(std::array<double, 5> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// The yardstick: one thread, no map and no window. Clearing the picture is part of the time.
double drawWithAgg(const std::vector<CCoordSequence>& lines)
{
    constexpr int width = ManyLines::width, height = ManyLines::height;
    const auto start = Clock::now();
    std::vector<uint32_t> memory(size_t(width) * height, 0xffffffff);
    // The buffer refers to the memory and doesn't copy it, so the vector must stay as it is while
    // AGG draws. A row has 4 bytes for each pixel.
    agg::rendering_buffer buffer(reinterpret_cast<agg::int8u*>(memory.data()), width, height, width * 4);
    agg::pixfmt_bgra32_pre pixels(buffer);
    agg::renderer_base<agg::pixfmt_bgra32_pre> base(pixels);
    agg::rasterizer_scanline_aa<> rasterizer;
    rasterizer.clip_box(0, 0, width, height);
    agg::scanline_u8 scanline;
    for (const CCoordSequence& line : lines) {
        agg::path_storage path;
        // The lines count y upwards, the picture's rows downwards: in 1080 rows, y 10 lands in row
        // 1070.
        path.move_to(line.getStart().x, height - line.getStart().y);
        for (int i = 1; i < line.getSize(); ++i)
            path.line_to(line.getAt(i).x, height - line.getAt(i).y);
        agg::conv_stroke<agg::path_storage> stroke(path);
        stroke.width(ManyLines::lineWidth);
        stroke.line_cap(agg::round_cap);
        stroke.line_join(agg::round_join);
        // Empties the rasterizer for each line; otherwise the outlines of the earlier lines would
        // be filled again with each new one.
        rasterizer.reset();
        rasterizer.add_path(stroke);
        agg::render_scanlines_aa_solid(rasterizer, scanline, base, agg::rgba8(0x2d, 0x3e, 0x50));
    }
    return milliseconds(Clock::now() - start);
}

/// Notes how long movements of the mouse have waited.
class Window : public ManyLines
{
public:
    double longestWait = 0;

protected:
    void mouseMoveEvent(QMouseEvent* event) override
    {
        // The timestamp holds microseconds of the steady clock, as moveMouse() writes them, so the
        // difference is the time from posting to handling. Events with any other kind of timestamp
        // would spoil the result.
        const auto sent = ::Clock::time_point(std::chrono::microseconds(event->timestamp()));
        longestWait = std::max(longestWait, milliseconds(::Clock::now() - sent));
        MapWidget::mouseMoveEvent(event);
    }
};

/// Moves the mouse every 2 milliseconds, whatever the window does.
void moveMouse(std::stop_token stop, Window& window)
{
    while (!stop.stop_requested()) {
        auto* event = new QMouseEvent(QEvent::MouseMove, {500, 500}, {500, 500}, Qt::NoButton, Qt::NoButton,
                                      Qt::NoModifier);
        event->setTimestamp(quint64(
            std::chrono::duration_cast<std::chrono::microseconds>(Clock::now().time_since_epoch()).count()));
        // Posting is allowed from another thread, and the queue takes ownership of the event, so
        // nothing deletes it here. The window handles it in the GUI thread.
        QCoreApplication::postEvent(&window, event);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

double redraw(Window& window)
{
    const auto start = Clock::now();
    // Read before the redraw starts, so that a drawing that ends within RedrawMap() is noticed too
    // and the loop doesn't wait for another.
    const int before = window.drawn;
    window.RedrawMap();
    // Events are handled while the drawing goes on, which lets the posted movements reach the
    // window and be timed.
    while (window.drawn == before)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    QCoreApplication::processEvents();
    return milliseconds(Clock::now() - start);
}

/// The time that 99 of 100 movements of the mouse take at most, painting included if wanted.
double longestOf99(Window& window, Qt::MouseButtons buttons, bool paints)
{
    constexpr int width = Window::width, height = Window::height;
    std::mt19937 random(2);
    std::vector<double> times(600);
    for (double& time : times) {
        // Keeps 200 pixels away from the edges: x runs from 200 to 1719 in a width of 1920. The
        // fixed seed gives each call the same points.
        const QPoint point(200 + int(random() % (width - 400)), 200 + int(random() % (height - 400)));
        const auto start = Clock::now();
        // Calls the handler directly, so no time in the event queue is counted.
        window.OnMouseMove({point, buttons, {}});
        if (paints)
            window.repaint();
        time = milliseconds(Clock::now() - start);
    }
    std::sort(times.begin(), times.end());
    // Of 600 sorted times this is number 594 counted from 0; five come after it.
    return times[times.size() * 99 / 100];
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    CRenderManager::GetRenderManager().InitRoot(u"."_s);
    Window window;
    const std::vector<CCoordSequence>& lines = window.lines;
    CGeoVectLayer* layer = window.layer;
    QCoreApplication::processEvents();

    std::array<double, 5> ours{}, agg{}, wait{}, drag{};
    for (size_t round = 0; round < ours.size(); ++round) {
        agg[round] = drawWithAgg(lines);
        {
            window.longestWait = 0;
            // At the end of the block the thread is told to stop and is joined, so no movement is
            // posted after it.
            const std::jthread mouse(moveMouse, std::ref(window));
            ours[round] = redraw(window);
        }
        // Movements that are still queued are handled before the longest wait is read; otherwise
        // they would be missing here and could count in the next round.
        QCoreApplication::processEvents();
        wait[round] = window.longestWait;

        constexpr int steps = 50;
        const auto start = Clock::now();
        for (int i = 0; i < steps; ++i) {
            // The 25 steps to one side and 25 back cancel out in x, while y goes on by 50 in each
            // round.
            window.OffsetOrg({i < steps / 2 ? 3 : -3, 1});
            window.repaint();
        }
        drag[round] = milliseconds(Clock::now() - start) / steps;
        // Outside the timed steps: the next round starts from a finished picture at the new
        // origin.
        window.RedrawMap();
        window.FinishDrawing();
    }
    std::printf("redraw of %zu lines: %.0f ms, AGG alone %.0f ms, %.2f times as long\n", lines.size(),
                median(ours), median(agg), median(ours) / median(agg));
    std::printf("longest wait of the mouse meanwhile: %.1f ms\n", median(wait));
    std::printf("a step of a drag: %.1f ms\n", median(drag));
    std::printf("memory: %.0f MB\n", memory());

    layer->snap = true;
    window.SetTool(TOOL_CREATE_POLYLINE);
    CSnapManager& snapping = window.GetSnapManager();
    snapping.RegSnapTool(TOOL_CREATE_POLYLINE);
    snapping.EnableSnap(127, true);
    snapping.ShutSnap(false);
    // Starts a line with the tool, so that the redraws and movements that follow happen while a
    // line is being drawn and can snap.
    window.OnLButtonDown({{500, 500}, Qt::LeftButton, {}});
    std::array<double, 5> withSnapping{};
    for (double& time : withSnapping)
        time = redraw(window);
    std::printf("redraw for snapping: %.2f times as long\n", median(withSnapping) / median(ours));
    std::printf("99 of 100 movements find their point in %.2f ms\n", longestOf99(window, {}, false));
    // Snapping is switched off again before the dragging, which is measured without it.
    snapping.ShutSnap(true);

    window.SetTool(TOOL_SELECT);
    window.GetGeoLayerList()->SetCurLayerId(layer->GetLayerID());
    for (int id = 1; id <= 10000; ++id)
        layer->SelectFeature(id);
    window.FinishDrawing();
    // The rounds above have moved the origin, so the sixth point of the first line is converted to
    // where it is in the window now.
    window.OnLButtonDown({window.PJtoDev(lines[0].getAt(5)).toPoint(), Qt::LeftButton, {}});
    const auto pressed = Clock::now();
    // Half a second of event handling lets timers and painting that the press set off run before
    // the steps are timed.
    while (Clock::now() < pressed + std::chrono::milliseconds(500))
        QCoreApplication::processEvents();
    std::printf("99 of 100 steps of dragging 10,000 lines take %.1f ms\n",
                longestOf99(window, Qt::LeftButton, true));
    // Ends the drag that the measured movements left under way, before the lines are exported.
    window.BreakDrag();

    auto* points = window.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(window, u"points"_s));
    for (int i = 0; i < 50000; ++i) {
        // A grid of 250 points to a row, with whole-number division: point 1003 has column 3 and
        // row 4, so it lies at (120, 40).
        CGeoPoint point({i % 250 * 40.0, i / 250 * 10.0});
        point.SetLabel(u"地点 %1"_s.arg(i));
        points->AddFeature(point);
    }
    const QTemporaryDir folder;
    double dxf = 1e9;
    for (int round = 0; round < 5; ++round) {
        const auto start = Clock::now();
        if (!MapDxf(window).WriteDxf(folder.filePath(u"map.dxf"_s))) {
            std::puts("the drawing could not be written");
            return 1;
        }
        // The best of five counts here, not the median. Each round writes the same file again, and
        // the folder removes it at the end.
        dxf = std::min(dxf, milliseconds(Clock::now() - start));
    }
    std::printf("all lines and 50,000 named points as DXF: %.0f ms\n", dxf);
}

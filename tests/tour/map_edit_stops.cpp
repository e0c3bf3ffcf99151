// Drawing, reshaping and measuring on a map, and what the mouse snaps to on the way.

#include "mapengine/map/editing/snap_manager.h"
#include "tests/mapengine/map/town.h"
#include "tests/mapengine/map_host_window.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {

/// A town, and a district beside it to draw against.
class EditWindow : public MapHostWindow
{
public:
    explicit EditWindow(const Tour& tour) : tour(tour), town(*this)
    {
        district = town.add(u"districts"_s, 3001, {.LabelPos = 0});
        district->snap = true;
        district->layerStyle.FrontColor = 0xff2d3e50;
        district->layerStyle.BackColor = 0x502d8ed0;
        CGeoPolygon old{CCoordSequence({{900, 500}, {1900, 600}, {2100, 1500}, {1100, 1700}, {900, 500}})};
        old.SetLabel(u"Old Town"_s);
        district->AddFeature(old);
        GetGeoLayerList()->SetCurLayerId(district->GetLayerID());
        SetLevelScale(1, 0.2 * devicePixelRatioF());
        ShowLevel(1, {2000, 1150});
        for (const ToolType tool : {TOOL_CREATE_POLYGON, TOOL_RESHAPE, TOOL_SELECT})
            GetSnapManager().RegSnapTool(tool);
        GetSnapManager().ShutSnap(false);
        FinishDrawing();
    }

    void moveTo(const PointD& place, int beside = 3) { MoveMouse(place, {beside, beside}); }
    void press(const PointD& place, int beside = 3)
    {
        moveTo(place, beside);
        PressMouse();
    }
    void click(const PointD& place, int beside = 3)
    {
        press(place, beside);
        ReleaseMouse();
    }
    void picture(const QString& name)
    {
        FinishDrawing();
        tour.picture(u"map-edit-"_s + name, this);
    }

    CGeoVectLayer* district;

private:
    const Tour& tour;
    Town town;
};

void edit(Tour& tour)
{
    EditWindow window(tour);
    CSnapManager& snapping = window.GetSnapManager();
    const auto only = [&snapping](int modes) {
        snapping.EnableSnap(127, false);
        snapping.EnableSnap(modes, true);
    };

    // A district beside the old one.
    window.SetTool(TOOL_CREATE_POLYGON);
    const std::pair<int, std::pair<QString, PointD>> marks[] = {
        {SNAP_VERTEX, {u"corner"_s, {1900, 600}}},
        {SNAP_MIDPOINT, {u"middle"_s, {2000, 1050}}},
        {SNAP_NEAREST, {u"edge"_s, {2060, 1320}}},
    };
    for (const auto& [mode, mark] : marks) {
        only(mode);
        window.moveTo(mark.second);
        window.picture(mark.first);
        window.click(mark.second);
        window.moveTo({2600, 1300}, 0);
    }
    only(SNAP_PERPENDICULAR);
    window.click({3000, 1000}, 0);
    window.moveTo({2036, 1214});
    window.picture(u"perpendicular"_s);
    window.GetCurToolObject()->Clear();

    // Lines through corners on which the mouse has rested.
    only(SNAP_VERTEX | SNAP_TRACKING | SNAP_INTERSECTION);
    for (const PointD& corner : {PointD(1900, 600), PointD(2100, 1500)}) {
        window.moveTo(corner);
        const auto rested = std::chrono::steady_clock::now() + std::chrono::milliseconds(600);
        tour.waitFor("the mouse to rest", [rested] { return std::chrono::steady_clock::now() > rested; });
        window.moveTo({2900, 1000}, 0);
    }
    window.moveTo({2700, 1500});
    window.picture(u"tracking"_s);
    window.moveTo({2100, 600});
    window.picture(u"crossing"_s);
    snapping.EnableSnap(SNAP_TRACKING, false);

    only(SNAP_VERTEX);
    window.SetTool(TOOL_RESHAPE);
    window.click({1500, 1100}, 0);
    window.picture(u"selected"_s);
    window.press({1900, 600}, 1);
    window.moveTo({2400, 500}, 0);
    window.picture(u"reshape"_s);
    window.BreakDrag();
    window.ReleaseMouse();

    window.SetTool(TOOL_SELECT);
    window.press({1500, 1100}, 0);
    const auto held = std::chrono::steady_clock::now() + std::chrono::milliseconds(500);
    tour.waitFor("the drag to begin", [held] { return std::chrono::steady_clock::now() > held; });
    window.moveTo({2100, 1000}, 0);
    window.picture(u"drag"_s);
    window.BreakDrag();
    window.ReleaseMouse();

    window.SetTool(TOOL_DISTANCE);
    for (const PointD& place : {PointD(900, 500), PointD(1500, 1100), PointD(2600, 900)})
        window.click(place, 0);
    window.moveTo({3000, 1400}, 0);
    window.picture(u"distance"_s);

    const std::pair<ToolType, QString> shapes[] = {
        {TOOL_CREATE_POLYLINE, u"line"_s}, {TOOL_POLY_AREA, u"area"_s}, {TOOL_POLY_SELECT, u"polygon"_s}};
    for (const auto& [tool, name] : shapes) {
        window.SetTool(tool);
        for (const PointD& place : {PointD(2500, 700), PointD(3100, 1000), PointD(2800, 1700)})
            window.click(place, 0);
        window.moveTo({2200, 1300}, 0);
        window.picture(name);
    }
    window.SetTool(TOOL_CREATE_POINT);
    window.click({2600, 1200}, 0);
    window.SetTool(TOOL_INFO_VIEW);
    window.click({2600, 1200}, 0);
    window.picture(u"point"_s);
    window.GetUnReManager().Undo();
    window.RedrawMap();

    window.SetTool(TOOL_RECT_SELECT);
    window.press({1500, 1100}, 0);
    window.moveTo({2600, 1500}, 0);
    window.picture(u"rectangle"_s);
    window.ReleaseMouse();

    window.SetTool(TOOL_CIRCLE_SELECT);
    window.press({1500, 1100}, 0);
    window.moveTo({2000, 1000}, 0);
    window.picture(u"circle"_s);
    window.ReleaseMouse();
    window.picture(u"found"_s);
}

} // namespace

const std::vector<Stop> mapEditStops = {{"map-edit", edit}};

// Districts are drawn, reshaped, dragged and measured beside old ones, by a hand that never hits a pixel.

#include <QWindow>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/editing/measure_tools.h"
#include "mapengine/map/editing/snap_manager.h"
#include "tests/mapengine/map_host_window.h"
#include "tests/mapengine/mapwindow/two_screens.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// Two districts with a gap between them, and a road that leads into the eastern one.
class DistrictWindow : public MapHostWindow
{
public:
    // In degrees the data is in 4326 and the map in 900913, so a place passes through a projection
    // on its way to the screen and back. Otherwise no projection is set here.
    DistrictWindow(bool degrees, bool fine, bool pointerMoves) : degrees(degrees), pointerMoves(pointerMoves)
    {
        QString system;
        if (degrees) {
            SetProject(CProjection::CreateProjection(900913)->GetDefinition());
            system = CProjection::CreateProjection(4326)->GetDefinition();
        }
        const auto add = [&](const QString& name) {
            auto* layer = GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(*this, name, system));
            layer->snap = true;
            return layer;
        };
        districts = add(u"districts"_s);
        GetGeoLayerList()->SetCurLayerId(districts->GetLayerID());
        for (const auto& corners : {west, east}) {
            // The first corner is repeated to close the ring, so a ring's size is one more than
            // its number of corners.
            CGeoPolygon district{CCoordSequence(
                {at(corners[0]), at(corners[1]), at(corners[2]), at(corners[3]), at(corners[0])})};
            districts->AddFeature(district);
        }
        CGeoPolyLine road{CCoordSequence({at(5, 1), at(9, 2.2)})};
        add(u"roads"_s)->AddFeature(road);

        if (fine)
            windowHandle()->setScreen(QGuiApplication::screens().last());
        // Waits until the window has taken over the pixel ratio of its screen, because the scale
        // below is computed from it. GetClientBound() counts device pixels, width() logical ones.
        if (!QTest::qWaitFor([&] { return GetClientBound().width() == (fine ? 2 : 1) * width(); }))
            qWarning("the window is on another screen");
        const PointD middle = districts->Ds2PJ(at(5, 3)), right = districts->Ds2PJ(at(6, 3));
        // One step of at() becomes 60 logical pixels wide, on either screen and in either system.
        // The places in the test and their tolerances rest on this.
        SetLevelScale(1, 60 * devicePixelRatioF() / (right.x - middle.x));
        ShowLevel(1, middle);

        CSnapManager& snapping = GetSnapManager();
        for (const ToolType tool : {TOOL_CREATE_POLYGON, TOOL_RESHAPE, TOOL_SELECT, TOOL_DISTANCE})
            snapping.RegSnapTool(tool);
        snapping.EnableSnap(SNAP_VERTEX | SNAP_MIDPOINT | SNAP_INTERSECTION | SNAP_PERPENDICULAR |
                                SNAP_NEAREST | SNAP_TRACKING,
                            true);
        snapping.ShutSnap(false);
        FinishDrawing();
    }

    /// A place in the coordinates of the data.
    PointD at(double x, double y) const
    {
        // A step is 0.0021 degrees or 217.3 metres. In metres at(5, 3) is (432321.06, 2568542.02),
        // so coordinates have fractions that rounding would change.
        return degrees ? PointD(113.1 + x * 0.0021, 22.9 + y * 0.0021)
                       : PointD(431234.56 + x * 217.3, 2567890.12 + y * 217.3);
    }
    PointD at(const PointD& place) const { return at(place.x, place.y); }

    void moveTo(const PointD& place) { MoveMouse(districts->Ds2PJ(at(place))); }
    // The redraw comes between the move and the press, so the snapped point found by the move has
    // to outlast it. The press itself is given no place.
    void click(const PointD& place)
    {
        moveTo(place);
        RedrawMap(); // something else has changed
        FinishDrawing();
        PressMouse();
        ReleaseMouse();
    }
    // The clock is put forward by 300 ms after the press, then the loop runs until a widget has
    // grabbed the mouse. Moving earlier would be a move without a drag.
    void drag(const PointD& from, const PointD& to)
    {
        moveTo(from);
        PressMouse();
        Pass(std::chrono::milliseconds(300));
        if (!QTest::qWaitFor([] { return QWidget::mouseGrabber(); }))
            qWarning("nothing is dragged");
        moveTo(to);
        ReleaseMouse();
    }
    void Pass(std::chrono::milliseconds more) { time += more; }

    // Reads the district from the layer at each call and returns a copy, so a copy taken earlier
    // keeps the old shape. Ids count from 1 in the order of adding: west is 1, east 2, the drawn
    // ones 3 and 4. An unknown id gives an empty polygon.
    CGeoPolygon district(int id) const
    {
        CGeoDataSets rows = districts->SearchByFsId(id);
        const auto* found = dynamic_cast<const CGeoPolygon*>(rows.GetNext());
        return found ? *found : CGeoPolygon();
    }

    // Corners in steps of at(), in ring order and not closed. The facing edges run from west[1] to
    // west[2] and from east[3] to east[0], with a gap of about 2.5 steps between them.
    const std::vector<PointD> west{{0.1, 0.1}, {4.3, 0.3}, {4.1, 3.7}, {0.2, 3.1}};
    const std::vector<PointD> east{{7.1, 0.2}, {9.3, 0.4}, {9.1, 5.9}, {6.8, 5.6}};
    CGeoVectLayer* districts;

private:
    // With pointerMoves off this reports failure without calling the base, so the real pointer
    // stays where it is and snapping has to do without it.
    bool MovePointer(const QPoint& pixel) override
    {
        return pointerMoves && MapHostWindow::MovePointer(pixel);
    }
    // Time stands still unless Pass() is called, so waits depend on the test and not on the speed
    // of the machine.
    std::chrono::steady_clock::time_point Now() const override
    {
        return std::chrono::steady_clock::time_point(time);
    }

    bool degrees;
    bool pointerMoves;
    std::chrono::nanoseconds time{std::chrono::hours(1)};
};

/// Whether areas lie side by side, without gap or overlap.
bool fit(const std::vector<CGeoPolygon>& areas)
{
    // The union grows area by area, and each one must touch what is there already. The order
    // therefore counts: {west, new, east} can fit, while {west, east, new} fails at east, which
    // does not reach west. The list must not be empty.
    std::unique_ptr<CFeature> all = areas[0].Clone();
    for (size_t i = 1; i < areas.size(); ++i) {
        if (!areas[i].IsTouch(*all)) // neither apart nor one inside the other
            return false;
        all = all->UnionWith(areas[i]);
    }
    const auto* parts = dynamic_cast<const CGeoMultiPolygon*>(all.get());
    // A sliver left between two borders that meet at both ends shows up as an interior ring of the
    // union, even though the areas touch. More than one part means that something lies apart.
    return parts && parts->GetFeatureCount() == 1 &&
           static_cast<const CGeoPolygon*>(parts->GetSubFeature(0))->GetInteriorRings().empty();
}

} // namespace

class MapEditingTest : public Test
{
    Q_OBJECT

private slots:
    void besideOldDistricts_data();
    void besideOldDistricts();
};

// The order of the values in a row is that of the columns, and the names are those fetched in the
// test. Both systems occur on both screens, and the unmovable pointer once in each system.
void MapEditingTest::besideOldDistricts_data()
{
    QTest::addColumn<bool>("degrees");
    QTest::addColumn<bool>("fine");
    QTest::addColumn<bool>("pointerMoves");
    QTest::newRow("metres") << false << false << true;
    QTest::newRow("degrees on a web map") << true << false << true;
    QTest::newRow("at 200 %") << true << true << true;
    QTest::newRow("where programs cannot move the pointer") << true << false << false;
    QTest::newRow("nor at 200 %") << false << true << false;
}

void MapEditingTest::besideOldDistricts()
{
    QFETCH(const bool, degrees);
    QFETCH(const bool, fine);
    QFETCH(const bool, pointerMoves);
    DistrictWindow window(degrees, fine, pointerMoves);
    const CGeoPolygon west = window.district(1), east = window.district(2);
    // Indexes follow the order of the clicks, from 0. The district is read anew each time, so the
    // result shows the latest edit.
    const auto corner = [&window](int id, int index) {
        return window.district(id).GetExteriorRing().getAt(index);
    };

    // A new one fills the gap.
    window.SetTool(TOOL_CREATE_POLYGON);
    window.click(window.west[1]);
    window.click(window.west[2]);
    window.click({6.897, 3.856});  // the foot of the perpendicular from there
    window.click({6.95, 2.9});     // the middle of the edge
    window.click({7.022, 1.6066}); // where the road crosses it
    // Only rests on the corner, without a click, and lets 600 ms pass so that tracking takes it
    // up. The next place, at 0.21, is 0.6 pixels off the corner's height of 0.2 and has to be
    // pulled level with it.
    window.moveTo(window.east[0]);
    window.Pass(std::chrono::milliseconds(600));
    window.moveTo({5.5, 0.21}); // level with the corner
    window.DoubleClick();
    // Five clicks and the double click make six corners, and the closing point is the seventh. The
    // corner that was only rested on is not among them.
    QCOMPARE(window.district(3).GetExteriorRing().getSize(), 7);
    QCOMPARE(corner(3, 0), west.GetExteriorRing().getAt(1)); // to the last bit
    QCOMPARE(corner(3, 1), west.GetExteriorRing().getAt(2));
    const PointD middle = window.at(6.95, 2.9), level = window.at(window.east[0]);
    // A sixtieth of a step is one logical pixel, 3.62 metres in the metric system. A thousandth of
    // it is far less than a hand could hit, so only a snapped point passes.
    const double pixel = window.at(1 / 60.0, 0).x - window.at(0, 0).x;
    QVERIFY(corner(3, 3).Distance(middle) < pixel / 1000);
    QVERIFY(std::abs(corner(3, 5).y - level.y) < pixel / 1000);
    QVERIFY(fit({west, window.district(3), east}));

    // Its last corner is put on one of the old district's.
    window.SetTool(TOOL_RESHAPE);
    // The click inside the new district selects it, which the drag of its corner needs.
    window.click({5.5, 2});
    QCOMPARE(window.districts->GetSelectFeatureIds(), std::set{3});
    window.FinishDrawing();
    // Takes hold of corner 5, which tracking had put at the height of 0.2, and leads it to the
    // eastern district's lower left corner.
    window.drag({5.5, 0.2}, window.east[0]);
    QCOMPARE(corner(3, 5), east.GetExteriorRing().getAt(0));
    QVERIFY(fit({west, window.district(3), east}));

    // Another one is drawn elsewhere, and dragged there by its corner.
    window.GetSnapManager().EnableSnap(SNAP_TRACKING, false);
    window.SetTool(TOOL_CREATE_POLYGON);
    window.click({1, 4.6});
    window.click({2, 5.4});
    window.moveTo({1, 5.4});
    window.DoubleClick();
    window.SetTool(TOOL_SELECT);
    window.FinishDrawing();
    // The whole triangle moves by (-0.8, -1.5) steps, so its corners end near (0.2, 3.1), (1.2,
    // 3.9) and (0.2, 3.9). The western district's upper edge is at about 3.25 where x is 1.2, so
    // the two meet only in the one corner.
    window.drag({1, 4.6}, window.west[3]);
    QCOMPARE(corner(4, 0), west.GetExteriorRing().getAt(3));
    QVERIFY(window.district(4).IsTouch(west));

    window.SetTool(TOOL_DISTANCE);
    window.click(window.west[1]);
    window.click(window.west[2]);
    const double length = static_cast<CGeoDistance*>(window.GetCurToolObject())->GetLength();
    // In degrees the length on the ground is wanted. Measured in the plane of the web map it would
    // be about 864 metres, as that is stretched by some 8.6 % at this latitude, and the tolerance
    // of 2 metres would not let it through.
    const double expected = degrees ? 791.6 : window.at(window.west[1]).Distance(window.at(window.west[2]));
    QVERIFY2(std::abs(length - expected) < (degrees ? 2 : 1e-6), qPrintable(QString::number(length)));

    // The four steps are drawing, reshaping, drawing and dragging. Measuring adds none, nor do the
    // features that the constructor put in, so the two old districts remain.
    for (int steps = 4; steps > 0; --steps)
        QVERIFY(window.GetUnReManager().Undo());
    QVERIFY(!window.GetUnReManager().CanUndo());
    QCOMPARE(window.districts->GetDataProvider()->GetFeatureCount(), 2);
}

int main(int argc, char* argv[])
{
    return runOnTwoScreens<MapEditingTest>(argc, argv);
}

#include "tst_map_editing.moc"

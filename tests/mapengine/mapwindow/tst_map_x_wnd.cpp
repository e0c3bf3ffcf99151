// The ready map window: its keys, its control and its overviews.

#include <QSignalSpy>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/mapwindow/geo_drag_nav_frame.h"
#include "mapengine/mapwindow/geo_nav_ctrl.h"
#include "mapengine/mapwindow/geo_nav_map.h"
#include "mapengine/mapwindow/map_text.h"
#include "mapengine/mapwindow/map_x_wnd.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// Somebody else has locked every second feature.
class SharedStore : public CGeoMemDataProvider
{
public:
    // An odd id is refused without asking the base, so three of six consecutive ids can go. The
    // text of GetError() ends up in the message to the user.
    bool RemoveFeature(int id) override { return id % 2 == 0 && CGeoMemDataProvider::RemoveFeature(id); }
    QString GetError() const override { return u"locked"_s; }
};

// Six stations stand in a row from x = 0 to 50, with the view centred between them at 25. They are
// added straight to the layer, which leaves nothing to undo.
class Window : public CMapXWnd
{
public:
    Window()
    {
        auto store = std::make_unique<SharedStore>();
        store->BuildRTreeSpatialIndex();
        stations = GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(*this, u"stations"_s));
        stations->SetDataProvider(std::move(store));
        for (int i = 0; i < 6; ++i) {
            CGeoPoint station({i * 10.0, 0});
            station.SetLabel(QString::number(i));
            stations->AddFeature(station);
        }
        resize(400, 300);
        show();
        ShowLevel(5, {25, 0});
    }

    void selectAll()
    {
        for (const int id : stations->GetDataProvider()->GetAllFeatureId())
            stations->SelectFeature(id);
    }
    int count() const { return stations->GetDataProvider()->GetFeatureCount(); }

    CGeoVectLayer* stations;
    int cancelled = 0;

private:
    void OnToolCancel() override { ++cancelled; }
};

} // namespace

class MapXWndTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void deleteKey();
    void escKey();
    void control();
    void fixedOverview();
};

void MapXWndTest::initTestCase()
{
    CGeoRender::InitRenderContext();
    QVERIFY(LoadMapTexts(Folders::data() + "/Language/ENG/VelmoraEng.xml"_L1));
}

void MapXWndTest::deleteKey()
{
    Window window;
    QStringList messages;
    bool answer = false;
    // The reply is read from the variable at each call, so the test changes its mind by setting
    // it. The function refers to locals of this test, so the one before it is put back at the end.
    const auto before = showMessage.provide([&](const QString& text, const QString&, MessageKind) {
        messages << text;
        return answer;
    });
    const auto press = [&] { QTest::keyClick(&window, Qt::Key_Delete); };
    press(); // nothing is selected
    window.selectAll();
    press(); // nor edited
    window.stations->GetDataProvider()->BeginEdit();
    window.stations->editable = false;
    press();
    // Three presses were silent: without a selection, with one but outside an edit, and in an edit
    // of a layer that is not editable. Each lacks just one more condition than the next.
    QCOMPARE(messages, QStringList());

    window.stations->editable = true;
    press();
    QCOMPARE(messages.size(), 1);
    // The question was answered with no, so nothing is deleted and the selection stays.
    QCOMPARE(window.count(), 6);
    QCOMPARE(window.stations->GetSelectFeatureCount(), 6);

    answer = true;
    press();
    QCOMPARE(window.count(), 3);
    // The locked three stay selected, so the user can see which ones are left.
    QCOMPARE(window.stations->GetSelectFeatureCount(), 3);
    QCOMPARE(messages.last(), u"3 objects could not be deleted: locked"_s);
    // Nothing is removed this time, so no undo step may be added. The single Undo() after it has
    // to bring back the three deleted before.
    press(); // none can be
    QVERIFY(window.GetUnReManager().Undo());
    QCOMPARE(window.count(), 6);
    QVERIFY(!window.GetUnReManager().CanUndo());
    showMessage.provide(before);
}

/// The Esc that closes a dialog is released when the map has the focus again.
void MapXWndTest::escKey()
{
    Window window;
    window.SetTool(TOOL_DISTANCE);
    // A release without its press must not cancel the tool; only the press does.
    QTest::keyRelease(&window, Qt::Key_Escape);
    QCOMPARE(window.cancelled, 0);
    QTest::keyPress(&window, Qt::Key_Escape);
    QCOMPARE(window.cancelled, 1);
}

void MapXWndTest::control()
{
    Window window;
    window.SetLevelCount(11);
    window.SetNavCtrl({10, 20}, false);
    window.SetNavCtrl({50, 50}, true); // there is one
    auto* control = window.findChild<CGeoNavCtrl*>();
    // The second call changes nothing, as the control exists. Its left edge stays 55 pixels from
    // the window's right edge: 400 - 55 = 345, and after the resize 500 - 55 = 445.
    QCOMPARE(control->pos(), QPoint(345, 20));
    window.resize(500, 300);
    QCOMPARE(control->pos(), QPoint(445, 20));

    const auto press = [&](int x, int y) { QTest::mousePress(control, Qt::LeftButton, {}, {x, y}); };
    const auto release = [&](int x, int y) { QTest::mouseRelease(control, Qt::LeftButton, {}, {x, y}); };
    const PointD center = window.GetScreenCenter();
    const double ratio = window.devicePixelRatioF();
    press(10, 20);
    // A press counts only if the release is on the arrow too. Two pixels off, as further down, is
    // still on it.
    release(36, 20); // beside the arrow
    QCOMPARE(window.GetScreenCenter(), center);
    press(10, 20);
    release(12, 22);
    // The map moves by a full window width. The old centre now lies 500 logical pixels to the
    // right of the new one, and the positions are in device pixels.
    QCOMPARE(window.PJtoDev(center).x() - window.PJtoDev(window.GetScreenCenter()).x(), 500 * ratio);

    // Ends the running zoom first, so the next press starts from a settled level.
    const auto level = [&] {
        window.EndZoom();
        return window.GetCurLevel();
    };
    press(20, 60);
    release(20, 60);
    QCOMPARE(level(), 6);
    press(20, 80); // the slider's upper end
    release(20, 80);
    QCOMPARE(level(), 11);
    press(20, 79); // the thumb is there
    // The control is 20 pixels down in a window 300 high, so this is beyond the window's lower
    // edge. The thumb has to stop at the lowest visible level.
    QTest::mouseMove(control, {20, 300});
    release(20, 300);
    QCOMPARE(level(), window.GetMinVisibleLevel());
}

void MapXWndTest::fixedOverview()
{
    Window window;
    CGeoNavMap overview(window);
    overview.resize(200, 200);
    overview.show();
    overview.SetNavBound(RectB(0, 0, 100, 50));
    const double ratio = overview.devicePixelRatioF();
    // The map keeps the shape of its bound: 100 by 50 units in a width of 200 gives a height of
    // 100. With force fill it takes up the whole widget, whatever the shape.
    QCOMPARE(overview.GetClientBound().size(), QSize(200, 100) * ratio);
    QCOMPARE(overview.grab().toImage().pixelColor(10, 10), QColor(Qt::white));
    overview.EnableForceFill(true);
    for (const QSize& size : {QSize(300, 100), QSize(100, 300), QSize(200, 200)}) {
        overview.resize(size);
        QCOMPARE(overview.GetClientBound().size(), size * ratio);
    }
    // The last size in the loop was 200 by 200, so a logical pixel is half a unit and the drag
    // below works at that scale.
    QCOMPARE(overview.GetViewBox().Width(), 100);
    QCOMPARE(overview.GetScreenCenter(), PointD(50, 25));

    // Its frame moves the main map, and follows it.
    connect(&window, &CMapXWnd::viewChanged, &overview,
            [&] { overview.SetCurMapBound(window.GetViewBox()); });
    // At 20 device pixels per unit the main window shows about 20 by 15 units at a ratio of 1, so
    // the frame is small enough to be moved about in the overview. The connection above must exist
    // by now, or the frame would not be at (30, 30) when it is pressed.
    window.SetLevelScale(5, 20);
    window.ShowLevel(5, {30, 30});
    const auto at = [&](double x, double y) { return (overview.PJtoDev(PointD(x, y)) / ratio).toPoint(); };
    QTest::mousePress(&overview, Qt::LeftButton, {}, at(30, 30));
    QTest::mouseMove(&overview, at(60, 10));
    QTest::mouseRelease(&overview, Qt::LeftButton, {}, at(60, 10));
    // The mouse hits whole pixels of half a unit each, so the centre can be off by a fraction of a
    // unit.
    QVERIFY(window.GetScreenCenter().Distance({60, 10}) < 1);
    const auto* frame = static_cast<const CGeoDragNavFrame*>(overview.GetCurToolObject());
    QVERIFY(frame->GetFrame().contains(overview.PJtoDev(PointD(60, 10))));
}

QTEST_MAIN(MapXWndTest)
#include "tst_map_x_wnd.moc"

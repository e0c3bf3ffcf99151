// A window with a town and 100,000 houses around it, driven by mouse and wheel as an operator does it.

#include <random>

#include <QDialog>
#include <QWheelEvent>

#include "mapengine/mapwindow/map_widget.h"
#include "support/base/files.h"
#include "tests/mapengine/map/town.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// Counts its pictures.
class TownWindow : public MapWidget
{
public:
    // The fixed seed gives the same houses on every run. The random number is unsigned, so it
    // becomes a double before 18000 is taken off, as it would wrap around below zero otherwise.
    // Coordinates run from -18000 to 21999.
    TownWindow()
    {
        SetMapBkColor(0xffd6dcce);
        CGeoVectLayer* houses = Town(*this).add(u"houses"_s, 3004, {.LabelAutoAdjust = true});
        houses->layerStyle.PointStyle = 3;
        houses->layerStyle.FrontColor = 0xffb0a89c;
        houses->minLabelLevel = 6000;
        std::mt19937 random(1);
        for (int i = 0; i < 100000; ++i) {
            CGeoPoint house({double(random() % 40000) - 18000, double(random() % 40000) - 18000});
            house.SetLabel(u"House %1"_s.arg(i));
            houses->AddFeature(house);
        }
        SetGeoMapScale(20000, 10);
        CenterMap({2000, 1150});
        resize(800, 520);
        show();
    }

    /// Waits until everything is drawn.
    bool settles()
    {
        // Only a drawing that ends after this call counts, so call it right after the action that
        // causes one. If nothing is drawn again, it gives up after 20 seconds and returns false.
        const int before = drawn;
        return QTest::qWaitFor([&] { return drawn > before; }, 20000);
    }

    int drawn = 0;
    int changes = 0;

private:
    void DrawUserData(CGeoRender&) override { ++drawn; }
    void OnMapChanged() override { ++changes; }
};

} // namespace

class MapWidgetTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void drag();
    void hiddenDuringADrag();
    void dialogDuringADrag();
    void wheel();
};

// Qt Test runs this before the other tests and leaves them out if it fails. The symbols have to be
// loaded before a window draws with them.
void MapWidgetTest::initTestCase()
{
    CGeoRender::InitRenderContext();
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + "/sysdata/symbol"_L1);
    QVERIFY(CRenderManager::GetRenderManager().Load(u"google"_s));
}

void MapWidgetTest::drag()
{
    TownWindow window;
    QVERIFY(window.settles());
    const QImage before = window.grab().toImage();
    const int drawn = window.drawn;
    // Showing the window has reported changes already, so the count starts anew for the drag.
    window.changes = 0;
    QTest::mousePress(&window, Qt::LeftButton, {}, {400, 300});
    QTest::mouseMove(&window, {450, 280});
    const QImage during = window.grab().toImage();
    const double ratio = before.devicePixelRatio();
    // The part of the old picture that is still in view after a move by (50, -20). It goes from
    // (100, 100) to (600, 350) and lands at (150, 80) to (650, 330), clear of the strips uncovered
    // at the left and at the bottom. Images count device pixels, hence the ratio.
    const QRect kept = QRect(QPoint(100, 100) * ratio, QSize(500, 250) * ratio);
    QCOMPARE(during.copy(kept.translated(QPoint(50, -20) * ratio)), before.copy(kept));
    QCOMPARE(window.drawn, drawn); // no layer was drawn for it
    QTest::mouseRelease(&window, Qt::LeftButton, {}, {450, 280});
    QVERIFY(window.settles());
    // The whole drag is reported as one change, not one for each move.
    QCOMPARE(window.changes, 1);
}

void MapWidgetTest::hiddenDuringADrag()
{
    TownWindow window;
    QVERIFY(window.settles());
    window.changes = 0;
    QTest::mousePress(&window, Qt::LeftButton, {}, {400, 300});
    QTest::mouseMove(&window, {450, 280});
    window.hide();
    // Hiding must end the drag, since no release is ever sent here. The place reached is kept and
    // reported once.
    QVERIFY(!QWidget::mouseGrabber());
    window.show();
    QVERIFY(window.settles());
    QCOMPARE(window.changes, 1);
    window.OffsetMap(5, 0); // has no effect during a drag
    QCOMPARE(window.changes, 2);
}

/// An alarm, say, or the question whether to delete what is being dragged.
void MapWidgetTest::dialogDuringADrag()
{
    TownWindow window;
    QVERIFY(window.settles());
    for (const ToolType tool : {TOOL_PAN, TOOL_POLY_SELECT, TOOL_RECT_SELECT}) {
        window.SetTool(tool);
        QTest::mousePress(&window, Qt::LeftButton, {}, {400, 300});
        QTest::mouseMove(&window, {450, 280});
        QCOMPARE(QWidget::mouseGrabber(), &window);
        // open() returns at once, unlike exec(), so the grab can be checked while the dialog is
        // up. The dialog goes at the end of each round, before the next tool is pressed.
        QDialog dialog(&window);
        dialog.open();
        QVERIFY(!QWidget::mouseGrabber());
    }
}

void MapWidgetTest::wheel()
{
    TownWindow window;
    QVERIFY(window.settles());
    const QPointF mouse(200, 100);
    // The place under the mouse is noted before the zoom and must be under it afterwards. The
    // mouse is away from the middle, so a zoom about the centre would fail.
    const PointD place = window.DevtoPJ(window.ToMapPixel(mouse));
    // A notch is 120. Two halves of 60 add up to one level, from 10 to 11, and -480 at the end is
    // four levels down, from 12 to 8. sendEvent() returns when the event is handled, so the level
    // can be read right after it.
    const auto turn = [&](int delta) {
        QWheelEvent event(mouse, window.mapToGlobal(mouse), {}, {0, delta}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&window, &event);
    };
    turn(60); // half a notch, as touch pads do
    QCOMPARE(window.GetCurLevel(), 10);
    turn(60);
    QCOMPARE(window.GetCurLevel(), 11);
    turn(120); // while the zoom is on its way
    QVERIFY(window.settles());
    QCOMPARE(window.GetCurLevel(), 12);
    QCOMPARE(window.PJtoDev(place), window.ToMapPixel(mouse));
    // One map unit is exactly as wide as the level's scale says, so nothing of the animated zoom
    // is left over.
    QCOMPARE(window.PJtoDev(RectB(0, 0, 1, 1)).width(), window.GetLevelScale(12));
    turn(-480);
    QVERIFY(window.settles());
    QCOMPARE(window.GetCurLevel(), 8);
}

QTEST_MAIN(MapWidgetTest)
#include "tst_map_widget.moc"

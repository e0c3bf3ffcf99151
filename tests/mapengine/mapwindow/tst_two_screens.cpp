// Maps on a common screen and on one with twice the resolution.

#include <QTemporaryDir>
#include <QWindow>

#include "mapengine/map/documents/stored_map.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/map/tiles/tms_tile_provider.h"
#include "mapengine/mapwindow/map_widget.h"
#include "tests/mapengine/mapwindow/two_screens.h"
#include "tests/testing/test.h"

class TwoScreensTest : public Test
{
    Q_OBJECT

private slots:
    void followsItsScreen();
    void eachHasItsResolution();
    void tilesBeforeTheFirstPicture();
    void documents();
};

/// Notes the resolution in which its layers are drawn.
class NotingMap : public MapWidget
{
public:
    int dpi = 0;

private:
    void DrawUserData(CGeoRender&) override { dpi = CRenderManager::m_RenderContex.dpiX; }
};

void TwoScreensTest::followsItsScreen()
{
    CGeoRender::InitRenderContext();
    MapWidget window;
    window.resize(400, 300);
    window.show();
    window.ShowLevel(3, {50, 60});
    QCOMPARE(window.GetClientBound().size(), QSize(400, 300));
    const RectB shown = window.GetViewBox();

    window.windowHandle()->setScreen(QGuiApplication::screens().last());
    QTRY_COMPARE(window.GetClientBound().size(), QSize(800, 600));
    QCOMPARE(CRenderManager::m_RenderContex.dpiX, 192);
    QCOMPARE(window.GetScreenCenter().Distance({50, 60}), 0);
    QCOMPARE(window.GetViewBox().Width(), shown.Width());
}

void TwoScreensTest::eachHasItsResolution()
{
    NotingMap common, fine;
    common.show();
    fine.show();
    fine.windowHandle()->setScreen(QGuiApplication::screens().last());
    QTRY_COMPARE(fine.dpi, 192);
    for (NotingMap* map : {&common, &fine, &common}) {
        map->dpi = 0;
        map->RedrawMap();
        QTRY_COMPARE(map->dpi, map == &fine ? 192 : 96);
    }
}

/// A map takes up the scales of its tiles in a window that lies on the fine screen already.
void TwoScreensTest::tilesBeforeTheFirstPicture()
{
    QWidget window;
    window.show();
    window.windowHandle()->setScreen(QGuiApplication::screens().last());
    QTRY_COMPARE(window.devicePixelRatioF(), 2);
    MapWidget map(&window);
    auto tiles = std::make_unique<CGeoTileLayer>(map, QStringLiteral("tiles"));
    tiles->SetTileProvider(CTMSTileProvider::CreateCommon());
    map.AdjustToTileLayer(*tiles);
    map.resize(100, 100);
    map.show();
    QTRY_COMPARE(map.GetClientBound().size(), QSize(200, 200));
    QCOMPARE(map.GetLevelScale(1), 2 * 256 / 360.0);
}

/// What was saved on one screen covers as much of a window on another one.
void TwoScreensTest::documents()
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("map.xml"));
    MapWidget fine;
    fine.resize(400, 300);
    fine.show();
    fine.windowHandle()->setScreen(QGuiApplication::screens().last());
    QTRY_COMPARE(fine.GetClientBound().size(), QSize(800, 600));
    fine.ShowLevel(3, {50, 60});
    MapWidget common; // whose resolution counts last
    common.resize(400, 300);
    common.show();
    QTRY_COMPARE(common.GetClientBound().size(), QSize(400, 300));
    QVERIFY(fine.SaveMapFile(path, {}));
    QVERIFY(common.LoadMapFile(path));
    QCOMPARE(common.GetViewBox(), fine.GetViewBox());
    common.ShowLevel(1, {});
    QVERIFY(common.SaveMapFile(path, {}));
    QVERIFY(fine.LoadMapFile(path));
    QCOMPARE(fine.GetViewBox(), common.GetViewBox());
}

int main(int argc, char* argv[])
{
    return runOnTwoScreens<TwoScreensTest>(argc, argv);
}

#include "tst_two_screens.moc"

// Maps on a common screen and on one with twice the resolution.

#include <QTemporaryDir>
#include <QWindow>

#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/map/tiles/tms_tile_provider.h"
#include "mapengine/mapwindow/map_widget.h"
#include "support/base/files.h"
#include "tests/mapengine/map_workshop.h"
#include "tests/mapengine/mapwindow/two_screens.h"
#include "tests/testing/test.h"

class TwoScreensTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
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

void TwoScreensTest::initTestCase()
{
    CGeoRender::InitRenderContext();
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + QStringLiteral("/sysdata/symbol"));
}

void TwoScreensTest::followsItsScreen()
{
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

/// A map that was saved on one screen looks the same on another one.
void TwoScreensTest::documents()
{
    const QTemporaryDir folder;
    const QString saved = folder.filePath(QStringLiteral("map.xml"));
    QVERIFY(CRenderManager::GetRenderManager().Load(QStringLiteral("google")));
    const auto picture = [](MapWorkshop& window) {
        window.map.FinishDrawing();
        return window.map.ExportMap().scaled(400, 300, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    /// Shades of grey for a pixel.
    const auto difference = [](const QImage& one, const QImage& other) {
        double sum = 0;
        for (int y = 0; y < one.height(); ++y) {
            for (int x = 0; x < one.width(); ++x)
                sum += std::abs(qGray(one.pixel(x, y)) - qGray(other.pixel(x, y)));
        }
        return sum / (one.width() * one.height());
    };
    const auto open = [](MapWorkshop& window, const QString& path) {
        int opened = 0;
        connect(&window.map, &CMapXWnd::layerOpened, &window, [&] { ++opened; });
        window.openFile(path);
        QTRY_COMPARE_WITH_TIMEOUT(opened, 6, 60000);
        window.map.disconnect(&window);
    };
    MapWorkshop fine({800, 500});
    fine.windowHandle()->setScreen(QGuiApplication::screens().last());
    QTRY_COMPARE(fine.map.devicePixelRatioF(), 2);
    open(fine, QCoreApplication::applicationDirPath() + QStringLiteral("/../demo/maps/company.xml"));
    fine.map.SetLevel(4);           // districts, accidents and customers
    MapWorkshop common({800, 500}); // whose resolution counts from now on
    const QImage empty = picture(common);
    fine.saveFile(saved);
    open(common, saved);
    QTRY_VERIFY_WITH_TIMEOUT(difference(picture(common), picture(fine)) < 2, 60000);
    QVERIFY(difference(picture(common), empty) > 5);
}

int main(int argc, char* argv[])
{
    return runOnTwoScreens<TwoScreensTest>(argc, argv);
}

#include "tst_two_screens.moc"

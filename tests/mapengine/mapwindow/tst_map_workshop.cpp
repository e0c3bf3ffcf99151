// People at work in the map window: the company's map of the demo's town, by mouse.

#include <QTemporaryDir>

#include "demo/layers/town_data.h"
#include "mapengine/mapwindow/geo_nav_ctrl.h"
#include "mapengine/mapwindow/map_text.h"
#include "support/base/files.h"
#include "tests/mapengine/map_workshop.h"
#include "tests/mapengine/mapwindow/dialog_fields.h"
#include "tests/mapengine/mapwindow/tree_mouse.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

// The fills given in the document below, fully opaque. Pixels are compared with them exactly, so a
// change has to be made in both places.
constexpr QRgb homes = 0xffe3c55a, shops = 0xff4fb5a2, industry = 0xff8f78c8;

// Three layers have a file and report that they were opened; the catalog is only a group. The
// values are what the field holds, the labels what the tree shows: "industry" appears as
// Factories.
constexpr char document[] = R"(<Map>
  <Projection>+proj=merc +lon_0=0 +k=1 +x_0=0 +y_0=0 +a=6378137 +b=6378137 +units=m +no_defs</Projection>
  <Layers>
    <Layer type="VectorLayer"><LayerName>Streets</LayerName><DbFile>one_way.geojson</DbFile></Layer>
    <Layer type="RasterLayer"><LayerName>Photo</LayerName><DbFile>photo.jpg</DbFile></Layer>
    <Layer type="Catalog"><LayerName>Company</LayerName>
      <Layer type="ThemLayer"><LayerName>Districts</LayerName><DbFile>districts.geojson</DbFile>
        <ThemeType>SingleVal</ThemeType><ThemeField>kind</ThemeField>
        <ValueList>
          <Item><Value>homes</Value><Label>Homes</Label><Symbol><BackColor>FFE3C55A</BackColor></Symbol></Item>
          <Item><Value>shops</Value><Label>Shops</Label><Symbol><BackColor>FF4FB5A2</BackColor></Symbol></Item>
          <Item><Value>industry</Value><Label>Factories</Label><Symbol><BackColor>FF8F78C8</BackColor></Symbol></Item>
        </ValueList></Layer>
    </Layer>
  </Layers>
</Map>)";

/// All that a tree shows, row by row.
QStringList rows(CLayerTreeCtrl& tree)
{
    // A row is the parent's name, its own name and its check state, where 0 is unchecked and 2
    // checked. Comparing two such lists compares order, nesting and checks at once.
    QStringList all;
    for (QTreeWidgetItemIterator each(&tree); *each; ++each) {
        const QString path = (*each)->parent() ? (*each)->parent()->text(0) + u'/' : QString();
        all << path + (*each)->text(0) + u' ' + QString::number((*each)->checkState(0));
    }
    return all;
}

QImage picture(MapWorkshop& window)
{
    // Finishes the drawing first, so a caller sees the effect of its last action and need not wait
    // for it.
    window.map.FinishDrawing();
    return window.map.ExportMap();
}

} // namespace

class MapWorkshopTest : public Test
{
    Q_OBJECT

private slots:
    void townByMouse();
};

void MapWorkshopTest::townByMouse()
{
    if (!canDrag())
        QSKIP("no drag and drop on this display");
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"town.xml"_s);
    QCOMPARE(demo::writeTownData(folder.path()), QString());
    QVERIFY(writeFile(path, document));
    CGeoRender::InitRenderContext();
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + "/sysdata/symbol"_L1);
    QVERIFY(CRenderManager::GetRenderManager().Load(u"google"_s));

    QVERIFY(LoadMapTexts(Folders::data() + "/Language/ENG/VelmoraEng.xml"_L1));

    MapWorkshop window;
    int opened = 0;
    // Has to be connected before a file is opened, or early layers would be missed. The count goes
    // up before the error is compared, because a failed QCOMPARE leaves the function at once.
    const auto countOpened = [&](MapWorkshop& in) {
        connect(&in.map, &CMapXWnd::layerOpened, &in, [&](CGeoLayer*, const QString& error) {
            ++opened;
            QCOMPARE(error, QString());
        });
    };
    countOpened(window);
    window.openFile(path);
    window.tree.expandAll();
    // Looks the row up by its text at each use, so no pointer is kept while the tree is
    // rearranged. The texts used must be unique in the tree.
    const auto item = [&](const QString& text) {
        return window.tree.findItems(text, Qt::MatchExactly | Qt::MatchRecursive).value(0);
    };
    // Draws the map anew for each call and counts exact matches only. Blended pixels at edges do
    // not count, which is why the checks ask for more than 1000 and not for a fixed number.
    const auto pixels = [&](QRgb color) {
        const QImage shown = picture(window);
        int count = 0;
        for (int y = 0; y < shown.height(); ++y) {
            for (int x = 0; x < shown.width(); ++x)
                count += shown.pixel(x, y) == color;
        }
        return count;
    };
    // The bounds asked for below need the data, so all three layers have to be open first.
    QTRY_COMPARE_WITH_TIMEOUT(opened, 3, 30000);
    window.map.MakeLevelByMapBound();
    window.map.ShowBound(
        window.map.GetGeoLayerList()
            ->GetLayerByName(u"Districts"_s)
            ->Ds2PJ(window.map.GetGeoLayerList()->GetLayerByName(u"Districts"_s)->GetBound()));
    QTRY_VERIFY_WITH_TIMEOUT(pixels(homes) > 1000 && pixels(shops) > 1000, 30000);

    // One kind leaves the map.
    const QRect row = window.tree.visualItemRect(item(u"Homes"_s));
    // Nine pixels from the left of the row is its check box; the check state below proves that it
    // was hit.
    QTest::mouseClick(window.tree.viewport(), Qt::LeftButton, {}, {row.left() + 9, row.center().y()});
    QCOMPARE(item(u"Homes"_s)->checkState(0), Qt::Unchecked);
    QCOMPARE(pixels(homes), 0);
    QVERIFY(pixels(shops) > 1000);

    // Another one gets a new fill.
    constexpr QRgb newFill = 0xff102030;
    // The double click below does not return while the modal dialog is open, so what happens in
    // the dialog is queued beforehand and runs in the dialog's own event loop.
    QTimer::singleShot(0, &window, [&] {
        auto dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        pickColor(field<QPushButton>(*dialog, u"Background"), newFill);
        dialog->accept();
    });
    TreeMouse(window.tree).doubleClick(item(u"Shops"_s));
    QCOMPARE(pixels(shops), 0);
    QVERIFY(pixels(newFill) > 1000);

    // Above the photo in the tree, the districts lie below it on the map.
    const int before = pixels(newFill) + pixels(industry);
    // The layer leaves its catalog and lands between Streets and Photo, at index 1. Rows further
    // down are drawn later, so the photo now covers districts that it lay under before.
    TreeMouse(window.tree).drag(item(u"Districts"_s), item(u"Streets"_s));
    QCOMPARE(window.tree.indexOfTopLevelItem(item(u"Districts"_s)), 1);
    const int left = pixels(newFill) + pixels(industry);
    QVERIFY2(left < before - 1000, qPrintable(u"%1 of %2"_s.arg(left).arg(before)));

    // The control moves the map, and the overview's frame does.
    const PointD center = window.map.GetScreenCenter();
    QTest::mouseClick(window.map.findChild<CGeoNavCtrl*>(), Qt::LeftButton, {}, {10, 20});
    QVERIFY(window.map.GetScreenCenter().x < center.x);
    const PointD moved = window.map.GetScreenCenter();
    // The middle of the frame, which is the view of the main map. PJtoDev() gives device pixels
    // and mouse events take logical ones, hence the division.
    const QPoint frame =
        window.overview.PJtoDev(window.map.GetViewBox()).center().toPoint() / window.devicePixelRatioF();
    QTest::mousePress(&window.overview, Qt::LeftButton, {}, frame);
    QTest::mouseMove(&window.overview, frame + QPoint(15, 0));
    QTest::mouseRelease(&window.overview, Qt::LeftButton, {}, frame + QPoint(15, 0));
    // Compared with the centre after the click on the control, not with the first one, so that the
    // two movements are proved separately.
    QVERIFY(window.map.GetScreenCenter().x > moved.x);

    // Saved and opened in another window, tree and map are the same.
    const QString saved = folder.filePath(u"saved.xml"_s);
    // Saved beside the first document, so file names relative to the folder lead to the same data.
    window.saveFile(saved);
    MapWorkshop other;
    // Both windows count into the same variable, so it starts again before the second one opens
    // its layers.
    opened = 0;
    countOpened(other);
    other.openFile(saved);
    QTRY_COMPARE_WITH_TIMEOUT(opened, 3, 30000);
    QCOMPARE(rows(other.tree), rows(window.tree));
    // The pictures must be alike in every pixel, so the view has to come back from the file too,
    // not just the layers and their colours.
    QTRY_VERIFY_WITH_TIMEOUT(picture(other) == picture(window), 30000);
}

QTEST_MAIN(MapWorkshopTest)
#include "tst_map_workshop.moc"

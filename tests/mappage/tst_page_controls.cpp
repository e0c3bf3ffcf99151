// The controls that float over a map page, beside the demo platform's map server.

#include "mapengine/mapwindow/geo_drag_nav_frame.h"
#include "mappage/gis_map_page.h"
#include "tests/mappage/map_pages.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class PageControlsTest : public Test
{
    Q_OBJECT

private slots:
    void cleanup();

    void sliderHasAPlaceForEachLevel_data();
    void sliderHasAPlaceForEachLevel();
    void stripMovesTheMap();
    void handClosesWhileItHoldsTheMap();
    void overviewFollowsAndLeads();
    void overviewFitsOtherMaps();
    void searchListsPlaces();
    void searchSaysWhyThereIsNothing();
    void buttonNamesTheMapShown();
    void nothingOverlaps_data();
    void nothingOverlaps();
    void speaksAnotherLanguage();

private:
    void openPage();
    template <typename Control>
    Control& control()
    {
        return *page->findChild<Control*>();
    }
    PanelButton& button(const QString& text);
    void openSearch();
    void search(const QString& text);
    QString row(int index) { return control<PlaceList>().item(index)->text(); }

    MapPages pages;
    std::unique_ptr<QWidget> host;
    CGisMapPage* page = nullptr;
};

namespace {

const PointD town(113.25, 25.35);

void setLanguage(const QString& file)
{
    QVERIFY(GisSetLanguageXmlW(Folders::data() + "/Language/"_L1 + file));
}

} // namespace

void PageControlsTest::openPage()
{
    setLanguage(u"CHS/VelmoraChs.xml"_s);
    host = std::make_unique<QWidget>();
    host->resize(800, 600);
    page = GisCreateSorvan(host.get());
    GisSetSorvanOpction(page, {.searchBar = true});
    host->show();
    GisSetMapScreenCenterAndLevel(page, town, 14);
}

void PageControlsTest::cleanup()
{
    host.reset();
    GisClearMapData(MapData::Everything);
}

PanelButton& PageControlsTest::button(const QString& text)
{
    for (PanelButton* found : page->findChildren<PanelButton*>()) {
        if (found->text() == text)
            return *found;
    }
    qFatal("No button %s", qPrintable(text));
}

// The control strip

void PageControlsTest::sliderHasAPlaceForEachLevel_data()
{
    QTest::addColumn<LevelSlider>("slider");
    QTest::addColumn<int>("level");
    QTest::addColumn<int>("highest"); // y of the level's band
    QTest::addColumn<int>("lowest");
    QTest::addColumn<int>("thumbTop");
    const LevelSlider many{4, 22}, few{5, 20};
    QTest::newRow("nearest of many") << many << 22 << 60 << 86 << 78;
    QTest::newRow("one below") << many << 21 << 87 << 91 << 83;
    QTest::newRow("second of many") << many << 5 << 167 << 171 << 163;
    QTest::newRow("farthest of many") << many << 4 << 172 << 200 << 173;
    QTest::newRow("nearest of few") << few << 20 << 60 << 86 << 77;
    QTest::newRow("second of few") << few << 6 << 165 << 170 << 161;
    QTest::newRow("farthest of few") << few << 5 << 171 << 200 << 173;
}

void PageControlsTest::sliderHasAPlaceForEachLevel()
{
    QFETCH(const LevelSlider, slider);
    QFETCH(const int, level);
    QFETCH(const int, highest);
    QFETCH(const int, lowest);
    QCOMPARE(slider.LevelFromY(highest), level);
    QCOMPARE(slider.LevelFromY(lowest), level);
    QTEST(slider.ThumbTop(level), "thumbTop");
}

void PageControlsTest::stripMovesTheMap()
{
    openPage();
    auto& strip = control<CMapCtrlTool>();
    const LevelSlider slider{page->GetMinLevel(), page->GetMaxLevel()};
    const auto press = [&](const QPoint& point) { QTest::mouseClick(&strip, Qt::LeftButton, {}, point); };
    QCOMPARE(strip.GetThumbTop(), slider.ThumbTop(14));
    press({28, 60});
    QCOMPARE(GisGetCurLevel(page), 15);
    QCOMPARE(strip.GetThumbTop(), slider.ThumbTop(15));
    press({28, 195});
    press({28, 195});
    QCOMPARE(GisGetCurLevel(page), 13);

    const PointD before = GisGetScreenCenter(page);
    press({30, 30}); // on the edges of two arrows: down
    QVERIFY(GisGetScreenCenter(page).y < before.y);
    QCOMPARE(GisGetScreenCenter(page).x, before.x);
    press({5, 18});
    QVERIFY(GisGetScreenCenter(page).x < before.x);

    const QPoint thumb(20, strip.GetThumbTop() + 5);
    QTest::mousePress(&strip, Qt::LeftButton, {}, thumb);
    QTest::mouseMove(&strip, {20, -100});
    QCOMPARE(strip.GetThumbTop(), LevelSlider::top);
    QTest::mouseRelease(&strip, Qt::LeftButton, {}, {20, -100});
    QCOMPARE(GisGetCurLevel(page), page->GetMaxLevel());
    press({28, 60});
    QCOMPARE(GisGetCurLevel(page), page->GetMaxLevel());
    QCOMPARE(strip.GetThumbTop(), slider.ThumbTop(page->GetMaxLevel()));
}

void PageControlsTest::handClosesWhileItHoldsTheMap()
{
    openPage();
    QWidget& map = page->GetMap();
    QCOMPARE(map.cursor().shape(), Qt::OpenHandCursor);
    QTest::mousePress(&map, Qt::LeftButton, {}, {400, 300});
    QCOMPARE(map.cursor().shape(), Qt::ClosedHandCursor);
    QTest::mouseRelease(&map, Qt::LeftButton, {}, {400, 300});
    QCOMPARE(map.cursor().shape(), Qt::OpenHandCursor);
}

// The overview

void PageControlsTest::overviewFollowsAndLeads()
{
    openPage();
    auto& pane = control<CMapEagleEye>();
    QVERIFY(pane.isHidden());
    QTest::mouseClick(&button(u"鹰眼图"_s), Qt::LeftButton);
    QVERIFY(pane.isVisible());

    auto& overview = control<CGeoNavMapEx>();
    const auto frame = [&] {
        return static_cast<CGeoDragNavFrame*>(overview.GetCurToolObject())->GetFrame();
    };
    const QPointF middle = QRectF(overview.rect()).center();
    QVERIFY((frame().center() - middle).manhattanLength() < 2);
    QVERIFY(frame().width() > overview.width() / 4.0 && frame().width() < overview.width() * 3 / 4.0);
    const QColor blank(0xF3, 0xF4, 0xF5);
    const auto blankPixels = [&] {
        const QImage picture = overview.ExportMap();
        int count = 0;
        for (int x = 0; x < picture.width(); ++x)
            for (int y = 0; y < picture.height(); ++y)
                count += picture.pixelColor(x, y) == blank;
        return count;
    };
    QTRY_VERIFY_WITH_TIMEOUT(blankPixels() < 20, 20000);

    const PointD wanted = overview.PJtoBL(overview.DevtoPJ(middle + QPointF(30, 20)));
    const QPoint from = frame().center().toPoint();
    QTest::mousePress(&overview, Qt::LeftButton, {}, from);
    QTest::mouseMove(&overview, from + QPoint(30, 20));
    QTest::mouseRelease(&overview, Qt::LeftButton, {}, from + QPoint(30, 20));
    QCOMPARE(GisGetCurLevel(page), 14);
    const PointD now = GisGetScreenCenter(page);
    QVERIFY(std::abs(now.x - wanted.x) < 0.01 && std::abs(now.y - wanted.y) < 0.01);
    QVERIFY((frame().center() - middle).manhattanLength() < 2);
}

/// A web map may have another coordinate system than its overview.
void PageControlsTest::overviewFitsOtherMaps()
{
    openPage();
    QTest::mouseClick(&button(u"鹰眼图"_s), Qt::LeftButton);
    constexpr int baidu = 1, platformsOwn = 7;
    GisSetMap2DType(baidu, PlatformAddresses);
    const auto& overview = control<CGeoNavMapEx>();
    const auto* frame = static_cast<CGeoDragNavFrame*>(overview.GetCurToolObject());
    const PointD framed = overview.PJtoBL(overview.DevtoPJ(frame->GetFrame().center()));
    QVERIFY(framed.Distance(GisGetScreenCenter(page)) < 1e-3);
    GisSetMap2DType(platformsOwn, PlatformAddresses);
}

// The search for places

void PageControlsTest::openSearch()
{
    QTest::mouseClick(control<CMapSearchBar>().findChild<CMapButton*>(), Qt::LeftButton);
}

void PageControlsTest::search(const QString& text)
{
    auto& edit = control<QLineEdit>();
    edit.setText(text);
    QTest::keyClick(&edit, Qt::Key_Return);
}

void PageControlsTest::searchListsPlaces()
{
    openPage();
    openSearch();
    auto& list = control<PlaceList>();
    QVERIFY(list.isVisible());
    search(u"加油站"_s);
    QCOMPARE(list.count(), 1); // it is under way
    QTRY_VERIFY(list.count() > 1);
    QCOMPARE(list.count(), int(page->GetMap().places.size()));
    QVERIFY(row(0).contains(u"加油站"_s));
    QTRY_VERIFY(row(0).contains(u"地址：临溪市建设路338号"_s));

    const auto shows = [&](int place) {
        return GisGetScreenCenter(page).Distance(page->GetMap().places[size_t(place)].position) < 1e-3;
    };
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualItemRect(list.item(1)).center());
    QVERIFY(shows(1));
    QTest::keyClick(&list, Qt::Key_Down);
    QVERIFY(shows(2));

    host->resize(500, 600);
    page->resize(host->size());
    QTest::keyClick(&list, Qt::Key_Down);
    QVERIFY(shows(3) && !list.isVisible()); // it would cover the place

    search({});
    QCOMPARE(list.count(), 0);
    QVERIFY(page->GetMap().places.empty());
}

void PageControlsTest::searchSaysWhyThereIsNothing()
{
    openPage();
    openSearch();
    auto& list = control<PlaceList>();
    search(u"加油站"_s);
    QTRY_VERIFY(list.count() > 1);
    pages.platform.reply("BESN", {.code = 500}, 1);
    search(u"加油站"_s);
    QTRY_VERIFY2(row(0).contains(u"查询失败"_s), qPrintable(row(0)));
    const PointD before = GisGetScreenCenter(page);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualItemRect(list.item(0)).center());
    QCOMPARE(GisGetScreenCenter(page), before);
    search(u"没有这个地方<b>"_s);
    QTRY_VERIFY(row(0).contains(u"没有找到地点"_s));
    QCOMPARE(list.count(), 1);
}

// The whole page

void PageControlsTest::buttonNamesTheMapShown()
{
    openPage();
    constexpr int roadsAndSatellite = 0, platformsOwn = 7;
    GisSetMap2DType(roadsAndSatellite, PlatformAddresses);
    auto button = page->findChild<CMapButton*>(u"MapType"_s);
    QCOMPARE(button->text(), u"地 图"_s);
    const int levels = page->GetMaxLevel();
    QTest::mouseClick(button, Qt::LeftButton);
    QCOMPARE(button->text(), u"卫 星"_s);
    QVERIFY(page->GetMaxLevel() != levels);
    QTest::mouseClick(button, Qt::LeftButton);
    QCOMPARE(button->text(), u"地 图"_s);
    GisSetMap2DType(platformsOwn, PlatformAddresses);
    QVERIFY(!page->findChild<CMapButton*>(u"MapType"_s));
}

void PageControlsTest::nothingOverlaps_data()
{
    QTest::addColumn<QSize>("size");
    QTest::newRow("large") << QSize(1200, 900);
    QTest::newRow("low") << QSize(560, 330);
}

void PageControlsTest::nothingOverlaps()
{
    openPage();
    QFETCH(const QSize, size);
    host->resize(size);
    page->resize(size);
    for (const QString& panel : {u"图例"_s, u"鹰眼图"_s})
        QTest::mouseClick(&button(panel), Qt::LeftButton);
    const std::vector<QWidget*> controls{&control<CMapCtrlTool>(), &control<CMapCutline>(),
                                         &button(u"图例"_s), &control<CMapEagleEye>(),
                                         &control<CMapSearchBar>()};
    for (const QWidget* one : controls) {
        QVERIFY(one->isVisible() && page->rect().contains(one->geometry()));
        for (const QWidget* other : controls)
            QVERIFY(one == other || !one->geometry().intersects(other->geometry()));
    }
    QVERIFY(page->GetMap().scaleBar.left > control<CMapCutline>().geometry().right());

    page->resize(400, 160);
    QVERIFY(!control<CMapCtrlTool>().isVisible()); // it would cover the scale
}

void PageControlsTest::speaksAnotherLanguage()
{
    openPage();
    openSearch();
    search(u"加油站"_s);
    QTRY_VERIFY(control<PlaceList>().count() > 1);
    QTRY_VERIFY(row(0).contains(u"地址："_s));
    const QImage legend = control<CMapCutline>().grab().toImage();
    setLanguage(u"ENG/VelmoraEng.xml"_s);
    button(u"Legend"_s);
    button(u"Overview"_s);
    QVERIFY(row(0).contains(u"Address:"_s));
    QCOMPARE(control<QLineEdit>().placeholderText(), u"Find a place"_s);
    QCOMPARE(page->GetMap().scaleBar.kilometres, u"\u00A0km"_s);
    QVERIFY(control<CMapCutline>().grab().toImage() != legend);
}

QTEST_MAIN(PageControlsTest)
#include "tst_page_controls.moc"

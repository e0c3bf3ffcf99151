// A town drawn by a map, compared with the pictures kept here.

#include "tests/platform/map/map_on_paper.h"
#include "tests/platform/map/town.h"
#include "tests/testing/kept_picture.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class MapPicturesTest : public Test
{
    Q_OBJECT

private slots:
    void town_data();
    void town();
};

void MapPicturesTest::town_data()
{
    QTest::addColumn<int>("dpi");
    QTest::newRow("96") << 96;
    QTest::newRow("192") << 192;
}

void MapPicturesTest::town()
{
    QFETCH(const int, dpi);
    CRenderManager::DeleteObject();
    CRenderManager::SetDpi(dpi, dpi);
    CRenderManager::GetRenderManager().InitRoot(QStringLiteral(DATA_DIR "/sysdata/symbol"));
    QVERIFY(CRenderManager::GetRenderManager().Load(u"google"_s));
    MapOnPaper map(QSize(800, 520) * dpi / 96);
    map.SetMapBkColor(0xffd6dcce);
    map.SetWaterPrintString({});
    const Town town(map);
    map.SetGeoMapScale(20000, 1);
    map.CenterMap({2000, 1150});
    map.scaleBar = true;
    map.Pass(1);
    comparePicture(map.Paint(), u"town_%1.png"_s.arg(dpi));
}

QTEST_MAIN(MapPicturesTest)
#include "tst_map_pictures.moc"

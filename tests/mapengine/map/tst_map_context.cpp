#include "mapengine/map/core/map_context.h"
#include "mapengine/render/render_manager.h"
#include "tests/testing/test.h"

class MapContextTest : public Test
{
    Q_OBJECT

private slots:
    void mapsCanBeDrawnAgainAfterARelease();
};

void MapContextTest::mapsCanBeDrawnAgainAfterARelease()
{
    for (int round = 0; round < 2; ++round) {
        InitMapContext();
        InitMapContext();
        QVERIFY(CRenderManager::GetRenderManager().GetLineType(1, 0));
        ReleaseMapCountext();
    }
}

QTEST_MAIN(MapContextTest)
#include "tst_map_context.moc"

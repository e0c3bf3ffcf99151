// Features of a database are deleted and moved in a map.

#include <QElapsedTimer>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/map_context.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/map/editing/edit_commands.h"
#include "mapengine/mapwindow/map_text.h"
#include "mapengine/mapwindow/map_x_wnd.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "tests/mapengine/stores/postgis_server.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// Shows the trees of a database, which is being edited, and answers the question.
class Window : public CMapXWnd
{
public:
    explicit Window(const QString& connection) : store(openDataset(connection, u"trees"_s))
    {
        resize(200, 200);
        show();
        layer = GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(*this, u"trees"_s));
        layer->SetDataProvider(store);
        if (!store->BeginEdit())
            qWarning() << store->GetError();
    }

    /// How long the window was held.
    qint64 deleteAll()
    {
        for (const int id : ids)
            layer->SelectFeature(id);
        messages.clear();
        const auto before = showMessage.provide([this](const QString& text, const QString&, MessageKind) {
            messages << text;
            return true;
        });
        QElapsedTimer time;
        time.start();
        QTest::keyClick(this, Qt::Key_Delete);
        showMessage.provide(before);
        return time.elapsed();
    }

    /// As dragging them does.
    void moveAll()
    {
        for (const int id : ids)
            layer->SelectFeature(id);
        messages.clear();
        CGeoBatchCommand step;
        layer->MoveSelected({0, 0}, {0, 1}, step);
    }
    void OnEditRefused(CGeoLayer&, const QString& reason) override { messages << reason; }

    /// All trees with their attributes.
    QStringList content() const
    {
        QStringList all;
        CGeoDataSets rows = store->FetchAll();
        while (const CFeature* tree = rows.GetNext()) {
            const PointD place = tree->GetEnvelope().GetCenterPoint();
            QString row = u"%1 at %2 %3"_s.arg(tree->GetGraphID()).arg(place.x).arg(place.y);
            for (const FieldAttrib& value : rows.GetFeildValues())
                row += u' ' + QString::fromLatin1(value.value.toByteArray().toHex());
            all << row;
        }
        all.sort();
        return all;
    }

    std::shared_ptr<CGeoDataProvider> store;
    CGeoVectLayer* layer;
    std::vector<int> ids = store->GetAllFeatureId();
    QStringList messages;
};

} // namespace

class StoreDeletionTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase() { server.reset(); }
    void refusedOnesStay();
    void othersAtWork();
    void noAnswer();

private:
    void plant(int trees);

    std::unique_ptr<PostgisServer> server = std::make_unique<PostgisServer>();
};

void StoreDeletionTest::initTestCase()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    InitMapContext();
    QVERIFY(LoadMapTexts(Folders::data() + "/Language/ENG/VelmoraEng.xml"_L1));
}

void StoreDeletionTest::plant(int trees)
{
    const QString connection = server->GetConnection();
    QCOMPARE(CGeoDataProvider::CreateDataset(connection, u"trees"_s, everyFeild(), {}, FeatureType::Point),
             QString());
    const auto store = openDataset(connection, u"trees"_s);
    QVERIFY(store->ExecSql(
        u"INSERT INTO trees (the_geom,name,height,picture) "
        "SELECT ST_MakePoint(i,0),'tree '||i,i/8.0,'\\x0102' FROM generate_series(1,%1) i"_s.arg(trees)));
}

void StoreDeletionTest::refusedOnesStay()
{
    constexpr int trees = 600;
    plant(trees);
    Window window(server->GetConnection());
    for (const char* statement :
         {"CREATE OR REPLACE FUNCTION protect() RETURNS trigger LANGUAGE plpgsql AS "
          "'BEGIN RAISE EXCEPTION ''tree % is protected'', OLD.gid; END'",
          "CREATE TRIGGER protect BEFORE DELETE ON trees FOR EACH ROW WHEN (OLD.gid%2=1) "
          "EXECUTE FUNCTION protect()"})
        QVERIFY2(window.store->ExecSql(QString::fromLatin1(statement)), qPrintable(window.store->GetError()));
    const QStringList before = window.content();

    window.deleteAll();
    QCOMPARE(window.content().size(), trees / 2);
    QCOMPARE(window.layer->GetSelectFeatureCount(), trees / 2);
    QCOMPARE(*window.layer->GetSelectFeatureIds().begin(), 1);
    QCOMPARE(window.messages.size(), 2); // with the question
    QVERIFY2(window.messages[1].startsWith(u"300 objects could not be deleted: tree "_s) &&
                 window.messages[1].endsWith(u" is protected"_s),
             qPrintable(window.messages[1]));

    QVERIFY(window.GetUnReManager().Undo());
    QCOMPARE(window.content(), before);
    QVERIFY(!window.GetUnReManager().CanUndo());
}

/// They are changing some of the trees.
void StoreDeletionTest::othersAtWork()
{
    plant(10);
    Window window(server->GetConnection());
    const auto other = openDataset(server->GetConnection() + u";Port=5432"_s, u"trees"_s);
    QVERIFY(other->BeginEdit());
    for (const int id : {2, 4, 5})
        QVERIFY(other->UpdateAttribute(id, {{u"name"_s, FeildType::Char, u"oak"_s}}));
    window.moveAll();
    QCOMPARE(window.content().filter(u" 1 "_s).size(), 7);
    QVERIFY2(window.messages.value(0).contains(u"lock"_s), qPrintable(window.messages.value(0)));
    window.deleteAll();
    QCOMPARE(window.store->GetAllFeatureId(), std::vector({2, 4, 5}));
    QVERIFY2(window.messages.value(1).startsWith(u"3 objects"_s), qPrintable(window.messages.value(1)));
}

/// The window is held once, not for each of the trees.
void StoreDeletionTest::noAnswer()
{
    constexpr int once = 3500; // 2 s, on a busy machine
    plant(1000);
    Window window(server->GetConnection());
    const auto other = openDataset(server->GetConnection() + u";Port=5432"_s, u"trees"_s);
    QVERIFY(other->BeginEdit() && other->ExecSql(u"LOCK TABLE trees IN SHARE MODE"_s));
    const QStringList told = {u"Delete the selected objects?"_s,
                              u"1000 objects could not be deleted: the store does not answer"_s};
    qint64 held = window.deleteAll();
    QVERIFY2(held < once, qPrintable(QString::number(held)));
    QCOMPARE(window.messages, told);
    other->CancelEdit();

    server->Signal(SIGSTOP);
    held = window.deleteAll();
    const QStringList messages = window.messages;
    window.moveAll();
    server->Signal(SIGCONT);
    QVERIFY2(held < once, qPrintable(QString::number(held)));
    QCOMPARE(messages, told);
    QCOMPARE(window.messages, QStringList(u"the store does not answer"_s));
    QVERIFY(!window.GetUnReManager().CanUndo());
}

QTEST_MAIN(StoreDeletionTest)
#include "tst_store_deletion.moc"

#include <QBuffer>
#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include "mapengine/map/tiles/tile_cache.h"
#include "mapengine/map/tiles/tms_tile_provider.h"
#include "mapengine/map/tiles/visible_tiles.h"
#include "support/base/files.h"
#include "support/base/time.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"
#include "tests/testing/web_peer.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

QByteArray picture(QRgb color)
{
    QImage image(256, 256, QImage::Format_RGB32);
    image.fill(color);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    image.save(&buffer, "jpg", 95);
    return bytes;
}

std::shared_ptr<CTMSTileProvider> tilesOf(const WebPeer& peer)
{
    std::shared_ptr<CTMSTileProvider> source = CTMSTileProvider::CreateCommon();
    source->AddHttpServer(peer.address() + "/tile?"_L1);
    return source;
}

constexpr TileRange fourTiles{0, 0, 2, 2};

} // namespace

class TestTileLoading : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanup();
    void badAnswersLeaveNoBlank_data();
    void badAnswersLeaveNoBlank();
    void pausesGrow();
    void tilesComeOnce();
    void diskIsNotHeldUpByServer();
    void heldServersAreNotAsked();
    void endsAtOnce();
    void cacheIsBounded();
    void oldTilesStandIn();

private:
    /// Shows the tiles again and again, as a window does whose tiles change.
    static bool showsAll(VisibleTiles& tiles, int level, const TileRange& range);

    const Home home;
};

void TestTileLoading::initTestCase()
{
    Clock::advance(1ms); // threads and timers look at the clock from now on
}

void TestTileLoading::cleanup()
{
    QDir(Folders::cache() + "/tiles"_L1).removeRecursively();
}

bool TestTileLoading::showsAll(VisibleTiles& tiles, int level, const TileRange& range)
{
    tiles.Show(level, range);
    const std::vector<TileId> all = range.OnLevel(level);
    return std::all_of(all.begin(), all.end(), [&](const TileId& tile) { return tiles.Find(tile); });
}

void TestTileLoading::badAnswersLeaveNoBlank_data()
{
    using Reply = WebPeer::Reply;
    QTest::addColumn<Reply>("reply");
    const QByteArray whole = picture(Qt::red), half = whole.first(whole.size() / 2);
    QTest::newRow("cut") << Reply{WebPeer::document(whole).bytes.first(400), true};
    QTest::newRow("cut, length not told") << Reply{"HTTP/1.1 200 OK\r\n\r\n" + half, true};
    QTest::newRow("silent") << Reply{};
    QTest::newRow("endless") << Reply{"HTTP/1.1 200 OK\r\n\r\n.", false, true};
    QTest::newRow("a page instead") << WebPeer::document("<html>Try again later</html>");
    QTest::newRow("an enormous picture") << [] {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        QImage(5000, 1, QImage::Format_Grayscale8).save(&buffer, "jpg");
        return WebPeer::document(bytes);
    }();
    QTest::newRow("not found") << WebPeer::document("?", "404 Not Found");
    QTest::newRow("no connection") << Reply{{}, true};
}

void TestTileLoading::badAnswersLeaveNoBlank()
{
    QFETCH(const WebPeer::Reply, reply);
    std::atomic<bool> isWell = false;
    const WebPeer peer(
        [&](const QByteArray&) { return isWell ? WebPeer::document(picture(Qt::red)) : reply; });
    VisibleTiles tiles(tilesOf(peer), {.timeout = 100ms}, [](const TileId&) {});
    QVERIFY(!showsAll(tiles, 2, fourTiles));
    QTRY_COMPARE(peer.received().size(), 4u);
    isWell = true;
    QTRY_VERIFY_WITH_TIMEOUT((Clock::advance(1s), showsAll(tiles, 2, fourTiles)), 10000);
}

void TestTileLoading::pausesGrow()
{
    const WebPeer peer([](const QByteArray&) { return WebPeer::document("?", "404 Not Found"); });
    // Drawn only when the tiles say so.
    constexpr TileRange one{0, 0, 1, 1};
    bool stale = true;
    VisibleTiles tiles(tilesOf(peer), {}, [&](const TileId&) { stale = true; });
    const auto times = [&peer] { return peer.received().empty() ? 0 : peer.received().begin()->second; };
    const auto start = Clock::steady();
    const auto ask = [&] {
        if (std::exchange(stale, false))
            tiles.Show(1, one);
        Clock::advance(1s);
        return times() == 7;
    };
    QTRY_VERIFY_WITH_TIMEOUT(ask(), 20000);
    // After 1, 2, 4, 8, 15 and 15 seconds; a busy machine makes them longer.
    const auto all = std::chrono::duration_cast<std::chrono::seconds>(Clock::steady() - start).count();
    QVERIFY2(all >= 45, QByteArray::number(qint64(all)));
}

void TestTileLoading::tilesComeOnce()
{
    const WebPeer peer([&](const QByteArray&) { return WebPeer::document(picture(Qt::red)); });
    VisibleTiles tiles(tilesOf(peer), {}, [](const TileId&) {});
    QTRY_VERIFY(showsAll(tiles, 2, fourTiles));

    // To a level of its own and back: nothing is fetched again, neither here nor by another map.
    tiles.Show(3, {0, 0, 1, 1});
    QTRY_VERIFY(showsAll(tiles, 3, {0, 0, 1, 1}));
    QVERIFY(showsAll(tiles, 2, fourTiles));
    VisibleTiles other(tilesOf(peer), {}, [](const TileId&) {});
    QTRY_VERIFY(showsAll(other, 2, fourTiles));
    for (const auto& [path, times] : peer.received())
        QCOMPARE(times, 1);
}

void TestTileLoading::diskIsNotHeldUpByServer()
{
    std::atomic<bool> isWell = true;
    const WebPeer peer(
        [&](const QByteArray&) { return isWell ? WebPeer::document(picture(Qt::red)) : WebPeer::Reply{}; });
    {
        VisibleTiles tiles(tilesOf(peer), {}, [](const TileId&) {});
        QTRY_VERIFY(showsAll(tiles, 2, {0, 0, 1, 1}));
    }
    isWell = false;
    VisibleTiles tiles(tilesOf(peer), {}, [](const TileId&) {});
    tiles.Show(5, {0, 0, 8, 8});
    // Part of the coarser tile, while its own never comes.
    QTRY_VERIFY(tiles.FindSubstitute({5, 7, 7}));
    QCOMPARE(tiles.FindSubstitute({5, 7, 7})->size(), QSize(32, 32));
    QTRY_VERIFY(showsAll(tiles, 2, {0, 0, 1, 1}));
}

void TestTileLoading::heldServersAreNotAsked()
{
    const WebPeer peer([&](const QByteArray&) { return WebPeer::document(picture(Qt::red)); });
    {
        VisibleTiles tiles(tilesOf(peer), {}, [](const TileId&) {});
        QTRY_VERIFY(showsAll(tiles, 2, {0, 0, 1, 1}));
    }
    VisibleTiles tiles(tilesOf(peer), {}, [](const TileId&) {});
    tiles.HoldServers(true);
    QTRY_VERIFY((tiles.Show(2, fourTiles), tiles.Find({2, 0, 0})));
    QCOMPARE(peer.received().size(), 1u);
    tiles.HoldServers(false);
    QTRY_VERIFY(showsAll(tiles, 2, fourTiles));
}

void TestTileLoading::endsAtOnce()
{
    const WebPeer peer([&](const QByteArray&) { return WebPeer::Reply{}; });
    auto tiles = std::make_unique<VisibleTiles>(tilesOf(peer), HttpOptions{}, [](const TileId&) {});
    tiles->Show(3, {0, 0, 4, 4});
    QTRY_COMPARE(peer.received().size(), 4u);
    QElapsedTimer clock;
    clock.start();
    tiles.reset();
    QVERIFY2(clock.elapsed() < 100, QByteArray::number(clock.elapsed()));
}

void TestTileLoading::cacheIsBounded()
{
    const QTemporaryDir folder;
    TileCache cache(folder.path(), 10'000);
    for (int i = 0; i < 100; ++i)
        cache.WriteCacheFile(QString::number(i), QByteArray(1000, char(i)));
    const auto size = [&] {
        qint64 total = 0;
        for (const QFileInfo& file : QDir(folder.path()).entryInfoList(QDir::Files))
            total += file.size();
        return total;
    };
    QVERIFY(size() <= 10'000 && size() >= 7'000);
    QCOMPARE(cache.FindCacheFile(u"99"_s)->bytes, QByteArray(1000, 99));
    QVERIFY(!cache.FindCacheFile(u"0"_s));
}

/// Comes last, as a day passes.
void TestTileLoading::oldTilesStandIn()
{
    const WebPeer peer([&](const QByteArray&) { return WebPeer::document(picture(Qt::red)); });
    {
        VisibleTiles tiles(tilesOf(peer), {}, [](const TileId&) {});
        QTRY_VERIFY(showsAll(tiles, 2, {0, 0, 1, 1}));
    }
    Clock::advance(25h);
    VisibleTiles tiles(tilesOf(peer), {}, [](const TileId&) {});
    QTRY_VERIFY((tiles.Show(2, {0, 0, 1, 1}), tiles.FindSubstitute({2, 0, 0})));
    QTRY_VERIFY(tiles.Find({2, 0, 0}));
    QCOMPARE(peer.received().at("/tile?&x=0&y=0&z=1"), 2);
}

QTEST_GUILESS_MAIN(TestTileLoading)
#include "tst_tile_loading.moc"

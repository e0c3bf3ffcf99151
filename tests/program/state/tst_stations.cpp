#include <QSignalSpy>

#include "support/base/background.h"
#include "support/base/files.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
struct Stations : Client
{
    Stations() { app.settings.clientMode = ClientMode::Locks; }

    /// Loads them, and returns how many questions that took.
    size_t load(bool anew = false)
    {
        const size_t before = asked();
        QSignalSpy ended(&app.stationTree, &StationTree::ended);
        app.LoadStations(anew);
        if (!ended.wait(20'000))
            qWarning("the stations did not come");
        waitForBackground(10s); // they are written there
        result = ended.value(0).value(0).value<KestriloResult>();
        return asked() - before;
    }
    size_t asked() const { return platform.received("GETGasStationInfo").size(); }

    KestriloResult result = KestriloResult::Ok;
};

QString describe(const StationItems& items)
{
    QStringList texts;
    for (const auto& [node, parent] : items) {
        const GIS_FIXED_POINT& station = node.station;
        texts += u"%1/%2 %3%4 %5%6 %7 %8 %9"_s.arg(parent)
                     .arg(int(node.kind))
                     .arg(node.DomainID, node.DomainName, node.AreaID, node.AreaName, station.SpecialityName)
                     .arg(station.lng, 0, 'g', 17)
                     .arg(station.radius) +
                 u" %1 %2 %3 %4"_s.arg(station.Identifier, station.UnLockCard)
                     .arg(station.FixedType)
                     .arg(station.MapLevel);
    }
    texts.sort();
    return texts.join(u'\n');
}

QByteArray kept()
{
    return readFile(Folders::settings() + "/PetrolStation.xml"_L1).value_or(QByteArray());
}
} // namespace

class StationsTest : public Test
{
    Q_OBJECT

private slots:
    void areAskedForOnce();
    void stayUntilAllHaveCome();
    void missOnlyWhatIsRefused();
    void areReadFromOldCaches();
};

void StationsTest::areAskedForOnce()
{
    Stations client;
    QVERIFY(client.load() > 2);
    const StationItems told = client.app.stations.items();
    const auto count = [&told](auto isMeant) { return std::ranges::count_if(told, isMeant); };
    QVERIFY(count([](const StationItem& item) { return item.node.kind == StationNodeKind::Domain; }) > 1);
    QVERIFY(count([&told](const StationItem& item) { // in no area
                return item.node.kind == StationNodeKind::Station &&
                       told[size_t(item.parent)].node.kind == StationNodeKind::Domain;
            }) > 0);
    QTRY_VERIFY(!kept().isEmpty());

    QCOMPARE(client.load(), 0u); // nothing was changed there
    client.app.stationTree.clear();
    QVERIFY(client.app.stations.items().empty());
    QCOMPARE(client.load(), 0u); // the next start
    // Parents may have other numbers, but the tree is the same.
    QCOMPARE(client.app.stations.items().size(), told.size());
    const auto paths = [](const StationItems& items) {
        std::vector<std::pair<QString, QString>> found;
        for (const StationItem& item : items) {
            const StationNode& parent = items[size_t(std::max(0, item.parent))].node;
            found.emplace_back(describe({{item.node, 0}}), parent.DomainID + parent.AreaID);
        }
        std::ranges::sort(found);
        return found;
    };
    const auto clean = [](StationItems items) { // the platform tells a station's area as its own name, too
        for (StationItem& item : items) {
            if (item.node.kind == StationNodeKind::Station)
                item.node.AreaName.clear();
        }
        return items;
    };
    QCOMPARE(paths(clean(client.app.stations.items())), paths(clean(told)));

    client.app.login.user = u"another"_s;
    QVERIFY(client.load() > 0);
    client.platform.changeStations();
    QVERIFY(client.load() > 0);
    // Asked for everything without the time, the next start asks once more.
    QVERIFY(client.load(true) > 0);
    QVERIFY(client.load() > 0);
    QCOMPARE(client.load(), 0u);
}

void StationsTest::stayUntilAllHaveCome()
{
    Stations client;
    const size_t questions = client.load();
    QTRY_VERIFY(!kept().isEmpty());
    const QByteArray cache = kept();
    const QString before = describe(client.app.stations.items());

    client.platform.changeStations();
    client.platform.reply("GETGasStationInfo", {.code = 4}, 1);
    Clock::advance(1ms); // pauses are short from now on
    client.load();
    QVERIFY(client.result != KestriloResult::Ok);
    QCOMPARE(describe(client.app.stations.items()), before);
    QCOMPARE(kept(), cache);

    // It tries again by itself.
    QSignalSpy changed(&client.app.stationTree, &StationTree::changed);
    const size_t asked = client.asked();
    QTRY_VERIFY_WITH_TIMEOUT(changed.count() == 1, 20'000);
    QCOMPARE(client.asked() - asked, questions);
    QVERIFY(describe(client.app.stations.items()) != before);
}

void StationsTest::missOnlyWhatIsRefused()
{
    Stations client;
    const size_t questions = client.load();
    QTRY_VERIFY(!kept().isEmpty());
    const QByteArray cache = kept();
    const size_t all = client.app.stations.items().size();

    client.platform.changeStations();
    const size_t before = client.asked();
    client.platform.reply("GETGasStationInfo", {.delay = 200ms}, int(questions) - 1);
    QSignalSpy ended(&client.app.stationTree, &StationTree::ended);
    client.app.LoadStations();
    QTRY_COMPARE_WITH_TIMEOUT(client.asked(), before + questions - 1, 20'000);
    client.platform.reply("GETGasStationInfo", {.code = 1}, 1); // the last branch
    QVERIFY(ended.wait(20'000));
    QCOMPARE(ended[0][0].value<KestriloResult>(), KestriloResult::Ok);
    const size_t rest = client.app.stations.items().size();
    QVERIFY(rest > 0 && rest < all);
    waitForBackground(10s);
    QCOMPARE(kept(), cache);

    QCOMPARE(client.load(), questions); // it may tell them now
    QVERIFY(client.app.stations.items().size() >= all);
}

void StationsTest::areReadFromOldCaches()
{
    const Home home;
    const QString document =
        u"<?xml version=\"1.0\" encoding=\"GBK\"?><parameters><ModifyTime>2026-02-11 09:20:00</ModifyTime>"
        "<UserIP>operator-127.0.0.1</UserIP><Domain DomainID=\"1\" DomainName=\"总部\">"
        "<Area AreaID=\"7\" AreaName=\"城区\"><fixedPointInfo szGasStationName=\"建设加油站\" "
        "szGasStationCode=\"G1\" szArea=\"\" Longitude=\"113.25\" Latitude=\"25.35\" offLongitude=\"0\" "
        "offLatitude=\"0\" nState=\"1\" nID=\"3\" nRadius=\"100.5\" szLock=\"8\" szUnLock=\"9\" nType=\"0\" "
        "nMapLevel=\"13\"/></Area></Domain><Domain DomainID=\"2\" DomainName=\"分部\"/></parameters>"_s;
    QVERIFY(writeFile(Folders::settings() + "/PetrolStation.xml"_L1, toGbk(document)));
    const auto cache = ReadStationCache();
    QVERIFY(cache);
    QCOMPARE(cache->UserIP, u"operator-127.0.0.1"_s);
    QCOMPARE(cache->items.size(), 4u);
    const StationItem& station = cache->items[2];
    QCOMPARE(station.parent, 1);
    QCOMPARE(station.node.AreaID, u"7"_s);
    QCOMPARE(station.node.station.SpecialityName, u"建设加油站"_s);
    QCOMPARE(station.node.station.radius, 100.5);
    QCOMPARE(cache->items[3].node.DomainName, u"分部"_s);
    QCOMPARE(cache->items[3].parent, 0); // the first domain is the top
}

QTEST_MAIN(StationsTest)
#include "tst_stations.moc"

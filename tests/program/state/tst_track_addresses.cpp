#include <atomic>

#include "program/controls/texts.h"
#include "program/state/track_addresses.h"
#include "support/base/files.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class TrackAddressesTest : public Test
{
    Q_OBJECT

private slots:
    void findsThoseOfEachDrive();
};

void TrackAddressesTest::findsThoseOfEachDrive()
{
    QVERIFY(setLanguageFile(Folders::data() + "/Language/ENG/ENG.xml"_L1));
    static std::atomic<int> asked = 0;
    TrackAddresses track([](double lng, double) {
        ++asked;
        return lng < 0 ? QString() : u"street %1"_s.arg(lng);
    });
    const auto add = [&track](int first, int count) {
        std::vector<TrackAddresses::Position> more;
        for (int i = first; i < first + count; ++i)
            more.push_back({0, double(i), 0, true});
        track.add(more);
    };
    add(0, 25);
    QCOMPARE(asked, 0); // only on request
    track.start();
    add(25, 5); // comes while the others are looked up
    QTRY_VERIFY(!track.isRunning());
    QCOMPARE(track.address(29), u"street 29"_s);

    // The next drive gets its own, also after all of the first were found.
    track.clear();
    track.add({{0, -1, 0, true}, {0, 3, 0, false}, {0, 4, 0, true}});
    QVERIFY(track.address(0).isEmpty());
    track.start();
    track.stop();
    track.start(); // goes on
    QTRY_COMPARE(track.address(2), u"street 4"_s);
    QCOMPARE(track.address(0), u"No address found"_s);
    QCOMPARE(track.address(1), u"No valid position"_s);
}

QTEST_MAIN(TrackAddressesTest)
#include "tst_track_addresses.moc"

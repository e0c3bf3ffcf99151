#include "netclient/devcontrol/alarm_param.h"
#include "netclient/devcontrol/car_param.h"
#include "netclient/devcontrol/device_param.h"
#include "netclient/devcontrol/display_param.h"
#include "netclient/devcontrol/network_param.h"
#include "netclient/services/map_data.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

/// What becomes of a record that two people change at the same time.
class ChangesTest : public Test
{
    Q_OBJECT

private slots:
    void cardsThatWereRemovedStayAway();
    void newRowsTakeFreePlaces();
    void whatHasNoPlaceIsToldSo();
    void bitsAndRowsCountForThemselves();
    void valuesThatBelongTogetherAreTold();
    void stationsBelongToTheirMode();
};

/// What is held after somebody changed it from `before` to `theirs`, and the operator to `mine`.
template <typename Record>
static Record both(const Record& before, Record theirs, const Record& mine)
{
    applyChanges(theirs, before, mine);
    return theirs;
}

void ChangesTest::cardsThatWereRemovedStayAway()
{
    const ICCardSet before{{{u"LOST"_s, u"100"_s}, {u"B"_s, u"100"_s}}};
    ICCardSet theirs = before, mine = before;
    theirs[0] = {};
    mine[0].ICCardLockList = u"111"_s;
    mine[1].ICCardLockList = u"011"_s;
    const ICCardSet held = both(before, theirs, mine);
    QCOMPARE(held[0], ICCardEntry());
    QCOMPARE(held[1], mine[1]);
    mine[0].ICCardID = u"NEW"_s;
    QCOMPARE(both(before, theirs, mine)[0], mine[0]);
}

void ChangesTest::newRowsTakeFreePlaces()
{
    const ICCardEntry a{u"A"_s, u"100"_s}, b{u"B"_s, u"100"_s}, c{u"C"_s, u"100"_s}, other{u"A"_s, u"111"_s};
    const ICCardEntry none{u"00000000"_s, u"000000000000"_s};
    const struct
    {
        ICCardSet before, theirs, mine, held;
    } cases[] = {
        {{{a, none}}, {{a, b}}, {{a, c}}, {{a, b, c}}},   // both have added one,
        {{{a}}, {{a, {}, b}}, {{a, b}}, {{a, {}, b}}},    // and the same one
        {{{a, b}}, {{c, b}}, {{{}, b}}, {{c, b}}},        // both have removed one, but there is another now
        {{{a, b}}, {{b, a}}, {{other, b}}, {{b, other}}}, // they stand elsewhere by now
        {{{a, a, b}}, {{a, a, b}}, {{a, {}, b}}, {{a, {}, b}}}, // one stood there twice
        {{{a, a, b}}, {{a, a, b}}, {{a, c, b}}, {{a, c, b}}},
    };
    for (const auto& [before, theirs, mine, held] : cases)
        QCOMPARE(both(before, theirs, mine), held);

    const CoverArea left{1, 0, 0, 99, 99}, right{1, 300, 0, 99, 99};
    VideoCoverParam empty, theirs, mine;
    empty.channels.resize(1);
    theirs = mine = empty;
    theirs.channels[0].areas[0] = left;
    mine.channels[0].areas[0] = right;
    QCOMPARE(both(empty, theirs, mine).channels[0].areas, (std::array<CoverArea, 4>{left, right}));
}

void ChangesTest::whatHasNoPlaceIsToldSo()
{
    const auto card = [](int number) { return ICCardEntry{QString::number(number), u"1"_s}; };
    const ICCardSet before{card(1)};
    ICCardSet mine = before, full{card(1), card(2), card(3), card(4), card(5)}, removed;
    mine[1] = card(6);
    QCOMPARE(applyChanges(full, before, mine), Merge::NoPlace);
    mine = before;
    mine[0].ICCardLockList = u"0"_s;
    QCOMPARE(applyChanges(removed, before, mine), Merge::NoPlace);

    PTZParam cameras, changed, fewer;
    cameras.channels = {{.channel = 1}, {.channel = 2}};
    fewer.channels = {{.channel = 1}};
    changed = cameras;
    QCOMPARE(applyChanges(fewer, cameras, changed), Merge::Whole);
    changed.channels[1].Number = 7;
    QCOMPARE(applyChanges(fewer, cameras, changed), Merge::NoPlace);
}

void ChangesTest::bitsAndRowsCountForThemselves()
{
    MotionParam before;
    before.channels.resize(2);
    before.channels[1].channel = 1;
    MotionParam theirs = before, mine = before;
    theirs.channels[0].RecordChannel = 0b01;
    theirs.channels[0].RegionSetting[3] = 0b01;
    mine.channels[0].RecordChannel = 0b10;
    mine.channels[0].RegionSetting[3] = 0b10;
    mine.channels[1].Sensitivity = 5;
    std::swap(theirs.channels[0], theirs.channels[1]); // a device tells them in any order
    const MotionParam held = both(before, theirs, mine);
    QCOMPARE(held.channels[0].Sensitivity, 5);
    QCOMPARE(held.channels[1].RecordChannel, 0b11U);
    QCOMPARE(held.channels[1].RegionSetting[3], 0b11);

    AbnormalParam unnumbered;
    unnumbered.events = {{.AlarmOutTime = 1}, {.AlarmOutTime = 2}, {.AlarmOutTime = 3}};
    AbnormalParam changed = unnumbered;
    changed.events[1].Enable = 1;
    QCOMPARE(both(unnumbered, unnumbered, changed), changed);
}

void ChangesTest::valuesThatBelongTogetherAreTold()
{
    const auto merge = []<typename Record>(void (*theirs)(Record&), void (*mine)(Record&)) {
        const Record before;
        Record held, wanted, both;
        theirs(held);
        mine(wanted);
        theirs(both);
        mine(both);
        const Merge end = applyChanges(held, before, wanted);
        return held == both ? end : Merge::NoPlace;
    };
    using Mail = EmailParamRecord;
    using Network = NetworkParamRecord;
    constexpr auto server = [](Mail& r) { r.SMTP = u"new"_s; };
    constexpr auto port = [](Mail& r) { r.Port = 587; };
    QCOMPARE(merge.operator()<Mail>(server, port), Merge::Clash);
    QCOMPARE(merge.operator()<Mail>(port, port), Merge::Whole);
    QCOMPARE(merge.operator()<Mail>(server, [](Mail& r) { r.RecvEmail = u"me"_s; }), Merge::Whole);
    QCOMPARE(merge.operator()<Network>([](Network& r) { r.IPAddr = ByteAddress::read(u"10.0.0.7"_s); },
                                       [](Network& r) { r.GateWay = ByteAddress::read(u"10.0.0.1"_s); }),
             Merge::Clash);
    QCOMPARE(merge.operator()<CarFunSet>([](CarFunSet& r) { r.ParkPeriod_StartHour[1] = 8; },
                                         [](CarFunSet& r) { r.ParkPeriod_EndHour[1] = 17; }),
             Merge::Clash);

    // An hour and its minute are one value.
    const MaintainSet before{.automaintain = 1, .time = {8, 30}};
    MaintainSet theirs = before, mine = before;
    theirs.automaintain = 0;
    theirs.time = {9, 15};
    mine.time = {8, 45};
    QCOMPARE(both(before, theirs, mine), (MaintainSet{.automaintain = 0, .time = {8, 45}}));
}

void ChangesTest::stationsBelongToTheirMode()
{
    const auto at = [](const std::vector<QString>& stations) {
        return StationAssignment{UnsealMode::AtStations, stations};
    };
    const StationAssignment byPlatform{UnsealMode::ByPlatform, {}}, byOperator{UnsealMode::ByOperator, {}};
    const struct
    {
        StationAssignment before, theirs, mine, held;
        Merge end = Merge::Whole;
    } cases[] = {
        {at({u"A"_s, u"B"_s}), at({u"A"_s, u"B"_s, u"0"_s}), at({u"B"_s, u"C"_s}),
         at({u"0"_s, u"B"_s, u"C"_s})},
        {at({u"A"_s}), byOperator, at({u"A"_s, u"B"_s}), byOperator, Merge::Clash},
        {at({u"A"_s}), at({u"A"_s, u"B"_s}), byOperator, byOperator},
        {byPlatform, at({u"A"_s}), at({u"B"_s}), at({u"A"_s, u"B"_s})}, // both choose stations,
        {byPlatform, byOperator, at({u"B"_s}), at({u"B"_s})},           // or another mode each
        {byPlatform, at({u"A"_s}), byPlatform, at({u"A"_s})},
    };
    for (const auto& [before, theirs, mine, held, end] : cases) {
        StationAssignment now = theirs;
        QCOMPARE(applyChanges(now, before, mine), end);
        QCOMPARE(now, held);
    }
}

QTEST_MAIN(ChangesTest)
#include "tst_changes.moc"

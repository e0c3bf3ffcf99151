// When the map moves by itself.

#include "mappage/following.h"
#include "support/base/time.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;

namespace {

const QRectF view(0, 0, 800, 600);
constexpr QPointF middle(400, 300), nearEdge(760, 300), outside(900, 300), farther(1000, 300);

bool drive(Following& map, const QPointF& from, const QPointF& to)
{
    constexpr int border = 80;
    return map.Drive(view, border, from, to);
}

} // namespace

class FollowingTest : public Test
{
    Q_OBJECT

private slots:
    void goesWithTheVehicle();
    void leavesTheMapToTheOperator();
    void restsAfterAWhile();
};

void FollowingTest::goesWithTheVehicle()
{
    Following map;
    QVERIFY(!drive(map, middle, {500, 300}));
    QVERIFY(drive(map, middle, nearEdge));
    QVERIFY(!drive(map, outside, farther)); // the operator looks elsewhere
    map.CatchUp();
    QVERIFY(drive(map, outside, farther));
    QVERIFY(!drive(map, outside, farther)); // once
    map.Zoom(view, middle);
    QVERIFY(drive(map, outside, farther));
    map.Zoom(view, outside);
    QVERIFY(!drive(map, outside, farther));
}

void FollowingTest::leavesTheMapToTheOperator()
{
    Following map;
    map.Hold(true);
    QVERIFY(!drive(map, middle, nearEdge));
    map.Hold(false);
    QVERIFY(drive(map, nearEdge, nearEdge)); // a press that moved nothing puts it off only

    map.Hold(true);
    QVERIFY(!drive(map, middle, outside));
    map.Drag();
    map.Hold(false);
    QVERIFY(!drive(map, outside, farther));
}

void FollowingTest::restsAfterAWhile()
{
    Following map;
    for (const auto& [use, rest] : {std::pair(&Following::Touch, 5s), {&Following::Choose, 30s}}) {
        (map.*use)();
        Clock::advance(rest - 1s);
        QVERIFY(!map.IsAtRest());
        Clock::advance(1s);
        QVERIFY(map.IsAtRest());
    }
    map.Hold(true);
    QVERIFY(!map.IsAtRest());
}

QTEST_GUILESS_MAIN(FollowingTest)
#include "tst_following.moc"

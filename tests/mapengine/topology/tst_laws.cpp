#include "mapengine/topology/plane/noder.h"
#include "tests/mapengine/topology/laws.h"
#include "tests/mapengine/topology/random_shapes.h"
#include "tests/testing/test.h"

/// What must hold for any shapes, tried on random ones. DUNMARROW_SEED=number repeats a run.
/// DUNMARROW_ROUNDS=number makes the one with short edges longer.
class LawsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void overlaysAndRelationsAgree();
    void longEdgesCrossShortOnes();
    void buffersReachTheirDistance();
    void crowdedCrossingsComeToRest();

private:
    unsigned seed = 0;
};

void LawsTest::initTestCase()
{
    seed = qEnvironmentVariableIsSet("DUNMARROW_SEED") ? qEnvironmentVariable("DUNMARROW_SEED").toUInt()
                                                       : std::random_device()();
    qInfo("seed %u", seed);
}

void LawsTest::overlaysAndRelationsAgree()
{
    RandomShapes random(seed);
    for (int i = 0; i < 1000; ++i) {
        const auto [a, b] = random.pair();
        Shape both = a;
        both.append(b);
        std::string law = brokenLaw(a, b, random.placesAround(both, 10));
        if (law.empty() && i % 8 == 0 && !areSameOverlays(a, b, random.rearranged(a), random.rearranged(b)))
            law = "results do not depend on order and direction";
        QVERIFY2(law.empty(), (law + "\nA: " + a.text() + "\nB: " + b.text()).c_str());
    }
}

void LawsTest::longEdgesCrossShortOnes()
{
    RandomShapes random(seed);
    const int rounds = qEnvironmentVariableIsSet("DUNMARROW_ROUNDS")
                           ? qEnvironmentVariableIntValue("DUNMARROW_ROUNDS")
                           : 3000;
    for (int i = 0; i < rounds; ++i) {
        const auto [a, b] = random.pairAcrossShortEdge();
        Shape both = a;
        both.append(b);
        const std::string law = brokenLaw(a, b, random.placesAround(both, 10));
        QVERIFY2(law.empty(), (law + "\nA: " + a.text() + "\nB: " + b.text()).c_str());
    }
}

void LawsTest::buffersReachTheirDistance()
{
    RandomShapes random(seed);
    for (int i = 0; i < 60; ++i) {
        const Shape shape = random.pair().first;
        const RectB box = shape.envelope();
        const double size = std::max(box.Width(), box.Height());
        for (const double part : {-0.1, 0.02, 0.4}) {
            const double distance = part * (size > 0 ? size : 1);
            const std::string law = brokenBufferLaw(shape, distance, random.placesAround(shape, 10));
            QVERIFY2(law.empty(),
                     (law + "\ndistance " + std::to_string(distance) + " " + shape.text()).c_str());
        }
    }
}

/// Lines that meet in a spot hardly wider than a number's last digits, where every rounded crossing makes
/// others.
void LawsTest::crowdedCrossingsComeToRest()
{
    std::mt19937 random(seed);
    int retries = 0;
    for (int round = 0; round < 20; ++round) {
        const auto inSpot = [&] { return 0.7 * (1 + double(random() % 40) * 0x1p-50); };
        Shape fan;
        Strands strands(100);
        for (int i = 0; i < 100; ++i) {
            const PointD start(inSpot(), inSpot()),
                end(2.0 * double(random() % 3), 3.0 * double(random() % 2));
            fan.lines.push_back(CCoordSequence({start, end}));
            strands.add(start, end, 0);
        }
        retries += !nodePieces(Bundles(std::move(strands)).pieces());

        const Shape result = combined(fan, Shape(), COverlayOp::Difference);
        QCOMPARE(fault(result), std::string());
        for (const CCoordSequence& line : fan.lines) {
            const bool isKept =
                std::any_of(result.lines.begin(), result.lines.end(), [&](const CCoordSequence& kept) {
                    return std::min(kept.getStart().Distance(line.getStart()),
                                    kept.getEnd().Distance(line.getStart())) < 3e-12;
                });
            QVERIFY(isKept);
        }
    }
    QVERIFY(retries > 0); // the plain way fails often enough to try the other
}

QTEST_APPLESS_MAIN(LawsTest)
#include "tst_laws.moc"

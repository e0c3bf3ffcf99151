#include "tests/platform/topology/laws.h"
#include "tests/platform/topology/random_shapes.h"
#include "tests/testing/test.h"

/// What must hold for any shapes, tried on random ones. DUNMARROW_SEED=number repeats a run.
class LawsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void overlaysAndRelationsAgree();
    void buffersReachTheirDistance();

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
        if (law.empty() && i % 4 == 0 && !areSameOverlays(a, b, random.rearranged(a), random.rearranged(b)))
            law = "results do not depend on order and direction";
        QVERIFY2(law.empty(), (law + "\nA: " + a.text() + "\nB: " + b.text()).c_str());
    }
}

void LawsTest::buffersReachTheirDistance()
{
    RandomShapes random(seed);
    for (int i = 0; i < 100; ++i) {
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

QTEST_APPLESS_MAIN(LawsTest)
#include "tst_laws.moc"

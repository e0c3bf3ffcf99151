#include "program/fleet/mileage.h"
#include "program/fleet/sample_times.h"
#include "tests/testing/test.h"

namespace {
constexpr qint64 second = 1'000'000;

QString describe(const std::vector<GpsSegment>& runs)
{
    QStringList texts;
    for (const GpsSegment& run : runs)
        texts += QString::number(run.start / second) + (run.isValid ? u'+' : u'-') +
                 QString::number(run.end / second);
    return texts.join(u' ');
}
} // namespace

class AnalysesTest : public Test
{
    Q_OBJECT

private slots:
    void samplesMakeRuns();
    void falsePositionsAddNoWay();
};

void AnalysesTest::samplesMakeRuns()
{
    SampleTimes samples(0);
    // With fractions of a second, one of them late, one twice.
    for (const int tenths : {15, 25, 45, 35, 35, 905, 915})
        samples.add(tenths * second / 10, true);
    for (const int tenths : {925, 935})
        samples.add(tenths * second / 10, false);
    constexpr qint64 minute = 60 * second;
    QCOMPARE(describe(samples.runs(0, 200 * second, minute)), QStringLiteral("1+4 90+91 92-93"));
    QCOMPARE(describe(samples.runs(0, 200 * second, 2 * minute)), QStringLiteral("1+91 92-93"));
    QCOMPARE(describe(samples.runs(2 * second, 4 * second, minute)), QStringLiteral("2+3"));
    QCOMPARE(describe(samples.runs(2 * second, 3 * second, minute)),
             QString()); // a single one
    QCOMPARE(describe(SampleTimes().runs(0, minute, minute)), QString());
}

void AnalysesTest::falsePositionsAddNoWay()
{
    const auto at = [](int time, double lng, char status = 'A') {
        PuGpsInfo_t position;
        position.time = time * second;
        position.lng = lng;
        position.lat = 25;
        position.status = status;
        return position;
    };
    constexpr double step = 0.0001; // degrees in a second, about 10 m
    const auto drive = [&](int falseOne, char status) {
        Mileage mileage;
        for (int i = 0; i <= 100; ++i)
            mileage.add(at(i, i == falseOne ? 120 : 113 + i * step, i == falseOne ? status : 'A'));
        return mileage.total();
    };
    const double way = drive(-1, 'A');
    QVERIFY(std::abs(way - 1.009) < 0.01);
    QVERIFY(std::abs(drive(50, 'A') - way) < 0.001);
    QVERIFY(std::abs(drive(50, 'V') - way) < 0.001);
    QVERIFY(std::abs(drive(0, 'A') - way) < 0.02); // the vehicle was never there
}

QTEST_GUILESS_MAIN(AnalysesTest)
#include "tst_analyses.moc"

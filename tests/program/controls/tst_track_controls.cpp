// What shows a recorded drive over the time: which positions there are, and how fast the vehicle was.

#include <QSignalSpy>

#include "program/controls/gps_time_line.h"
#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/record_time_line.h"
#include "program/controls/theme.h"
#include "program/controls/velocity_curve.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;
using State = CGpsInfoTimeCtrl::State;

namespace {
const QDate day(2026, 3, 8);

qint64 at(int hour, int minute = 0)
{
    return PlatformTime::toMicroseconds(PlatformDay::at(day, QTime(hour, minute)));
}

bool isNear(QRgb a, QRgb b)
{
    constexpr int near = 90;
    return std::abs(qRed(a) - qRed(b)) + std::abs(qGreen(a) - qGreen(b)) + std::abs(qBlue(a) - qBlue(b)) <
           near;
}

/// How many pixels of a widget have nearly this colour.
int count(QWidget& widget, QRgb color)
{
    const QImage picture = widget.grab().toImage().convertToFormat(QImage::Format_RGB32);
    int found = 0;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x)
            found += isNear(picture.pixel(x, y), color);
    }
    return found;
}

/// Turns the wheel by one notch, which fine wheels tell in parts.
void turnWheel(QWidget& widget, QPoint place, int notch, int parts)
{
    for (int i = 0; i < parts; ++i) {
        QWheelEvent event(place, widget.mapToGlobal(place), {}, {0, notch * 120 / parts}, Qt::NoButton,
                          Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&widget, &event);
    }
}
} // namespace

class TrackControlsTest : public Test
{
    Q_OBJECT

private slots:
    void pagesOfVehiclesShowTheSameSpan();
    void theCurveHasTheColoursOfTheMap();
    void aDayIsDrawnWithItsPeaks();
    void theOperatorZoomsAwayFromWhatPlays();
    void buttonsKeepWhatPlaysInItsPlace();
};

void TrackControlsTest::pagesOfVehiclesShowTheSameSpan()
{
    struct Question
    {
        DeviceId vehicle;
        qint64 from, to;
    };
    std::vector<Question> asked;
    CGpsInfoTimeCtrl line([&asked](const DeviceId& vehicle, qint64 from, qint64 to, qint64) {
        asked.push_back({vehicle, from, to});
        return std::vector<GpsSegment>{{at(10), at(11), true}, {at(11), at(12), false}};
    });
    QSignalSpy pages(&line, &CGpsInfoTimeCtrl::pageChanged);
    line.resize(245 + 1440 + 15, 431); // a minute each pixel
    line.SetTimeRange(day, day);
    line.show();
    QCOMPARE(line.pageCount(), 0);
    line.SetPage(0);

    std::vector<CGpsInfoTimeCtrl::GpsDeviceRow> rows;
    for (int i = 0; i < 21; ++i)
        rows.push_back({DeviceId(u"44030001010000000000000%1"_s.arg(i, 5, 10, QLatin1Char('0'))), u"区"_s,
                        QString::number(i)});
    line.SetRows(rows);
    QCOMPARE(line.pageCount(), 2);
    QVERIFY(asked.empty());
    line.SetDeviceState(rows[20].device, State::HasPositions);
    line.SetDeviceState(rows[3].device, State::HasPositions);
    line.SetDeviceState(rows[4].device, State::Failed);
    QCOMPARE(asked.size(), 1u);
    QCOMPARE(asked[0].from, at(0));
    QCOMPARE(line.GetStateCounts(), (std::array{18, 1, 2, 0}));
    const int green = count(line, Theme::onLine), red = count(line, Theme::alarmIcon);
    QVERIFY(green > 6 * 55 && green < 6 * 80 && red > 6 * 55); // with the dots

    // Zoomed in on half past ten; the other page shows the same hour.
    asked.clear();
    const QPoint place(245 + 630, 100);
    QTest::mouseDClick(&line, Qt::LeftButton, {}, place);
    QCOMPARE(asked.size(), 1u);
    const qint64 hour = 3600'000'000LL;
    QCOMPARE(asked[0].to - asked[0].from, hour);
    QVERIFY(std::abs(asked[0].from - at(10)) <= 2 * 60'000'000);
    line.NextPage();
    QCOMPARE(asked.size(), 2u);
    QCOMPARE(asked[1].vehicle, rows[20].device);
    QCOMPARE(asked[1].from, asked[0].from);
    line.NextPage();
    QCOMPARE(line.page(), 1);
    QCOMPARE(pages.size(), 2);

    rows.resize(100, rows.front());
    line.SetRows(rows);
    const QPoint names(100, 100);
    turnWheel(line, names, -1, 1);
    turnWheel(line, names, -1, 8);
    QCOMPARE(line.page(), 2);
    turnWheel(line, names, 1, 8);
    QCOMPARE(line.page(), 1);
}

void TrackControlsTest::theCurveHasTheColoursOfTheMap()
{
    CVelocityCurveCtrl curve;
    curve.resize(900, 300);
    curve.SetTimeRange(day, day);
    GIS_TRACK_SEGMENT colors;
    colors.bands[1].enabled = false; // the bands after it keep their colours
    colors.bands.back().color = 0xFF123456;
    curve.SetInfo(colors);
    std::vector<PuGpsInfo_t> drive(3);
    for (size_t i = 0; i < drive.size(); ++i) {
        drive[i].time = at(int(i) * 8);
        drive[i].speed = 70;
    }
    curve.AddPoints({drive[2], drive[0]});
    curve.AddPoints({drive[0], drive[1]});
    QCOMPARE(curve.pointCount(), 3u);
    curve.show();
    const int fast = count(curve, colors.bands[2].color);
    QVERIFY2(fast > 400, qPrintable(QString::number(fast)));
    curve.ClearPoints();
    QVERIFY(count(curve, colors.bands[2].color) < 200); // the legend
}

/// One second of speeding among 86,400 is seen.
void TrackControlsTest::aDayIsDrawnWithItsPeaks()
{
    CVelocityCurveCtrl curve;
    curve.resize(900, 300);
    curve.SetTimeRange(day, day);
    std::vector<PuGpsInfo_t> drive(86400);
    for (size_t i = 0; i < drive.size(); ++i) {
        drive[i].time = at(0) + qint64(i) * 1'000'000;
        drive[i].speed = i == 40'000 ? 190 : 5;
    }
    curve.AddPoints(drive);
    curve.show();
    const GIS_TRACK_SEGMENT colors;
    const int legend = 30 * 4;
    QVERIFY(count(curve, colors.bands[4].color) > legend + 20);
    curve.SetCurrentTime(PlatformTime::fromMicroseconds(at(11, 6)));
    QVERIFY(count(curve, 0xFFFFFF) > 150); // where it is now
}

/// The next second does not take them back.
void TrackControlsTest::theOperatorZoomsAwayFromWhatPlays()
{
    CRecordTimeCtrl line;
    line.resize(90 + 720 + 18, 28 + 110);
    line.SetSyncMode(true);
    line.SetRowCount(1);
    line.SetTimeRange(day, day);
    QSignalSpy chosen(&line, &CRecordTimeCtrl::timeChosen);
    const auto timeAt = [&](int x) {
        chosen.clear();
        QTest::mouseClick(&line, Qt::LeftButton, {}, {90 + x, 40});
        return chosen.value(0).value(1).toDateTime();
    };
    const auto play = [&line](int hour) { line.SetRowTime(0, PlatformDay::at(day, QTime(hour, 0))); };
    play(20);
    turnWheel(line, {90, 40}, 1, 8); // half a day is left, its first
    play(21);
    QCOMPARE(timeAt(0), PlatformDay::at(day));
    play(22); // what was clicked is followed again
    QVERIFY(timeAt(719) > PlatformDay::at(day, QTime(22, 0)));

    // A drag ends, though another window took its release.
    const QDateTime first = timeAt(0);
    QTest::mousePress(&line, Qt::LeftButton, {}, {90 + 300, 40});
    const QPoint later(90 + 500, 40);
    QMouseEvent move(QEvent::MouseMove, later, line.mapToGlobal(later), Qt::NoButton, Qt::NoButton, {});
    QCoreApplication::sendEvent(&line, &move);
    QCOMPARE(timeAt(0), first);

    // A single row is no higher than one of several.
    line.SetSegments(0, {{PlatformDay::at(day), PlatformDay::at(day.addDays(1)), 1}});
    QVERIFY(count(line, Theme::onLine) <= 720 * 24);
}

void TrackControlsTest::buttonsKeepWhatPlaysInItsPlace()
{
    CRecordTimeCtrl line;
    line.SetRowCount(1);
    line.SetTimeRange(day, day);
    CVelocityCurveCtrl curve;
    curve.SetTimeRange(day, day);
    const QDateTime playing = PlatformDay::at(day, QTime(19, 10));
    line.SetRowTime(0, playing);
    curve.SetCurrentTime(playing);
    for (QWidget* control : std::initializer_list<QWidget*>{&line, &curve}) {
        control->resize(900, 300);
        control->show();
        // Its mark is the only white line from top to bottom.
        const auto place = [control] {
            const QImage picture = control->grab().toImage();
            for (int x = 0; x < picture.width(); ++x) {
                if (picture.pixelColor(x, 40) == QColor(Theme::strongText) &&
                    picture.pixelColor(x, 46) == QColor(Theme::strongText))
                    return x;
            }
            return -1;
        };
        const int before = place();
        QVERIFY(before > 0);
        const QList<CPngButton*> buttons = control->findChildren<CPngButton*>();
        for (const int button : {0, 0, 0, 1}) { // nearer, and a step back
            QTest::mouseClick(buttons[button], Qt::LeftButton);
            QCOMPARE(place(), before);
        }
        control->resize(95, 100); // too narrow for a drive
        control->grab();
    }
}

QTEST_MAIN(TrackControlsTest)
#include "tst_track_controls.moc"

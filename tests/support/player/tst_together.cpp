// Recordings that play together, by one clock.

#include <QGuiApplication>
#include <QPainter>
#include <QTemporaryDir>

#include "support/base/files.h"
#include "support/base/time.h"
#include "support/player/play_wnd.h"
#include "support/player/vxplay.h"
#include "support/records/media_frame.h"
#include "tests/support/player/camera.h"
#include "tests/testing/test.h"

extern "C" {
#include <libavutil/frame.h>
}

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr QSize size(160, 120);
constexpr int rate = 25;
constexpr qint64 second = 1'000'000;
constexpr qint64 start = 1'772'321'400 * second;

/// A grey that tells the number of the picture within its second.
void film(AVFrame& picture, int number)
{
    for (const int plane : {0, 1, 2}) {
        const int height = plane ? picture.height / 2 : picture.height;
        std::fill_n(picture.data[plane], picture.linesize[plane] * height,
                    uint8_t(plane ? 128 : 40 + 5 * (number % rate)));
    }
}

/// The pictures of one second, from its key picture on, over and over again.
QByteArray pictureAt(qint64 time)
{
    static const QByteArrayList pictures = [] {
        Camera camera(size, rate, rate, film);
        QByteArrayList made;
        for (int i = 0; i < rate; ++i)
            made << camera.nextPicture();
        return made;
    }();
    QByteArray frame = pictures[int((time - start) % second * rate / second)];
    std::memcpy(frame.data() + 16, &time, sizeof time);
    return frame;
}

QByteArray mark(VxFrameType type, qint64 time)
{
    VxFrameHeader header;
    header.type = type;
    header.time = time;
    return header.bytes();
}

/// A camera of the group: its recording, its player, its window.
struct Member
{
    explicit Member(const VxPlayMaster& master, qint64 from = start) : next(from)
    {
        window.setSize(size);
        window.setShown(true);
        VxPlayAddSyncPlayInstance(master, player);
        VxPlaySetPlayWnd(player, &window);
        VxPlayJump(player, start);
        VxPlayStartPlay(player);
        VxPlayInputNetFrame(player, mark(VxFrameType::Repositioned, start));
    }
    ~Member() { VxPlayDestroyPlayInstance(player); }

    /// As much as the player takes up to this time.
    void feed(qint64 until)
    {
        while (next < until && VxPlayInputNetFrame(player, pictureAt(next)))
            next += second / rate;
    }
    void end() { VxPlayInputNetFrame(player, mark(VxFrameType::End, next)); }

    /// Number of the shown picture within its second; -1 without one.
    int number() const
    {
        if (!window.hasPicture())
            return -1;
        QImage image(size, QImage::Format_RGB32);
        QPainter painter(&image);
        window.paint(painter);
        painter.end();
        return qRound((16 + qGreen(image.pixel(80, 60)) * 219 / 255.0 - 40) / 5);
    }

    const VxPlayHandle player = VxPlayCreatePlayInstance();
    VxPlayWnd window;
    qint64 next;
};

qint64 timeOf(const VxPlayMaster& master)
{
    return VxPlayGetCurPlayedTime(master) - start;
}

} // namespace

class TogetherTest : public Test
{
    Q_OBJECT

private slots:
    void nobodyRunsAhead();
    void jumpsToThePicture();
    void skipsWhatNobodyHas();
    void staysInAGapThatWasChosen();
    void keepsPace_data();
    void keepsPace();
    void clipsHoldWhatWasShown();
};

void TogetherTest::nobodyRunsAhead()
{
    const VxPlayMaster master = VxPlayCreateMaster();
    VxPlayJump(master, start);
    Member first(master), second(master);
    first.feed(start + 60 * ::second);
    QVERIFY(first.next < start + 5 * ::second); // enough is enough
    QTRY_COMPARE(first.number(), 0);
    QTest::qWait(100);
    QCOMPARE(timeOf(master), 0);

    second.feed(start + ::second);
    QTRY_COMPARE(timeOf(master), ::second - ::second / rate);
    QCOMPARE(timeOf(master), ::second - ::second / rate); // it stands at the last picture of the second one
    QTRY_COMPARE(second.number(), rate - 1);

    // Who holds it up for too long is left out, until pictures come again.
    Clock::advance(5s);
    QTRY_VERIFY(VxPlayIsLeftOut(second.player));
    QTRY_VERIFY(timeOf(master) > ::second + 200'000);
    second.feed(start + 4 * ::second);
    QTRY_VERIFY(!VxPlayIsLeftOut(second.player));

    // One that has ended holds up nobody; the group ends with the last one.
    second.end();
    first.end();
    QTRY_VERIFY(VxPlayHasEnded(master));
    QCOMPARE(VxPlayGetCurPlayedTime(master), std::max(first.next, second.next) - ::second / rate);
}

void TogetherTest::jumpsToThePicture()
{
    const VxPlayMaster master = VxPlayCreateMaster();
    VxPlayJump(master, start);
    VxPlaySetPlayMode(master, VxPlayMode::Pause);
    Member member(master);
    member.feed(start + 2 * second);
    QTRY_COMPARE(member.number(), 0); // also while it pauses

    // The stream goes on with the key picture before the position.
    const qint64 position = start + 100 * second + 12 * second / rate;
    VxPlayJump(master, position);
    VxPlayInputNetFrame(member.player, pictureAt(start + second / rate)); // was still on its way
    VxPlayInputNetFrame(member.player, mark(VxFrameType::Repositioned, start));
    VxPlayInputNetFrame(member.player, mark(VxFrameType::Repositioned, position));
    member.next = start + 100 * second;
    member.feed(position + second);
    QTRY_COMPARE(member.number(), 12);
    QCOMPARE(VxPlayGetCurPlayedTime(master), position);
    QCOMPARE(VxPlayGetCurPlayedTime(member.player), position);

    // Hidden windows know the time, too.
    member.window.setShown(false);
    VxPlaySetPlayMode(master, VxPlayMode::Normal);
    QTRY_VERIFY(VxPlayGetCurPlayedTime(member.player) > position);
}

void TogetherTest::skipsWhatNobodyHas()
{
    const VxPlayMaster master = VxPlayCreateMaster();
    VxPlayJump(master, start);
    const qint64 hour = 3600 * second;
    Member first(master), other(master, start + hour);
    first.feed(start + second);
    first.next = start + hour + 6 * second;
    first.feed(start + hour + 8 * second);
    other.feed(start + hour + 8 * second);
    QTRY_VERIFY(timeOf(master) >= hour);
    QVERIFY(timeOf(master) < hour + 5 * second);
    // Where a camera has no recording, its window shows none.
    QTRY_VERIFY(other.number() >= 0 && first.number() == -1);
}

void TogetherTest::staysInAGapThatWasChosen()
{
    constexpr qint64 minute = 60 * second;
    const VxPlayMaster master = VxPlayCreateMaster();
    VxPlayJump(master, start + 10 * minute);
    Member member(master, start + 10 * minute);
    VxPlayJump(member.player, start + 10 * minute);
    VxPlayInputNetFrame(member.player, mark(VxFrameType::Repositioned, start + 10 * minute));
    member.feed(start + 10 * minute + second);
    QTRY_VERIFY(member.number() >= 0);

    VxPlayJumpIntoGap(master, start);
    VxPlayInputNetFrame(member.player, mark(VxFrameType::Repositioned, start));
    member.next = start + minute;
    member.feed(start + 2 * minute);
    QTRY_VERIFY(timeOf(master) > second / 2);
    QVERIFY(timeOf(master) < minute);
    QCOMPARE(member.number(), -1); // the picture was of later
}

void TogetherTest::keepsPace_data()
{
    QTest::addColumn<VxPlayMode>("mode");
    QTest::addColumn<double>("speed");
    QTest::newRow("slowest") << VxPlayMode::Eighth << 0.125;
    QTest::newRow("half") << VxPlayMode::Half << 0.5;
    QTest::newRow("fastest") << VxPlayMode::EightTimes << 8.;
}

void TogetherTest::keepsPace()
{
    QFETCH(VxPlayMode, mode);
    QFETCH(double, speed);
    const VxPlayMaster master = VxPlayCreateMaster();
    VxPlayJump(master, start);
    VxPlaySetPlayMode(master, mode);
    Member member(master);
    member.feed(start + 20 * second);
    QTRY_VERIFY(timeOf(master) > 0);
    const auto begin = Clock::steady();
    const qint64 from = timeOf(master);
    QTest::qWait(500);
    const double passed = double((Clock::steady() - begin).count());
    const double played = double(timeOf(master) - from) / 1000;
    QVERIFY(std::abs(played / passed / speed - 1) < 0.05);
}

void TogetherTest::clipsHoldWhatWasShown()
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"clip.264"_s);
    const VxPlayMaster master = VxPlayCreateMaster();
    VxPlayJump(master, start);
    Member member(master);
    member.feed(start + 10 * second); // far more than will be shown
    QTRY_VERIFY(timeOf(master) > 1'200'000);
    VxPlaySetPlayMode(master, VxPlayMode::Pause);
    QTest::qWait(50);
    const qint64 first = VxPlayGetCurPlayedTime(member.player);
    QVERIFY(VxPlayStartlocalrecord(member.player, path, VxPlayFileType::H264));
    VxPlaySetPlayMode(master, VxPlayMode::Normal);
    QTRY_VERIFY(VxPlayGetCurPlayedTime(member.player) > first + 300'000);
    VxPlaySetPlayMode(master, VxPlayMode::Pause);
    QTest::qWait(50);
    const qint64 shown = VxPlayGetCurPlayedTime(member.player);
    QVERIFY(VxPlayStoplocalrecord(member.player));

    // From the key picture before the first shown one up to the last.
    QByteArray expected;
    for (qint64 time = first - (first - start) % second; time <= shown; time += second / rate)
        expected += pictureAt(time).sliced(VxFrameHeader::Size);
    QVERIFY(*readFile(path) == expected);
}

QTEST_MAIN(TogetherTest)
#include "tst_together.moc"

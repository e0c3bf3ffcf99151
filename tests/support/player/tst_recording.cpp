#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include "support/base/files.h"
#include "support/player/media_file.h"
#include "support/player/vxplay.h"
#include "support/records/media_frame.h"
#include "tests/support/player/camera.h"
#include "tests/testing/full_disk.h"
#include "tests/testing/test.h"

extern "C" {
#include <libavformat/avformat.h>
}

using namespace Qt::StringLiterals;

namespace {
constexpr int rate = 25;
constexpr int picturesPerKey = 5;

void film(AVFrame& picture, int number)
{
    for (const int plane : {0, 1, 2}) {
        const int height = plane ? picture.height / 2 : picture.height;
        std::fill_n(picture.data[plane], picture.linesize[plane] * height, uint8_t(60 + number));
    }
}

QByteArray payload(const QByteArray& frame)
{
    return frame.sliced(VxFrameHeader::Size);
}

/// What a player of recordings finds in a file.
struct Content
{
    QByteArrayList pictures;
    QList<int> places; ///< of the pictures, in pictures from the start
    QByteArray sound;
};

Content read(const QString& path)
{
    Content content;
    AVFormatContext* file = nullptr;
    if (avformat_open_input(&file, path.toUtf8().constData(), nullptr, nullptr) < 0)
        return content;
    AVPacket* packet = av_packet_alloc();
    while (av_read_frame(file, packet) >= 0) {
        const AVStream& stream = *file->streams[packet->stream_index];
        const QByteArray data(reinterpret_cast<const char*>(packet->data), packet->size);
        if (stream.codecpar->codec_type == AVMEDIA_TYPE_AUDIO) {
            content.sound += data;
        } else {
            content.pictures << data;
            content.places << int(av_rescale_q(packet->dts, stream.time_base, {1, rate}));
        }
        av_packet_unref(packet);
    }
    av_packet_free(&packet);
    avformat_close_input(&file);
    return content;
}
} // namespace

class RecordingTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { QVERIFY(folder.isValid()); }
    void recordingsBeginAtKeyPicturesAndLoseNothing();
    void bareStreamsHaveNoSound();
    void gapsKeepTheirLength();
    void failuresAreTold();

private:
    QString path(const QString& name) const { return folder.filePath(name); }

    QTemporaryDir folder;
};

void RecordingTest::recordingsBeginAtKeyPicturesAndLoseNothing()
{
    Camera camera({64, 48}, rate, picturesPerKey, film);
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    QByteArrayList sent;
    const auto send = [&](int count) {
        for (int i = 0; i < count; ++i) {
            VxPlayInputNetFrame(player, camera.sound(char(sent.size())));
            const QByteArray frame = camera.nextPicture();
            VxPlayInputNetFrame(player, frame);
            sent << payload(frame);
        }
    };
    send(7);
    QVERIFY(VxPlayStartlocalrecord(player, path(u"first.avi"_s), VxPlayFileType::Avi));
    send(6);
    QVERIFY(QFile::exists(path(u"first.avi.part"_s)) && !QFile::exists(path(u"first.avi"_s)));
    QVERIFY(!VxPlaySwitchRecordFile(player, path(u"missing/second.avi"_s)));
    QVERIFY(VxPlaySwitchRecordFile(player, path(u"second.avi"_s)));
    send(4);
    QVERIFY(VxPlayStoplocalrecord(player));
    QVERIFY(!VxPlayStoplocalrecord(player));
    send(1);

    const Content first = read(path(u"first.avi"_s));
    QCOMPARE(first.pictures, sent.mid(5, 8));
    QCOMPARE(first.places, QList<int>({0, 1, 2, 3, 4, 5, 6, 7}));
    QCOMPARE(first.sound.size(), 7 * 320);
    QCOMPARE(first.sound.back(), char(12));
    const Content second = read(path(u"second.avi"_s));
    QCOMPARE(second.pictures, sent.mid(10, 7));
    QVERIFY(!QFile::exists(path(u"second.avi.part"_s)));
}

void RecordingTest::bareStreamsHaveNoSound()
{
    Camera camera({64, 48}, rate, picturesPerKey, film);
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    QVERIFY(VxPlayStartlocalrecord(player, path(u"a.h264"_s), VxPlayFileType::H264));
    QByteArray sent;
    for (int i = 0; i < 3; ++i) {
        const QByteArray frame = camera.nextPicture();
        VxPlayInputNetFrame(player, frame);
        VxPlayInputNetFrame(player, camera.sound('\x55'));
        sent += payload(frame);
    }
    VxPlayDestroyPlayInstance(player); // completes it too
    QFile file(path(u"a.h264"_s));
    QVERIFY(file.open(QIODevice::ReadOnly));
    QCOMPARE(file.readAll(), sent);
}

void RecordingTest::gapsKeepTheirLength()
{
    Camera camera({64, 48}, rate, picturesPerKey, film);
    MediaFile file(path(u"gaps.avi"_s), VxPlayFileType::Avi);
    for (int i = 0; i < 60; ++i) {
        Frame sound = Frame::read(camera.sound('\x11'));
        Frame picture = Frame::read(camera.nextPicture());
        if (i >= 10 && i < 40)
            continue;
        // From picture 50 on, the camera's clock is an hour ahead.
        for (Frame* frame : {&sound, &picture})
            frame->header.time += i < 50 ? 0 : 3'600'000'000;
        file.write(sound);
        file.write(picture);
    }
    file.finish();
    QVERIFY2(file.error().isEmpty(), qPrintable(file.error()));
    const Content content = read(path(u"gaps.avi"_s));
    QCOMPARE(content.pictures.size(), 30);
    QCOMPARE(content.places.at(9), 9);
    QCOMPARE(content.places.at(10), 40);
    QCOMPARE(content.places.last(), 59);
    QCOMPARE(content.sound.size(), 60 * 320);
    QCOMPARE(content.sound.count('\x11'), 29 * 320); // that before the first picture is left out
}

void RecordingTest::failuresAreTold()
{
    Camera camera({64, 48}, rate, picturesPerKey, film);
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    QVERIFY(!VxPlayStartlocalrecord(player, path(u"missing/a.avi"_s), VxPlayFileType::Avi));
    QVERIFY(!VxPlayStoplocalrecord(player));

    QVERIFY(VxPlayStartlocalrecord(player, path(u"empty.avi"_s), VxPlayFileType::Avi));
    QVERIFY(!VxPlayStoplocalrecord(player));
    QVERIFY(!QFile::exists(path(u"empty.avi"_s)) && !QFile::exists(path(u"empty.avi.part"_s)));

    // Neither a recording nor one in progress is overwritten.
    for (const QString& name : {u"taken.avi"_s, u"busy.avi.part"_s})
        QVERIFY(writeFile(path(name), "old"));
    for (const QString& name : {u"taken.avi"_s, u"busy.avi"_s})
        QVERIFY(!VxPlayStartlocalrecord(player, path(name), VxPlayFileType::Avi));

    auto full = std::make_optional<FullDisk>(100'000);
    QStringList errors;
    QVERIFY(VxPlayStartlocalrecord(player, path(u"full.avi"_s), VxPlayFileType::Avi,
                                   [&](const QString& error) { errors << error; }));
    for (int i = 0; i < 1000; ++i)
        VxPlayInputNetFrame(player, i == 0 ? camera.nextPicture() : camera.sound('\x11'));
    QTRY_COMPARE(errors, QStringList{u"File too large"_s});
    QVERIFY(!VxPlayStoplocalrecord(player));
    QCOMPARE(read(path(u"full.avi"_s)).pictures.size(), 1);

    full.emplace(); // from the beginning
    QVERIFY(VxPlayStartlocalrecord(player, path(u"nothing.avi"_s), VxPlayFileType::Avi));
    for (int i = 0; i < 200; ++i)
        VxPlayInputNetFrame(player, camera.nextPicture());
    QVERIFY(!VxPlayStoplocalrecord(player));
    QVERIFY(!QFile::exists(path(u"nothing.avi"_s)) && !QFile::exists(path(u"nothing.avi.part"_s)));
}

QTEST_GUILESS_MAIN(RecordingTest)
#include "tst_recording.moc"

#include "support/player/media_file.h"

#include <cstdio>

#include <QFile>
#include <QFileInfo>

extern "C" {
#include <libavformat/avformat.h>
}

using namespace Qt::StringLiterals;

namespace {
constexpr int pictures = 0; // number of the stream in the file
constexpr int sound = 1;
constexpr int sampleRate = 8000;
constexpr int silence = 0xD5; // in A-law
constexpr qint64 longestGap = sampleRate / 10;

/// A longer pause between frames, or a step back, is the camera's clock being set or the stream restarting.
constexpr qint64 longestPause = 10'000'000;
/// With how many pictures in hand the file no longer waits for sound.
constexpr size_t soundWait = 25;

QByteArray partName(const QString& path)
{
    return QFile::encodeName(path + u".part"_s);
}

/// Makes an empty file, unless there is another recording of this name, complete or not.
int claim(const QString& path)
{
    if (QFile::exists(path))
        return AVERROR(EEXIST);
    std::FILE* const part = std::fopen(partName(path).constData(), "wx");
    return part && std::fclose(part) == 0 ? 0 : AVERROR(errno);
}
} // namespace

MediaFile::MediaFile(const QString& path, VxPlayFileType type) : path(path), type(type)
{
    check(claim(path));
    if (problem.isEmpty())
        check(avformat_alloc_output_context2(&context, nullptr, type == VxPlayFileType::Avi ? "avi" : "h264",
                                             nullptr));
    if (problem.isEmpty())
        check(avio_open(&context->pb, "file:" + partName(path), AVIO_FLAG_WRITE));
}

MediaFile::~MediaFile()
{
    finish();
    avformat_free_context(context);
}

void MediaFile::write(const Frame& frame)
{
    if (!problem.isEmpty() || (frame.isSound() && type != VxPlayFileType::Avi))
        return;
    if (begun)
        return put(frame);
    if (first.empty() && !frame.isKeyPicture())
        return;
    first.push_back(frame);
    if (type != VxPlayFileType::Avi || frame.isSound() || first.size() > soundWait)
        begin();
}

void MediaFile::finish()
{
    if (!context || !context->pb)
        return;
    if (problem.isEmpty() && !begun && !first.empty())
        begin();
    if (begun)
        check(av_write_trailer(context));
    check(avio_closep(&context->pb));

    const QByteArray part = partName(path);
    const bool isEmpty = QFileInfo(QFile::decodeName(part)).size() == 0; // the disk was full from the start
    if (!begun || isEmpty) {
        std::remove(part.constData());
        check(AVERROR_INVALIDDATA);
    } else if (std::rename(part.constData(), QFile::encodeName(path).constData()) != 0) {
        check(AVERROR(errno));
    }
}

void MediaFile::begin()
{
    const VxFrameHeader& header = first.front().header;
    rate = header.rate >= 1 && header.rate <= 120 ? header.rate : 25;
    lastTime = header.time;

    AVStream* stream = avformat_new_stream(context, nullptr);
    stream->time_base = {1, int(rate)};
    stream->codecpar->codec_type = AVMEDIA_TYPE_VIDEO;
    stream->codecpar->codec_id = AV_CODEC_ID_H264;
    stream->codecpar->width = header.width;
    stream->codecpar->height = header.height;
    if (first.back().isSound()) {
        stream = avformat_new_stream(context, nullptr);
        stream->time_base = {1, sampleRate};
        stream->codecpar->codec_type = AVMEDIA_TYPE_AUDIO;
        stream->codecpar->codec_id = AV_CODEC_ID_PCM_ALAW;
        stream->codecpar->sample_rate = sampleRate;
        stream->codecpar->bits_per_coded_sample = 8;
        stream->codecpar->block_align = 1;
        stream->codecpar->bit_rate = 64000;
        av_channel_layout_default(&stream->codecpar->ch_layout, 1);
    }
    check(avformat_write_header(context, nullptr));
    begun = problem.isEmpty();
    for (const Frame& frame : std::exchange(first, {}))
        put(frame);
}

void MediaFile::put(const Frame& frame)
{
    if (!problem.isEmpty() || (frame.isSound() && context->nb_streams == 1))
        return;
    const qint64 step = frame.header.time - std::exchange(lastTime, frame.header.time);
    if (std::abs(step) <= longestPause)
        elapsed += step;

    if (frame.isPicture()) {
        // Pictures have places of equal length; those that stay free repeat the one before.
        nextPicture = std::max(nextPicture, (elapsed * rate + 500'000) / 1'000'000);
        putPacket(*frame.payload, pictures, nextPicture++);
    } else {
        // Samples follow each other without a gap, so what is missing must be filled.
        const qint64 missing = elapsed * sampleRate / 1'000'000 - nextSample;
        if (missing > longestGap)
            putSilence(missing);
        putPacket(*frame.payload, sound, nextSample);
        nextSample += frame.payload->size;
    }
}

void MediaFile::putSilence(qint64 samples)
{
    AVPacket* packet = av_packet_alloc();
    if (av_new_packet(packet, int(samples)) == 0) {
        std::memset(packet->data, silence, size_t(samples));
        putPacket(*packet, sound, nextSample);
        nextSample += samples;
    }
    av_packet_free(&packet);
}

void MediaFile::putPacket(const AVPacket& data, int stream, qint64 place)
{
    AVPacket* packet = av_packet_clone(&data);
    packet->stream_index = stream;
    packet->pts = packet->dts = place;
    check(av_write_frame(context, packet));
    av_packet_free(&packet);
}

void MediaFile::check(int result)
{
    if (result >= 0 || !problem.isEmpty())
        return;
    char text[AV_ERROR_MAX_STRING_SIZE];
    av_strerror(result, text, sizeof text);
    problem = QString::fromLocal8Bit(text);
}

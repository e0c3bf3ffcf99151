// Makes the program's sounds: an alarm that calls, and a soft chime for a vehicle that comes on line.
//   make_sounds TARGET-FOLDER

#include <cmath>
#include <cstdio>
#include <numbers>
#include <vector>

#include <QDir>
#include <QFile>

#include "support/base/bytes.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int rate = 44100;

struct Note
{
    double start;     ///< seconds
    double frequency; ///< hertz
    double length;    ///< seconds until it has died away
};

/// Notes like those of a struck bar: a fast start, overtones that fade before the tone.
QByteArray waveFile(const std::vector<Note>& notes)
{
    double end = 0;
    for (const Note& note : notes)
        end = std::max(end, note.start + note.length);
    std::vector<double> samples(size_t(end * rate));
    for (const Note& note : notes) {
        for (size_t i = 0; i < size_t(note.length * rate); ++i) {
            const double time = double(i) / rate, turn = 2 * std::numbers::pi * note.frequency * time;
            const double fade = std::min(1.0, time / 0.004) * (1 - time / note.length);
            const double tone =
                std::sin(turn) + 0.35 * fade * std::sin(2 * turn) + 0.2 * fade * fade * std::sin(4 * turn);
            const size_t at = size_t(note.start * rate) + i;
            if (at < samples.size())
                samples[at] += 0.3 * fade * fade * tone;
        }
    }

    const quint32 size = quint32(samples.size() * 2);
    ByteWriter file;
    file.write(QByteArrayView("RIFF"));
    file.write(36 + size);
    file.write(QByteArrayView("WAVEfmt "));
    file.write(quint32(16));
    file.write(quint16(1)); // plain samples
    file.write(quint16(1)); // channel
    file.write(quint32(rate));
    file.write(quint32(rate * 2));
    file.write(quint16(2));
    file.write(quint16(16));
    file.write(QByteArrayView("data"));
    file.write(size);
    for (const double sample : samples)
        file.write(qint16(std::lround(32767 * std::clamp(sample, -1.0, 1.0))));
    return file.bytes();
}

bool save(const QString& path, const std::vector<Note>& notes)
{
    QFile file(path);
    const QByteArray bytes = waveFile(notes);
    return file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush();
}

} // namespace

int main(int, char** argv)
{
    const QDir folder(QFile::decodeName(argv[1]));
    folder.mkpath(u"."_s);
    // Two calls of a falling third that ask to look; one rising fifth that does not.
    const bool done = save(folder.filePath(u"Alarm.wav"_s),
                           {{0, 988, 0.25}, {0.16, 784, 0.35}, {0.5, 988, 0.25}, {0.66, 784, 0.6}}) &&
                      save(folder.filePath(u"Online.wav"_s), {{0, 523, 0.4}, {0.12, 784, 0.7}});
    if (!done)
        std::fprintf(stderr, "Cannot write the sounds to %s\n", argv[1]);
    return done ? 0 : 1;
}

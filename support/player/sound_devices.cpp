/*
 * Connects the sound functions of the players with Qt's audio devices. Providing the devices puts
 * a factory behind each of the two openers; a factory looks up the default device when called and
 * gives null if there is none. Otherwise it starts a thread that owns the Qt audio object and runs
 * an event loop for it. A small QIODevice in between turns Qt's reads and writes into calls of the
 * given function on that thread.
 */
#include "support/player/sound_devices.h"

#include <QAudioSink>
#include <QAudioSource>
#include <QFileInfo>
#include <QMediaDevices>
#include <QThread>

using namespace Qt::StringLiterals;

decltype(openLoudspeaker) openLoudspeaker;
decltype(openMicrophone) openMicrophone;

namespace {
using Fill = std::function<void(std::span<qint16>)>;
using Take = std::function<void(std::span<const qint16>)>;

/// What Qt reads samples from, or writes them to.
class Samples : public QIODevice
{
public:
    // Unbuffered, as QIODevice would otherwise read ahead and take samples before Qt's audio wants
    // them.
    explicit Samples(Fill fill) : fill(std::move(fill)) { open(ReadOnly | Unbuffered); }
    explicit Samples(Take take) : take(std::move(take)) { open(WriteOnly | Unbuffered); }

    bool isSequential() const override { return true; }

protected:
    qint64 readData(char* data, qint64 size) override
    {
        // Sizes are in bytes: 640 of them make a span of 320 samples. All are reported as read, so
        // the function must fill the whole span.
        fill({reinterpret_cast<qint16*>(data), size_t(size) / sizeof(qint16)});
        return size;
    }
    qint64 writeData(const char* data, qint64 size) override
    {
        take({reinterpret_cast<const qint16*>(data), size_t(size) / sizeof(qint16)});
        return size;
    }

private:
    Fill fill;
    Take take;
};

/// Qt moves samples from the event loop. This is one that no busy window holds up.
template <typename Audio, typename Function>
class AudioThread : public SoundDevice, private QThread
{
public:
    AudioThread(const QAudioDevice& device, Function function) : device(device), function(std::move(function))
    {
        // Started last, as run() uses the device and the function at once.
        start(TimeCriticalPriority);
    }
    ~AudioThread() override
    {
        // The wait keeps both members alive until run() has stopped the audio and returned.
        quit();
        wait();
    }

private:
    void run() override
    {
        QAudioFormat format;
        format.setSampleRate(8000);
        format.setChannelCount(1);
        format.setSampleFormat(QAudioFormat::Int16);
        // Made here and not in the constructor, so that the audio object belongs to this thread
        // and its event loop. Samples comes first because the audio object uses it and must be
        // destroyed before it.
        Samples samples(function);
        Audio audio(device, format);
        audio.start(&samples);
        exec();
        audio.stop();
    }

    const QAudioDevice device;
    const Function function;
};

/// Without a sound server Qt would log a warning at each look for devices.
bool hasSoundServer()
{
    // Either the variable or the socket in the runtime directory will do. Without both, the
    // factories take a null device and never ask QMediaDevices.
    return qEnvironmentVariableIsSet("PULSE_SERVER") ||
           QFileInfo::exists(qEnvironmentVariable("XDG_RUNTIME_DIR") + u"/pulse/native"_s);
}
} // namespace

void provideSoundDevices()
{
    openLoudspeaker.provide([](Fill fill) -> std::unique_ptr<SoundDevice> {
        const QAudioDevice device = hasSoundServer() ? QMediaDevices::defaultAudioOutput() : QAudioDevice();
        if (device.isNull())
            return nullptr;
        return std::make_unique<AudioThread<QAudioSink, Fill>>(device, std::move(fill));
    });
    openMicrophone.provide([](Take take) -> std::unique_ptr<SoundDevice> {
        const QAudioDevice device = hasSoundServer() ? QMediaDevices::defaultAudioInput() : QAudioDevice();
        if (device.isNull())
            return nullptr;
        return std::make_unique<AudioThread<QAudioSource, Take>>(device, std::move(take));
    });
}

/*
 * Passes frames through a queue to a thread that writes them, and counts the bytes on their way.
 * add() gives up when too many wait, handle() reports when the file fails; after either, new
 * frames are turned away. finish() puts an end mark behind the last frame and waits until handle()
 * reaches it.
 */
#include "support/player/recorder.h"

using namespace Qt::StringLiterals;

namespace {
/// What a disk may be behind: a minute or two of one camera.
constexpr qsizetype maxWaiting = 64 << 20;
} // namespace

Recorder::Recorder(const QString& path, VxPlayFileType type, Failed failed)
    : failed(std::move(failed)),
      file(path, type),
      open(file.error().isEmpty()),
      queue([this](const std::optional<Frame>& frame) { handle(frame); })
{
}

void Recorder::add(const Frame& frame)
{
    if (failedBefore)
        return;
    if (waiting + frame.payload->size > maxWaiting)
        return fail(u"The disk is too slow"_s);
    waiting += frame.payload->size;
    queue.push(frame);
}

bool Recorder::finish()
{
    queue.push({});
    finished.get_future().wait();
    return !failedBefore && file.error().isEmpty();
}

void Recorder::handle(const std::optional<Frame>& frame)
{
    if (!frame) {
        file.finish();
        finished.set_value();
        return;
    }
    file.write(*frame);
    // Only after writing, so that the frame in hand still counts as waiting.
    waiting -= frame->payload->size;
    if (!file.error().isEmpty())
        fail(file.error());
}

void Recorder::fail(const QString& error)
{
    // Both threads may get here at once; exchange() lets only the first one report.
    if (!failedBefore.exchange(true) && failed)
        failed(error);
}

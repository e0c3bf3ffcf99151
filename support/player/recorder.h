#pragma once

#include <atomic>
#include <functional>
#include <future>
#include <optional>

#include "support/base/worker_queue.h"
#include "support/player/media_file.h"

/// Records a stream on a thread of its own, so that a slow disk holds up nobody but the recording.
class Recorder
{
public:
    /// Called at most once, on any thread, when the recording cannot go on.
    using Failed = std::function<void(const QString& error)>;

    Recorder(const QString& path, VxPlayFileType type, Failed failed);

    /// Whether the file could be made.
    bool isOpen() const { return open; }

    /// Never waits.
    void add(const Frame& frame);
    /// Waits until the file is complete; false when it lacks something. To be called once, at the end.
    bool finish();

private:
    void handle(const std::optional<Frame>& frame);
    void fail(const QString& error);

    const Failed failed;
    std::atomic<bool> failedBefore = false;
    std::atomic<qsizetype> waiting = 0; ///< bytes not yet written
    MediaFile file;
    const bool open;
    std::promise<void> finished;
    WorkerQueue<std::optional<Frame>>
        queue; ///< without a frame: the end. Last, as its thread uses the others
};

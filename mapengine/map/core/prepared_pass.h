#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>

#include "mapengine/map/core/geo_layer.h"
#include "support/base/background.h"

/// The drawing of what is first worked out on another thread: the layer isn't ready until then.
template <typename Result>
class PreparedPass : public ILayerPass
{
public:
    /// Sees only what it captured by value, and ends early once nobody wants the result.
    using Work = std::function<Result(const std::atomic<bool>& unwanted)>;

    explicit PreparedPass(Work work)
    {
        runInBackground([job = job, work = std::move(work)] {
            if (job->unwanted)
                return;
            Result result = work(job->unwanted);
            const std::lock_guard lock(job->mutex);
            job->result = std::move(result);
            job->done = true;
            job->changed.notify_all();
        });
    }
    ~PreparedPass() override { job->unwanted = true; }

    bool IsReady() const override { return job->done; }

    /// Who doesn't ask whether it is ready waits, but not for ever.
    bool Step() override
    {
        if (!job->done) {
            std::unique_lock lock(job->mutex);
            if (!job->changed.wait_for(lock, std::chrono::seconds(2), [this] { return job->done.load(); }))
                return false;
        }
        return draw(job->result);
    }

protected:
    /// Draws a little; false once all is drawn.
    virtual bool draw(const Result& result) = 0;

private:
    struct Job
    {
        std::atomic<bool> unwanted = false;
        std::atomic<bool> done = false;
        std::mutex mutex;
        std::condition_variable changed;
        Result result; ///< belongs to the worker until it is done
    };
    std::shared_ptr<Job> job = std::make_shared<Job>();
};


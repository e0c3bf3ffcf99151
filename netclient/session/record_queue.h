#pragma once

#include <deque>
#include <mutex>
#include <optional>
#include <unordered_set>
#include <vector>

#include "support/records/gps_info.h"

/// Records that wait for the program, oldest first.
template <typename Record>
class RecordQueue
{
public:
    /// True when the queue was empty before.
    bool push(std::vector<Record> records)
    {
        std::lock_guard lock(mutex);
        const bool wasEmpty = waiting.empty();
        waiting.insert(waiting.end(), std::move_iterator(records.begin()), std::move_iterator(records.end()));
        if constexpr (std::is_same_v<Record, PuGpsInfo_t>) {
            if (waiting.size() > limit)
                keepNewest();
        }
        return wasEmpty && !waiting.empty();
    }

    std::optional<Record> take()
    {
        std::lock_guard lock(mutex);
        if (waiting.empty())
            return {};
        std::optional<Record> oldest = std::move(waiting.front());
        waiting.pop_front();
        return oldest;
    }

    void clear()
    {
        std::lock_guard lock(mutex);
        waiting.clear();
    }

private:
    static constexpr size_t MostPositions = 100'000;

    /// A program that lags behind misses positions on the way, but no vehicle.
    void keepNewest()
    {
        std::unordered_set<DeviceId> seen;
        std::deque<Record> newest;
        for (auto record = waiting.rbegin(); record != waiting.rend(); ++record) {
            if (seen.insert(record->PUID).second)
                newest.push_front(std::move(*record));
        }
        waiting = std::move(newest);
        // A fleet larger than the limit must not be sorted through again for each position.
        limit = std::max(MostPositions, 2 * waiting.size());
    }

    std::mutex mutex;
    std::deque<Record> waiting;
    size_t limit = MostPositions;
};

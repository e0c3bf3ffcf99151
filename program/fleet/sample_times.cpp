#include "program/fleet/sample_times.h"

#include <algorithm>

void SampleTimes::add(qint64 time, bool isValid)
{
    constexpr qint64 latest = 1LL << 31;
    const qint64 place = (time - begin) / unit;
    if (time < begin || place >= latest)
        return;
    const quint32 sample = quint32(place) << 1 | !isValid;
    if (samples.empty() || samples.back() >> 1 < sample >> 1) {
        samples.push_back(sample);
        return;
    }
    const auto next =
        std::ranges::lower_bound(samples, sample >> 1, {}, [](quint32 other) { return other >> 1; });
    if (next == samples.end() || *next >> 1 != sample >> 1)
        samples.insert(next, sample);
}

std::vector<GpsSegment> SampleTimes::runs(qint64 from, qint64 to, qint64 maxGap) const
{
    const auto time = [this](quint32 sample) { return timeOf(sample); };
    const auto first = std::ranges::lower_bound(samples, from, {}, time);
    const auto end = std::ranges::upper_bound(first, samples.end(), to, {}, time);
    std::vector<GpsSegment> found;
    if (end - first < 2)
        return found;
    for (auto sample = first; sample != end; ++sample) {
        const qint64 moment = timeOf(*sample);
        const bool isValid = !(*sample & 1);
        if (found.empty() || moment - found.back().end > maxGap || found.back().isValid != isValid)
            found.push_back({moment, moment, isValid});
        else
            found.back().end = moment;
    }
    return found;
}

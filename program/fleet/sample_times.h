#pragma once

#include "program/controls/gps_time_line.h"

/// When a vehicle recorded positions on a day, and whether they were valid.
/// Times are microseconds since 1970; a sample takes four bytes.
class SampleTimes
{
public:
    SampleTimes() = default;
    /// The day begins here. What lies more than 20 days behind it is not kept.
    explicit SampleTimes(qint64 begin) : begin(begin) {}

    /// In any order. Of several at one moment the first counts.
    void add(qint64 time, bool isValid);
    bool isEmpty() const { return samples.empty(); }

    /// Those in a span, in runs of one validity without a gap longer than this. A
    /// single one makes no run.
    std::vector<GpsSegment> runs(qint64 from, qint64 to, qint64 maxGap) const;

private:
    static constexpr qint64 unit = 1000;
    qint64 timeOf(quint32 sample) const { return begin + qint64(sample >> 1) * unit; }

    qint64 begin = 0;
    std::vector<quint32> samples; ///< in order: milliseconds since the beginning,
                                  ///< then a bit that is 0 if valid
};

#pragma once

#include <array>

#include "program/fleet/sample_times.h"
#include "program/state/track_reader.h"

/// Finds out which vehicles recorded their positions in a span, and when.
/// Several are read at once, so that one that does not answer holds up no
/// others. GUI thread.
class RecordAnalysis : public QObject
{
    Q_OBJECT

public:
    RecordAnalysis(LibInstance& library, const CManageList& devices);

    using State = CGpsInfoTimeCtrl::State;
    struct Source
    {
        bool isStorage = false; ///< else the vehicles' own recorders
        RecordPlace server{};   ///< empty: the first that each vehicle has
    };
    /// In place of what was found before. Of many vehicles, those that fail are
    /// tried again.
    void start(std::vector<VideoRequest> vehicles, const Source& source, const QDateTime& from,
               const QDateTime& to);
    /// What was found so far stays.
    void stop();
    void clear();
    bool isRunning() const;

    /// See SampleTimes::runs.
    std::vector<GpsSegment> GetSamples(const DeviceId& vehicle, qint64 from, qint64 to, qint64 maxGap) const;

signals:
    /// With the number of the text that says why it failed, or 0.
    void analysed(const DeviceId& vehicle, RecordAnalysis::State state, quint32 reason);
    /// The last signal.
    void ended();

private:
    struct Job
    {
        explicit Job(LibInstance& library) : search(library), reader(library) {}

        RecordSearch search;
        TrackReader reader;
        int vehicle = -1; ///< index among all; -1 when it has nothing to do
        int tries = 0;
        SampleTimes samples{};
    };
    void takeNext(Job& job);
    void ask(Job& job);
    void finish(Job& job, State state, quint32 reason = 0);

    std::array<Job, 4> jobs;
    std::vector<VideoRequest> vehicles;
    Source source;
    QDateTime from;
    QDateTime to;
    int next = 0;
    std::map<DeviceId, SampleTimes> found;
};

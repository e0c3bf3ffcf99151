/*
 * Reads the tracks of many vehicles side by side and keeps the times of their positions. Each job
 * takes a vehicle, finds a server if it must, reads, and passes through finish(), which tries
 * again or reports and takes the next vehicle. The jobs share the vehicle list and the counter
 * next; a job is idle when its vehicle is -1.
 */
#include "program/fleet/record_analysis.h"

#include "support/base/time.h"
#include "support/records/track_frame.h"

RecordAnalysis::RecordAnalysis(LibInstance& library, const CManageList& devices)
    : jobs{Job(library), Job(library), Job(library), Job(library)}
{
    for (Job& job : jobs) {
        connect(&job.reader, &TrackReader::arrived, this, [&job](const std::vector<QByteArray>& records) {
            for (const QByteArray& record : records) {
                if (const auto position = ReadTrackPosition(record))
                    job.samples.add(position->time, position->isValid());
            }
        });
        connect(&job.reader, &TrackReader::ended, this,
                [this, &job, &devices](TrackReader::End how, VodResult reason) {
                    // A reading that ends well but brought no position counts as failed, and so
                    // may be tried again.
                    if (how == TrackReader::End::NothingRecorded)
                        finish(job, State::NothingRecorded);
                    else if (how == TrackReader::End::Failed)
                        finish(job, State::Failed,
                               positionFailureText(reason, devices, vehicles[size_t(job.vehicle)]));
                    else
                        finish(job, job.samples.isEmpty() ? State::Failed : State::HasPositions);
                });
    }
}

void RecordAnalysis::start(std::vector<VideoRequest> chosen, const Source& where, const QDateTime& begin,
                           const QDateTime& end)
{
    // Ends the old run first, since the jobs look up their vehicles by index in the list that is
    // replaced next.
    clear();
    vehicles = std::move(chosen);
    source = where;
    from = begin;
    to = end;
    next = 0;
    for (Job& job : jobs)
        takeNext(job);
}

void RecordAnalysis::stop()
{
    for (Job& job : jobs) {
        job.search.cancel();
        job.reader.stop();
        // Marks the job as idle. Unlike a run that finishes, stop() does not emit ended().
        job.vehicle = -1;
    }
}

void RecordAnalysis::clear()
{
    stop();
    found.clear();
}

bool RecordAnalysis::isRunning() const
{
    return std::ranges::any_of(jobs, [](const Job& job) { return job.vehicle >= 0; });
}

void RecordAnalysis::takeNext(Job& job)
{
    job.tries = 0;
    // With five vehicles, four jobs take 0 to 3, and the first to finish takes 4.
    job.vehicle = next < int(vehicles.size()) ? next++ : -1;
    if (job.vehicle >= 0)
        ask(job);
    else if (!isRunning())
        emit ended();
}

void RecordAnalysis::ask(Job& job)
{
    const VideoRequest& vehicle = vehicles[size_t(job.vehicle)];
    // New for each try, so that what a failed one had read is not counted twice.
    job.samples = SampleTimes(PlatformTime::toMicroseconds(from));
    // Only a storage without a given server needs the search below; it then reads from the first
    // server found.
    if (!source.isStorage || source.server)
        return job.reader.start(vehicle, source.server, from, to);
    job.search.findServers(vehicle, [this, &job](const RecordSearch::Servers& servers) {
        constexpr quint32 queryFailed = 1220;
        if (!servers)
            finish(job, State::Failed, queryFailed);
        else if (servers->empty())
            finish(job, State::NothingRecorded);
        else
            job.reader.start(vehicles[size_t(job.vehicle)], servers->front(), from, to);
    });
}

void RecordAnalysis::finish(Job& job, State state, quint32 reason)
{
    const int mostTries = vehicles.size() > 1 ? 6 : 1;
    // Counted before the comparison: with several vehicles a job asks up to 6 times, with a single
    // one just once.
    if (state == State::Failed && ++job.tries < mostTries)
        return ask(job);
    const DeviceId vehicle = vehicles[size_t(job.vehicle)].PUID;
    // Moves the times into the result and leaves the job with empty ones.
    if (state == State::HasPositions)
        found[vehicle] = std::exchange(job.samples, {});
    // Before takeNext(), so that the last vehicle is reported ahead of ended().
    emit analysed(vehicle, state, reason);
    takeNext(job);
}

std::vector<GpsSegment> RecordAnalysis::GetSamples(const DeviceId& vehicle, qint64 start, qint64 end,
                                                   qint64 maxGap) const
{
    // A vehicle without positions, or one not yet read, gives an empty list.
    const auto samples = found.find(vehicle);
    return samples == found.end() ? std::vector<GpsSegment>() : samples->second.runs(start, end, maxGap);
}

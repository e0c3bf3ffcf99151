#pragma once

#include <QTimer>

#include "program/state/device_list.h"
#include "program/state/record_search.h"

/// The channel that holds where a vehicle was. It may be named by any other of its channels.
VideoRequest PositionChannel(VideoRequest vehicle);
/// Number of the text that says why its positions cannot be had: some devices record none.
quint32 positionFailureText(VodResult result, const CManageList& devices, const VideoRequest& vehicle);

/// Reads where a vehicle was, from its recorder or a storage server: all records of its position channel in a
/// span, in the order of time. What is lost on the way is asked for again. GUI thread.
class TrackReader : public QObject
{
    Q_OBJECT

public:
    explicit TrackReader(LibInstance& library);
    ~TrackReader() override { stop(); }

    /// In place of what is read now.
    void start(const VideoRequest& vehicle, const RecordPlace& place, const QDateTime& from,
               const QDateTime& to);
    /// No more signals.
    void stop();
    bool isRunning() const { return alive != nullptr; }

    enum class End
    {
        Complete, ///< all has arrived, if only the recordings hold positions
        NothingRecorded,
        Failed ///< what has arrived is not all
    };

signals:
    /// What there is, cut to the span; its records follow.
    void found(const std::vector<RecordFileInfo>& pieces);
    /// More records, for ReadTrackPosition and the others in support/records/track_frame.h.
    void arrived(const std::vector<QByteArray>& records);
    /// The last signal. The reason is Ok unless it failed.
    void ended(TrackReader::End how, VodResult reason);

private:
    void open(const VideoRequest& channel, const RecordPlace& place, const QDateTime& from,
              const QDateTime& to);
    void handOver();
    void end(End how, VodResult reason);

    LibInstance& library;
    RecordSearch search;
    std::shared_ptr<bool> alive; ///< while it reads
    struct Waiting;
    std::shared_ptr<Waiting> waiting; ///< for the GUI thread
    VodHandle stream;
    QTimer looking;
    std::chrono::milliseconds heard{}; ///< when something has arrived last
};

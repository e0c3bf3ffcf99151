#pragma once

#include "mappage/tamsel.h"
#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"
#include "program/state/record_group.h"
#include "program/state/track_reader.h"

class CGisMapPage;
class CMapDlgPlayBack;
class QLabel;

/// Replays the recorded track of a vehicle on a map of its own: by itself, or where the vehicle was at the
/// moment that recordings play. It can be played while it still arrives. A double click on one of its alarms
/// shows the cameras at that moment.
class CDlgMngMapPlayback : public CCuDialog
{
    Q_OBJECT

public:
    explicit CDlgMngMapPlayback(CDunmarrowApp& app);

    /// In place of the track before.
    void RequestTrack(const VideoRequest& vehicle, const RecordPlace& place, const QDateTime& from,
                      const QDateTime& to);
    void CloseTrack();

    using State = RecordGroup::State;
    State state() const { return current; }
    /// What is shown: whole seconds; nothing while it neither plays nor pauses.
    const std::optional<QDateTime>& moment() const { return shown; }
    /// From the beginning; after a pause, from where it was.
    void PlayTrack();
    void PauseTrack();
    void StopTrack();
    /// Goes on from there; waits for it while the track still arrives.
    void SeekTrack(const QDateTime& time);
    void SetPlayMode(VxPlayMode mode);
    VxPlayMode mode() const { return speed; }
    /// Shows the vehicle where it was at a moment that something else plays. Without one, it is shown no
    /// more.
    void FollowVideo(const std::optional<QDateTime>& time);

    void ApplyTrackColors(const GIS_TRACK_SEGMENT& colors);

    void ResetContent() override { GisSwitchMapTool(map, MapTool::FullView); }

signals:
    void stateChanged();
    /// Which pieces of the track are recorded.
    void found(const std::vector<RecordFileInfo>& pieces);
    void arrived(const std::vector<QByteArray>& records);
    /// Whether more of the track is on its way.
    void arrivingChanged(bool arriving);
    /// While it plays, with every second; nothing when it was stopped.
    void timeChanged(const std::optional<QDateTime>& time);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    GIS_CAR_PIN makePin() const;
    void enter(State next);
    bool hasPositions() const;
    void look();
    void showTime(const std::optional<QDateTime>& time);
    void onEnded(TrackReader::End how, VodResult reason);

    CDunmarrowApp& app;
    TrackReader reader;
    VideoRequest vehicle;
    State current = State::Empty;
    VxPlayMode speed = VxPlayMode::Normal;
    QTimer looking;
    std::optional<QDateTime> shown;
    struct Awaited
    {
        QDateTime moment;
        qint64 standing; ///< time of the position where the vehicle stands until then
    };
    std::optional<Awaited> awaited; ///< was chosen, but has not arrived yet

    QLabel* name;
    QLabel* time;
    QWidget* pane; ///< holds the map
    CGisMapPage* map;
    CMapDlgPlayBack* recordings;
};

#pragma once

#include "program/controls/record_time_line.h"
#include "program/controls/velocity_curve.h"
#include "program/playback/gps_list.h"
#include "program/views/bottom_pane.h"
#include "support/records/track_frame.h"

class CSortListCtrl;
class EmptyNote;
class RowTable;

/// The pane below the playback windows: the time line with a row for each of them and, while a track is
/// played, the speed, the positions and the alarms of the drive and, in the edition with locks, the states of
/// these.
class CBottomPlayBack : public BottomPane
{
    Q_OBJECT

public:
    explicit CBottomPlayBack(CDunmarrowApp& app);

    CRecordTimeCtrl& timeLine() { return *line; }
    CVelocityCurveCtrl& speedCurve() { return *curve; }

    /// What the time line has rows for, the track first. They are empty then.
    void SetRows(bool track, bool windows);
    int rowOfWindow(int window) const { return window + hasTrackRow; }
    /// Whether speed and lists of the drive can be chosen.
    void ShowTrackTab(bool show);
    /// The days that the time line and the speed curve show.
    void SetTimeRange(QDate first, QDate last);
    /// Whose drive it is.
    void SetVehicleName(const QString& name) { vehicle = name; }
    /// More records of the drive, in the order of time (support/records/track_frame.h). Each goes into its
    /// list.
    void addRecords(const std::vector<QByteArray>& records);
    GpsList& positions() { return gps; }
    /// Marks the moment that is played, in the time line, on the curve and among the positions.
    void SetCurrentTime(const std::optional<QDateTime>& time);
    void ExportGps();

    void ReloadTexts() override;
    /// Empties the lists of the drive.
    void ResetContent() override;

signals:
    /// The operator chose a position or an alarm of the drive.
    void timeChosen(const QDateTime& time);
    /// The operator wants to see where the locks of this vehicle were.
    void lockDetailWanted(const QString& vehicle);
    /// The pane is gone from the screen, as the page is or in its full view.
    void hidden();

protected:
    void hideEvent(QHideEvent* event) override;

private:
    CBottomPlayBack(CDunmarrowApp& app, QStackedWidget* contents);
    void showMenu(QPoint place);
    void listAlarm(const TrackAlarm& alarm);
    void listLocks(const TrackLocks& then);

    GpsList gps;
    CRecordTimeCtrl* line;
    CVelocityCurveCtrl* curve;
    RowTable* list;
    CSortListCtrl* alarmList;
    CSortListCtrl* lockList;
    EmptyNote* positionNote;
    EmptyNote* alarmNote;
    CPngButton* lineTab;
    CPngButton* curveTab;
    CPngButton* listTab;
    CPngButton* alarmTab;
    CPngButton* lockTab;

    void nameRows();

    bool hasTrackRow = false;
    bool hasWindowRows = true;
    QString vehicle;
    std::vector<TrackAlarm> alarms; ///< kept for the other language, as the next
    std::vector<TrackLocks> locks;
};

#pragma once

#include "program/controls/record_time_line.h"
#include "program/playback/gps_list.h"
#include "program/views/bottom_pane.h"

class QTableView;

/// The pane below the playback windows: the time line with a row for each of them and, while a track is
/// played, the positions of the drive.
class CBottomPlayBack : public BottomPane
{
    Q_OBJECT

public:
    explicit CBottomPlayBack(CDunmarrowApp& app);

    CRecordTimeCtrl& timeLine() { return *line; }

    /// Whether the list of positions can be chosen.
    void ShowTrackTab(bool show);
    GpsList& positions() { return gps; }
    /// Marks the position of a moment that is played.
    void SelectGpsRow(const QDateTime& time);
    void ExportGps();

    void ReloadTexts() override;
    void ResetContent() override { gps.clear(); }

signals:
    /// The operator chose a position of the drive.
    void timeChosen(const QDateTime& time);

private:
    CBottomPlayBack(CDunmarrowApp& app, QStackedWidget* contents);
    void showMenu(QPoint place);

    GpsList gps;
    CRecordTimeCtrl* line;
    QTableView* list;
    CPngButton* lineTab;
    CPngButton* listTab;
};

#pragma once

#include "program/controls/record_time_line.h"
#include "program/views/bottom_pane.h"

/// The pane below the playback windows: the time line with a row for each of them.
class CBottomPlayBack : public BottomPane
{
    Q_OBJECT

public:
    explicit CBottomPlayBack(CDunmarrowApp& app);

    CRecordTimeCtrl& timeLine() { return *line; }

    void ReloadTexts() override;

private:
    CBottomPlayBack(CDunmarrowApp& app, QStackedWidget* contents);

    CRecordTimeCtrl* line;
    CPngButton* lineTab;
};

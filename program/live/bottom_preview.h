#pragma once

#include "program/live/bottom_child_preview.h"
#include "program/views/bottom_pane.h"

class QLabel;

/// The lists below the live windows, and a bell that rings while a vehicle has an alarm.
class CBottomPreview : public BottomPane
{
    Q_OBJECT

public:
    explicit CBottomPreview(CDunmarrowApp& app);

    CBottomChildPreview& lists() { return *child; }

    /// Lets the bell ring, or not.
    void SetAlarm(bool alarm);

    void ReloadTexts() override;
    void ResetContent() override;

private:
    CBottomPreview(CDunmarrowApp& app, CBottomChildPreview* child);

    CBottomChildPreview* const child;
    std::vector<CPngButton*> tabs; ///< in the order of CBottomChildPreview::List
    QLabel* bell;
    const QList<QIcon> bells;
};

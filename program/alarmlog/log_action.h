#pragma once

#include "program/alarmlog/centre_log_page.h"
#include "program/state/centre_log.h"

class QComboBox;

/// The centre's action log: what operators and alarms had it do.
class CLogActionDlg : public CentreLogPage
{
    Q_OBJECT

public:
    explicit CLogActionDlg(CDunmarrowApp& app);

    void ReloadTexts() override;

protected:
    bool startQuery() override;
    void stopQuery() override { log.stop(); }
    QString exportName() const override;

private:
    void onTriggerChanged();
    void onTypeChanged();

    CentreLog<ActionLogQuery> log;
    QLabel* triggerLabel;
    QComboBox* trigger; ///< as TouchType
    QLabel* typeLabel;
    QComboBox* type; ///< each with its ActionType
    QLabel* subtypeLabel;
    QComboBox* subtype; ///< as SubActionType; hidden for types that have none
};

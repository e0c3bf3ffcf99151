#pragma once

#include "program/alarmlog/centre_log_page.h"
#include "program/state/centre_log.h"

class QComboBox;
class QGroupBox;

/// The platform's users at the left, and the login log of the selected one, or of oneself, at the right.
class CLogUserDlg : public CentreLogPage
{
    Q_OBJECT

public:
    explicit CLogUserDlg(CDunmarrowApp& app);

    void discard() override;
    void ReloadTexts() override;

protected:
    bool startQuery() override;
    void stopQuery() override { log.stop(); }
    QString exportName() const override;

private:
    void queryUsers();
    void clearUsers();

    CentreLog<LoginLogQuery> log;
    CentreLog<UserQuery> userLog;
    QGroupBox* userGroup;
    QLabel* userTypeLabel;
    QComboBox* userType; ///< as UserQuery::Right
    QPushButton* userButton;
    LogList* users;
    QLabel* typeLabel;
    QComboBox* type;
};

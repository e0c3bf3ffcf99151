#pragma once

#include "program/state/dunmarrow_app.h"
#include "program/views/settings_page.h"

class CCheckListCtrl;
class QLabel;
class QPushButton;
class QTreeWidget;

/// What the program does about each alarm: the projects at the left, the alarms with theirs at the right.
class CDlgAlarmSet : public SettingsPage
{
    Q_OBJECT

public:
    explicit CDlgAlarmSet(CDunmarrowApp& app);

    void load() override;
    bool save() override;
    void discard() override;
    bool mayClose() override;
    void ReloadTexts() override;

private:
    void change();
    void showSet();
    void showAssigned();
    /// The selected project; asks for one when there is none.
    std::optional<int> chosenProject();

    void addProject();
    void modifyProject();
    void deleteProject();
    void assignProject();

    CDunmarrowApp& app;
    AlarmSet set;
    bool modified = false;

    QTreeWidget* projects;
    CCheckListCtrl* alarms;
    QPushButton* addButton;
    QPushButton* modifyButton;
    QPushButton* deleteButton;
    QPushButton* assignButton;
    QPushButton* saveButton;
    QLabel* status;
};

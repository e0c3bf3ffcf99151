#pragma once

#include "program/state/dunmarrow_app.h"
#include "program/views/settings_page.h"

class QLabel;
class QLineEdit;
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

/// The preview plans and their steps. The page edits a copy: what runs is what was saved.
class CPreProject : public SettingsPage
{
    Q_OBJECT

public:
    explicit CPreProject(CDunmarrowApp& app);

    void load() override;
    bool save() override;
    void discard() override;
    bool mayClose() override;
    void ReloadTexts() override;
    bool PreTranslateMessage(QKeyEvent* key) override;

private:
    /// What the name that is being typed is for.
    enum class Naming
    {
        Nothing,
        NewPlan,
        Rename
    };
    void addCommand(QLayout* row, quint32 text, void (CPreProject::*command)());
    void run(void (CPreProject::*command)());
    void say(quint32 text, Theme::Look look = Theme::Look::Error);
    void changed();

    void showPlans();
    void showSteps();
    void showRow(int plan);
    /// The selected plan; tells that there is none.
    PreviewPlan* chosenPlan();
    std::optional<size_t> chosenStep();
    bool confirm(quint32 question, const QString& name);

    void newPlan();
    void renamePlan();
    void deletePlan();
    void newStep();
    void editStep();
    void deleteStep();
    void beginName(Naming next, const QString& text);
    void endName();
    void takeName();

    CDunmarrowApp& app;
    std::vector<PreviewPlan> plans;
    bool modified = false;
    Naming naming = Naming::Nothing;

    QLabel* planTitle;
    QLabel* stepTitle;
    QTreeWidget* planList;
    QTreeWidget* stepList;
    QWidget* nameEntry;
    QLabel* nameLabel;
    QLineEdit* name;
    QPushButton* nameOk;
    QPushButton* nameCancel;
    std::vector<std::pair<QPushButton*, quint32>> commands; ///< with the numbers of their texts
    QPushButton* saveButton;
    QLabel* status;
};

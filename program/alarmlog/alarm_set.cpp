/*
 * Shows and edits which project, a set of reactions, belongs to which alarm. load() reads the set
 * into memory, the buttons change only that copy, and save() writes it out and passes it on to the
 * running linkage. Row i of the project list is set.projects[i], so each change has to reach both
 * at the same index. Project 0 is the default, which can be neither renamed nor deleted. change()
 * follows each edit, so that mayClose() knows of unsaved work.
 */
#include "program/alarmlog/alarm_set.h"

#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "program/alarmlog/alarm_proj.h"
#include "program/controls/check_list.h"
#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "support/base/seam.h"

CDlgAlarmSet::CDlgAlarmSet(CDunmarrowApp& app)
    : app(app),
      projects(new QTreeWidget),
      alarms(new CCheckListCtrl),
      addButton(new QPushButton),
      modifyButton(new QPushButton),
      deleteButton(new QPushButton),
      assignButton(new QPushButton),
      saveButton(new QPushButton),
      status(new QLabel)
{
    projects->setRootIsDecorated(false);
    projects->setAlternatingRowColors(true);
    projects->setUniformRowHeights(true);
    projects->header()->setStretchLastSection(true);
    // Alarms are picked by their check marks, which assignProject() reads, so a selection would
    // mean nothing.
    alarms->setSelectionMode(QAbstractItemView::NoSelection);
    Theme::setLook(saveButton, Theme::Look::MainButton);
    status->setTextInteractionFlags(Qt::TextSelectableByMouse);
    status->setWordWrap(true); // it may name a long path

    auto projectButtons = new QHBoxLayout;
    for (QPushButton* button : {addButton, modifyButton, deleteButton})
        projectButtons->addWidget(button);
    auto left = new QVBoxLayout;
    left->addWidget(projects, 1);
    left->addLayout(projectButtons);
    auto lists = new QHBoxLayout;
    lists->addLayout(left);
    lists->addWidget(assignButton, 0, Qt::AlignVCenter);
    lists->addWidget(alarms, 1);
    auto foot = new QHBoxLayout;
    foot->addWidget(status, 1);
    foot->addWidget(saveButton);
    auto layout = new QVBoxLayout(this);
    layout->addLayout(lists, 1);
    layout->addLayout(foot);

    connect(addButton, &QPushButton::clicked, this, &CDlgAlarmSet::addProject);
    connect(modifyButton, &QPushButton::clicked, this, &CDlgAlarmSet::modifyProject);
    connect(projects, &QTreeWidget::itemDoubleClicked, this, &CDlgAlarmSet::modifyProject);
    connect(deleteButton, &QPushButton::clicked, this, &CDlgAlarmSet::deleteProject);
    connect(assignButton, &QPushButton::clicked, this, &CDlgAlarmSet::assignProject);
    connect(saveButton, &QPushButton::clicked, this, &CDlgAlarmSet::save);
    // All captions are set there, so a change of language later takes the same path as the first
    // display.
    ReloadTexts();
}

void CDlgAlarmSet::ReloadTexts()
{
    projects->setHeaderLabel(readListColumns(LoadText(524)).front().title);
    alarms->SetHeadings(LoadText(525));
    addButton->setText(LoadText(585));
    modifyButton->setText(LoadText(586));
    deleteButton->setText(LoadText(587));
    assignButton->setText(QStringLiteral(">>"));
    assignButton->setToolTip(LoadText(1564));
    saveButton->setText(LoadText(632));
}

void CDlgAlarmSet::load()
{
    set = ReadAlarmSet();
    modified = false;
    status->clear();
    showSet();
}

// Can run while a dialog of this page is still open, since exec() keeps handling events. That is
// why addProject() and modifyProject() look at the set again afterwards.
void CDlgAlarmSet::discard()
{
    set = {};
    modified = false;
    projects->clear();
    alarms->clear();
}

bool CDlgAlarmSet::save()
{
    QString error;
    const bool written = WriteAlarmSet(set, app.settings.clientMode, &error);
    // Only a written set reaches the linkage. After a failure modified stays true, so that the
    // page still asks before it is left.
    if (written) {
        modified = false;
        app.linkage.setProjects(set);
    }
    Theme::setLook(status, written ? Theme::Look::Status : Theme::Look::Error);
    status->setText(written ? LoadText(488) : LoadText(1565) + error);
    return written;
}

bool CDlgAlarmSet::mayClose()
{
    return mayLeave(
        {.question = LoadText(584), .exist = [this] { return modified; }, .keep = [this] { return save(); }});
}

// Also removes the outcome of the last save, which no longer fits the changed set.
void CDlgAlarmSet::change()
{
    modified = true;
    status->clear();
}

void CDlgAlarmSet::showSet()
{
    projects->clear();
    for (const ALARM_PROJECT& project : set.projects)
        new QTreeWidgetItem(projects, {project.ProName});

    alarms->clear();
    const std::vector<AlarmRow> rows = alarmRows(app.settings.clientMode);
    // The third column stays empty here; showAssigned() fills it and needs the rows to be in
    // place. Numbers shown start at 1, so row 0 reads 1.
    for (size_t row = 0; row < rows.size(); ++row)
        alarms->addRow({QString::number(row + 1), LoadText(rows[row].name), QString()});
    showAssigned();
}

// Writes the project names anew from the set, for any change that may alter a name or an
// assignment. If projectOfRow(3) is 1, the fourth alarm shows the name of projects[1].
void CDlgAlarmSet::showAssigned()
{
    for (int row = 0; row < alarms->topLevelItemCount(); ++row) {
        const ALARM_PROJECT& project = set.projects[size_t(set.projectOfRow(size_t(row)))];
        alarms->topLevelItem(row)->setText(2, project.ProName);
    }
}

// With no current item the index is -1; the user is then told to choose, so callers can simply
// return.
std::optional<int> CDlgAlarmSet::chosenProject()
{
    const int row = projects->indexOfTopLevelItem(projects->currentItem());
    if (row >= 0)
        return row;
    showMessage(LoadText(582), LoadText(1209), MessageKind::Notice);
    return {};
}

void CDlgAlarmSet::addProject()
{
    CAlarmProj dialog({}, this);
    dialog.refuse([this](const QString& name) { return set.isNameTaken(name); });
    if (dialog.exec() != QDialog::Accepted || set.projects.empty()) // signed out meanwhile
        return;
    // Appended to the set and to the list alike, which keeps their indices equal. The new project
    // becomes the current one, ready to be assigned.
    set.projects.push_back(dialog.project());
    projects->setCurrentItem(new QTreeWidgetItem(projects, {dialog.project().ProName}));
    change();
}

void CDlgAlarmSet::modifyProject()
{
    const std::optional<int> chosen = chosenProject();
    if (!chosen)
        return;
    CAlarmProj dialog(set.projects[size_t(*chosen)], this);
    if (*chosen == 0)
        dialog.LockName();
    // If the set was emptied while the dialog ran, the index chosen before would point past its
    // end.
    if (dialog.exec() != QDialog::Accepted || set.projects.empty())
        return;
    set.projects[size_t(*chosen)] = dialog.project();
    projects->topLevelItem(*chosen)->setText(0, dialog.project().ProName);
    // The project may have a new name, which the alarms assigned to it show too.
    showAssigned();
    change();
}

void CDlgAlarmSet::deleteProject()
{
    const std::optional<int> chosen = chosenProject();
    if (!chosen || *chosen == 0) // the default stays
        return;
    // Set and list must lose the same index. Of projects 0, 1 and 2, deleting 1 moves row 2 up to
    // 1, where later edits will look for it.
    set.remove(*chosen);
    delete projects->topLevelItem(*chosen);
    showAssigned();
    change();
}

void CDlgAlarmSet::assignProject()
{
    const std::optional<int> chosen = chosenProject();
    if (!chosen)
        return;
    const std::vector<int> rows = alarms->checkedRows();
    if (rows.empty()) {
        showMessage(LoadText(583), LoadText(1209), MessageKind::Notice);
        return;
    }
    // The indices of checked rows are alarm rows, in the order in which showSet() added them.
    for (const int row : rows)
        set.assign(size_t(row), *chosen);
    showAssigned();
    change();
}

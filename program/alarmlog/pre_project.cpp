/*
 * Edits preview plans and their steps on a private copy: load() takes the plans from app.plans,
 * and save() hands the whole copy back. Row numbers in planList are indexes into plans, and those
 * in stepList are indexes into the chosen plan's steps, so data and rows must change together.
 * Commands pass through run(), which refuses them while a name is being typed; what alters the
 * copy calls changed(), which marks it as unsaved. discard() can empty the copy while a dialog or
 * question is open, so the commands look at plans again afterwards.
 */
#include "program/alarmlog/pre_project.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "program/alarmlog/pre_project_step.h"
#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "support/base/seam.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
QTreeWidget* makeList()
{
    auto list = new QTreeWidget;
    list->setRootIsDecorated(false);
    list->setAlternatingRowColors(true);
    list->setUniformRowHeights(true);
    return list;
}

// Columns counted from 0 that hold figures: the step count of a plan and the interval of a step.
const std::vector<int> planNumbers = {1}, stepNumbers = {3};

void setHeadings(QTreeWidget* list, const QString& headings, const std::vector<int>& numberColumns)
{
    const std::vector<ListColumn> columns = readListColumns(headings);
    list->setColumnCount(int(columns.size()));
    for (int i = 0; i < int(columns.size()); ++i) {
        list->headerItem()->setText(i, columns[size_t(i)].title);
        list->setColumnWidth(i, columns[size_t(i)].width);
    }
    alignNumbers(*list->headerItem(), numberColumns);
}

// Gives -1 without a current row; chosenPlan() and chosenStep() build on that.
int rowOf(const QTreeWidget* list)
{
    return list->indexOfTopLevelItem(list->currentItem());
}
} // namespace

CPreProject::CPreProject(CDunmarrowApp& app)
    : app(app),
      planTitle(new QLabel),
      stepTitle(new QLabel),
      planList(makeList()),
      stepList(makeList()),
      nameEntry(new QWidget),
      nameLabel(new QLabel),
      name(new QLineEdit),
      nameOk(new QPushButton),
      nameCancel(new QPushButton),
      saveButton(new QPushButton),
      status(new QLabel)
{
    auto nameRow = new QHBoxLayout(nameEntry);
    nameRow->setContentsMargins(0, 0, 0, 0);
    nameRow->addWidget(nameLabel);
    nameRow->addWidget(name, 1);
    nameRow->addWidget(nameOk);
    nameRow->addWidget(nameCancel);
    nameEntry->hide();
    constexpr int longestName = 255;
    name->setMaxLength(longestName);
    Theme::setLook(saveButton, Theme::Look::MainButton);
    status->setTextInteractionFlags(Qt::TextSelectableByMouse);

    auto planCommands = new QHBoxLayout;
    addCommand(planCommands, 624, &CPreProject::newPlan);
    addCommand(planCommands, 625, &CPreProject::renamePlan);
    addCommand(planCommands, 626, &CPreProject::deletePlan);
    planCommands->addStretch();
    auto stepCommands = new QHBoxLayout;
    addCommand(stepCommands, 628, &CPreProject::newStep);
    addCommand(stepCommands, 629, &CPreProject::editStep);
    addCommand(stepCommands, 630, &CPreProject::deleteStep);
    stepCommands->addStretch();
    auto foot = new QHBoxLayout;
    foot->addWidget(status, 1);
    foot->addWidget(saveButton);

    auto column = new QVBoxLayout(this);
    column->addWidget(planTitle);
    column->addWidget(planList, 1);
    column->addWidget(nameEntry);
    column->addLayout(planCommands);
    column->addSpacing(16);
    column->addWidget(stepTitle);
    column->addWidget(stepList, 1);
    column->addLayout(stepCommands);
    column->addLayout(foot);

    connect(planList, &QTreeWidget::currentItemChanged, this, &CPreProject::showSteps);
    connect(planList, &QTreeWidget::itemDoubleClicked, this, [this] { run(&CPreProject::renamePlan); });
    connect(stepList, &QTreeWidget::itemDoubleClicked, this, [this] { run(&CPreProject::editStep); });
    // These three bypass run(), which would refuse them while a name is open; save() makes that
    // check itself.
    connect(nameOk, &QPushButton::clicked, this, &CPreProject::takeName);
    connect(nameCancel, &QPushButton::clicked, this, &CPreProject::endName);
    connect(saveButton, &QPushButton::clicked, this, &CPreProject::save);
    connect(&app.plans, &PreviewPlans::runningChanged, this, [this] {
        for (int plan = 0; plan < planList->topLevelItemCount(); ++plan)
            showRow(plan);
    });
    ReloadTexts();
}

void CPreProject::addCommand(QLayout* row, quint32 text, void (CPreProject::*command)())
{
    auto button = new QPushButton;
    connect(button, &QPushButton::clicked, this, [this, command] { run(command); });
    row->addWidget(button);
    // Kept with its text number, so that ReloadTexts() can label it; until then the button is
    // blank.
    commands.emplace_back(button, text);
}

void CPreProject::ReloadTexts()
{
    planTitle->setText(LoadText(623));
    stepTitle->setText(LoadText(627));
    setHeadings(planList, LoadText(616), planNumbers);
    setHeadings(stepList, LoadText(617), stepNumbers);
    for (const auto& [button, text] : commands)
        button->setText(LoadText(text));
    nameOk->setText(LoadText(893));
    nameCancel->setText(LoadText(38));
    // A name may be half typed when the texts change, so the label follows the current state.
    nameLabel->setText(LoadText(naming == Naming::Rename ? 610 : 609));
    saveButton->setText(LoadText(631));
    for (int plan = 0; plan < planList->topLevelItemCount(); ++plan)
        showRow(plan);
    showSteps();
}

// --- The page's life ---

void CPreProject::load()
{
    plans = app.plans.all();
    modified = false;
    endName();
    showPlans();
}

bool CPreProject::save()
{
    // With a name still open nothing is written, and false goes back through mayClose() as a sign
    // that the changes were not kept.
    if (naming != Naming::Nothing) {
        say(naming == Naming::Rename ? 620 : 619);
        return false;
    }
    QString error;
    const bool written = app.plans.save(plans, &error);
    if (written)
        modified = false;
    say(written ? 488 : 1903, written ? Theme::Look::Status : Theme::Look::Error);
    // say() replaces the whole line, so the reason is appended after it.
    if (!written)
        status->setText(status->text() + error);
    return written;
}

void CPreProject::discard()
{
    plans.clear();
    modified = false;
    endName();
    showPlans();
}

bool CPreProject::mayClose()
{
    return mayLeave(
        {.question = LoadText(615), .exist = [this] { return modified; }, .keep = [this] { return save(); }});
}

void CPreProject::say(quint32 text, Theme::Look look)
{
    Theme::setLook(status, look);
    status->setText(LoadText(text));
}

void CPreProject::changed()
{
    modified = true;
    status->clear();
}

/// While a name is typed, nothing else is done.
void CPreProject::run(void (CPreProject::*command)())
{
    if (naming != Naming::Nothing)
        return say(naming == Naming::Rename ? 620 : 619);
    status->clear();
    (this->*command)();
}

// --- The lists ---

void CPreProject::showPlans()
{
    planList->clear();
    for (int plan = 0; plan < int(plans.size()); ++plan) {
        new QTreeWidgetItem(planList);
        showRow(plan);
    }
    planList->setCurrentItem(planList->topLevelItem(0));
    // An empty list has no first item and may send no change of the current row, so the steps are
    // refreshed by hand.
    showSteps();
}

void CPreProject::showRow(int plan)
{
    const PreviewPlan& shown = plans[size_t(plan)];
    QTreeWidgetItem* item = planList->topLevelItem(plan);
    item->setText(0, shown.ProjectName);
    item->setText(1, QString::number(shown.steps.size()));
    alignNumbers(*item, planNumbers);
    // The running plan is looked up in this copy, as its rows may differ from app.plans until they
    // are saved.
    item->setText(2, LoadText(app.plans.runningAmong(plans) == plan ? 380 : 881));
}

void CPreProject::showSteps()
{
    // Read before the rows go, so that the selection can return to the same position.
    const int current = rowOf(stepList);
    stepList->clear();
    const int plan = rowOf(planList);
    // While a plan is being removed, the list can have one row more than plans, so the upper bound
    // counts too.
    if (plan < 0 || plan >= int(plans.size()))
        return;
    int number = 0;
    for (const PlanStep& step : plans[size_t(plan)].steps) {
        auto row = new QTreeWidgetItem(stepList, {fillText(LoadText(1280), {++number}), step.StepName,
                                                  fillText(LoadText(1281), {step.nWndSplit}),
                                                  QString::number(step.nInterval)});
        alignNumbers(*row, stepNumbers);
    }
    // After the last of three steps is deleted, current is 2 and number is 2, so row 1 is chosen.
    // With no steps or no earlier choice the index is -1 and nothing is.
    stepList->setCurrentItem(stepList->topLevelItem(std::min(current, number - 1)));
}

// The pointer leads into plans and can be void once a plan is added or removed or the copy is
// discarded.
PreviewPlan* CPreProject::chosenPlan()
{
    const int plan = rowOf(planList);
    if (plan < 0)
        say(621);
    return plan < 0 ? nullptr : &plans[size_t(plan)];
}

std::optional<size_t> CPreProject::chosenStep()
{
    const int step = rowOf(stepList);
    if (step >= 0)
        return size_t(step);
    say(622);
    return {};
}

bool CPreProject::confirm(quint32 question, const QString& named)
{
    return showMessage(u"%1(%2)"_s.arg(LoadText(question), named), LoadText(613), MessageKind::Question);
}

// --- Plans ---

void CPreProject::newPlan()
{
    beginName(Naming::NewPlan, {});
}

void CPreProject::renamePlan()
{
    if (const PreviewPlan* plan = chosenPlan())
        beginName(Naming::Rename, plan->ProjectName);
}

void CPreProject::deletePlan()
{
    const PreviewPlan* plan = chosenPlan();
    // The order matters: plans is tested after the question, for it may have been emptied while
    // that was open, and plan is not used again.
    if (!plan || !confirm(611, plan->ProjectName) || plans.empty()) // signed out meanwhile
        return;
    const int row = rowOf(planList);
    plans.erase(plans.begin() + row);
    delete planList->topLevelItem(row);
    // Deleting a row can move the current one, and thereby call showSteps(), while the old row
    // still counts. With A, B and C and A deleted, B is then still row 1, where plans already has
    // C; this call shows B's steps.
    showSteps();
    changed();
}

void CPreProject::beginName(Naming next, const QString& text)
{
    naming = next;
    nameLabel->setText(LoadText(naming == Naming::Rename ? 610 : 609));
    name->setText(text);
    name->selectAll();
    nameEntry->show();
    name->setFocus();
}

void CPreProject::endName()
{
    naming = Naming::Nothing;
    status->clear();
    name->clear();
    nameEntry->hide();
}

void CPreProject::takeName()
{
    const QString text = name->text().trimmed();
    // The entry stays open, and naming keeps its state, until there is a name or it is cancelled.
    if (text.isEmpty())
        return say(618);
    if (naming == Naming::NewPlan) {
        // The plan goes in first: showRow() reads it, and making its row current calls
        // showSteps().
        plans.push_back({text, {}});
        auto item = new QTreeWidgetItem(planList);
        showRow(int(plans.size()) - 1);
        planList->setCurrentItem(item);
    } else if (PreviewPlan* plan = chosenPlan()) {
        plan->ProjectName = text;
        showRow(rowOf(planList));
    }
    endName();
    changed();
}

bool CPreProject::PreTranslateMessage(QKeyEvent* key)
{
    if (naming != Naming::Nothing && key->key() == Qt::Key_Escape)
        endName();
    else if (naming != Naming::Nothing && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter))
        takeName();
    // The key goes on to the base class even when it was used here.
    return SettingsPage::PreTranslateMessage(key);
}

// --- Steps ---

void CPreProject::newStep()
{
    const PreviewPlan* plan = chosenPlan();
    if (!plan)
        return;
    CPreProjectStep editor(app, {}, plan->ProjectName, int(plan->steps.size()) + 1, this);
    if (editor.exec() != QDialog::Accepted || plans.empty()) // signed out meanwhile
        return;
    // Looked up anew by row rather than through plan, which was taken before the dialog ran.
    plans[size_t(rowOf(planList))].steps.push_back(editor.step());
    showRow(rowOf(planList));
    showSteps();
    stepList->setCurrentItem(stepList->topLevelItem(stepList->topLevelItemCount() - 1));
    changed();
}

void CPreProject::editStep()
{
    const auto step = chosenStep();
    if (!step)
        return;
    const PreviewPlan& plan = plans[size_t(rowOf(planList))];
    CPreProjectStep editor(app, plan.steps[*step], plan.ProjectName, int(*step) + 1, this);
    if (editor.exec() != QDialog::Accepted || plans.empty())
        return;
    plans[size_t(rowOf(planList))].steps[*step] = editor.step();
    // The number of steps is the same, so the plan's own row needs no refresh.
    showSteps();
    changed();
}

void CPreProject::deleteStep()
{
    const auto step = chosenStep();
    // The question numbers steps from 1, like the list: index 0 is asked about as 1.
    if (!step || !confirm(612, fillText(LoadText(1280), {int(*step) + 1})) || plans.empty())
        return;
    std::vector<PlanStep>& steps = plans[size_t(rowOf(planList))].steps;
    steps.erase(steps.begin() + std::ptrdiff_t(*step));
    showRow(rowOf(planList));
    // Chooses the step that moved up into this position, or the new last one.
    showSteps();
    changed();
}

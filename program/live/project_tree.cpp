#include "program/live/project_tree.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>

#include "program/controls/empty_note.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "support/base/seam.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int planImage = 36, runningImage = 37;
} // namespace

CProjectTree::CProjectTree(CDunmarrowApp& app)
    : app(app),
      images(LoadSkinIcons(u"ImageList.bmp"_s, 18)),
      emptyNote(new EmptyNote(this, u"Empty_Record.png"_s))
{
    header()->hide();
    setExpandsOnDoubleClick(false);
    setUniformRowHeights(true);
    connect(this, &QTreeWidget::itemDoubleClicked, this, [this](QTreeWidgetItem* item) {
        if (const int plan = planOf(item); plan >= 0 && this->app.plans.running() == plan)
            this->app.plans.stop();
        else if (plan >= 0)
            start(plan);
    });
    connect(&app.plans, &PreviewPlans::changed, this, &CProjectTree::fill);
    connect(&app.plans, &PreviewPlans::runningChanged, this, &CProjectTree::showRunning);
    ReloadTexts();
}

void CProjectTree::ReloadTexts()
{
    emptyNote->setTexts(LoadText(1901), LoadText(1902));
    fill();
}

void CProjectTree::fill()
{
    clear();
    if (app.plans.all().empty())
        return;
    auto root = new QTreeWidgetItem(this, {LoadText(200)});
    root->setIcon(0, images.value(0));
    for (const PreviewPlan& plan : app.plans.all())
        new QTreeWidgetItem(root, {fillText(u"%s (%d)"_s, {plan.ProjectName, int(plan.steps.size())})});
    root->setExpanded(true);
    showRunning();
}

void CProjectTree::showRunning()
{
    const QTreeWidgetItem* root = topLevelItem(0);
    for (int plan = 0; root && plan < root->childCount(); ++plan) {
        const bool runs = app.plans.running() == plan;
        QTreeWidgetItem* item = root->child(plan);
        item->setIcon(0, images.value(runs ? runningImage : planImage));
        item->setForeground(0, QColor(runs ? Theme::accentText : Theme::text));
    }
}

int CProjectTree::planOf(const QTreeWidgetItem* item) const
{
    return item && item->parent() ? item->parent()->indexOfChild(const_cast<QTreeWidgetItem*>(item)) : -1;
}

void CProjectTree::start(int plan)
{
    const QString name = app.plans.all()[size_t(plan)].ProjectName;
    if (app.plans.running() && !showMessage(LoadText(614), LoadText(613), MessageKind::Question))
        return;
    // The plans may have been saved anew, or the session may have ended, during the question.
    if (plan >= int(app.plans.all().size()) || app.plans.all()[size_t(plan)].ProjectName != name ||
        app.login.user.isEmpty())
        return;
    emit starting();
    app.plans.start(plan);
}

void CProjectTree::contextMenuEvent(QContextMenuEvent* event)
{
    const int plan =
        planOf(event->reason() == QContextMenuEvent::Keyboard ? currentItem() : itemAt(event->pos()));
    if (plan < 0)
        return;
    QMenu menu(this);
    if (app.plans.running() == plan) {
        menu.addAction(LoadText(199), &app.plans, &PreviewPlans::pause);
        menu.addAction(LoadText(355), &app.plans, &PreviewPlans::stop);
    } else {
        menu.addAction(LoadText(380), this, [this, plan] { start(plan); });
    }
    menu.exec(event->globalPos());
}

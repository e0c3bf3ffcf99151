#include "program/alarmlog/page_local_param.h"

#include <algorithm>

#include <QCloseEvent>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QStackedWidget>
#include <QTreeWidget>

#include "program/controls/texts.h"

static quint32 textOf(const QTreeWidgetItem* item)
{
    return item->data(0, Qt::UserRole).toUInt();
}

static void enable(QTreeWidgetItem* item, bool on)
{
    item->setDisabled(!on);
    item->setForeground(0, QColor(on ? Theme::text : Theme::disabled));
}

CPageLocalParam::CPageLocalParam(QWidget* parent)
    : PopupWindow(parent), tree(new QTreeWidget), title(new QLabel), stack(new QStackedWidget)
{
    resize(1180, 720);
    tree->header()->hide();
    tree->setFixedWidth(210);
    tree->setUniformRowHeights(true);
    Theme::setLook(title, Theme::Look::PageTitle);

    auto right = new QVBoxLayout;
    right->addWidget(title);
    right->addWidget(stack, 1);
    auto layout = new QHBoxLayout(this);
    layout->addWidget(tree);
    layout->addLayout(right, 1);
    connect(tree, &QTreeWidget::currentItemChanged, this, &CPageLocalParam::showPageOf);
    ReloadTexts();
}

void CPageLocalParam::addPage(quint32 group, quint32 title, SettingsPage* page)
{
    QTreeWidgetItem* parent = nullptr;
    for (int i = 0; i < tree->topLevelItemCount() && !parent; ++i) {
        if (textOf(tree->topLevelItem(i)) == group)
            parent = tree->topLevelItem(i);
    }
    const auto add = [](auto* above, quint32 text) {
        auto item = new QTreeWidgetItem(above);
        item->setData(0, Qt::UserRole, text);
        item->setText(0, LoadText(text));
        enable(item, false);
        return item;
    };
    if (!parent) {
        parent = add(tree, group);
        parent->setExpanded(true);
    }
    QTreeWidgetItem* item = add(parent, title);
    if (page) {
        stack->addWidget(page);
        enable(parent, true);
        enable(item, true);
    }
    entries.push_back({title, page, item});
}

SettingsPage* CPageLocalParam::shownPage() const
{
    return static_cast<SettingsPage*>(stack->currentWidget());
}

void CPageLocalParam::SelectPage(const SettingsPage* page)
{
    const auto entry = std::ranges::find(entries, page, &Entry::page);
    if (entry != entries.end())
        tree->setCurrentItem(entry->item);
}

void CPageLocalParam::showPageOf(const QTreeWidgetItem* item)
{
    // A group shows its first page.
    const auto entry = std::ranges::find_if(entries, [item](const Entry& candidate) {
        return candidate.page && (candidate.item == item || candidate.item->parent() == item);
    });
    if (!item || entry == entries.end())
        return;
    if (isVisible() && !std::exchange(entry->loaded, true))
        entry->page->load();
    title->setText(LoadText(entry->title));
    if (shownPage() != entry->page) {
        stack->setCurrentWidget(entry->page);
        emit pageChanged();
    }
}

void CPageLocalParam::showEvent(QShowEvent* event)
{
    PopupWindow::showEvent(event);
    if (!tree->currentItem())
        tree->setCurrentItem(tree->topLevelItem(0));
    showPageOf(tree->currentItem());
}

void CPageLocalParam::closeEvent(QCloseEvent* event)
{
    for (const Entry& entry : entries) {
        if (!entry.loaded || entry.page->mayClose())
            continue;
        SelectPage(entry.page);
        event->ignore();
        return;
    }
    leave();
    PopupWindow::closeEvent(event);
}

void CPageLocalParam::ClosePage()
{
    leave();
    tree->setCurrentItem(nullptr);
    hide();
}

void CPageLocalParam::leave()
{
    for (Entry& entry : entries) {
        if (std::exchange(entry.loaded, false))
            entry.page->discard();
    }
    emit pageChanged();
}

void CPageLocalParam::ReloadTexts()
{
    setWindowTitle(LoadText(484));
    for (QTreeWidgetItemIterator item(tree); *item; ++item)
        (*item)->setText(0, LoadText(textOf(*item)));
    showPageOf(tree->currentItem());
}

#include "program/views/settings_window.h"

#include <algorithm>

#include <QCloseEvent>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>
#include <QStackedWidget>
#include <QTableView>
#include <QTreeWidget>

#include "program/controls/texts.h"

static quint32 textOf(const QTreeWidgetItem* item)
{
    return item->data(0, Qt::UserRole).toUInt();
}

SettingsWindow::SettingsWindow(QWidget* parent)
    : PopupWindow(parent),
      tree(new QTreeWidget),
      title(new QLabel),
      stack(new QStackedWidget),
      right(new QVBoxLayout)
{
    tree->header()->hide();
    tree->setFixedWidth(210);
    tree->setUniformRowHeights(true);
    Theme::setLook(title, Theme::Look::PageTitle);

    right->addWidget(title);
    right->addWidget(stack, 1);
    auto layout = new QHBoxLayout(this);
    layout->addWidget(tree);
    layout->addLayout(right, 1);
    connect(tree, &QTreeWidget::currentItemChanged, this, &SettingsWindow::showPageOf);
}

void SettingsWindow::addPage(quint32 group, quint32 title, SettingsPage* page)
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
        return item;
    };
    if (!parent) {
        parent = add(tree, group);
        parent->setExpanded(true);
    }
    QTreeWidgetItem* item = add(parent, title);
    auto place = new QScrollArea;
    place->setFrameShape(QFrame::NoFrame);
    place->setFocusPolicy(Qt::NoFocus);
    place->setWidgetResizable(true);
    place->setWidget(page);
    stack->addWidget(place);
    entries.push_back({title, page, place, item});
}

SettingsPage* SettingsWindow::shownPage() const
{
    const auto place = static_cast<QScrollArea*>(stack->currentWidget());
    return place ? static_cast<SettingsPage*>(place->widget()) : nullptr;
}

void SettingsWindow::SelectPage(const SettingsPage* page)
{
    const auto entry = std::ranges::find(entries, page, &Entry::page);
    if (entry != entries.end())
        tree->setCurrentItem(entry->item);
}

void SettingsWindow::showPageOf(const QTreeWidgetItem* item)
{
    // A group shows its first page.
    const auto entry = std::ranges::find_if(entries, [item](const Entry& candidate) {
        return candidate.item == item || candidate.item->parent() == item;
    });
    if (!item || entry == entries.end())
        return;
    if (isVisible() && !std::exchange(entry->loaded, true))
        entry->page->load();
    title->setText(LoadText(entry->title));
    if (shownPage() != entry->page) {
        stack->setCurrentWidget(entry->place);
        emit pageChanged();
    }
}

bool SettingsWindow::focusNextPrevChild(bool next)
{
    std::vector<QWidget*> order;
    for (QWidget* widget = nextInFocusChain(); widget != this; widget = widget->nextInFocusChain()) {
        if ((widget->focusPolicy() & Qt::TabFocus) && !widget->focusProxy() && widget->isEnabled() &&
            widget->isVisibleTo(this))
            order.push_back(widget);
    }
    if (order.empty())
        return false;
    std::ranges::stable_sort(order, {}, [](const QWidget* widget) {
        return qobject_cast<const QTableView*>(widget) ? 2 : qobject_cast<const QPushButton*>(widget) ? 1 : 0;
    });
    const auto count = std::ssize(order);
    const auto now = std::ranges::find(order, focusWidget()) - order.begin();
    const auto then = now == count ? 0 : (now + (next ? 1 : count - 1)) % count;
    QWidget* field = order[size_t(then)];
    field->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    if (auto place = static_cast<QScrollArea*>(stack->currentWidget()); place->isAncestorOf(field))
        place->ensureWidgetVisible(field);
    return true;
}

void SettingsWindow::showEvent(QShowEvent* event)
{
    PopupWindow::showEvent(event);
    if (!tree->currentItem())
        SelectPage(entries.front().page);
    showChosen();
}

void SettingsWindow::showChosen()
{
    showPageOf(tree->currentItem());
}

std::vector<SettingsPage*> SettingsWindow::pages() const
{
    std::vector<SettingsPage*> all;
    for (const Entry& entry : entries)
        all.push_back(entry.page);
    return all;
}

bool SettingsWindow::mayLeave()
{
    for (const Entry& entry : entries) {
        if (!entry.loaded || entry.page->mayClose())
            continue;
        SelectPage(entry.page);
        return false;
    }
    return true;
}

void SettingsWindow::closeEvent(QCloseEvent* event)
{
    if (!mayLeave()) {
        event->ignore();
        return;
    }
    leave();
    PopupWindow::closeEvent(event);
}

void SettingsWindow::ClosePage()
{
    leave();
    tree->setCurrentItem(nullptr);
    hide();
}

void SettingsWindow::leave()
{
    for (Entry& entry : entries) {
        if (std::exchange(entry.loaded, false))
            entry.page->discard();
    }
    emit pageChanged();
}

void SettingsWindow::ReloadTexts()
{
    for (QTreeWidgetItemIterator item(tree); *item; ++item)
        (*item)->setText(0, LoadText(textOf(*item)));
    showChosen();
}

/*
 * Carries a check made by the operator down to every box below and up through the items above. The
 * delegate lets the usual one change the box, tells from the state before and after whether it
 * did, and hands the new state to SetItemState; itemChecked follows once the others agree.
 * SetItemState called from code goes the same way but does not emit itemChecked.
 */
#include "program/controls/check_tree.h"

#include <QStyledItemDelegate>

namespace {

/// Gives the tree the check that the usual delegate has made of a click or the space key.
class CheckDelegate : public QStyledItemDelegate
{
public:
    explicit CheckDelegate(CMutiTreeCtrl* tree) : QStyledItemDelegate(tree), tree(tree) {}

    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override
    {
        const QVariant before = index.data(Qt::CheckStateRole);
        const bool handled = QStyledItemDelegate::editorEvent(event, model, option, index);
        // The return value would not do: a mouse press on the box counts as handled too, though
        // only the release changes the state.
        const QVariant after = index.data(Qt::CheckStateRole);
        if (after != before) {
            QTreeWidgetItem* item = tree->itemFromIndex(index);
            tree->SetItemState(item, after.value<Qt::CheckState>(), true);
            emit tree->itemChecked(item);
        }
        return handled;
    }

private:
    CMutiTreeCtrl* tree;
};

void setBelow(QTreeWidgetItem* item, Qt::CheckState state)
{
    for (int i = 0; i < item->childCount(); ++i) {
        QTreeWidgetItem* child = item->child(i);
        if (CMutiTreeCtrl::hasCheckBox(child))
            child->setCheckState(0, state);
        setBelow(child, state);
    }
}

/// The common state of the check boxes right below an item.
Qt::CheckState stateBelow(const QTreeWidgetItem* item, Qt::CheckState assumed)
{
    for (int i = 0; i < item->childCount(); ++i) {
        if (CMutiTreeCtrl::hasCheckBox(item->child(i)) && item->child(i)->checkState(0) != assumed)
            return Qt::PartiallyChecked;
    }
    return assumed;
}

} // namespace

CMutiTreeCtrl::CMutiTreeCtrl(QWidget* parent) : QTreeWidget(parent)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setItemDelegate(new CheckDelegate(this));
}

bool CMutiTreeCtrl::hasCheckBox(const QTreeWidgetItem* item)
{
    return item->data(0, Qt::CheckStateRole).isValid();
}

void CMutiTreeCtrl::SetItemState(QTreeWidgetItem* item, Qt::CheckState state, bool propagateToChildren)
{
    {
        // One repaint instead of a notice for each of perhaps 100,000 items.
        const QSignalBlocker quiet(model());
        item->setCheckState(0, state);
        if (propagateToChildren)
            setBelow(item, state);
        for (QTreeWidgetItem* above = item->parent(); above; above = above->parent()) {
            // The state found for one level is the assumption for the next. With one child checked
            // and its sibling not, the parent becomes partial, and so does everything above. A
            // parent without a box just passes the state on.
            state = stateBelow(above, state);
            if (hasCheckBox(above))
                above->setCheckState(0, state);
        }
    }
    // The model was silent, so the view has not heard of any change.
    viewport()->update();
}

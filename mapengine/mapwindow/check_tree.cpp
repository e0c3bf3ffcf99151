/*
 * A tree that keeps check boxes consistent and lets branches be dragged. CheckDelegate notices a
 * change by the operator and calls SetItemState, which writes downwards through setBelow and then
 * upwards through updateAbove. A drag runs inside startDrag, which holds the dragged item until it
 * ends; meanwhile placeAt decides for moving, dropping and painting alike, so the mark shown is
 * the place taken. MoveBranch and DeleteBranch both go through takeOut, which corrects the boxes
 * of the group left behind.
 */
#include "mapengine/mapwindow/check_tree.h"

#include <QDrag>
#include <QDropEvent>
#include <QMimeData>
#include <QPainter>
#include <QStyledItemDelegate>

using namespace Qt::StringLiterals;

namespace {

/// Gives the tree the check that the usual delegate has made of a click or the space key.
class CheckDelegate : public QStyledItemDelegate
{
public:
    explicit CheckDelegate(CMutiTreeCtrl* tree) : QStyledItemDelegate(tree), tree(tree) {}

    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override
    {
        // The base class may handle an event without changing the check, so the states before and
        // after are compared instead of trusting its result.
        const QVariant before = index.data(Qt::CheckStateRole);
        const bool handled = QStyledItemDelegate::editorEvent(event, model, option, index);
        const QVariant after = index.data(Qt::CheckStateRole);
        if (after != before) {
            QTreeWidgetItem* item = tree->itemFromIndex(index);
            // The item already has this state; the call carries it to the others, before the
            // signal tells the host.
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
        // Goes on below items without a box too, as there may be boxes further down.
        setBelow(child, state);
    }
}

/// The common state of the check boxes right below an item.
Qt::CheckState stateBelow(const QTreeWidgetItem* item, Qt::CheckState assumed)
{
    // Looks at direct children only, which is enough because their own states already sum up what
    // is below them. Without any box there the assumed state comes back.
    for (int i = 0; i < item->childCount(); ++i) {
        if (CMutiTreeCtrl::hasCheckBox(item->child(i)) && item->child(i)->checkState(0) != assumed)
            return Qt::PartiallyChecked;
    }
    return assumed;
}

// Collects the open items of a branch, as the view forgets them when the branch is taken out.
void findExpanded(QTreeWidgetItem* item, QList<QTreeWidgetItem*>& expanded)
{
    if (item->isExpanded())
        expanded.append(item);
    for (int i = 0; i < item->childCount(); ++i)
        findExpanded(item->child(i), expanded);
}

const QString branchFormat = u"application/x-tree-branch"_s;

} // namespace

CMutiTreeCtrl::CMutiTreeCtrl(QWidget* parent) : QTreeWidget(parent)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setItemDelegate(new CheckDelegate(this));
}

// Check boxes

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
        updateAbove(item);
    }
    // The view has heard nothing of the changes and must be told to paint. For the same reason
    // itemChanged is not emitted for them.
    viewport()->update();
}

void CMutiTreeCtrl::updateAbove(QTreeWidgetItem* item)
{
    Qt::CheckState state = item->checkState(0);
    for (QTreeWidgetItem* above = item->parent(); above; above = above->parent()) {
        // An item without a box passes the state on to the next one up. Once partial, it stays
        // partial up to the root: if one child is checked and its sibling is not, everything with
        // a box above them is partial.
        state = stateBelow(above, state);
        if (hasCheckBox(above))
            above->setCheckState(0, state);
    }
}

/// Two quick clicks on a box are two clicks.
void CMutiTreeCtrl::mouseDoubleClickEvent(QMouseEvent* event)
{
    const QPoint mouse = event->position().toPoint();
    const QTreeWidgetItem* item = itemAt(mouse);
    QStyleOptionViewItem row;
    // The style finds the box only if it is told the row's place and that it has one. Otherwise
    // its rectangle is empty and the double click keeps its usual effect.
    initViewItemOption(&row);
    if (item && hasCheckBox(item)) {
        row.rect = visualItemRect(item);
        row.features |= QStyleOptionViewItem::HasCheckIndicator;
    }
    if (style()->subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &row, this).contains(mouse))
        mousePressEvent(event);
    else
        QTreeWidget::mouseDoubleClickEvent(event);
}

// Dragging. Qt's own would put branches into others, and copies of them into other windows.

void CMutiTreeCtrl::EnableDrop(bool on)
{
    setDragDropMode(on ? InternalMove : NoDragDrop);
    setDropIndicatorShown(false); // paintEvent has one
    setAutoExpandDelay(on ? 700 : -1);
}

std::optional<CMutiTreeCtrl::Place> CMutiTreeCtrl::DealDragTree(QTreeWidgetItem*,
                                                                QTreeWidgetItem* target) const
{
    // A target on the top level has no parent, and the null then means the top level.
    return Place{target->parent(), target};
}

void CMutiTreeCtrl::MoveBranch(QTreeWidgetItem* item, const Place& place)
{
    QList<QTreeWidgetItem*> expanded;
    findExpanded(item, expanded);
    takeOut(item);
    QTreeWidgetItem* parent = place.parent ? place.parent : invisibleRootItem();
    // The index is taken after the item is out, so it needs no correction within one group. Moving
    // A behind C in A, B, C: C is now at 1, A goes in at 2, giving B, C, A.
    parent->insertChild(place.after ? parent->indexOfChild(place.after) + 1 : 0, item);
    // Works only once the items are in the tree again.
    for (QTreeWidgetItem* one : expanded)
        one->setExpanded(true);
    if (hasCheckBox(item))
        updateAbove(item);
}

void CMutiTreeCtrl::DeleteBranch(QTreeWidgetItem* item)
{
    // Taken out first so that the boxes above are recomputed without it.
    delete takeOut(item);
}

/// Out of its group, whose box says what is left.
QTreeWidgetItem* CMutiTreeCtrl::takeOut(QTreeWidgetItem* item)
{
    QTreeWidgetItem* group = item->parent() ? item->parent() : invisibleRootItem();
    group->removeChild(item);
    // With no children left nothing would recompute this box, and it would stay partial for good.
    // A box that is checked or cleared keeps its state.
    if (group->childCount() == 0 && hasCheckBox(group) && group->checkState(0) == Qt::PartiallyChecked) {
        group->setCheckState(0, Qt::Checked); // there are no parts any more
        updateAbove(group);
    }
    // One child with a box is enough to start from, since updateAbove compares it with all its
    // siblings.
    for (int i = 0; i < group->childCount(); ++i) {
        if (hasCheckBox(group->child(i))) {
            updateAbove(group->child(i));
            break;
        }
    }
    return item;
}

QStringList CMutiTreeCtrl::mimeTypes() const
{
    return {branchFormat};
}

/// Nothing that another window could take.
QMimeData* CMutiTreeCtrl::mimeData(const QList<QTreeWidgetItem*>&) const
{
    auto data = new QMimeData;
    data->setData(branchFormat, {});
    return data;
}

void CMutiTreeCtrl::startDrag(Qt::DropActions)
{
    dragged = currentIndex();
    if (!dragged.isValid())
        return;
    auto drag = new QDrag(this);
    drag->setMimeData(mimeData({}));
    drag->setPixmap(viewport()->grab(visualRect(dragged) & viewport()->rect()));
    // Returns when the drag is over, so dropEvent has already run and found the item in dragged.
    // Nothing is removed here afterwards, as the drop itself moves the item.
    drag->exec(Qt::MoveAction);
    dragged = QModelIndex();
}

/// Nothing where the branch must not go, or already is.
std::optional<CMutiTreeCtrl::Place> CMutiTreeCtrl::placeAt(const QPoint& mouse) const
{
    QTreeWidgetItem* item = itemFromIndex(dragged); // null for what comes from elsewhere, or has gone
    QTreeWidgetItem* target = itemAt(mouse);
    // Climbing from the target finds out whether it is the dragged item or lies below it; a branch
    // cannot go into itself.
    for (const QTreeWidgetItem* above = target; above; above = above->parent()) {
        if (above == item)
            return {};
    }
    const auto place = item && target ? DealDragTree(item, target) : std::nullopt;
    // Behind itself is no move. An override of DealDragTree may answer so.
    return place && place->after != item ? place : std::nullopt;
}

void CMutiTreeCtrl::dragMoveEvent(QDragMoveEvent* event)
{
    QTreeWidget::dragMoveEvent(event); // scrolls, and opens the branch on which the mouse rests
    dragMouse = event->position().toPoint();
    // After the base class, whose own verdict this replaces.
    event->setAccepted(placeAt(*dragMouse).has_value());
    viewport()->update();
}

void CMutiTreeCtrl::dragLeaveEvent(QDragLeaveEvent* event)
{
    dragMouse.reset();
    QTreeWidget::dragLeaveEvent(event);
}

void CMutiTreeCtrl::dropEvent(QDropEvent* event)
{
    const auto place = placeAt(event->position().toPoint());
    QDragLeaveEvent end;
    dragLeaveEvent(&end); // stops scrolling
    event->setAccepted(place.has_value());
    if (!place)
        return;
    // Fetched before the move, which takes the item out of the model and makes the index invalid.
    QTreeWidgetItem* item = itemFromIndex(dragged);
    MoveBranch(item, *place);
    setCurrentItem(item);
    emit branchMoved(item);
}

/// With a line where the dragged branch would go, or a frame around the item that would have it as its first.
void CMutiTreeCtrl::paintEvent(QPaintEvent* event)
{
    QTreeWidget::paintEvent(event);
    const auto place = dragMouse ? placeAt(*dragMouse) : std::nullopt;
    if (!place)
        return;
    QPainter painter(viewport());
    painter.setPen(QPen(palette().color(QPalette::Highlight), 2));
    if (place->after) {
        // The branch goes behind everything below its new neighbour, so the line is drawn under
        // the last open descendant, but starts at the neighbour's own indent to show the level.
        QTreeWidgetItem* last = place->after;
        while (last->isExpanded() && last->childCount() > 0)
            last = last->child(last->childCount() - 1);
        const int left = visualItemRect(place->after).left(), y = visualItemRect(last).bottom();
        painter.drawLine(left, y, viewport()->width(), y);
    } else if (place->parent) {
        painter.drawRect(visualItemRect(place->parent).adjusted(1, 1, -1, -1));
    } else {
        // Neither neighbour nor parent: it becomes the first item of the whole tree.
        painter.drawLine(0, 1, viewport()->width(), 1);
    }
}

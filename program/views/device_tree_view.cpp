#include "program/views/device_tree_view.h"

#include <QHelpEvent>
#include <QStyledItemDelegate>
#include <QToolTip>

#include "program/controls/empty_note.h"
#include "program/controls/texts.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// Shortens the name of a domain or area where it is long, but not the numbers behind it.
class TreeDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    /// Tells the whole of a name that has no room.
    bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override
    {
        QStyleOptionViewItem free = option;
        free.rect = {};
        if (event->type() != QEvent::ToolTip || !index.data(Qt::ToolTipRole).toString().isEmpty() ||
            sizeHint(free, index).width() <= option.rect.width())
            return QStyledItemDelegate::helpEvent(event, view, option, index);
        QToolTip::showText(event->globalPos(), index.data().toString(), view);
        return true;
    }

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        const qsizetype numbers = option->text.lastIndexOf(" ["_L1);
        const QRect room =
            option->widget->style()->subElementRect(QStyle::SE_ItemViewItemText, option, option->widget);
        if (numbers < 0 || room.isEmpty())
            return;
        constexpr int margins = 8;
        const QString end = option->text.mid(numbers);
        const int width = room.width() - margins - option->fontMetrics.horizontalAdvance(end);
        option->text =
            option->fontMetrics.elidedText(option->text.left(numbers), Qt::ElideRight, width) + end;
    }
};
} // namespace

DeviceTreeView::DeviceTreeView(CDunmarrowApp& app, DeviceModel::Contents contents)
    : app(app), model(app.devices, app.deviceTree, app.events, contents)
{
    setModel(&model);
    setItemDelegate(new TreeDelegate(this));
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIndentation(14);
    setIconSize({18, 18});
    setDragDropMode(DragOnly);
    emptyNote = new EmptyNote(this, u"Empty_Vehicle.png"_s);
    viewport()->setMouseTracking(true);
    mouseRest->setObjectName("mouseRest"_L1);
    mouseRest->setSingleShot(true);
    mouseRest->setInterval(30s);
    mouseRest->callOnTimeout(this, [this] { model.holdOrder(false); });
    connect(&model, &DeviceModel::modelAboutToBeReset, this, [this] { keepPlace(); });
    connect(&model, &DeviceModel::modelReset, this, [this] { restorePlace(); });
    if (contents == DeviceModel::Contents::DevicesToCheck)
        connect(&app.deviceTree, &DeviceTree::loaded, this, &DeviceTreeView::CheckAgain);
    expand(model.index(0, 0));
    ReloadTexts();
}

void DeviceTreeView::ReloadTexts()
{
    emptyNote->setTexts(LoadText(22), {});
    viewport()->update();
}

void DeviceTreeView::ResetContent()
{
    model.rebuild();
    checkedItems.clear();
}

void DeviceTreeView::select(const DeviceId& id)
{
    if (const QModelIndex index = model.find(id); index.isValid())
        setCurrentIndex(index);
}

bool DeviceTreeView::viewportEvent(QEvent* event)
{
    switch (event->type()) {
    case QEvent::Enter:
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
        model.holdOrder(true);
        mouseRest->start();
        break;
    case QEvent::Leave:
        mouseRest->stop();
        model.holdOrder(false);
        break;
    default:
        break;
    }
    return QTreeView::viewportEvent(event);
}

// --- The tree is loaded anew ---

void DeviceTreeView::keepPlace()
{
    place.keep(*this, model);
    keepChecked({});
}

void DeviceTreeView::keepChecked(const QModelIndex& parent)
{
    for (int row = 0; row < model.rowCount(parent); ++row) {
        const QModelIndex index = model.index(row, 0, parent);
        const auto state = index.data(Qt::CheckStateRole).value<Qt::CheckState>();
        if (state == Qt::Checked)
            checkedItems.push_back(model.id(index));
        else if (state == Qt::PartiallyChecked)
            keepChecked(index);
    }
}

void DeviceTreeView::CheckAgain()
{
    checkingAgain = true;
    for (const DeviceId& id : std::exchange(checkedItems, {})) {
        if (const QModelIndex index = model.find(id); index.isValid())
            model.setData(index, Qt::Checked, Qt::CheckStateRole);
        else if (!app.deviceTree.isComplete())
            checkedItems.push_back(id); // for when the rest comes
    }
    checkingAgain = false;
}

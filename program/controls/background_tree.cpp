#include "program/controls/background_tree.h"

#include <QHeaderView>

#include "program/controls/skin.h"
#include "program/controls/theme.h"

using namespace Qt::StringLiterals;

CTreeCtrlBT::CTreeCtrlBT(QWidget* parent) : QTreeWidget(parent)
{
    header()->hide();
    setUniformRowHeights(true);
    setStyleSheet(u"QTreeView::item { height: 25px; border-bottom: 1px solid %1; }"
                  "QTreeView::item:hover:!selected { background: %2; }"_s.arg(QColor(Theme::edge).name(),
                                                                              QColor(Theme::ground).name()));
}

QTreeWidgetItem* CTreeCtrlBT::InsertBitmapItem(QTreeWidgetItem* parent, const QString& text,
                                               const QString& picture)
{
    auto item = parent ? new QTreeWidgetItem(parent) : new QTreeWidgetItem(this);
    item->setText(0, text);
    item->setIcon(0, LoadSkinImage(picture));
    if (!parent) {
        QFont bold = font();
        bold.setBold(true);
        item->setFont(0, bold);
    }
    return item;
}

/*
 * Shows the domains and areas of the device tree, with a check box at each area, and lets the
 * operator check one. fill() builds the rows and marks the area given at the start; after that
 * keepOne() follows each change of a row. Both leave the checked row in chosen, from which
 * GetSelection() reads the id and the path.
 */
#include "program/views/show_area.h"

#include <QHeaderView>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "program/state/dunmarrow_app.h"

using namespace Qt::StringLiterals;

CDlgShowArea::CDlgShowArea(const CDunmarrowApp& app, const QString& areaId, QWidget* parent)
    : CCuDialog(parent), tree(new QTreeWidget)
{
    setWindowTitle(LoadText(1149));
    resize(360, 420);
    tree->header()->hide();
    auto ok = new QPushButton(LoadText(37));
    Theme::setLook(ok, Theme::Look::MainButton);
    auto layout = new QVBoxLayout(this);
    layout->addWidget(tree, 1);
    layout->addWidget(ok, 0, Qt::AlignRight);
    fill(app, areaId);
    // Connected only after fill(), which changes the rows as it makes them and sets chosen itself.
    connect(tree, &QTreeWidget::itemChanged, this, &CDlgShowArea::keepOne);
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
}

void CDlgShowArea::fill(const CDunmarrowApp& app, const QString& areaId)
{
    const QList<QIcon> icons = LoadSkinIcons(u"ImageList.bmp"_s, 18);
    const std::vector<DeviceTree::Node>& nodes = app.deviceTree.nodes();
    // Runs parallel to nodes, with null where a node was left out. A parent has to come before its
    // children, since its item is looked up here.
    std::vector<QTreeWidgetItem*> items(nodes.size());
    for (size_t i = 0; i < nodes.size(); ++i) {
        const auto node = app.devices.GetNodeAt(nodes[i].position);
        if (!node || (node->kind != DeviceNodeKind::Domain && node->kind != DeviceNodeKind::Area))
            continue;
        auto item = nodes[i].parent < 0 ? new QTreeWidgetItem(tree)
                                        : new QTreeWidgetItem(items[size_t(nodes[i].parent)]);
        items[i] = item;
        const bool isArea = node->kind == DeviceNodeKind::Area;
        item->setText(0, isArea ? node->AreaName : node->DomainName);
        item->setIcon(0, icons.value(int(node->kind)));
        if (!isArea)
            continue; // logs are not kept by domains
        item->setData(0, Qt::UserRole, node->AreaID);
        item->setCheckState(0, node->AreaID == areaId ? Qt::Checked : Qt::Unchecked);
        if (node->AreaID == areaId) {
            chosen = item;
            tree->scrollToItem(item);
        }
    }
    for (int i = 0; i < tree->topLevelItemCount(); ++i)
        tree->topLevelItem(i)->setExpanded(true);
}

void CDlgShowArea::keepOne(QTreeWidgetItem* item)
{
    if (item->checkState(0) != Qt::Checked) {
        if (item == chosen)
            chosen = nullptr;
        return;
    }
    // chosen moves on before the old box is cleared, because clearing it calls this method again.
    // With A checked and B pressed, chosen is already B when A reports its change, so the nested
    // call leaves it alone.
    QTreeWidgetItem* before = std::exchange(chosen, item);
    if (before && before != item)
        before->setCheckState(0, Qt::Unchecked);
}

CDlgShowArea::Area CDlgShowArea::GetSelection() const
{
    if (!chosen)
        return {};
    QStringList names;
    // Climbs from the area to the top: Pumps below North gives North\Pumps.
    for (const QTreeWidgetItem* item = chosen; item; item = item->parent())
        names.prepend(item->text(0));
    return {chosen->data(0, Qt::UserRole).toString(), names.join(u'\\')};
}

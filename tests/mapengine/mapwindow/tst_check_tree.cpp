// A tree of check boxes whose branches are dragged elsewhere.

#include <QSignalSpy>

#include "mapengine/mapwindow/check_tree.h"
#include "tests/mapengine/mapwindow/tree_mouse.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class CheckTreeTest : public Test
{
    Q_OBJECT

private slots:
    void checksReachEveryRelative();
    void quickClicks();
    void boxesFollowABranch();
    void branchesAreDragged();
};

void CheckTreeTest::checksReachEveryRelative()
{
    CMutiTreeCtrl tree;
    const auto add = [](auto parent, bool box = true) {
        auto item = new QTreeWidgetItem(parent, {u"item"_s});
        if (box)
            item->setCheckState(0, Qt::Unchecked);
        return item;
    };
    QTreeWidgetItem* fleet = add(&tree);
    QTreeWidgetItem* truck = add(fleet);
    QTreeWidgetItem* other = add(fleet);
    QTreeWidgetItem* folder = add(truck, false);
    QTreeWidgetItem* cameras[] = {add(folder), add(folder), add(folder)};
    QTreeWidgetItem* plain = add(folder, false); // last, and without a say

    tree.SetItemState(cameras[0], Qt::Checked, true);
    QCOMPARE(truck->checkState(0), Qt::PartiallyChecked);
    QCOMPARE(fleet->checkState(0), Qt::PartiallyChecked);
    tree.SetItemState(cameras[2], Qt::Checked, true);
    QCOMPARE(truck->checkState(0), Qt::PartiallyChecked);
    tree.SetItemState(cameras[1], Qt::Checked, true);
    QCOMPARE(truck->checkState(0), Qt::Checked);
    QCOMPARE(fleet->checkState(0), Qt::PartiallyChecked);
    tree.SetItemState(other, Qt::Checked, false);
    QCOMPARE(fleet->checkState(0), Qt::Checked);

    // By the operator: the space key and clicks clear what is checked and check everything else.
    tree.resize(300, 300);
    tree.show();
    tree.expandAll();
    tree.setFocus();
    QSignalSpy checked(&tree, &CMutiTreeCtrl::itemChecked);
    tree.setCurrentItem(truck);
    QTest::keyClick(&tree, Qt::Key_Space);
    QCOMPARE(cameras[1]->checkState(0), Qt::Unchecked);
    QCOMPARE(fleet->checkState(0), Qt::PartiallyChecked);
    tree.setCurrentItem(fleet);
    QTest::keyClick(&tree, Qt::Key_Space);
    QCOMPARE(cameras[1]->checkState(0), Qt::Checked);
    tree.setCurrentItem(plain);
    QTest::keyClick(&tree, Qt::Key_Space);
    QVERIFY(!CMutiTreeCtrl::hasCheckBox(plain) && !CMutiTreeCtrl::hasCheckBox(folder));
    QCOMPARE(checked.count(), 2);
}

namespace {

/// Two groups: the first has a checked and a cleared item, the second one a cleared item.
struct TwoGroups
{
    TwoGroups()
    {
        tree.EnableDrop(true);
        tree.resize(300, 300);
        tree.addTopLevelItems({first, second});
        for (QTreeWidgetItem* item : {first, second, checked, cleared, other})
            item->setCheckState(0, Qt::Unchecked);
        tree.SetItemState(checked, Qt::Checked, true);
        tree.expandAll();
        tree.show();
    }

    CMutiTreeCtrl tree;
    QTreeWidgetItem* first = new QTreeWidgetItem({u"first"_s});
    QTreeWidgetItem* second = new QTreeWidgetItem({u"second"_s});
    QTreeWidgetItem* checked = new QTreeWidgetItem(first, {u"checked"_s});
    QTreeWidgetItem* inner = new QTreeWidgetItem(checked, {u"inner"_s});
    QTreeWidgetItem* cleared = new QTreeWidgetItem(first, {u"cleared"_s});
    QTreeWidgetItem* other = new QTreeWidgetItem(second, {u"other"_s});
};

} // namespace

/// Two on a box clear it and check it again, and do nothing else.
void CheckTreeTest::quickClicks()
{
    TwoGroups groups;
    QSignalSpy checked(&groups.tree, &CMutiTreeCtrl::itemChecked);
    QSignalSpy opened(&groups.tree, &QTreeWidget::itemDoubleClicked);
    QWidget* rows = groups.tree.viewport();
    const auto clickTwice = [&](int x) {
        const QPoint place(groups.tree.visualItemRect(groups.second).left() + x,
                           groups.tree.visualItemRect(groups.second).center().y());
        QTest::mouseClick(rows, Qt::LeftButton, {}, place);
        QTest::mouseDClick(rows, Qt::LeftButton, {}, place);
        QTest::mouseRelease(rows, Qt::LeftButton, {}, place);
    };
    clickTwice(9);
    QCOMPARE(checked.count(), 2);
    QCOMPARE(opened.count(), 0);
    QVERIFY(groups.second->isExpanded());
    clickTwice(30);
    QCOMPARE(checked.count(), 2);
    QCOMPARE(opened.count(), 1);
}

void CheckTreeTest::boxesFollowABranch()
{
    TwoGroups groups;
    QCOMPARE(groups.first->checkState(0), Qt::PartiallyChecked);
    groups.tree.MoveBranch(groups.checked, {groups.second, groups.other});
    QCOMPARE(groups.second->indexOfChild(groups.checked), 1);
    QVERIFY(groups.checked->isExpanded());
    QCOMPARE(groups.first->checkState(0), Qt::Unchecked);
    QCOMPARE(groups.second->checkState(0), Qt::PartiallyChecked);
    groups.tree.DeleteBranch(groups.other);
    QCOMPARE(groups.second->checkState(0), Qt::Checked);
    groups.tree.MoveBranch(groups.checked, {nullptr, groups.first});
    QCOMPARE(groups.tree.indexOfTopLevelItem(groups.checked), 1);
}

void CheckTreeTest::branchesAreDragged()
{
    if (!canDrag())
        QSKIP("no drag and drop on this display");
    TwoGroups groups;
    TreeMouse mouse(groups.tree);
    QSignalSpy moved(&groups.tree, &CMutiTreeCtrl::branchMoved);
    mouse.drag(groups.first, groups.inner); // into itself
    mouse.drag(groups.first, groups.first);
    QCOMPARE(moved.count(), 0);
    QCOMPARE(groups.tree.indexOfTopLevelItem(groups.first), 0);

    mouse.drag(groups.checked, groups.other);
    QCOMPARE(moved.count(), 1);
    QCOMPARE(groups.second->indexOfChild(groups.checked), 1);
    QCOMPARE(groups.tree.currentItem(), groups.checked);

    // What another window drags here stays out.
    TwoGroups others;
    others.tree.move(400, 0);
    TreeMouse(others.tree).drag(others.other, groups.tree, mouse.at(groups.cleared));
    QCOMPARE(moved.count(), 1);
    QCOMPARE(others.second->childCount(), 1);
    QCOMPARE(groups.first->childCount(), 1);
}

QTEST_MAIN(CheckTreeTest)
#include "tst_check_tree.moc"

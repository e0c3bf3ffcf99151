#include <QCheckBox>
#include <QCompleter>
#include <QHeaderView>
#include <QLineEdit>
#include <QSignalSpy>
#include <QVBoxLayout>

#include "program/controls/check_combo_box.h"
#include "program/controls/check_list.h"
#include "program/controls/combo_box_ext.h"
#include "program/controls/cu_dialog.h"
#include "program/controls/list_ctrl_ex.h"
#include "program/controls/theme.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

/// Lists and boxes from which the operator chooses.
class ChoicesTest : public Test
{
    Q_OBJECT

private slots:
    void cellsAreUsedByAClick();
    void cellsSortWithAllThatTheyHold();
    void headerChecksEveryRow();
    void checkedEntriesAreNamed();
    void slowClicksOpenListsOnly();
    void namesAreOfferedByTheirParts();
};

namespace {
void click(QAbstractItemView& view, int row, int column, bool onMark = false, Qt::KeyboardModifiers keys = {})
{
    const QRect cell = view.visualRect(view.model()->index(row, column));
    const QPoint place = onMark ? QPoint(cell.left() + 11, cell.center().y()) : cell.center();
    QTest::mouseClick(view.viewport(), Qt::LeftButton, keys, place);
}

/// In a dialog, which keeps Esc and Enter from its controls.
struct Cells : CCuDialog
{
    Cells()
    {
        using Kind = CListCtrlEx::CellKind;
        (new QVBoxLayout(this))->addWidget(list = new CListCtrlEx);
        const std::pair<Kind, CListCtrlEx::SortKind> columns[] = {
            {Kind::Text, CListCtrlEx::SortKind::Number}, {Kind::Check, CListCtrlEx::SortKind::Text},
            {Kind::Radio, CListCtrlEx::SortKind::Text},  {Kind::Choice, CListCtrlEx::SortKind::Text},
            {Kind::Edit, CListCtrlEx::SortKind::Text},   {Kind::Progress, CListCtrlEx::SortKind::Text}};
        for (const auto& [kind, sortKind] : columns)
            list->InsertColumnEx(list->columnCount(), u"column"_s, 100, kind, sortKind);
        for (const QString& number : {u"9"_s, u"10"_s, u"2.9"_s})
            list->InsertItem(list->rowCount(), {number, {}, {}, u"1"_s, u"text"_s});
        resize(700, 300);
        show();
    }
    CListCtrlEx* list;
};
} // namespace

void ChoicesTest::cellsAreUsedByAClick()
{
    Cells cells;
    CListCtrlEx& list = *cells.list;
    QSignalSpy checked(&list, &CListCtrlEx::checkChanged);
    QSignalSpy edited(&list, &CListCtrlEx::cellEdited);
    click(list, 0, 1);                            // beside the box
    click(list, 0, 1, true, Qt::ControlModifier); // selects the row
    QVERIFY(!list.GetCellCheck(0, 1));
    click(list, 0, 1, true);
    QVERIFY(list.GetCellCheck(0, 1));
    click(list, 0, 2, true);
    click(list, 1, 2, true);
    click(list, 1, 2, true); // cannot be cleared
    QVERIFY(!list.GetCellCheck(0, 2) && list.GetCellCheck(1, 2));
    QCOMPARE(checked.count(), 4);
    list.SetCellEnabled(0, 1, false);
    click(list, 0, 1, true);
    QVERIFY(list.GetCellCheck(0, 1));

    // A choice that is opened and left stays, though another one begins like it.
    list.SetCellList(0, 3, {u"10"_s, u"1"_s, u"2"_s});
    click(list, 0, 3);
    auto box = list.findChild<QComboBox*>();
    QVERIFY(box);
    QCOMPARE(box->currentText(), u"1"_s);
    emit box->activated(box->currentIndex());
    QCOMPARE(list.item(0, 3)->text(), u"1"_s);
    QTRY_VERIFY(!list.findChild<QComboBox*>());
    click(list, 0, 3);
    box = list.findChild<QComboBox*>();
    box->setCurrentIndex(2);
    emit box->activated(2);
    QCOMPARE(list.item(0, 3)->text(), u"2"_s);

    list.SetCellCharacters(0, 4, u"0123]"_s);
    click(list, 0, 4);
    auto field = list.findChild<QLineEdit*>();
    QTest::keyClicks(field, u"1a3"_s);
    QTest::keyClick(field, Qt::Key_Return);
    QCOMPARE(list.item(0, 4)->text(), u"13"_s);
    QTRY_VERIFY(!list.findChild<QLineEdit*>());
    click(list, 0, 4);
    field = list.findChild<QLineEdit*>();
    QTest::keyClicks(field, u"2"_s);
    QTest::keyClick(field, Qt::Key_Escape);
    QCOMPARE(list.item(0, 4)->text(), u"13"_s);
    QVERIFY(cells.isVisible());
    QCOMPARE(edited.count(), 2);
}

void ChoicesTest::cellsSortWithAllThatTheyHold()
{
    Cells cells;
    CListCtrlEx& list = *cells.list;
    list.SetCellCheck(1, 1, true);
    list.SetCellList(1, 3, {u"own"_s});
    const auto order = [&list] {
        QStringList texts;
        for (int row = 0; row < list.rowCount(); ++row)
            texts.append(list.item(row, 0)->text() + (list.GetCellCheck(row, 1) ? u"!"_s : QString()));
        return texts.join(u' ');
    };
    const auto clickHeader = [&list] { emit list.horizontalHeader()->sectionClicked(0); };
    clickHeader(); // not asked for
    QCOMPARE(order(), u"9 10! 2.9"_s);
    list.setSortedByHeader(true);
    clickHeader();
    QCOMPARE(order(), u"10! 9 2.9"_s);
    clickHeader();
    QCOMPARE(order(), u"2.9 9 10!"_s);
}

void ChoicesTest::headerChecksEveryRow()
{
    CCheckListCtrl list;
    list.SetHeadings(u"No.,60;Name,100;"_s);
    auto header = list.findChild<QCheckBox*>();
    header->click();
    QVERIFY(!header->isChecked()); // there is nothing to check
    for (int row = 0; row < 3; ++row)
        list.addRow({QString::number(row), u"name"_s});
    header->click();
    QCOMPARE(list.checkedRows(), std::vector<int>({0, 1, 2}));
    list.topLevelItem(1)->setCheckState(0, Qt::Unchecked);
    QVERIFY(!header->isChecked());
    list.topLevelItem(1)->setCheckState(0, Qt::Checked);
    QVERIFY(header->isChecked());
    header->click();
    QVERIFY(list.checkedRows().empty());
    header->click();
    while (list.topLevelItemCount())
        delete list.topLevelItem(0);
    QVERIFY(!header->isChecked());
}

void ChoicesTest::checkedEntriesAreNamed()
{
    CCheckComboBox box;
    box.setItems({u"a"_s, u"b"_s, u"c"_s}, true);
    box.show();
    QVERIFY(QTest::qWaitForWindowActive(&box));
    QSignalSpy changed(&box, &CCheckComboBox::checksChanged);
    // The list opens under the mouse, between press and release.
    QTest::mousePress(box.windowHandle(), Qt::LeftButton, {}, box.rect().center());
    QTRY_VERIFY(box.view()->isVisible());
    QTest::mouseRelease(box.view()->viewport(), Qt::LeftButton, {}, QPoint(20, 10));
    QCOMPARE(changed.count(), 0);

    click(*box.view(), 1, 0);
    QVERIFY(box.view()->isVisible()); // it stays open
    QCOMPARE(box.checkedItems(), std::vector<int>({0, 2}));
    QVERIFY(!box.areAllChecked());
    click(*box.view(), 2, 0);
    const QRect last = box.view()->visualRect(box.model()->index(2, 0));
    QTest::mouseDClick(box.view()->viewport(), Qt::LeftButton, {}, last.center()); // quickly, and back
    QTest::mouseRelease(box.view()->viewport(), Qt::LeftButton, {}, last.center());
    QCOMPARE(box.checkedItems(), std::vector<int>({0, 2}));
    QTest::keyClick(box.view(), Qt::Key_Space);
    QCOMPARE(changed.count(), 4);
    box.hidePopup();
}

void ChoicesTest::slowClicksOpenListsOnly()
{
    Theme::apply();
    QComboBox box;
    box.addItems({u"a"_s, u"b"_s, u"c"_s});
    box.setFixedWidth(200);
    box.show();
    QVERIFY(QTest::qWaitForWindowActive(&box));
    const QPoint place = box.rect().center();
    QTest::mousePress(box.windowHandle(), Qt::LeftButton, {}, place);
    QTRY_VERIFY(box.view()->isVisible());
    QTest::qWait(QApplication::doubleClickInterval() + 100);
    QMouseEvent beside(QEvent::MouseButtonRelease, {}, box.mapToGlobal(place), Qt::LeftButton, {}, {});
    QApplication::sendEvent(box.view()->window(), &beside);
    QVERIFY(box.view()->isVisible());
    // Where the screen ends, another entry lies below the mouse.
    QWidget* list = box.view()->viewport();
    box.view()->setCurrentIndex(box.model()->index(2, 0));
    QTest::mouseRelease(list, Qt::LeftButton, {}, list->mapFromGlobal(box.mapToGlobal(place)));
    QVERIFY(box.view()->isVisible());
    QCOMPARE(box.currentIndex(), 0);
    click(*box.view(), 1, 0);
    QCOMPARE(box.currentIndex(), 1);
}

void ChoicesTest::namesAreOfferedByTheirParts()
{
    CComboBoxExt box;
    box.addItems({u"Car 10"_s, u"Truck 10"_s, u"Car 20"_s, u"Truck 10"_s});
    box.show();
    QVERIFY(QTest::qWaitForWindowActive(&box));
    box.lineEdit()->setFocus();
    box.lineEdit()->selectAll();
    QTest::keyClicks(box.lineEdit(), u"uck"_s);
    QCOMPARE(box.chosen(), -1);
    auto popup = box.findChild<QCompleter*>()->popup();
    QTRY_VERIFY(popup->isVisible());
    QCOMPARE(popup->model()->rowCount(), 2);
    QCOMPARE(box.count(), 4);
    popup->setCurrentIndex(popup->model()->index(1, 0));
    QTest::keyClick(popup, Qt::Key_Return);
    QCOMPARE(box.chosen(), 3); // of two with the same name the one that was picked
    QCOMPARE(box.currentText(), u"Truck 10"_s);
}

QTEST_MAIN(ChoicesTest)
#include "tst_choices.moc"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTimer>

#include "program/controls/check_list.h"
#include "program/controls/cu_dialog.h"
#include "program/controls/desktop.h"
#include "program/controls/full_screen.h"
#include "program/controls/group_checks.h"
#include "program/controls/pinyin.h"
#include "program/controls/png_button.h"
#include "program/controls/sort_list.h"
#include "program/controls/statics.h"
#include "program/controls/unsaved_changes.h"
#include "program/controls/window_messages.h"
#include "support/base/seam.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class ControlsTest : public Test
{
    Q_OBJECT

private slots:
    void dialogsKeepEscAndEnterFromTheirControls();
    void hiddenPagesHearOfChanges();
    void messageBoxAnswers_data();
    void messageBoxAnswers();
    void changesAreKeptDroppedOrStay();
    void messageBoxGoesWithItsWindow();
    void buttonsShowTheirState();
    void buttonsTakeClicksOnTheirShape();
    void cellsHaveOneOrder_data();
    void cellsHaveOneOrder();
    void headerClicksSortAndNumberRows();
    void headingsComeFromOneText();
    void columnsStayWhenARowIsChosen();
    void pinyinInitials();
    void groupBoxesAreCounted();
    void paneReturnsFromFullScreen();
    void picturesKeepTheirProportions();
};

void ControlsTest::dialogsKeepEscAndEnterFromTheirControls()
{
    CCuDialog dialog;
    auto page = new CCuDialog(&dialog, CCuDialog::Place::Page);
    auto edit = new QLineEdit(page);
    auto list = new QComboBox(page);
    list->addItems({u"a"_s, u"b"_s});
    dialog.show();
    edit->setFocus();
    QSignalSpy entered(edit, &QLineEdit::returnPressed);
    for (const Qt::Key key : {Qt::Key_Escape, Qt::Key_Return, Qt::Key_Enter})
        QTest::keyClick(edit, key);
    QTest::keyClick(edit, Qt::Key_X);
    QVERIFY(dialog.isVisible() && page->isVisible());
    QCOMPARE(entered.count(), 0);
    QCOMPARE(edit->text(), u"x"_s);

    // An open list closes on Esc all the same.
    list->showPopup();
    QVERIFY(QApplication::activePopupWidget());
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Escape);
    QVERIFY(!QApplication::activePopupWidget());
}

void ControlsTest::hiddenPagesHearOfChanges()
{
    struct Page : CCuDialog
    {
        using CCuDialog::CCuDialog;
        void ReloadTexts() override { ++labelled; }
        void ResetContent() override { ++emptied; }
        int labelled = 0, emptied = 0;
    };
    Page outer(nullptr);
    Page inner(&outer, CCuDialog::Place::Page);
    sendToAllWindows(ReloadTextsMessage);
    sendToAllWindows(ReloadTextsMessage);
    sendToAllWindows(ResetContentMessage);
    QCOMPARE(outer.labelled, 2);
    QCOMPARE(inner.labelled, 2);
    QCOMPARE(inner.emptied, 1);
}

void ControlsTest::messageBoxAnswers_data()
{
    QTest::addColumn<MessageKind>("kind");
    QTest::addColumn<Qt::Key>("key");
    QTest::addColumn<bool>("answer");
    QTest::newRow("notice, Enter") << MessageKind::Notice << Qt::Key_Return << true;
    QTest::newRow("notice, Esc") << MessageKind::Notice << Qt::Key_Escape << false;
    QTest::newRow("question, Enter") << MessageKind::Question << Qt::Key_Return << true;
    QTest::newRow("question, Esc") << MessageKind::Question << Qt::Key_Escape << false;
}

void ControlsTest::messageBoxAnswers()
{
    QFETCH(MessageKind, kind);
    QFETCH(Qt::Key, key);
    provideDesktop();
    CCuDialog owner; // whose own rule for the keys must not hold for the box
    owner.show();
    QTimer::singleShot(0, [key] { QTest::keyClick(QApplication::activeModalWidget(), key); });
    QTEST(showMessage(u"Text"_s, u"Caption"_s, kind), "answer");
}

void ControlsTest::changesAreKeptDroppedOrStay()
{
    provideDesktop();
    QWidget owner;
    owner.show();
    const auto answer = [](const std::function<void(QWidget*)>& act) {
        QTimer::singleShot(0, [act] { act(QApplication::activeModalWidget()); });
        return askBeforeLeaving(u"Save them?"_s, u"Save"_s, u"Don't save"_s);
    };
    QCOMPARE(answer([](QWidget* box) { QTest::keyClick(box, Qt::Key_Return); }), Leaving::Keep);
    QCOMPARE(answer([](QWidget* box) { box->findChildren<QPushButton*>().last()->click(); }), Leaving::Drop);
    QCOMPARE(answer([](QWidget* box) { QTest::keyClick(box, Qt::Key_Escape); }), Leaving::Stay);
    QCOMPARE(answer([](QWidget* box) { box->close(); }), Leaving::Stay);
}

void ControlsTest::messageBoxGoesWithItsWindow()
{
    provideDesktop();
    auto owner = new QWidget;
    owner->show();
    QVERIFY(QTest::qWaitForWindowActive(owner));
    QTimer::singleShot(0, [owner] { delete owner; });
    QVERIFY(!showMessage(u"Text"_s, u"Caption"_s, MessageKind::Question));
}

/// A strip of 10 x 10 states in red, green, blue and white; the left half of the normal state is transparent.
static QString makeStrip(const QTemporaryDir& folder)
{
    QImage strip(40, 10, QImage::Format_ARGB32);
    strip.fill(Qt::transparent);
    QPainter painter(&strip);
    painter.fillRect(5, 0, 5, 10, Qt::red);
    painter.fillRect(10, 0, 10, 10, Qt::green);
    painter.fillRect(20, 0, 10, 10, Qt::blue);
    painter.fillRect(30, 0, 10, 10, Qt::white);
    const QString path = folder.filePath(u"strip.png"_s);
    strip.save(path);
    return path;
}

void ControlsTest::buttonsShowTheirState()
{
    const QTemporaryDir folder;
    CPngButton button;
    button.SetPngImage(makeStrip(folder));
    button.show();
    QCOMPARE(button.size(), QSize(10, 10));
    const auto shown = [&] { return button.grab().toImage().pixelColor(8, 5); };
    const auto hover = [&](QPointF position) {
        QHoverEvent event(QEvent::HoverMove, position, position, {0, 0});
        QCoreApplication::sendEvent(&button, &event);
    };
    QCOMPARE(shown(), QColor(Qt::red));
    hover({8, 5});
    QCOMPARE(shown(), QColor(Qt::green));
    button.SetSelected(true);
    QCOMPARE(shown(), QColor(Qt::blue));
    button.SetSelected(false);
    hover({2, 5}); // off the shape, still over the widget
    QCOMPARE(shown(), QColor(Qt::red));
    button.setEnabled(false);
    hover({8, 5});
    QCOMPARE(shown(), QColor(Qt::white));
}

void ControlsTest::buttonsTakeClicksOnTheirShape()
{
    const QTemporaryDir folder;
    CPngButton button;
    button.SetPngImage(makeStrip(folder));
    button.show();
    QSignalSpy clicked(&button, &CPngButton::clicked);
    QTest::mouseClick(&button, Qt::LeftButton, {}, {2, 5});
    QCOMPARE(clicked.count(), 0);
    QTest::mouseClick(&button, Qt::LeftButton, {}, {8, 5});
    QCOMPARE(clicked.count(), 1);
    QTest::mouseDClick(&button, Qt::LeftButton, {}, {8, 5}); // the second press of a double click
    QTest::mouseRelease(&button, Qt::LeftButton, {}, {8, 5});
    QCOMPARE(clicked.count(), 2);
}

void ControlsTest::cellsHaveOneOrder_data()
{
    QTest::addColumn<QStringList>("ascending");
    QTest::newRow("numbers") << QStringList{u""_s, u"9.5"_s, u"10"_s, u"100"_s};
    QTest::newRow("signs make texts") << QStringList{u"1"_s, u"-3"_s};
    QTest::newRow("dates") << QStringList{u"31-12-2011"_s, u"03-04-2012"_s, u"02-05-2012"_s};
    QTest::newRow("addresses") << QStringList{u"9.255.0.1"_s, u"10.0.0.2"_s, u"10.0.0.10"_s};
    QTest::newRow("readings") << QStringList{u"北京"_s, u"丁"_s, u"dz"_s, u"上海"_s, u"一"_s};
    // No kind is equal to two others that differ: each has its place.
    QTest::newRow("mixed") << QStringList{u"2"_s,          u"10"_s,         u"10.0.0.2"_s,
                                          u"01-01-2012"_s, u"2012-01-01"_s, u"京A"_s};
}

void ControlsTest::cellsHaveOneOrder()
{
    QFETCH(QStringList, ascending);
    CSortListCtrl list;
    list.SetHeadings(u"No.,40;Text,90"_s);
    QStringList shuffled = ascending;
    do { // every order to start from gives the same one
        list.clear();
        for (const QString& text : shuffled)
            list.InsertItem(0, {QString(), text});
        for (const bool up : {true, false}) {
            list.SortColumn(1, up);
            for (int row = 0; row < ascending.size(); ++row)
                QCOMPARE(list.topLevelItem(row)->text(1), ascending[up ? row : ascending.size() - 1 - row]);
        }
    } while (std::next_permutation(shuffled.begin(), shuffled.end()));
}

void ControlsTest::headerClicksSortAndNumberRows()
{
    CSortListCtrl list;
    list.SetHeadings(u"No.,40;A,90;B,90;"_s);
    list.resize(400, 200);
    list.show();
    QSignalSpy sorted(&list, &CSortListCtrl::sorted);
    const auto click = [&](int column) {
        const QPoint middle(list.header()->sectionViewportPosition(column) + 20, 10);
        QTest::mouseClick(list.header()->viewport(), Qt::LeftButton, {}, middle);
    };
    click(1);
    QCOMPARE(sorted.count(), 0); // nothing to sort
    for (const QString& text : {u"2"_s, u"3"_s, u"1"_s})
        list.InsertItem(0, {u"x"_s, text, text});
    const auto rows = [&] {
        QString texts;
        for (int row = 0; row < list.topLevelItemCount(); ++row)
            texts += list.topLevelItem(row)->text(0) + list.topLevelItem(row)->text(2) + u' ';
        return texts;
    };
    click(1);
    QCOMPARE(rows(), u"11 22 33 "_s);
    click(1);
    QCOMPARE(rows(), u"13 22 31 "_s);
    click(2);
    QCOMPARE(rows(), u"11 22 33 "_s);
    click(0);
    QCOMPARE(sorted.count(), 3);
}

void ControlsTest::headingsComeFromOneText()
{
    CSortListCtrl list;
    QVERIFY(list.SetHeadings(u"Speed, km/h,80;地址,200"_s));
    QCOMPARE(list.headerItem()->text(0), u"Speed, km/h"_s);
    QCOMPARE(list.columnWidth(0), 80);
    QCOMPARE(list.columnCount(), 2);
    QVERIFY(!list.SetHeadings(u"A,80;B;C,80;"_s));
    QCOMPARE(list.columnCount(), 1);
}

void ControlsTest::columnsStayWhenARowIsChosen()
{
    const QString wide = u"No.,40;Plate,100;Address,300;Time,150;"_s;
    CSortListCtrl sorted;
    sorted.SetHeadings(wide);
    sorted.InsertItem(0, {u"1"_s});
    CCheckListCtrl checked;
    checked.SetHeadings(wide);
    checked.addRow({u"1"_s});
    for (QTreeWidget* list : std::initializer_list<QTreeWidget*>{&sorted, &checked}) {
        list->resize(300, 200);
        list->show();
        QVERIFY(list->horizontalScrollBar()->maximum() > 0);
        list->setCurrentItem(list->topLevelItem(0), 3); // as a click does
        QCOMPARE(list->horizontalScrollBar()->value(), 0);
    }
}

void ControlsTest::pinyinInitials()
{
    QCOMPARE(GetPinyinInitials(u"一丁丂七丄丅丆万丈三"_s), u"ydkqsxnwzs"_s);
    QCOMPARE(GetPinyinInitials(u"京A·12345 驾驶室（货厢）龥"_s), u"jA·12345 jss（hx）y"_s);
}

void ControlsTest::groupBoxesAreCounted()
{
    QGroupBox group;
    QList<QCheckBox*> boxes;
    for (int i = 0; i < 5; ++i)
        boxes.append(new QCheckBox(&group));
    boxes[0]->setChecked(true);
    boxes[2]->setChecked(true);
    QCOMPARE(GetGroupChecks(&group), (std::vector{1, 3}));
    QCOMPARE(CheckGroupButtons(&group, true, 1), 5);
    QCOMPARE(GetGroupChecks(&group), (std::vector{1, 2, 3, 4, 5}));

    QCOMPARE(CheckGroupButtons(&group, false, 0), 5);
    QCOMPARE(ShowGroupChecks(&group, 2, 3, 3), 5);
    QVERIFY(boxes[0]->isHidden() && !boxes[1]->isHidden() && !boxes[2]->isHidden() && boxes[3]->isHidden());
    QVERIFY(boxes[1]->isEnabled() && !boxes[2]->isEnabled() && boxes[2]->isChecked());
}

void ControlsTest::paneReturnsFromFullScreen()
{
    QWidget window;
    auto layout = new QHBoxLayout(&window);
    auto pane = new QWidget;
    layout->addWidget(new QWidget);
    layout->addWidget(pane);
    window.resize(300, 200);
    window.show();
    const QRect place = pane->geometry();
    CFullScreenHelper screen(pane);
    screen.Enter();
    screen.Enter();
    QVERIFY(screen.IsFullScreen());
    QVERIFY(pane->isFullScreen());
    screen.Leave();
    QVERIFY(!screen.IsFullScreen() && pane->isVisible());
    QTRY_COMPARE(pane->geometry(), place);
}

void ControlsTest::picturesKeepTheirProportions()
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"red.png"_s);
    QImage red(40, 20, QImage::Format_RGB32);
    red.fill(Qt::red);
    red.save(path);
    CShowStaic area;
    QVERIFY(!area.SetImage(folder.filePath(u"none.png"_s), true));
    const auto redRect = [&](QSize size, bool fit) {
        area.resize(size);
        area.SetImage(path, fit, Qt::black);
        const QImage shown = area.grab().toImage().createMaskFromColor(qRgb(255, 0, 0), Qt::MaskOutColor);
        return QRegion(QBitmap::fromImage(shown)).boundingRect();
    };
    QCOMPARE(redRect({100, 100}, true), QRect(30, 40, 40, 20)); // not enlarged
    QCOMPARE(redRect({20, 100}, true), QRect(0, 45, 20, 10));
    QCOMPARE(redRect({100, 100}, false), QRect(0, 0, 100, 100));
}

QTEST_MAIN(ControlsTest)
#include "tst_controls.moc"

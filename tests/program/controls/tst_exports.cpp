// Where lists are saved: the file dialog, and workbooks.

#include <QAbstractItemView>
#include <QDir>
#include <QLineEdit>
#include <QStandardItemModel>
#include <QTemporaryDir>
#include <QTimer>

#include "program/controls/file_dialog.h"
#include "program/controls/list_copy.h"
#include "program/controls/texts.h"
#include "support/base/files.h"
#include "tests/testing/full_disk.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class ExportsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { QVERIFY(setLanguageFile(Folders::data() + "/Language/ENG/ENG.xml"_L1)); }
    void longListsGoOnOnFurtherSheets();
    void missingRowsAreNoSuccess();
    void listsAreCopiedBitByBit();
    void fileDialogDeletesNothing();
};

void ExportsTest::longListsGoOnOnFurtherSheets()
{
    constexpr size_t most = 1'048'576; // rows of a sheet, with its headings
    const Sheet sheet{u"a"_s, {u"a"_s}, std::vector<QStringList>(most + 10, QStringList(u"1"_s))};
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.xlsx"_s);
    QString error;
    QVERIFY2(WriteWorkbook(path, sheet, &error), qPrintable(error));
    QVERIFY(readFile(path)->contains("xl/worksheets/sheet2.xml"));
}

void ExportsTest::missingRowsAreNoSuccess()
{
    Sheet sheet{u"a"_s, {u"No."_s}, {}};
    for (int row = 0; row < 50'000; ++row)
        sheet.rows.push_back({QString::number(row)});
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.xlsx"_s);
    QVERIFY(writeFile(path, "older"));

    QString error;
    {
        const FullDisk full(1 << 20);
        QVERIFY(!WriteWorkbook(path, sheet, &error));
    }
    QVERIFY(!error.isEmpty());
    QCOMPARE(readFile(path), QByteArray("older"));
    QVERIFY(WriteWorkbook(path, sheet));
}

void ExportsTest::listsAreCopiedBitByBit()
{
    struct Slow : QStandardItemModel
    {
        using QStandardItemModel::QStandardItemModel;
        QVariant data(const QModelIndex& index, int role) const override
        {
            ++asked;
            QTest::qSleep(1);
            return QStandardItemModel::data(index, role);
        }
        mutable int asked = 0;
    };
    constexpr int rows = 400;
    Slow list(rows, 1);
    for (int row = 0; row < rows; ++row)
        list.setItem(row, new QStandardItem(QString::number(row)));
    const auto copy = new ListCopy(&list);
    list.asked = 0;
    QTRY_VERIFY(list.asked > 0);
    QVERIFY(list.asked < rows / 2);

    // What is missing is taken before the list changes.
    list.insertRow(rows, new QStandardItem(u"new"_s));
    QVERIFY(list.asked < rows / 2);
    list.removeRows(0, rows);
    std::optional<Sheet> sheet;
    copy->whenDone([&](Sheet done) { sheet = std::move(done); });
    QTRY_VERIFY(sheet);
    QCOMPARE(sheet->rows.size(), size_t(rows));
    QCOMPARE(sheet->rows.back(), QStringList(QString::number(rows - 1)));
}

void ExportsTest::fileDialogDeletesNothing()
{
    const QTemporaryDir folder;
    const QDir inside(folder.path());
    QVERIFY(inside.mkpath(u"important/more"_s));
    CFileDialogExtend dialog;
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDirectory(folder.path());
    dialog.show();
    QVERIFY(QTest::qWaitForWindowActive(&dialog));

    QTimer closer; // of whatever asks
    connect(&closer, &QTimer::timeout, [] {
        if (QWidget* question = QApplication::activeModalWidget())
            QTest::keyClick(question, Qt::Key_Y, Qt::AltModifier);
    });
    closer.start(50);
    for (const QString& name : {u"listView"_s, u"treeView"_s}) {
        dialog.setViewMode(name == "listView"_L1 ? QFileDialog::List : QFileDialog::Detail);
        auto view = dialog.findChild<QAbstractItemView*>(name);
        QTRY_COMPARE(view->model()->rowCount(view->rootIndex()), 1);
        QCOMPARE(view->dragDropMode(), QAbstractItemView::NoDragDrop); // which moves files
        view->setCurrentIndex(view->model()->index(0, 0, view->rootIndex()));
        view->setFocus();
        QTest::keyClick(view, Qt::Key_Delete);
        QTest::keyClick(view, Qt::Key_F2);
        QVERIFY(!view->isPersistentEditorOpen(view->currentIndex()));
        QTest::qWait(100);
        QVERIFY(inside.exists(u"important/more"_s));
    }

    auto button = dialog.findChild<QWidget*>(u"newFolderButton"_s);
    QTest::mouseClick(button, Qt::LeftButton);
    QTRY_COMPARE(inside.entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(), 2);
    QVERIFY(qobject_cast<QLineEdit*>(QApplication::focusWidget())); // its name
}

QTEST_MAIN(ExportsTest)
#include "tst_exports.moc"

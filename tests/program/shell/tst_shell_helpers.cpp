#include <csignal>
#include <sys/wait.h>
#include <zlib.h>

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QTimer>

#include "program/controls/sort_list.h"
#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "program/shell/crash_record.h"
#include "program/shell/program_version.h"
#include "program/state/helpers.h"
#include "program/views/split_layout.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {
/// A document out of a workbook, which is a ZIP file.
QString unzipped(const QByteArray& workbook, const QByteArray& name)
{
    const qsizetype data = workbook.indexOf(name) + name.size();
    QByteArray document(1 << 20, 0);
    z_stream stream{};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(workbook.constData() + data));
    stream.avail_in = uInt(workbook.size() - data);
    stream.next_out = reinterpret_cast<Bytef*>(document.data());
    stream.avail_out = uInt(document.size());
    inflateInit2(&stream, -MAX_WBITS);
    inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    return QString::fromUtf8(document.first(qsizetype(stream.total_out)));
}
} // namespace

class ShellHelpersTest : public Test
{
    Q_OBJECT

private slots:
    void splitLayouts();
    void errorTexts();
    void smallHelpers();
    void exportsAList();
    void crashRecord();
};

void ShellHelpersTest::splitLayouts()
{
    // Every layout fills the area without gaps or overlaps, also when the sizes don't divide.
    const QRect area(7, 5, 403, 301);
    for (const auto& [windows, variant] : {std::pair(1, 0),
                                           {4, 0},
                                           {6, 0},
                                           {8, 0},
                                           {9, 0},
                                           {10, 0},
                                           {10, 1},
                                           {13, 0},
                                           {13, 1},
                                           {14, 0},
                                           {16, 0},
                                           {25, 0}}) {
        const std::vector<QRect> places = CalcSplitLayout(area, windows, {}, variant);
        QCOMPARE(places.size(), size_t(windows));
        QRegion filled;
        int pixels = 0;
        for (const QRect& place : places) {
            filled += place;
            pixels += place.width() * place.height();
        }
        QCOMPARE(filled, QRegion(area));
        QCOMPARE(pixels, area.width() * area.height());
    }

    const auto ten = CalcSplitLayout({0, 0, 400, 300}, 10, {}, 1);
    QCOMPARE(ten[1], QRect(200, 0, 200, 150));
    QCOMPARE(ten[2], QRect(0, 150, 100, 75));
    const auto thirteen = CalcSplitLayout({0, 0, 500, 500}, 13, {1, 2, 3, 4});
    QCOMPARE(thirteen[4], QRect(1, 202, 196, 194)); // the third large window, after two single cells
    QVERIFY(CalcSplitLayout(area, 5).empty());
}

void ShellHelpersTest::errorTexts()
{
    const QString language = Folders::data() + "/Language/ENG"_L1;
    QVERIFY(setLanguageFile(language + "/ENG.xml"_L1));
    QCOMPARE(GetErrorText(0x80000008, language + "/LoginReport.xml"_L1),
             u"Wrong password. Enter it again."_s);
    QCOMPARE(GetErrorText(6, language + "/LoginReport.xml"_L1).left(10), u"The server"_s);
    QCOMPARE(GetErrorText(0xabc, language + "/LoginReport.xml"_L1), u"Status 0xabc"_s);
    QCOMPARE(GetErrorText(0xabc, u"/nowhere"_s), u"Status 0xabc"_s);
}

void ShellHelpersTest::smallHelpers()
{
    QCOMPARE(GetQueryValue(u"A=1&ID=7"_s, u"ID"_s), u"7"_s);
    QCOMPARE(GetQueryValue(u"PUID=3&ID=7=8&B=2"_s, u"ID"_s), u"7=8"_s);
    QCOMPARE(GetQueryValue(u"ID=&B"_s, u"ID"_s), QString());
    QVERIFY(!GetQueryValue(u"PUID=3&B"_s, u"B"_s) && !GetQueryValue(u"=3"_s, {}));

    QCOMPARE(GetDistanceKm(22.5, 114, 22.5, 114), 0.0);
    QCOMPARE(GetDistanceKm(0, 0, 0, 180), 20037.5083); // half way round
    QCOMPARE(GetDistanceKm(-10, 20, -9, 20), 111.3195);

    QCOMPARE(Base64Decode("aGV\r\n sbG8="), "hello");
    QCOMPARE(Base64Decode(""), "");
    for (const char* bad : {"aGVsbG8", "aGVsb===", "=GVs", "aG=sbG8=", "===="})
        QVERIFY2(!Base64Decode(bad), bad);

    QVERIFY(IsNewerVersion(u"1.10.0"_s, u"1.9.0"_s) && IsNewerVersion(u"1.3.4"_s, u"1.3.3"_s));
    QVERIFY(!IsNewerVersion(u"1.9.0"_s, u"1.10.0"_s) && !IsNewerVersion(u"1.9.0"_s, u"1.9.0"_s));
    QVERIFY(!IsNewerVersion(u"1.9.0.0"_s, u"1.9.0"_s));
    QVERIFY(!IsNewerVersion({}, u"1.9.0"_s) && !IsNewerVersion(u"none"_s, u"1.9.0"_s));
    QVERIFY(IsNewerVersion(u"99.0"_s, GetFileVersionText()));
    QVERIFY(QDateTime::fromString(GetBuildTime(), u"yyyy-MM-dd hh:mm:ss"_s).isValid());
}

void ShellHelpersTest::exportsAList()
{
    const Home home;
    QStringList messages;
    const auto before = showMessage.provide([&](const QString& text, const QString&, MessageKind) {
        messages.append(text);
        return true;
    });
    const QString folder = Folders::media() + "/ExportExcel"_L1;
    const auto saveAs = [&](const QString& file) {
        QTimer::singleShot(0, [file] {
            auto dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            QVERIFY(dialog);
            if (!file.isEmpty())
                dialog->selectFile(file);
            QMetaObject::invokeMethod(dialog, "accept");
        });
    };

    CSortListCtrl list;
    list.SetHeadings(u"No.,40;Name & 名称,100;"_s);
    ExportListToExcel(list, folder, u"empty"_s, u"Sheet"_s); // asks nothing
    list.InsertItem(0, {u"007"_s, u"O'Brien <京A> "_s});
    list.InsertItem(1, {u"=1+1"_s});

    saveAs({});
    ExportListToExcel(list, folder, u"GPS_2026"_s, u"GPS [a/b] list"_s);
    QTRY_COMPARE(messages.size(), 1);
    const QString path = folder + "/GPS_2026.xlsx"_L1;
    QVERIFY2(messages[0].contains(path), qPrintable(messages[0]));

    const QByteArray workbook = readFile(path).value_or("");
    QVERIFY(unzipped(workbook, "xl/workbook.xml").contains("name=\"GPSablist\""_L1));
    const QString cells = unzipped(workbook, "xl/worksheets/sheet1.xml");
    for (const auto text : {u"Name &amp; 名称", u"007", u"O'Brien &lt;京A&gt; ", u"=1+1"})
        QVERIFY2(cells.contains(text), qPrintable(cells));
    QVERIFY(!cells.contains("<f>"_L1));

    saveAs({}); // once more
    const QString thirtyLetters(30, u'x');
    ExportListToExcel(list, folder, u"GPS_2026"_s, thirtyLetters + u"🚌"_s); // too long by half a character
    QTRY_COMPARE(messages.size(), 3);
    QVERIFY(unzipped(*readFile(path), "xl/workbook.xml").contains("name=\"%1\""_L1.arg(thirtyLetters)));
    QCOMPARE(messages[1], fillText(LoadText(1415), {u"GPS_2026.xlsx"_s}));
    messages.removeLast();
    messages.removeLast();

    // A file that cannot be written is no success.
    saveAs(u"/proc/none.xlsx"_s);
    ExportListToExcel(list, folder, u"x"_s, u"Sheet"_s);
    QTRY_COMPARE(messages.size(), 2);
    QVERIFY2(messages[1].startsWith(LoadText(1230)), qPrintable(messages[1]));
    showMessage.provide(before);
}

void ShellHelpersTest::crashRecord()
{
    const Home home;
    for (const int signal : {SIGSEGV, SIGABRT}) {
        const pid_t child = fork();
        if (child == 0) {
            InstallCrashRecord();
            raise(signal);
            _exit(0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        QVERIFY(WIFSIGNALED(status));
        QCOMPARE(WTERMSIG(status), signal);
        const QDir logs(Folders::logs());
        const QStringList records = logs.entryList({u"tst_shell_helpers_*.dmp"_s});
        QCOMPARE(records.size(), 1);
        const QByteArray record = readFile(logs.filePath(records[0])).value_or("");
        QVERIFY2(record.contains("signal " + QByteArray::number(signal)), record);
        QVERIFY2(record.contains("tst_shell_helpers("), record);
        QFile::remove(logs.filePath(records[0]));
    }
}

QTEST_MAIN(ShellHelpersTest)
#include "tst_shell_helpers.moc"

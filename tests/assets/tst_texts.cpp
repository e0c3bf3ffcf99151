#include <QProcess>
#include <QTemporaryDir>

#include "langstrings/language.h"
#include "support/base/files.h"
#include "support/base/xml.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class TextsTest : public Test
{
    Q_OBJECT

private slots:
    void refusesFaultyTables_data();
    void refusesFaultyTables();
    void readerChangesNothing_data();
    void readerChangesNothing();
};

void TextsTest::refusesFaultyTables_data()
{
    QTest::addColumn<QByteArray>("table");
    QTest::addColumn<int>("faultyLine");

    QTest::newRow("good") << QByteArray("# note\n\n0\t%s：%d\t%s: %d\n1\n2\t序号,50;\tNo.,60;\n") << 0;
    QTest::newRow("placeholders in another order") << QByteArray("0\t%s：%d\t%d: %s\n") << 1;
    QTest::newRow("another precision") << QByteArray("0\t%.2f\t%.1f\n") << 1;
    QTest::newRow("a column too few") << QByteArray("0\t序号,50;名称,90;\tNo.,50;\n") << 1;
    QTest::newRow("one language only") << QByteArray("0\ta\ta\n1\t名称\n") << 2;
    QTest::newRow("blank at the end") << QByteArray("0\t版本\tVersion \n") << 1;
    QTest::newRow("two blanks") << QByteArray("0\t版本\tThe  version\n") << 1;
    QTest::newRow("a number twice") << QByteArray("0\ta\ta\n2\tb\tb\n2\tc\tc\n") << 3;
    QTest::newRow("no number") << QByteArray("0\ta\ta\n1x\tb\tb\n") << 2;
    QTest::newRow("a code twice") << QByteArray("0x80000001\ta\ta\n0x80000001\tb\tb\n") << 2;
}

void TextsTest::refusesFaultyTables()
{
    QFETCH(QByteArray, table);
    QFETCH(int, faultyLine);
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"table.tsv"_s);
    const QString chinese = folder.filePath(u"chinese.xml"_s);
    QVERIFY(writeFile(path, table));

    QProcess tool;
    tool.start(Folders::data() + u"/../../bin/make_texts"_s,
               {path, chinese, folder.filePath(u"english.xml"_s)});
    QVERIFY(tool.waitForFinished());
    const QString errors = QString::fromUtf8(tool.readAllStandardError());
    QCOMPARE(tool.exitCode(), faultyLine ? 1 : 0);
    QCOMPARE(readFile(chinese).has_value(), !faultyLine);
    QVERIFY2(!faultyLine || errors.startsWith(u"%1:%2:"_s.arg(path).arg(faultyLine)), qPrintable(errors));
}

void TextsTest::readerChangesNothing_data()
{
    QTest::addColumn<QString>("file");
    for (const char* file : {"CHS/CHS.xml", "CHS/VelmoraChs.xml", "ENG/ENG.xml", "ENG/VelmoraEng.xml"})
        QTest::newRow(file) << QString::fromLatin1(file);
}

void TextsTest::readerChangesNothing()
{
    QFETCH(QString, file);
    const QString path = Folders::data() + u"/Language/"_s + file;
    const auto written = parseXml(readFile(path).value_or(QByteArray()));
    QVERIFY(written && written->children.size() > 100);
    const int language = InitLanguageLibW(path);
    for (size_t i = 0; i < written->children.size(); ++i) {
        QCOMPARE(written->children[i].attribute(u"id"), QString::number(i)); // the reader counts
        QCOMPARE(LoadStringFromXmlW(language, quint32(i)), written->children[i].text);
    }
    ReleaseLanguageLib(language);
}

QTEST_GUILESS_MAIN(TextsTest)
#include "tst_texts.moc"

#include <semaphore>
#include <thread>

#include <QTemporaryDir>

#include "langstrings/language.h"
#include "support/base/files.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class LanguageTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { QVERIFY(folder.isValid()); }
    void numbersTexts_data();
    void numbersTexts();
    void refusesUnreadableFiles_data();
    void refusesUnreadableFiles();
    void keepsLanguagesApart();
    void textsOutliveTheirLanguage();

private:
    int load(const QByteArray& document)
    {
        const QString path = folder.filePath(u"语言 é.xml"_s);
        return writeFile(path, document) ? InitLanguageLibW(path) : -1;
    }

    QTemporaryDir folder;
};

void LanguageTest::numbersTexts_data()
{
    QTest::addColumn<QByteArray>("document");
    QTest::addColumn<QStringList>("texts");

    QTest::newRow("in document order, whatever the ids say")
        << QByteArray("<StringTable><string id='7'>a</string><string id='7'>b</string></StringTable>")
        << QStringList{u"a"_s, u"b"_s};
    QTest::newRow("nested texts follow the one around them")
        << QByteArray("<StringTable><group><string id=''>a<string id=''>b</string></string></group>"
                      "<string id=''>c</string></StringTable>")
        << QStringList{u"a"_s, u"b"_s, u"c"_s};
    QTest::newRow("other names and elements without an id do not count")
        << QByteArray("<StringTable><String id=''>x</String><string ID=''>x</string><string>x"
                      "<string id=''>a</string></string></StringTable>")
        << QStringList{u"a"_s};
    QTest::newRow("elements without text keep their number")
        << QByteArray("<StringTable><string id=''/><string id=''> </string><string id=''><!--x-->x</string>"
                      "<string id=''><b>x</b></string><string id=''>a</string></StringTable>")
        << QStringList{u""_s, u""_s, u""_s, u""_s, u"a"_s};
    QTest::newRow("entities are read and blanks condensed")
        << QByteArray("\xEF\xBB\xBF<?xml version='1.0' encoding='UTF-8'?><StringTable><string id=''>\n 车辆 "
                      "&lt;%s&gt;"
                      "  \t😀 </string><string id=''><![CDATA[a&b]]></string></StringTable>")
        << QStringList{u"车辆 <%s> 😀"_s, u"a&b"_s};
    QTest::newRow("another root") << QByteArray("<Strings><string id=''>a</string></Strings>")
                                  << QStringList{};
    QTest::newRow("no element at all")
        << QByteArray("<?xml version='1.0'?><!-- nothing -->") << QStringList{};
}

void LanguageTest::numbersTexts()
{
    QFETCH(QByteArray, document);
    QFETCH(QStringList, texts);
    const int language = load(document);
    QVERIFY(language > 0);
    QStringList found;
    for (int i = 0; i < texts.size(); ++i)
        found.append(LoadStringFromXmlW(language, i));
    QCOMPARE(found, texts);
    for (const quint32 beyond : {quint32(texts.size()), ~quint32(0)}) {
        const QString text = LoadStringFromXmlW(language, beyond);
        QVERIFY(text.isEmpty() && !text.isNull());
    }
    ReleaseLanguageLib(language);
}

void LanguageTest::refusesUnreadableFiles_data()
{
    QTest::addColumn<QByteArray>("document");
    QTest::newRow("empty") << QByteArray();
    QTest::newRow("cut") << QByteArray("<StringTable><string id=''>a</str");
    QTest::newRow("an attribute twice")
        << QByteArray("<StringTable><string id='1' id='2'>a</string></StringTable>");
}

void LanguageTest::refusesUnreadableFiles()
{
    QFETCH(QByteArray, document);
    QCOMPARE(load(document), 0);
    QCOMPARE(InitLanguageLibW(folder.filePath(u"missing.xml"_s)), 0);
    QCOMPARE(InitLanguageLibW(folder.path()), 0);
}

void LanguageTest::keepsLanguagesApart()
{
    const QByteArray document("<StringTable><string id=''>a</string></StringTable>");
    const int first = load(document);
    const int second = load(document);
    QVERIFY(first != second);
    ReleaseLanguageLib(first);
    ReleaseLanguageLib(first);
    ReleaseLanguageLib(0);
    QVERIFY(LoadStringFromXmlW(first, 0).isNull());
    QVERIFY(LoadStringFromXmlW(0, 0).isNull());
    QCOMPARE(LoadStringFromXmlW(second, 0), u"a"_s);
    QVERIFY(load(document) > second);
}

void LanguageTest::textsOutliveTheirLanguage()
{
    const QString text = u"a long enough text"_s;
    const int language = load("<StringTable><string id=''>a long enough text</string></StringTable>");
    std::binary_semaphore reading(0);
    QStringList wrong;
    std::thread reader([&] {
        QString kept = LoadStringFromXmlW(language, 0);
        reading.release();
        for (QString next = kept; !next.isNull(); next = LoadStringFromXmlW(language, 0))
            kept = next;
        if (kept != text)
            wrong.append(kept);
    });
    reading.acquire();
    ReleaseLanguageLib(language);
    reader.join();
    QCOMPARE(wrong, QStringList());
}

QTEST_GUILESS_MAIN(LanguageTest)
#include "tst_language.moc"

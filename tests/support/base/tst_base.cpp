#include <QTemporaryDir>

#include "support/base/background.h"
#include "support/base/bytes.h"
#include "support/base/files.h"
#include "support/base/parallel.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "support/base/worker_queue.h"
#include "support/base/xml.h"
#include "tests/testing/full_disk.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// The text as UTF-16.
QByteArray bytesOf(const QString& text)
{
    return {reinterpret_cast<const char*>(text.utf16()), text.size() * 2};
}
} // namespace

class BaseTest : public Test
{
    Q_OBJECT

private slots:
    void chineseTextKeepsWholeCharacters();
    void placeholdersAreFilledOnlyWhereTheyFit_data();
    void placeholdersAreFilledOnlyWhereTheyFit();
    void outsideNamesCannotLeaveTheirFolder();
    void platformTimesAreEightHoursAhead();
    void readerStopsAtTheEnd();
    void xmlKeepsOrderAndRefusesTricks();
    void xmlRefusesWhatHoldsUpTheReader();
    void messagesAreWrittenWithoutBlanks();
    void failedWritesLeaveTheOldFile();
    void answersArriveOnlyWhileWanted();
    void queueIsDrainedInOrder();
    void workIsSharedAndDone();
};

void BaseTest::chineseTextKeepsWholeCharacters()
{
    const QString text = u"车辆A1"_s;
    QCOMPARE(fromGbk(toGbk(text)), text);
    QCOMPARE(fromGbk(toGbk(text, 3)), u"车"_s);
    QCOMPARE(toGbk(u"a\U0001F600b"_s), QByteArray("a??b"));
    QCOMPARE(toGbk(u"12\u00A0km"_s), QByteArray("12 km"));
    QCOMPARE(fromGbk("ok\xFF\xFF"), u"ok\uFFFD\uFFFD"_s);
}

void BaseTest::placeholdersAreFilledOnlyWhereTheyFit_data()
{
    QTest::addColumn<QString>("format");
    QTest::addColumn<QString>("filled"); // with the values "abc", -7, 2.5
    QTest::newRow("plain") << "%s: %d of %.2f %%"
                           << "abc: -7 of 2.50 %";
    QTest::newRow("widths") << "[%5s][%04d][%-6.1f]"
                            << "[  abc][-007][2.5   ]";
    QTest::newRow("too many") << "%s %d %f %s"
                              << "abc -7 2.500000 %s";
    QTest::newRow("wrong kind") << "%d %s"
                                << "%d -7";
    QTest::newRow("dangerous") << "%n %*d %s"
                               << "%n %*d abc";
    QTest::newRow("none") << "50%"
                          << "50%";
}

void BaseTest::placeholdersAreFilledOnlyWhereTheyFit()
{
    QFETCH(QString, format);
    QTEST(fillText(format, {u"abc"_s, -7, 2.5}), "filled");
}

void BaseTest::outsideNamesCannotLeaveTheirFolder()
{
    QCOMPARE(safeFileName(u"../a\\b:c\n"_s), u"_._a_b_c"_s);
    QCOMPARE(safeFileName(u".."_s), u"_."_s);
    QCOMPARE(safeFileName(QString()), u"_"_s);
    QCOMPARE(safeFileName(u"粤B12345"_s), u"粤B12345"_s);
}

void BaseTest::platformTimesAreEightHoursAhead()
{
    const QDateTime moment = PlatformTime::parse(u"2026-03-01 07:30:00"_s);
    QCOMPARE(moment.toUTC(), QDateTime(QDate(2026, 2, 28), QTime(23, 30), Qt::UTC));
    QCOMPARE(PlatformTime::format(moment.toUTC()), u"2026-03-01 07:30:00"_s);
    QCOMPARE(PlatformTime::fromMicroseconds(PlatformTime::toMicroseconds(moment)), moment);
    QVERIFY(!PlatformTime::parse(u"2026-13-01 07:30:00"_s).isValid());
}

void BaseTest::readerStopsAtTheEnd()
{
    ByteWriter writer;
    writer.write(quint16(3));
    writer.text("plate", 4);
    ByteReader reader(writer.bytes());
    QCOMPARE(reader.read<quint16>(), 3);
    QCOMPARE(reader.text(4), QByteArrayView("pla"));
    QVERIFY(reader.ok() && reader.atEnd());
    QCOMPARE(reader.read<quint8>(), 0);
    QVERIFY(!reader.ok());
}

void BaseTest::xmlKeepsOrderAndRefusesTricks()
{
    const auto root = parseXml("<a><b k='1'>x</b><c> <b>y &amp; z</b> </c></a>");
    QVERIFY(root);
    QCOMPARE(root->find(u"b")->text, u"x"_s);
    QCOMPARE(root->child(u"c")->childText(u"b"), u"y & z"_s);
    QCOMPARE(parseXml(writeXml(*root))->child(u"b")->attribute(u"k"), u"1"_s);

    const QString vehicles = u"车辆"_s.repeated(500); // more than the parser looks at first
    const QByteArray chinese = "<?xml version=\"1.0\" encoding=\"GB2312\"?><a>" + toGbk(vehicles) + "</a>";
    QCOMPARE(parseXml(chinese).value_or(XmlElement()).text, vehicles);

    QString error;
    QVERIFY(!parseXml("", &error));
    QVERIFY(!parseXml("<a><b></a>", &error));
    QVERIFY(error.contains(u"line 1"_s));
    QVERIFY(!parseXml(QByteArray("<a>").repeated(5000), &error));
    QCOMPARE(parseXml("<!DOCTYPE a SYSTEM 'http://localhost/a.dtd' []><a>x</a>")->text, u"x"_s);
    const QString utf16 = QChar(QChar::ByteOrderMark) + u"<?xml version='1.0' encoding='UTF-16'?><a>车</a>"_s;
    QCOMPARE(parseXml(bytesOf(utf16))->text, u"车"_s);
}

void BaseTest::xmlRefusesWhatHoldsUpTheReader()
{
    // Each would take seconds or gigabytes.
    const QByteArray entity = "<!DOCTYPE a [<!ENTITY e '" + QByteArray(100'000, 'x') + "'>]>";
    const QByteArray uses = "<a>" + QByteArray("<b c='&e;'/>").repeated(10'000) + "</a>";
    QByteArray attributes = "<a";
    for (int i = 0; i < 100'000; ++i)
        attributes += " a" + QByteArray::number(i) + "='>'";
    QElapsedTimer timer;
    timer.start();
    QString error;
    QVERIFY(!parseXml(entity + uses, &error));
    QVERIFY(error.contains(u"entities"_s));
    QVERIFY(!parseXml(bytesOf(QString::fromLatin1(entity + uses)), &error)); // as UTF-16
    QVERIFY(error.contains(u"entities"_s));
    QVERIFY(!parseXml("<?xml version='1.0' encoding='UTF-7'?><a>+ADw-b/+AD4-</a>", &error));
    QVERIFY(!parseXml(attributes + "/>", &error));
    QVERIFY(error.contains(u"tag"_s));
    QVERIFY(timer.elapsed() < 5000);

    // Long texts are no tags.
    const QByteArray text(100'000, 'x');
    QCOMPARE(parseXml("<a b='>'><!-- " + text + " -->" + text + "</a>")->text.size(), text.size());
}

void BaseTest::messagesAreWrittenWithoutBlanks()
{
    XmlElement root{u"POST"_s, {}, {{u"command"_s, u"Set"_s}}, {}};
    root.add(u"a"_s).add(u"b"_s, u"1 < 2"_s);
    QCOMPARE(writeXmlMessage(root), "<?xml version=\"1.0\" encoding=\"UTF-8\"?>"
                                    "<POST command=\"Set\"><a><b>1 &lt; 2</b></a></POST>");
}

void BaseTest::failedWritesLeaveTheOldFile()
{
    QTemporaryDir folder;
    const QString path = folder.filePath(u"settings.xml"_s);
    QVERIFY(writeFile(path, "old"));
    QCOMPARE(readFile(path), QByteArray("old"));
    QCOMPARE(readFile(path, 2), std::nullopt);
    QString error;
    QVERIFY(!writeFile(folder.filePath(u"missing/settings.xml"_s), "new", &error));
    QVERIFY(!error.isEmpty());

    // Short files fail only with the end of writing.
    for (const int size : {100, 1'000'000}) {
        const FullDisk full(10);
        QVERIFY(!writeFile(path, QByteArray(size, 'x'), &error));
        QCOMPARE(error, u"File too large"_s);
        QCOMPARE(readFile(path), QByteArray("old"));
    }
}

void BaseTest::answersArriveOnlyWhileWanted()
{
    std::atomic<bool> held = true;
    QStringList answers;
    BackgroundRequest request;
    request.start(
        [&held] {
            while (held)
                std::this_thread::sleep_for(1ms);
            return u"late"_s;
        },
        [&answers](const QString& answer) { answers << answer; });
    request.start([] { return u"newer"_s; }, [&answers](const QString& answer) { answers << answer; });
    QTRY_VERIFY(!request.isRunning());
    held = false;
    QTest::qWait(20); // the late answer would come now
    QCOMPARE(answers, QStringList{u"newer"_s});
}

void BaseTest::queueIsDrainedInOrder()
{
    std::vector<int> handled;
    std::atomic<int> count = 0;
    WorkerQueue<int> queue([&](int item) {
        handled.push_back(item);
        ++count;
    });
    for (int i = 0; i < 1000; ++i)
        queue.push(i);
    QTRY_COMPARE(count.load(), 1000);
    QVERIFY(std::is_sorted(handled.begin(), handled.end()));
}

/// Also by several threads at the same time, and by work that shares some of its own.
void BaseTest::workIsSharedAndDone()
{
    constexpr int count = 1000, threads = 4;
    std::array<int, threads> done{};
    forEachInParallel(threads, [&done](int thread) {
        std::array<int, count> parts{};
        SharedWork work;
        for (int& part : parts)
            work.start([&part] { ++part; });
        work.finish();
        done[size_t(thread)] = int(std::ranges::count(parts, 1));
    });
    QCOMPARE(done, (std::array{count, count, count, count}));
}

QTEST_GUILESS_MAIN(BaseTest)
#include "tst_base.moc"

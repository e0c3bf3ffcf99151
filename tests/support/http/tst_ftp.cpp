#include <thread>

#include <QTcpServer>
#include <QTcpSocket>

#include "support/http/ftp.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {
/// A server whose folders begin with one text and go on with another, again and again.
class EndlessFolder
{
public:
    EndlessFolder(QByteArray begin, QByteArray more)
        : thread([this, begin = std::move(begin), more = std::move(more)] { serve(begin, more); })
    {
        port.wait(0);
    }

    FtpAccount account() const { return {u"127.0.0.1"_s, port, u"u"_s, u"p"_s}; }
    qint64 sent() const { return count; }

private:
    void serve(const QByteArray& begin, const QByteArray& more)
    {
        QTcpServer server, listing;
        server.listen(QHostAddress::LocalHost);
        listing.listen(QHostAddress::LocalHost);
        port = server.serverPort();
        port.notify_one();
        if (!server.waitForNewConnection(longest))
            return;
        QTcpSocket* control = server.nextPendingConnection();
        control->write("220 ready\r\n");
        while (control->canReadLine() || control->waitForReadyRead(longest)) {
            if (!control->canReadLine())
                continue;
            const QByteArray command = control->readLine().trimmed().split(' ').front();
            if (command == "USER")
                control->write("331 password\r\n");
            else if (command == "PASS")
                control->write("230 welcome\r\n");
            else if (command == "PWD")
                control->write("257 \"/\"\r\n");
            else if (command == "EPSV")
                control->write("229 port (|||" + QByteArray::number(listing.serverPort()) + "|)\r\n");
            else if (command == "LIST")
                list(*control, listing, begin, more);
            else
                control->write("200 fine\r\n");
        }
    }
    void list(QTcpSocket& control, QTcpServer& listing, const QByteArray& begin, const QByteArray& more)
    {
        control.write("150 here it comes\r\n");
        control.flush();
        if (!listing.waitForNewConnection(longest))
            return;
        const std::unique_ptr<QTcpSocket> data(listing.nextPendingConnection());
        data->write(begin);
        while (data->write(more) > 0 && data->waitForBytesWritten(longest))
            count += more.size();
    }

    static constexpr int longest = 20'000; ///< milliseconds
    std::atomic<quint16> port = 0;
    std::atomic<qint64> count = 0;
    std::jthread thread;
};
} // namespace

class TestFtp : public Test
{
    Q_OBJECT

private slots:
    void endlessListsAreRefused_data();
    void endlessListsAreRefused();
};

void TestFtp::endlessListsAreRefused_data()
{
    const QByteArray entry = "-rw-r--r-- 1 a a 5 Jan 1 10:00 ";
    QTest::addColumn<QByteArray>("begin");
    QTest::addColumn<QByteArray>("more");
    QTest::newRow("files") << QByteArray() << (entry + "firmware.bin\r\n").repeated(2000);
    QTest::newRow("one name") << entry << QByteArray(100'000, 'x');
}

void TestFtp::endlessListsAreRefused()
{
    QFETCH(const QByteArray, begin);
    QFETCH(const QByteArray, more);
    const EndlessFolder folder(begin, more);
    const FtpListing listing = ListFtpFolder(folder.account(), u"Vx"_s);
    QVERIFY(listing.entries.empty());
    QVERIFY(!listing.error.isEmpty());
    QVERIFY2(folder.sent() < 100'000'000, QByteArray::number(folder.sent()));
}

QTEST_GUILESS_MAIN(TestFtp)
#include "tst_ftp.moc"

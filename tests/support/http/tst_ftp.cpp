#include <thread>

#include <QTcpServer>
#include <QTcpSocket>

#include "support/http/ftp.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {
/// A server whose folders have files without end.
class EndlessFolder
{
public:
    EndlessFolder() : thread([this] { serve(); }) { port.wait(0); }

    FtpAccount account() const { return {u"127.0.0.1"_s, port, u"u"_s, u"p"_s}; }

private:
    void serve()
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
                list(*control, listing);
            else
                control->write("200 fine\r\n");
        }
    }
    void list(QTcpSocket& control, QTcpServer& listing)
    {
        control.write("150 here it comes\r\n");
        control.flush();
        if (!listing.waitForNewConnection(longest))
            return;
        const std::unique_ptr<QTcpSocket> data(listing.nextPendingConnection());
        const QByteArray files = QByteArray("-rw-r--r-- 1 a a 5 Jan 1 10:00 firmware.bin\r\n").repeated(2000);
        while (data->write(files) > 0 && data->waitForBytesWritten(longest)) {
        }
    }

    static constexpr int longest = 20'000; ///< milliseconds
    std::atomic<quint16> port = 0;
    std::jthread thread;
};
} // namespace

class TestFtp : public Test
{
    Q_OBJECT

private slots:
    void endlessListsAreRefused();
};

void TestFtp::endlessListsAreRefused()
{
    const EndlessFolder folder;
    const FtpListing listing = ListFtpFolder(folder.account(), u"Vx"_s);
    QVERIFY(listing.entries.empty());
    QCOMPARE(listing.error, u"The list is too long"_s);
}

QTEST_GUILESS_MAIN(TestFtp)
#include "tst_ftp.moc"

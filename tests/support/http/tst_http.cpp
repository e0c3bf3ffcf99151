#include <dlfcn.h>
#include <netdb.h>

#include <thread>

#include <QElapsedTimer>

#include "support/http/http.h"
#include "tests/testing/test.h"
#include "tests/testing/web_peer.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
std::atomic<bool> lookingUp = false;
} // namespace

/// Takes the place of the system's: one name takes long to find.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found)
{
    if (name && QByteArrayView(name) == "slow.test") {
        lookingUp = true;
        std::this_thread::sleep_for(1s);
        return EAI_AGAIN;
    }
    static const auto real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    return real(name, service, hints, found);
}

class TestHttp : public Test
{
    Q_OBJECT

private slots:
    void answers_data();
    void answers();
    void refusedOnce();
    void keepsConnections();
    void stops_data();
    void stops();
};

void TestHttp::answers_data()
{
    using Reply = WebPeer::Reply;
    QTest::addColumn<Reply>("reply");
    QTest::addColumn<QByteArray>("body"); // empty: a failure
    QTest::addColumn<int>("requests");
    const QByteArray none;

    QTest::newRow("document") << WebPeer::document("map") << QByteArray("map") << 1;
    QTest::newRow("length not told") << Reply{"HTTP/1.1 200 OK\r\n\r\nmap", true} << QByteArray("map") << 1;
    QTest::newRow("as long as allowed")
        << WebPeer::document(QByteArray(1000, 'm')) << QByteArray(1000, 'm') << 1;
    QTest::newRow("too long") << WebPeer::document(QByteArray(1001, 'm')) << none << 1;
    QTest::newRow("endless") << Reply{"HTTP/1.1 200 OK\r\n\r\nm", false, true} << none << 1;
    QTest::newRow("endless header") << Reply{"HTTP/1.1 200 OK\r\nX: m", false, true} << none << 1;
    QTest::newRow("empty") << WebPeer::document({}) << none << 1;
    QTest::newRow("cut") << Reply{"HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nmap", true} << none << 1;
    QTest::newRow("no HTTP") << Reply{"gnqbe\r\n\r\n", true} << none << 1;
    QTest::newRow("silent") << Reply{} << none << 1;
    QTest::newRow("not found") << WebPeer::document("map", "404 Not Found") << none << 1;
    QTest::newRow("refused again and again") << WebPeer::document("map", "401 Unauthorized") << none << 3;
    QTest::newRow("to a file") << WebPeer::document({}, "302 Found", "Location: file:///etc/hostname\r\n")
                               << none << 1;
}

void TestHttp::answers()
{
    QFETCH(const WebPeer::Reply, reply);
    QFETCH(const QByteArray, body);
    const WebPeer peer([&](const QByteArray&) { return reply; });

    HttpClient client({.timeout = 300ms, .maxBody = 1000});
    const HttpAnswer answer = client.HttpDownload(peer.address() + "/tile?x=1&y=2"_L1);
    QCOMPARE(answer.body, body);
    QCOMPARE(answer.ok(), !body.isEmpty());
    QTEST(peer.received().at("/tile?x=1&y=2"), "requests");
}

void TestHttp::refusedOnce()
{
    std::atomic<int> count = 0;
    const WebPeer peer([&](const QByteArray&) {
        return ++count == 1 ? WebPeer::document("no", "407 Authenticate") : WebPeer::document("map");
    });
    QCOMPARE(HttpClient().HttpDownload(peer.address()).body, "map");
}

void TestHttp::keepsConnections()
{
    const WebPeer peer([](const QByteArray& path) {
        return path == "/missing" ? WebPeer::document("?", "404 Not Found") : WebPeer::document("map");
    });
    HttpClient client;
    for (const auto* path : {"/a", "/missing", "/b"})
        client.HttpDownload(peer.address() + QLatin1StringView(path));
    QCOMPARE(peer.received().size(), 3u);
    QCOMPARE(peer.connectionCount(), 1);
}

void TestHttp::stops_data()
{
    QTest::addColumn<QString>("url");
    QTest::newRow("silent server") << QString();
    QTest::newRow("hanging name lookup") << u"http://slow.test/"_s;
}

void TestHttp::stops()
{
    QFETCH(QString, url);
    std::atomic<bool> asked = false;
    const WebPeer peer([&](const QByteArray&) {
        asked = true;
        return WebPeer::Reply{};
    });
    HttpAnswer answer;
    std::jthread downloads([&](std::stop_token stop) {
        answer = HttpClient({}, stop).HttpDownload(url.isEmpty() ? peer.address() : url);
    });
    QTRY_VERIFY(asked || lookingUp);

    QElapsedTimer clock;
    clock.start();
    downloads.request_stop();
    downloads.join();
    QVERIFY2(clock.elapsed() < 100, QByteArray::number(clock.elapsed()));
    QVERIFY(!answer.ok());
}

QTEST_GUILESS_MAIN(TestHttp)
#include "tst_http.moc"

// How many commands eight threads of one client have carried out in a second, while a ninth waits for a
// decoder that never answers, and how long a long route takes. The platform runs in a process of its own.

#include <atomic>
#include <cstdio>
#include <future>
#include <thread>

#include <QCoreApplication>
#include <QProcess>
#include <QTcpServer>
#include <QTcpSocket>

#include "netclient/tvwall/doors.h"
#include "netclient/tvwall/walls.h"
#include "routekit/google_kit.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using Clock = std::chrono::steady_clock;

namespace {
constexpr auto length = 5s;

/// Calls from eight threads; each tells whether its answer was the right one.
void measure(const char* what, LibInstance& instance, const std::function<bool(int thread, int call)>& call)
{
    // The ninth thread asks for this decoder again and again, so that a call without an answer is
    // under way while the eight others are counted.
    const QString silent = u"44990002000000000000000000025001"_s;
    std::atomic<bool> waiting = true;
    std::jthread ninth([&] {
        while (waiting)
            GetTWWindowState(instance, silent.left(28), silent, 1);
    });
    std::atomic<int> calls = 0, wrong = 0;
    const auto end = Clock::now() + length;
    {
        std::vector<std::jthread> threads;
        for (int thread = 0; thread < 8; ++thread) {
            threads.emplace_back([&, thread] {
                for (int i = 0; Clock::now() < end; ++i, ++calls)
                    wrong += !call(thread, i);
            });
        }
    }
    // Cleared before the waiting is cancelled: the ninth thread then finds the flag down when its
    // call returns, and does not ask again. It is joined when the function ends.
    waiting = false;
    CancelWaitting(instance);
    std::printf("%d %s a second, %d wrong answers\n", int(calls / length.count()), what, wrong.load());
}

/// Answers one request.
void serveRoute(QTcpServer& server)
{
    server.waitForNewConnection(5000);
    // Takes the socket over from the server, so that it goes when this request is done.
    const std::unique_ptr<QTcpSocket> socket(server.nextPendingConnection());
    socket->waitForReadyRead(5000);
    const QByteArray body = "{\"polylines\":[{\"points\":\"" + QByteArray("_@A").repeated(100'000) + "\"}]}";
    socket->write("HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" +
                  body);
    // Sends what is still in the buffer and keeps the socket until the client has hung up, or for
    // five seconds at most.
    socket->waitForDisconnected(5000);
}

void measureRoute()
{
    std::promise<quint16> port;
    // The server is made in the thread that uses it, and its blocking waits need no event loop
    // there. The port is handed over after listen, so the client cannot ask too early.
    std::jthread service([&port] {
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        port.set_value(server.serverPort());
        for (int i = 0; i < 3; ++i)
            serveRoute(server);
    });
    const QString url = u"http://127.0.0.1:%1/route"_s.arg(port.get_future().get());
    for (int i = 0; i < 3; ++i) { // the first loads libraries, too
        CCoordSequence route;
        const auto begin = Clock::now();
        CGoogleKit().GetPath2(url, route);
        const std::chrono::duration<double, std::milli> time = Clock::now() - begin;
        std::printf("a route of %d points in %.0f ms\n", route.getSize(), time.count());
    }
}
} // namespace

int main(int argc, char* argv[])
{
    const QCoreApplication application(argc, argv);
    QProcess platform;
    // Port 0 lets the system choose a free one, which the platform then tells in its first line.
    platform.start(QCoreApplication::applicationDirPath() + u"/demo-platform"_s, {u"--port"_s, u"0"_s});
    if (!platform.waitForReadyRead(30000))
        return 1;
    // The second word of the line without its last character, the line break: a word of 5000 and
    // the break gives 5000.
    const quint16 port = platform.readLine().split(' ').value(1).chopped(1).toUShort();
    const auto instance = InitilLibInstance();
    if (!RequestLogin(*instance, u"127.0.0.1"_s, port, u"operator"_s, u"demo"_s).signedIn)
        return 1;

    const QString display = u"44990002000000000000000000015001"_s;
    const QString camera = u"4499000101000000000000000001001"_s;
    measure("StepRun", *instance, [&](int thread, int call) {
        // Calls 0, 10, 20 and so on ask for something unknown and must give result 1, the others
        // 0. Errors are thus measured along with successes, and an answer that reaches the wrong
        // call can show up as a wrong one.
        const bool isUnknown = call % 10 == 0;
        const QString wanted = isUnknown ? u"unknown %1 %2"_s.arg(thread).arg(call) : camera;
        return StepRun(*instance, {}, wanted, display, u"9"_s, thread + 1) == KestriloResult(isUnknown);
    });
    const QString depot = u"4499000100000000000000000001"_s;
    // Relies on the platform having at least one door system with one server, as neither list is
    // checked.
    const DOOR_SERVER_INFO server =
        GetDoorServerInfo(*instance, GetDoorSysInfo(*instance)->front().DoorSysID)->front();
    measure("ControlDoor", *instance, [&](int, int call) {
        const bool isUnknown = call % 10 == 0;
        return ControlDoor(*instance, depot, server, isUnknown ? u"9"_s : u"1"_s, 1) ==
               KestriloResult(isUnknown);
    });
    measureRoute();
    // Waits for the end as well, so that the process is gone before its QProcess is destroyed.
    platform.kill();
    platform.waitForFinished();
}

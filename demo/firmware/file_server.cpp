#include "demo/firmware/file_server.h"

#include <QDir>
#include <QFile>

#include "demo/demo_platform.h"
#include "demo/firmware/firmware_file.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {
/// Reads folder, user and password, tells its port, and ends when its standard input does. It keeps little on
/// the way, so that devices notice its end.
constexpr char script[] = R"(
import logging, os, socket, sys, threading
from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import DTPHandler, FTPHandler
from pyftpdlib.servers import FTPServer

class Transfer(DTPHandler):
    ac_out_buffer_size = 16384
    def __init__(self, sock, session):
        sock.setsockopt(socket.SOL_SOCKET, socket.SO_SNDBUF, 32768)
        super().__init__(sock, session)

folder, user, password = (sys.stdin.readline().rstrip("\n") for _ in range(3))
threading.Thread(target=lambda: (sys.stdin.read(), os._exit(0)), daemon=True).start()
logging.basicConfig(level=logging.ERROR)
FTPHandler.dtp_handler = Transfer
FTPHandler.authorizer = DummyAuthorizer()
FTPHandler.authorizer.add_user(user, password, folder)
server = FTPServer(("127.0.0.1", 0), FTPHandler)
print(server.address[1], flush=True)
server.serve_forever()
)";
} // namespace

bool FileServer::start()
{
    constexpr int longestStart = 20'000;
    if (!folder.isValid() || !writeFiles())
        return false;
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.start(u"/usr/bin/python3"_s, {u"-c"_s, QString::fromLatin1(script)});
    process.write(folder.path().toUtf8() + '\n' + user + '\n' + DemoPlatform::Password + '\n');
    while (process.state() != QProcess::NotRunning && !process.canReadLine()) {
        if (!process.waitForReadyRead(longestStart))
            break;
    }
    usedPort = process.readLine().trimmed().toUShort();
    if (usedPort == 0)
        qWarning("The firmware server does not start: is python3-pyftpdlib installed?");
    return usedPort != 0;
}

void FileServer::stop()
{
    process.kill();
    process.waitForFinished();
}

bool FileServer::writeFiles() const
{
    for (const FirmwareFile& firmware : FirmwareFile::all()) {
        const QString path = folder.path() + "/Vx/"_L1 + firmware.type;
        QFile file(path + u'/' + firmware.name());
        if (!QDir().mkpath(path) || !file.open(QFile::WriteOnly) || file.write(firmware.content()) < 0)
            return false;
    }
    return true;
}

} // namespace demo

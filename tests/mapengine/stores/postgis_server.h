#pragma once

#include <csignal>
#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

/// A PostGIS server of the test's own, on a socket in its folder. The server refuses to be root: then it runs
/// as the user that its package has made.
class PostgisServer
{
public:
    PostgisServer()
    {
        const QStringList versions =
            QDir(QStringLiteral("/usr/lib/postgresql")).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
        if (versions.isEmpty())
            return;
        programs = QStringLiteral("/usr/lib/postgresql/%1/bin/").arg(versions.last());
        chmod(qPrintable(folder.path()), 0777);
        run({programs + QStringLiteral("initdb"), QStringLiteral("-D"), data(), QStringLiteral("-U"),
             QStringLiteral("mapper"), QStringLiteral("--auth=trust"), QStringLiteral("-E"),
             QStringLiteral("UTF8"), QStringLiteral("--no-sync"), QStringLiteral("--locale=C.UTF-8")});
        Start();
        run({programs + QStringLiteral("psql"), QStringLiteral("-h"), folder.path(), QStringLiteral("-U"),
             QStringLiteral("mapper"), QStringLiteral("postgres"), QStringLiteral("-c"),
             QStringLiteral("CREATE EXTENSION postgis")});
    }
    ~PostgisServer()
    {
        if (server.state() != QProcess::NotRunning) {
            Signal(SIGCONT);
            Signal(SIGKILL);
            server.waitForFinished();
        }
    }

    bool IsThere() const { return server.state() == QProcess::Running; }
    QString GetConnection() const
    {
        return QStringLiteral("NetData=PostGis;Server=%1;Database=postgres;Uid=mapper;Pwd=a=secret")
            .arg(folder.path());
    }
    QString GetFolder() const { return folder.path(); }

    void Start()
    {
        for (int i = 0; i < 600; ++i) {
            if (server.state() == QProcess::NotRunning) {
                QFile::remove(data() + QStringLiteral("/postmaster.pid"));
                start(server, {programs + QStringLiteral("postgres"), QStringLiteral("-D"), data(),
                               QStringLiteral("-k"), folder.path(), QStringLiteral("-c"),
                               QStringLiteral("listen_addresses="), QStringLiteral("-c"),
                               QStringLiteral("fsync=off")});
            }
            if (run({programs + QStringLiteral("pg_isready"), QStringLiteral("-h"), folder.path()}))
                return;
            // It ends at once while processes of one that was killed are still there.
            server.waitForFinished(50);
        }
    }
    /// To the server and every process that serves a connection.
    void Signal(int signal) const
    {
        const qint64 first = server.processId();
        if (first == 0)
            return;                  // or it would go to the test itself
        kill(pid_t(first), SIGSTOP); // else one that it starts meanwhile would be left out
        for (const QString& entry :
             QDir(QStringLiteral("/proc")).entryList({QStringLiteral("[0-9]*")}, QDir::Dirs)) {
            QFile stat(QStringLiteral("/proc/%1/stat").arg(entry));
            if (!stat.open(QIODevice::ReadOnly))
                continue;
            const QByteArray text = stat.readAll();
            const auto fields = text.mid(text.lastIndexOf(')') + 2).split(' ');
            if (fields.size() > 1 && fields[1].toLongLong() == first)
                kill(pid_t(entry.toInt()), signal);
        }
        kill(pid_t(first), signal);
    }
    void WaitForEnd() { server.waitForFinished(); }

private:
    QString data() const { return folder.path() + QStringLiteral("/data"); }

    static void start(QProcess& process, QStringList command)
    {
        if (getuid() == 0) {
            // Without a shell or a login between them, so that signals reach the server itself.
            command = QStringList{QStringLiteral("setpriv"), QStringLiteral("--reuid=postgres"),
                                  QStringLiteral("--regid=postgres"), QStringLiteral("--clear-groups")} +
                      command;
        }
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.setStandardOutputFile(QProcess::nullDevice());
        process.setWorkingDirectory(QStringLiteral("/"));
        process.start(command.first(), command.mid(1));
        process.waitForStarted();
    }
    static bool run(const QStringList& command)
    {
        QProcess process;
        start(process, command);
        return process.waitForFinished(120000) && process.exitCode() == 0;
    }

    QTemporaryDir folder;
    QString programs;
    QProcess server;
};

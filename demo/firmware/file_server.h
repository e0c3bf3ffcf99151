#pragma once

#include <QProcess>
#include <QTemporaryDir>

namespace demo {

/// The FTP server that devices fetch firmware from: "Vx", then a folder for each type of device, then the
/// files. It is a process of its own, which ends with this object, and also with the platform if that is
/// killed.
class FileServer
{
public:
    static constexpr char user[] = "puUpdate";

    FileServer() = default;
    ~FileServer() { stop(); }

    /// On any free port; false, and it has told why, when there is no such server on this machine.
    bool start();
    void stop();
    quint16 port() const { return usedPort; }

private:
    bool writeFiles() const;

    QTemporaryDir folder;
    QProcess process;
    quint16 usedPort = 0;
};

} // namespace demo

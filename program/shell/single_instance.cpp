#include "program/shell/single_instance.h"

#include <cerrno>
#include <sys/file.h>

#include "support/base/files.h"

using namespace Qt::StringLiterals;

bool SingleInstance::claim()
{
    file.setFileName(Folders::settings() + "/running.lock"_L1);
    if (!file.open(QIODevice::ReadWrite))
        return true; // nothing to guard: the settings cannot be written
    if (flock(file.handle(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        file.write("\n"); // the other one watches the file
        file.close();
        return false;
    }
    watcher.addPath(file.fileName());
    connect(&watcher, &QFileSystemWatcher::fileChanged, this, &SingleInstance::startedAgain);
    return true;
}

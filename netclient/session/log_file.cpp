#include "netclient/session/log_file.h"

#include "support/base/files.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

CLogFile::CLogFile() : file(Folders::logs() + u"/Kestrilo.log"_s) {}

void CLogFile::WriteLine(const QString& text)
{
    const QString time = Clock::now().toLocalTime().toString(u"yyyy-MM-dd HH:mm:ss"_s);
    std::lock_guard lock(mutex);
    if (file.size() > LargestSize) {
        file.close();
        const QString old = file.fileName() + u".old"_s;
        QFile::remove(old);
        QFile::rename(file.fileName(), old);
    }
    if (file.isOpen() || file.open(QIODevice::Append)) {
        file.write(u"%1, ======%2\r\n"_s.arg(text, time).toUtf8());
        file.flush();
    } else {
        qDebug("writestr exception");
    }
}

/*
 * Writes lines with their time to one file a day, which stays open between calls; a mutex guards
 * the folder and the file.
 */
#include "mapengine/map/core/log_center.h"

#include "support/base/time.h"

using namespace Qt::StringLiterals;

CLogCenter& CLogCenter::GetInstance()
{
    static CLogCenter log;
    return log;
}

void CLogCenter::SetLogPath(const QString& newFolder)
{
    std::lock_guard lock(mutex);
    folder = newFolder;
}

void CLogCenter::WriteLog(const QString& text)
{
    const QDateTime now = Clock::now().toLocalTime();
    std::lock_guard lock(mutex);
    const QString today = folder + u'/' + now.toString(u"yyyy-MM-dd"_s) + u".log"_s;
    // The name differs after midnight or in a new folder. When opening fails the file stays
    // closed, so the next call tries again.
    if (!file.isOpen() || file.fileName() != today) {
        file.close();
        file.setFileName(today);
        if (folder.isEmpty() || !file.open(QIODevice::Append))
            return;
    }
    file.write((now.toString(u"[HH:mm:ss]"_s) + text + u"\r\n"_s).toUtf8());
    file.flush();
}

#include "program/state/media_path.h"

#include <QDir>
#include <QFile>

#include "support/base/text.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

QString NewMediaPath(const QString& folder, const DeviceId& channel, const QString& extension)
{
    const QDateTime now = Clock::now().toLocalTime();
    const QDir day(folder + "/Hand/"_L1 + safeFileName(channel.text()) + now.toString(u"/yyyyMMdd"_s));
    if (!day.mkpath(u"."_s))
        return {};
    QString name = now.toString(u"HHmmss"_s);
    for (int number = 2;; ++number) {
        const QString path = day.filePath(name + u'.' + extension);
        if (!QFile::exists(path) && !QFile::exists(path + ".part"_L1))
            return path;
        name = now.toString(u"HHmmss"_s) + u"_%1"_s.arg(number);
    }
}

QString TakeSnapshotPath(const QString& folder, const DeviceId& channel)
{
    while (true) {
        const QString path = NewMediaPath(folder, channel, u"bmp"_s);
        if (path.isEmpty() || QFile(path).open(QIODevice::NewOnly))
            return path;
        if (!QFile::exists(path))
            return {};
    }
}

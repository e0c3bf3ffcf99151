#include "program/state/media_path.h"

#include <functional>

#include <QDir>
#include <QFile>

#include "support/base/text.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
/// A file that is not there yet, in a folder that is made; empty when that fails.
QString newPath(const QDir& folder, const QString& name, const QString& extension)
{
    if (!folder.mkpath(u"."_s))
        return {};
    QString next = name;
    for (int number = 2;; ++number) {
        const QString path = folder.filePath(next + u'.' + extension);
        if (!QFile::exists(path) && !QFile::exists(path + ".part"_L1))
            return path;
        next = name + u'_' + QString::number(number);
    }
}

/// The file that find names, made at once.
QString take(const std::function<QString()>& find)
{
    while (true) {
        const QString path = find();
        if (path.isEmpty() || QFile(path).open(QIODevice::NewOnly))
            return path;
        if (!QFile::exists(path))
            return {};
    }
}
} // namespace

QString NewMediaPath(const QString& folder, const DeviceId& channel, const QString& extension)
{
    const QDateTime now = Clock::now().toLocalTime();
    const QString day = folder + "/Hand/"_L1 + safeFileName(channel.text()) + now.toString(u"/yyyyMMdd"_s);
    return newPath(day, now.toString(u"HHmmss"_s), extension);
}

QString TakeSnapshotPath(const QString& folder, const DeviceId& channel)
{
    return take([&] { return NewMediaPath(folder, channel, u"bmp"_s); });
}

QString NewPlaybackClipPath(const QString& folder, const DeviceId& channel, int window,
                            const QString& extension)
{
    const QDateTime now = Clock::now().toLocalTime();
    const QString day = folder + "/Hand/"_L1 + safeFileName(channel.text()) + "/CH"_L1 +
                        QString::number(window) + now.toString(u"/yyyyMMdd"_s);
    return newPath(day, now.toString(u"HH-mm-ss"_s), extension);
}

QString TakePlaybackSnapshotPath(const QString& folder, const DeviceId& channel, int window)
{
    const QDateTime now = Clock::now().toLocalTime();
    const QString id = safeFileName(channel.text()), number = QString::number(window);
    const QString place = folder + now.toString(u"/yyyyMMdd/"_s) + id + u'/' + number;
    const QString name = id + u'-' + number + now.toString(u"-yyyyMMdd-HHmmss"_s);
    return take([&] { return newPath(place, name, u"bmp"_s); });
}

#include "support/base/files.h"

#include <cerrno>

#include <dlfcn.h>

#include <QDir>
#include <QFileInfo>
#include <QSaveFile>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

bool writeFile(const QString& path, const QByteArray& content, QString* error)
{
    QSaveFile file(path);
    const bool opened = file.open(QIODevice::WriteOnly);
    if (opened && file.write(content) == content.size() && file.flush() && file.commit())
        return true;
    if (error) // Qt doesn't say why a disk has taken only a part
        *error = opened ? qt_error_string(errno) : file.errorString();
    return false;
}

std::optional<QByteArray> readFile(const QString& path, qint64 limit)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || file.size() > limit)
        return std::nullopt;
    QByteArray content = file.readAll();
    if (file.error() != QFileDevice::NoError)
        return std::nullopt;
    return content;
}

void putAside(const QString& path)
{
    QString name = path + ".damaged"_L1;
    for (int number = 2; QFile::exists(name); ++number)
        name = path + u".damaged%1"_s.arg(number);
    QFile::rename(path, name);
}

namespace {
QString madeFolder(QStandardPaths::StandardLocation root, const char* below = "")
{
    const QString path =
        QStandardPaths::writableLocation(root) + u"/Dunmarrow"_s + QString::fromLatin1(below);
    QDir().mkpath(path);
    return path;
}
} // namespace

QString Folders::data()
{
    // Libraries lie in lib and the data in share, side by side, in the build tree as well as installed.
    static const QString path = [] {
        Dl_info library{};
        dladdr(reinterpret_cast<const void*>(&readFile), &library);
        const QDir folder = QFileInfo(QFile::decodeName(library.dli_fname)).absoluteDir();
        return QDir::cleanPath(folder.filePath(u"../share/dunmarrow"_s));
    }();
    return path;
}

QString Folders::settings()
{
    return madeFolder(QStandardPaths::GenericConfigLocation);
}

QString Folders::media()
{
    return madeFolder(QStandardPaths::GenericDataLocation);
}

QString Folders::logs()
{
    return madeFolder(QStandardPaths::GenericDataLocation, "/logs");
}

QString Folders::cache()
{
    return madeFolder(QStandardPaths::GenericCacheLocation);
}

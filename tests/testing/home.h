#pragma once

#include <QTemporaryDir>

/// Folders of an operator who never started the program, for as long as this lives.
class Home
{
public:
    Home()
    {
        qputenv("XDG_CONFIG_HOME", folder.filePath(QStringLiteral("config")).toUtf8());
        qputenv("XDG_DATA_HOME", folder.filePath(QStringLiteral("data")).toUtf8());
        qputenv("XDG_CACHE_HOME", folder.filePath(QStringLiteral("cache")).toUtf8());
    }

private:
    QTemporaryDir folder;
};

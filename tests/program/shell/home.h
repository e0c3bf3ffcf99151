#pragma once

#include <QTemporaryDir>

/// Folders of an operator who never started the program, for one test.
class Home
{
public:
    Home()
    {
        qputenv("XDG_CONFIG_HOME", folder.filePath(QStringLiteral("config")).toUtf8());
        qputenv("XDG_DATA_HOME", folder.filePath(QStringLiteral("data")).toUtf8());
    }

private:
    QTemporaryDir folder;
};

#pragma once

#include <vector>

#include <QByteArray>
#include <QString>

#include "support/http/export.h"

struct FtpAccount
{
    QString server;
    quint16 port = 21;
    QString user;
    QString password;
};

struct FtpEntry
{
    QString name;
    bool isFolder = false;
};

struct FtpListing
{
    std::vector<FtpEntry> entries; ///< in the server's order
    QString error;                 ///< why there are none; empty when the server has told them
};

/// What lies in a folder, named with slashes and from the top. It waits for the server, at most 15 seconds,
/// so it has no place on the GUI thread. A list of more than 10 MB is a failure.
HTTP_EXPORT FtpListing ListFtpFolder(const FtpAccount& account, const QString& folder);

/// Address of a file or folder, with the account in it: for devices that fetch it themselves, never for a
/// log.
HTTP_EXPORT QString ftpAddress(const FtpAccount& account, const QString& path);

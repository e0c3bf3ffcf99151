#pragma once

#include <QString>

struct XmlElement;

/// The account at the server that devices fetch firmware from.
struct FirmwareAccount
{
    QString user;
    QString password;
};
/// As the settings have it. It reads files, so it has no place on the GUI thread.
FirmwareAccount ReadFirmwareAccount();

/// Encrypts the password that somebody typed into the settings. True when these were changed and must be
/// saved.
bool ProtectFirmwarePassword(XmlElement& sysConfig);

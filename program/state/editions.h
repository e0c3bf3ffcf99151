#pragma once

#include <vector>

#include <QString>

#include "support/base/files.h"

/// Where a map type gets its addresses from.
struct MapServiceEntry
{
    int mapType = 0; ///< as SysConfig::SwitchMap
    int addressService = 0;
    QString workspace; ///< file with further layers; the operator's settings folder has it, unless it is a
                       ///< full path
};

/// An edition of the client in one of its languages. Files are full paths.
struct EditionLanguageEntry
{
    int editionType = 0;  ///< as SysConfig::clientMode
    int sequence = 1;     ///< language index + 1
    QString LanguageType; ///< the language's own name
    QString languageXML;
    QString MapLanguageXML;
    QString LoginReport;
    QString ErrorReport;

    QString title; ///< of the main window
    QString copyrightHolder;
    QString webAddress;
    QString skinFolder; ///< emblem and logo of the edition; ends with a slash
    std::vector<MapServiceEntry> maps;

    /// The entry of a map type; null when the edition doesn't offer it.
    const MapServiceEntry* FindLanguageEntry(int mapType) const;
};

/// The languages and editions that the program brings along; those before a fault in the file.
std::vector<EditionLanguageEntry> ReadFactoryConfig(const QString& path = Folders::data() +
                                                                          QStringLiteral("/Factory.xml"));

/// Chinese, as the program begins, for when that list can't be read.
EditionLanguageEntry StartEdition();

/// Null when the edition doesn't exist in this language.
const EditionLanguageEntry* FindEdition(const std::vector<EditionLanguageEntry>& entries, int clientMode,
                                        int languageIndex);

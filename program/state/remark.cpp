#include "program/state/remark.h"

#include <algorithm>

#include "langstrings/language.h"

RemarkKeys RemarkKeys::of(const std::vector<EditionLanguageEntry>& languages)
{
    QStringList files;
    for (const EditionLanguageEntry& language : languages)
        files.append(language.languageXML);
    files.removeDuplicates();

    RemarkKeys keys;
    for (const QString& file : files) {
        const int language = InitLanguageLibW(file);
        if (!language)
            continue;
        keys.driver.append(LoadStringFromXmlW(language, 1352));
        keys.telephone.append(LoadStringFromXmlW(language, 1353));
        keys.plate.append(LoadStringFromXmlW(language, 1355));
        ReleaseLanguageLib(language);
    }
    return keys;
}

void readRemark(const QString& remark, const RemarkKeys& keys, GIS_CAR_BASE& vehicle)
{
    vehicle.remark = remark;
    for (const QString& line : remark.split(u'\n')) {
        const auto isColon = [](QChar character) { return character == u':' || character == u'：'; };
        const qsizetype colon = std::ranges::find_if(line, isColon) - line.begin();
        const QString value = line.mid(colon + 1).trimmed();
        if (value.isEmpty())
            continue;
        const auto isNamedBy = [key = line.left(colon)](const QString& word) {
            return !word.isEmpty() && key.contains(word, Qt::CaseInsensitive);
        };
        if (std::ranges::any_of(keys.driver, isNamedBy))
            vehicle.driver = value;
        else if (std::ranges::any_of(keys.telephone, isNamedBy))
            vehicle.telephone = value;
        else if (std::ranges::any_of(keys.plate, isNamedBy))
            vehicle.plate = value;
    }
}

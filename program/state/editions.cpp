#include "program/state/editions.h"

#include <algorithm>

#include <QDir>

#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {
/// The elements of a name, at any depth.
void collect(const XmlElement& element, QStringView name, std::vector<const XmlElement*>& found)
{
    if (element.name == name)
        found.push_back(&element);
    for (const XmlElement& child : element.children)
        collect(child, name, found);
}
} // namespace

std::vector<EditionLanguageEntry> ReadFactoryConfig(const QString& path)
{
    std::vector<EditionLanguageEntry> entries;
    const auto file = readFile(path);
    const auto document = file ? parseXml(*file) : std::nullopt;
    if (!document)
        return entries;

    const QDir settings(Folders::settings());
    std::vector<const XmlElement*> languages;
    collect(*document, u"LanguageID", languages);
    for (const XmlElement* language : languages) {
        const XmlElement* files = language->child(u"File");
        const XmlElement* editions = language->child(u"Copyright");
        if (!files || !editions)
            return entries;
        const QString folder =
            Folders::data() + "/Language/"_L1 + language->attribute(u"LanguageFolder") + u'/';
        const QString sequence = language->attribute(u"Sequence");

        for (const XmlElement& edition : editions->children) {
            // Attributes and map entries are told by their places.
            if (edition.attributes.size() < 5)
                return entries;
            EditionLanguageEntry& entry = entries.emplace_back();
            entry.sequence = sequence.isEmpty() ? 1 : sequence.toInt();
            entry.LanguageType = language->attribute(u"LanguageType");
            entry.languageXML = folder + files->attribute(u"languageXML");
            entry.MapLanguageXML = folder + files->attribute(u"MapLanguageXML");
            entry.LoginReport = folder + files->attribute(u"LoginReport");
            entry.ErrorReport = folder + files->attribute(u"ErrorReport");
            entry.editionType = edition.attributes[0].second.toInt();
            entry.skinFolder = Folders::data() + "/Skin/"_L1 + edition.attributes[1].second + u'/';
            entry.webAddress = edition.attributes[2].second;
            entry.title = edition.attributes[3].second;
            entry.copyrightHolder = edition.attributes[4].second;

            constexpr size_t mostMaps = 8;
            for (size_t i = 0; i < std::min(edition.children.size(), mostMaps); ++i) {
                const std::vector<XmlElement>& values = edition.children[i].children;
                if (values.size() < 4)
                    return entries;
                const QString workspace = QString(values[3].text).replace(u'\\', u'/');
                entry.maps.push_back({values[0].text.toInt(), values[1].text.toInt(),
                                      workspace.isEmpty() ? workspace : settings.filePath(workspace)});
            }
        }
    }
    return entries;
}

EditionLanguageEntry StartEdition()
{
    EditionLanguageEntry entry;
    const QString folder = Folders::data() + "/Language/CHS/"_L1;
    entry.languageXML = folder + "CHS.xml"_L1;
    entry.MapLanguageXML = folder + "VelmoraChs.xml"_L1;
    entry.LoginReport = folder + "LoginReport.xml"_L1;
    entry.ErrorReport = folder + "ErrorReport.xml"_L1;
    entry.title = u"Dunmarrow"_s;
    entry.skinFolder = Folders::data() + "/Skin/Dunmarrow/"_L1;
    return entry;
}

const MapServiceEntry* EditionLanguageEntry::FindLanguageEntry(int mapType) const
{
    const auto found = std::ranges::find(maps, mapType, &MapServiceEntry::mapType);
    return found == maps.end() ? nullptr : &*found;
}

const EditionLanguageEntry* FindEdition(const std::vector<EditionLanguageEntry>& entries, int clientMode,
                                        int languageIndex)
{
    const auto found = std::ranges::find_if(entries, [&](const EditionLanguageEntry& entry) {
        return entry.editionType == clientMode && entry.sequence == languageIndex + 1;
    });
    return found == entries.end() ? nullptr : &*found;
}

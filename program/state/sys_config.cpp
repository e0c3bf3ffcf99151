#include "program/state/sys_config.h"

#include <cstdlib>

#include <QDir>

#include "program/state/firmware_account.h"
#include "program/state/remembered_users.h"
#include "program/state/track_colors.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {
QString settingsFile()
{
    return Folders::settings() + "/SysConfig.xml"_L1;
}

std::optional<XmlElement> load(const QString& path)
{
    const auto file = readFile(path);
    return file ? parseXml(*file) : std::nullopt;
}

/// The settings that are texts of elements. Older files lack the last ones.
template <typename Settings, typename Visit>
void forEachElement(Settings& settings, Visit visit)
{
    visit(u"Capture"_s, settings.Capture);
    visit(u"Record"_s, settings.Record);
    visit(u"DownRecord"_s, settings.DownRecord);
    visit(u"DownPicture"_s, settings.DownPicture);
    visit(u"CutRecord"_s, settings.CutRecord);
    visit(u"ExportExcel"_s, settings.ExportExcel);
    visit(u"RealSize"_s, settings.RealSize);
    visit(u"StreamType"_s, settings.StreamType);
    visit(u"SwitchMap"_s, settings.SwitchMap);
    visit(u"ShowBottom"_s, settings.ShowBottom);
    visit(u"FileType"_s, settings.FileType);
    visit(u"PreviewVideoText"_s, settings.PreviewVideoText);
    visit(u"AlarmSound"_s, settings.AlarmSound);
    visit(u"AutoCloseVideo"_s, settings.AutoCloseVideo);
    visit(u"AutoCloseTime"_s, settings.AutoCloseTime);
}

int number(const QString& text)
{
    return int(std::strtol(text.toLatin1().constData(), nullptr, 10)); // its leading digits, or 0
}

void read(const QString& text, QString& folder)
{
    // Older files may name folders of another system.
    if (const QString path = QDir::cleanPath(QString(text).replace(u'\\', u'/')); QDir::isAbsolutePath(path))
        folder = path;
}
void read(const QString& text, int& value)
{
    value = number(text);
}
void read(const QString& text, bool& value)
{
    value = number(text) != 0;
}
void read(const QString& text, RecordFileType& value)
{
    value = number(text) == int(RecordFileType::Avi) ? RecordFileType::Avi : RecordFileType::H264;
}

QString write(const QString& folder)
{
    return folder;
}
QString write(int value)
{
    return QString::number(value);
}
QString write(RecordFileType value)
{
    return QString::number(int(value));
}

/// The bands of the track colours, each with five attributes that are told by their places.
template <typename Element>
std::vector<Element*> colourElements(Element& document)
{
    std::vector<Element*> found;
    if (Element* locus = document.find(u"Locus")) {
        for (auto& element : locus->children) {
            if (element.name == "LocusColor"_L1 && element.attributes.size() >= 5)
                found.push_back(&element);
        }
    }
    return found;
}

/// Puts what the operator chose into the settings of a newer version.
void carryOver(const XmlElement& old, XmlElement& fresh)
{
    const XmlElement* oldLanguage = old.find(u"Language");
    XmlElement* freshLanguage = fresh.find(u"Language");
    if (oldLanguage && freshLanguage)
        freshLanguage->setAttribute(u"cursel"_s, oldLanguage->attribute(u"cursel"));

    const auto carryText = [&](const QString& name) {
        const XmlElement* from = old.find(name);
        XmlElement* to = fresh.find(name);
        if (from && to)
            to->text = from->text;
    };
    const SysConfig any;
    forEachElement(any, [&](const QString& name, const auto&) { carryText(name); });
    for (const QString& name : {u"FirmwareUser"_s, u"FirmwarePassword"_s, u"ColorEnable"_s})
        carryText(name);

    const auto oldColours = colourElements(old);
    const auto freshColours = colourElements(fresh);
    if (freshColours.size() >= oldColours.size()) {
        for (size_t i = 0; i < oldColours.size(); ++i)
            *freshColours[i] = *oldColours[i];
    }
}

/// Makes the settings from the template when there are none, or takes them over into a newer template.
void UpgradeSysConfig(const QString& templatePath)
{
    auto fresh = load(templatePath);
    auto old = load(settingsFile());
    if (!old) {
        if (!fresh)
            return;
        putAside(settingsFile());
        writeFile(settingsFile(), writeXml(*fresh));
        return;
    }

    bool changed = RememberedUsers::ConvertOldUserList(*old);
    changed |= ProtectFirmwarePassword(*old);
    const XmlElement* oldVersion = old->find(u"ApplicationVersion");
    const XmlElement* freshVersion = fresh ? fresh->find(u"ApplicationVersion") : nullptr;
    if (oldVersion && freshVersion &&
        oldVersion->attribute(u"Version") != freshVersion->attribute(u"Version")) {
        carryOver(*old, *fresh);
        old = std::move(fresh);
        changed = true;
    }
    if (changed)
        writeFile(settingsFile(), writeXml(*old));
}
} // namespace

SysConfig ReadSysConfig(const QString& templatePath)
{
    UpgradeSysConfig(templatePath);

    SysConfig settings;
    const QString media = Folders::media();
    settings.Capture = media + "/Capture"_L1;
    settings.Record = media + "/Record"_L1;
    settings.DownRecord = media + "/DownLoad/Record"_L1;
    settings.DownPicture = media + "/DownLoad/Picture"_L1;
    settings.CutRecord = media + "/CutRecord"_L1;
    settings.ExportExcel = media + "/ExportExcel"_L1;

    if (const auto document = load(settingsFile())) {
        const auto readText = [](const QString& text, auto& value) {
            if (!text.isEmpty())
                read(text, value);
        };
        const auto readElement = [&](const QString& name, auto& value) {
            if (const XmlElement* element = document->find(name))
                readText(element->text.trimmed(), value);
        };
        if (const XmlElement* company = document->find(u"Company"))
            readText(company->attribute(u"type"), settings.clientMode);
        if (settings.clientMode != ClientMode::Locks && settings.clientMode != ClientMode::SingleMap)
            settings.clientMode = ClientMode::Ordinary;
        if (const XmlElement* language = document->find(u"Language"))
            settings.languageIndex = std::max(0, number(language->attribute(u"cursel")) - 1);
        readElement(u"ShowCaption"_s, settings.ShowCaption);
        forEachElement(settings, readElement);
    }

    for (const QString* folder : {&settings.Capture, &settings.Record, &settings.DownRecord,
                                  &settings.DownPicture, &settings.CutRecord, &settings.ExportExcel})
        QDir().mkpath(*folder);
    return settings;
}

bool WriteSysConfig(const SysConfig& settings, QString* error)
{
    auto document = load(settingsFile());
    XmlElement* language = document ? document->find(u"Language") : nullptr;
    bool complete = language;
    if (language)
        language->setAttribute(u"cursel"_s, QString::number(settings.languageIndex + 1));
    int visited = 0;
    forEachElement(settings, [&](const QString& name, const auto& value) {
        constexpr int inEveryVersion = 11;
        XmlElement* element = document ? document->find(name) : nullptr;
        if (element)
            element->text = write(value);
        else if (visited < inEveryVersion)
            complete = false;
        ++visited;
    });
    if (complete)
        return writeFile(settingsFile(), writeXml(*document), error);
    if (error)
        *error = settingsFile(); // damaged
    return false;
}

GIS_TRACK_SEGMENT ReadTrackColors()
{
    GIS_TRACK_SEGMENT colors;
    colors.bySpeed = false;
    for (auto& band : colors.bands)
        band.enabled = false;
    const auto document = load(settingsFile());
    if (!document)
        return colors;
    if (const XmlElement* enable = document->find(u"ColorEnable"))
        read(enable->text, colors.bySpeed);
    const auto elements = colourElements(*document);
    for (size_t i = 0; i < std::min(elements.size(), colors.bands.size()); ++i) {
        const auto& attributes = elements[i]->attributes;
        GIS_TRACK_SEGMENT::Band& band = colors.bands[i];
        read(attributes[1].second, band.enabled);
        read(attributes[2].second, band.from);
        read(attributes[3].second, band.to);
        const int blueGreenRed = number(attributes[4].second);
        band.color = qRgb(blueGreenRed & 0xFF, blueGreenRed >> 8 & 0xFF, blueGreenRed >> 16 & 0xFF);
    }
    return colors;
}

bool WriteTrackColors(const GIS_TRACK_SEGMENT& colors, QString* error)
{
    auto document = load(settingsFile());
    if (!document) {
        if (error)
            *error = settingsFile();
        return false;
    }
    if (XmlElement* enable = document->find(u"ColorEnable"))
        enable->text = write(colors.bySpeed);
    const auto elements = colourElements(*document);
    for (size_t i = 0; i < std::min(elements.size(), colors.bands.size()); ++i) {
        auto& attributes = elements[i]->attributes;
        const GIS_TRACK_SEGMENT::Band& band = colors.bands[i];
        attributes[1].second = write(band.enabled);
        attributes[2].second = write(band.from);
        attributes[3].second = write(band.to);
        attributes[4].second = write(qBlue(band.color) << 16 | qGreen(band.color) << 8 | qRed(band.color));
    }
    return writeFile(settingsFile(), writeXml(*document), error);
}

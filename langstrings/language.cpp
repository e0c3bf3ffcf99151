#include "langstrings/language.h"

#include <QHash>
#include <QMutex>

#include <tinyxml.h>

#include "support/base/files.h"

using namespace Qt::StringLiterals;

namespace {

struct Languages
{
    QMutex mutex;
    int lastHandle = 0;
    QHash<int, QStringList> texts;
};

Languages& languages()
{
    static Languages all;
    return all;
}

void collectTexts(const TiXmlElement& parent, QStringList& texts)
{
    for (auto element = parent.FirstChildElement(); element; element = element->NextSiblingElement()) {
        // An element without text takes its number too: the numbers behind it must not move.
        if (element->ValueStr() == "string" && element->Attribute("id")) {
            const char* text = element->GetText();
            texts.append(QString::fromUtf8(text ? text : ""));
        }
        collectTexts(*element, texts);
    }
}

} // namespace

int InitLanguageLibW(const QString& path)
{
    const auto content = readFile(path);
    if (!content)
        return 0;
    TiXmlDocument document;
    document.Parse(content->constData(), nullptr, TIXML_ENCODING_UTF8);
    if (document.Error())
        return 0;
    QStringList texts;
    const TiXmlElement* root = document.RootElement();
    if (root && root->ValueStr() == "StringTable")
        collectTexts(*root, texts);

    Languages& all = languages();
    const QMutexLocker lock(&all.mutex);
    all.texts.insert(++all.lastHandle, texts);
    return all.lastHandle;
}

QString LoadStringFromXmlW(int language, quint32 number)
{
    Languages& all = languages();
    const QMutexLocker lock(&all.mutex);
    const auto texts = all.texts.constFind(language);
    if (texts == all.texts.constEnd())
        return {};
    return number < quint32(texts->size()) ? texts->at(number) : u""_s;
}

void ReleaseLanguageLib(int language)
{
    Languages& all = languages();
    const QMutexLocker lock(&all.mutex);
    all.texts.remove(language);
}

#include "program/controls/texts.h"

#include <atomic>

#include "langstrings/language.h"

namespace {
std::atomic<int> language = 0;
}

QString LoadText(quint32 number)
{
    const int asked = language;
    const QString text = LoadStringFromXmlW(asked, number);
    // Null: the language was exchanged in between.
    return text.isNull() && language != asked ? LoadText(number) : text;
}

QString shortened(const QString& text, qsizetype longest)
{
    const bool isCutInHalf = longest > 0 && longest < text.size() && text[longest - 1].isHighSurrogate();
    return text.left(longest - isCutInHalf);
}

bool setLanguageFile(const QString& path)
{
    const int next = InitLanguageLibW(path);
    if (!next)
        return false;
    ReleaseLanguageLib(language.exchange(next));
    return true;
}

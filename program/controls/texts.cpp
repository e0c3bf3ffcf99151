#include "program/controls/texts.h"

#include <atomic>

#include "langstrings/language.h"
#include "support/base/text.h"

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

QString elided(const QString& text, qsizetype longest)
{
    return text.size() > longest ? shortened(text, longest) + u'…' : text;
}

QString inShort(const QStringList& lines, size_t all)
{
    constexpr size_t most = 5;
    constexpr qsizetype longest = 200;
    QStringList shown;
    for (const QString& line : lines.first(qsizetype(std::min(most, all))))
        shown.append(elided(line, longest));
    if (all > most)
        shown.append(fillText(LoadText(2740), {quint64(all - most)}));
    return shown.join(u'\n');
}

bool setLanguageFile(const QString& path)
{
    const int next = InitLanguageLibW(path);
    if (!next)
        return false;
    ReleaseLanguageLib(language.exchange(next));
    return true;
}

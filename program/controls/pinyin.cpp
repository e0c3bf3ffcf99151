/*
 * Replaces characters from U+4E00 to U+9FA5 by the letter at their offset in a table; others stay,
 * and so does the length.
 */
#include "program/controls/pinyin.h"

#include "pinyin_letters.h"

QString GetPinyinInitials(const QString& text)
{
    QString initials = text;
    for (QChar& character : initials) {
        if (character >= QChar(0x4E00) && character <= QChar(0x9FA5))
            character = QLatin1Char(pinyinLetters[character.unicode() - 0x4E00]);
    }
    return initials;
}

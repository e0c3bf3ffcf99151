#include "program/controls/sort_key.h"

#include <QRegularExpression>

#include "program/controls/pinyin.h"

using namespace Qt::StringLiterals;

SortKey::SortKey(const QString& text, bool textOnly)
{
    static const QRegularExpression number(u"^\\d*\\.?\\d*$"_s);
    static const QRegularExpression address(u"^(\\d{1,3})\\.(\\d{1,3})\\.(\\d{1,3})\\.(\\d{1,3})$"_s);
    static const QRegularExpression date(u"^(\\d\\d)-(\\d\\d)-(\\d{4})$"_s);

    if (textOnly) {
        initials = GetPinyinInitials(text);
    } else if (number.match(text).hasMatch()) {
        kind = Number;
        value = text.toDouble(); // 0 for an empty text
    } else if (const auto part = address.match(text); part.hasMatch()) {
        kind = Address;
        for (int i = 1; i <= 4; ++i)
            value = value * 1000 + part.captured(i).toInt();
    } else if (const auto part = date.match(text); part.hasMatch()) {
        kind = Date;
        value =
            part.captured(3).toDouble() * 10000 + part.captured(2).toInt() * 100 + part.captured(1).toInt();
    } else {
        initials = GetPinyinInitials(text);
    }
}

#include "support/base/text.h"

#include <cerrno>
#include <iconv.h>

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {
/// One conversion; characters that the target lacks, and broken bytes, become the replacement.
QByteArray convert(const char* to, const char* from, QByteArrayView input, qsizetype unit,
                   QByteArrayView replacement)
{
    // The C library unloads its tables when nobody has them open, and loading takes longer than converting.
    struct Tables
    {
        ~Tables() { iconv_close(open); }
        const iconv_t open = iconv_open("GBK", "UTF-16LE");
    };
    static const Tables kept;
    const iconv_t converter = iconv_open(to, from);
    if (converter == iconv_t(-1))
        return {};
    QByteArray output;
    output.reserve(input.size() * 2);
    char* in = const_cast<char*>(input.data());
    size_t left = size_t(input.size());
    char buffer[4096];
    while (left > 0) {
        char* out = buffer;
        size_t room = sizeof buffer;
        const size_t result = iconv(converter, &in, &left, &out, &room);
        output.append(buffer, out - buffer);
        if (result != size_t(-1) || errno == E2BIG)
            continue;
        output.append(replacement);
        const size_t skipped = std::min(left, size_t(unit));
        in += skipped;
        left -= skipped;
    }
    iconv_close(converter);
    return output;
}

const QRegularExpression& placeholder()
{
    static const QRegularExpression expression(
        u"%(?:%|([-+ 0#]{0,5})(\\d{0,3})(?:\\.(\\d{1,2}))?(?:hh|h|ll|l|I64)?([sdiuxXf]))"_s);
    return expression;
}
} // namespace

QString fromGbk(QByteArrayView bytes)
{
    const QByteArray utf16 = convert("UTF-16LE", "GBK", bytes, 1, QByteArrayView("\xFD\xFF", 2));
    return QString(reinterpret_cast<const QChar*>(utf16.constData()), utf16.size() / 2);
}

QByteArray toGbk(const QString& text, qsizetype maxBytes)
{
    const QString plain = QString(text).replace(QChar(QChar::Nbsp), u' '); // it lacks the joined blank
    const QByteArrayView utf16(reinterpret_cast<const char*>(plain.constData()), plain.size() * 2);
    QByteArray bytes = convert("GBK", "UTF-16LE", utf16, 2, "?");
    if (maxBytes >= 0 && bytes.size() > maxBytes) {
        qsizetype end = 0;
        while (end < maxBytes) {
            const qsizetype length = uchar(bytes[end]) >= 0x81 ? 2 : 1;
            if (end + length > maxBytes)
                break;
            end += length;
        }
        bytes.truncate(end);
    }
    return bytes;
}

QString fillText(const QString& format, std::initializer_list<QVariant> values)
{
    QString filled;
    qsizetype copied = 0;
    auto value = values.begin();
    auto matches = placeholder().globalMatch(format);
    while (matches.hasNext()) {
        const auto match = matches.next();
        filled += QStringView(format).mid(copied, match.capturedStart() - copied);
        copied = match.capturedEnd();
        if (match.capturedLength(4) == 0) {
            filled += u'%';
            continue;
        }
        const QString flags = match.captured(1);
        const int width = match.capturedView(2).toInt();
        const int precision = match.capturedLength(3) ? match.capturedView(3).toInt() : -1;
        const QChar kind = match.captured(4).front();
        bool usable = value != values.end();
        QString text;
        if (usable && kind == u's') {
            text = value->toString();
            if (precision >= 0)
                text.truncate(precision);
        } else if (usable && kind == u'f') {
            text = QString::number(value->toDouble(&usable), 'f', precision < 0 ? 6 : precision);
        } else if (usable && kind.toLower() == u'x') {
            text = QString::number(value->toULongLong(&usable), 16);
            if (kind == u'X')
                text = text.toUpper();
        } else if (usable && kind == u'u') {
            text = QString::number(value->toULongLong(&usable));
        } else if (usable) {
            text = QString::number(value->toLongLong(&usable));
        }
        if (value != values.end())
            ++value;
        if (!usable) {
            filled += match.capturedView();
            continue;
        }
        if (flags.contains(u'+') && kind != u's' && !text.startsWith(u'-'))
            text.prepend(u'+');
        if (flags.contains(u'-')) {
            text = text.leftJustified(width);
        } else if (flags.contains(u'0') && kind != u's') {
            const bool sign = text.startsWith(u'-') || text.startsWith(u'+');
            text.insert(sign, QString(qMax(0, width - text.size()), u'0'));
        } else {
            text = text.rightJustified(width);
        }
        filled += text;
    }
    return filled.append(QStringView(format).mid(copied));
}

QStringList placeholders(const QString& format)
{
    QStringList found;
    auto matches = placeholder().globalMatch(format);
    while (matches.hasNext())
        found.append(matches.next().captured());
    return found;
}

QString safeFileName(const QString& text, qsizetype longest)
{
    QString name;
    for (const QChar character : text.trimmed().left(longest)) {
        const bool plain = character.unicode() >= 0x20 && character.unicode() != 0x7F &&
                           !u"/\\:*?\"<>|"_s.contains(character);
        name += plain ? character : u'_';
    }
    while (name.startsWith(u'.'))
        name[0] = u'_';
    return name.isEmpty() ? u"_"_s : name;
}

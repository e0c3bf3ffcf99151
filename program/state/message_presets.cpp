#include "program/state/message_presets.h"

#include "program/controls/texts.h"
#include "support/base/files.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr qsizetype recordSize = LongestMessage + 1;

QString presetPath()
{
    return Folders::settings() + "/SMS.dat"_L1;
}

/// Those that the platform's code page lacks. What was unreadable before is none of them.
QStringList lostCharacters(const QString& text)
{
    QStringList lost;
    for (const char32_t character : text.toUcs4()) {
        const QString one = QString::fromUcs4(&character, 1);
        const bool isKept = character < 0x80 || character == QChar::Nbsp ||
                            character == QChar::ReplacementCharacter || fromGbk(toGbk(one)) == one;
        if (!isKept && !lost.contains(one))
            lost.append(one);
    }
    return lost;
}
} // namespace

QByteArray messageBytes(const QString& message)
{
    return toGbk(QString(message).replace(u'\n', "\r\n"_L1));
}

QStringList readMessagePresets()
{
    QStringList presets;
    const QByteArray content = readFile(presetPath()).value_or(QByteArray());
    for (qsizetype start = 0; start < content.size(); start += recordSize) {
        const QByteArrayView record =
            QByteArrayView(content).sliced(start, std::min(recordSize, content.size() - start));
        const qsizetype end = record.indexOf('\0');
        const QString text =
            fromGbk(end < 0 ? record.first(std::min(record.size(), LongestMessage)) : record.first(end));
        presets.append(QString(text).replace("\r\n"_L1, "\n"_L1));
    }
    return presets;
}

bool writeMessagePresets(const QStringList& presets, QString* error)
{
    QByteArray content;
    for (const QString& preset : presets) {
        if (const QStringList lost = lostCharacters(preset); !lost.isEmpty()) {
            *error = fillText(LoadText(2672), {lost.join(u' ')});
            return false;
        }
        content += messageBytes(preset).leftJustified(recordSize, '\0', true);
    }
    return writeFile(presetPath(), content, error);
}

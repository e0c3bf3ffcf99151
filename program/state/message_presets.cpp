#include "program/state/message_presets.h"

#include "support/base/files.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr qsizetype recordSize = LongestMessage + 1;

QString presetPath()
{
    return Folders::settings() + "/SMS.dat"_L1;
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
    for (const QString& preset : presets)
        content += messageBytes(preset).leftJustified(recordSize, '\0', true);
    return writeFile(presetPath(), content, error);
}

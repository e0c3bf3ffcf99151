#include "program/state/gbk_xml.h"

#include "support/base/files.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

std::optional<XmlElement> readGbkXml(const QString& path)
{
    const auto file = readFile(path);
    return file ? parseXml(fromGbk(*file).toUtf8()) : std::nullopt;
}

bool writeGbkXml(const QString& path, const XmlElement& root, QString* error)
{
    const QString document = QString::fromUtf8(writeXml(root));
    QByteArray bytes;
    for (const char32_t character : document.toUcs4()) {
        const QString text = QString::fromUcs4(&character, 1);
        const QByteArray encoded = toGbk(text);
        bytes += fromGbk(encoded) == text ? encoded : "&#" + QByteArray::number(uint(character)) + ";";
    }
    return writeFile(path, bytes, error);
}

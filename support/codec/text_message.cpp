#include "support/codec/text_message.h"

#include <algorithm>

namespace {
constexpr QByteArrayView emptyLine("\r\n\r\n");
constexpr QByteArrayView lineEnd("\r\n");
} // namespace

QByteArray TextMessage::header(QByteArrayView name) const
{
    const auto found = std::ranges::find_if(
        headers, [name](const auto& header) { return header.first.compare(name, Qt::CaseInsensitive) == 0; });
    return found == headers.end() ? QByteArray() : found->second;
}

void TextMessageReader::add(QByteArrayView bytes)
{
    if (broken)
        return;
    if (position == waiting.size())
        waiting.clear(); // gives back the room of a large message
    else
        waiting.remove(0, position);
    position = 0;
    waiting.append(bytes);
}

std::optional<TextMessage> TextMessageReader::fail()
{
    broken = true;
    waiting.clear();
    begun.reset();
    return {};
}

std::optional<TextMessage> TextMessageReader::next()
{
    if (broken)
        return {};
    const QByteArrayView rest = QByteArrayView(waiting).sliced(position);
    if (!begun) {
        const qsizetype end = rest.first(std::min(rest.size(), LargestHeader)).indexOf(emptyLine);
        if (end < 0)
            return rest.size() >= LargestHeader ? fail() : std::nullopt;
        if (!readHeader(rest.first(end)))
            return fail();
        position += end + emptyLine.size();
        return next();
    }
    if (rest.size() < bodyLength)
        return {};
    begun->body = rest.first(bodyLength).toByteArray();
    position += bodyLength;
    return std::exchange(begun, std::nullopt);
}

bool TextMessageReader::readHeader(QByteArrayView header)
{
    begun.emplace();
    bodyLength = 0;
    while (!header.isEmpty()) {
        const qsizetype end = header.indexOf(lineEnd);
        const QByteArrayView line = end < 0 ? header : header.first(end);
        header = end < 0 ? QByteArrayView() : header.sliced(end + lineEnd.size());
        if (begun->firstLine.isEmpty()) {
            begun->firstLine = line.trimmed().toByteArray();
            if (begun->firstLine.isEmpty())
                return false;
            continue;
        }
        const qsizetype colon = line.indexOf(':');
        if (colon < 0)
            continue;
        begun->headers.emplace_back(line.first(colon).trimmed().toByteArray(),
                                    line.sliced(colon + 1).trimmed().toByteArray());
    }
    if (const QByteArray length = begun->header("Content-Length"); !length.isEmpty()) {
        bool isNumber = false;
        bodyLength = length.toLongLong(&isNumber);
        if (!isNumber || bodyLength < 0 || bodyLength > LargestBody)
            return false;
    }
    return true;
}

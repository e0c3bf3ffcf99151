#include "mapengine/dxf/dxf_writer.h"

#include <charconv>
#include <cmath>

void DxfWriter::begin(int group) const
{
    char text[16];
    const char* end = std::to_chars(text, text + sizeof text, group).ptr;
    for (auto length = end - text; length < 3; ++length)
        bytes += ' ';
    bytes.append(text, end - text);
    bytes += '\n';
}

void DxfWriter::dxfReal(int group, double value) const
{
    begin(group);
    char text[512]; // the largest number has 309 digits, the smallest 324 places
    const char* end =
        std::to_chars(text, text + sizeof text, std::isfinite(value) ? value : 0, std::chars_format::fixed)
            .ptr;
    bytes.append(text, end - text);
    if (std::find(static_cast<const char*>(text), end, '.') == end)
        bytes += ".0";
    bytes += '\n';
}

void DxfWriter::dxfInt(int group, int value) const
{
    begin(group);
    char text[16];
    bytes.append(text, std::to_chars(text, text + sizeof text, value).ptr - text);
    bytes += '\n';
}

void DxfWriter::dxfHex(int group, int value) const
{
    begin(group);
    bytes += QByteArray::number(value, 16).toUpper();
    bytes += '\n';
}

void DxfWriter::dxfString(int group, const char* value) const
{
    begin(group);
    const qsizetype start = bytes.size();
    bytes += value;
    std::replace_if(
        bytes.begin() + start, bytes.end(), [](char c) { return c == '\n' || c == '\r'; }, ' ');
    bytes += '\n';
}

QByteArray DxfWriter::finish()
{
    // The library always names FFFF, which a large drawing has long given away.
    const QByteArray name = "$HANDSEED\n  5\n";
    if (const qsizetype seed = bytes.indexOf(name); seed >= 0) {
        const qsizetype start = seed + name.size();
        const qulonglong next = std::max(0xffffUL, getNextHandle());
        bytes.replace(start, bytes.indexOf('\n', start) - start, QByteArray::number(next, 16).toUpper());
    }
    return std::exchange(bytes, {});
}

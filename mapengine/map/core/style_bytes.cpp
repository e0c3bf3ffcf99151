#include "mapengine/map/core/style_bytes.h"

#include <cmath>

namespace {
const qsizetype longestFontName = 31;

/// The fields of a style, one call for each flag, from the lowest bit up.
template <typename Pass>
void passFields(const SYMBOL_STYLE&, const Pass& pass)
{
    pass(&SYMBOL_STYLE::LineStyle);
    pass(&SYMBOL_STYLE::FillStyle);
    pass(&SYMBOL_STYLE::PointStyle);
    pass(&SYMBOL_STYLE::LabelStyle);
    pass(&SYMBOL_STYLE::PointWidth, &SYMBOL_STYLE::PointHeight);
    pass(&SYMBOL_STYLE::PointDir);
    pass(&SYMBOL_STYLE::LineWidth);
    pass(&SYMBOL_STYLE::FrontColor);
    pass(&SYMBOL_STYLE::BackColor);
    pass(&SYMBOL_STYLE::BoundColor);
    pass(&SYMBOL_STYLE::BoundWidth);
}

template <typename Pass>
void passFields(const LABEL_INFO&, const Pass& pass)
{
    pass(&LABEL_INFO::FontName);
    pass(&LABEL_INFO::FontSize);
    pass(&LABEL_INFO::FontFrontColor);
    pass(&LABEL_INFO::FontBackColor);
    pass(&LABEL_INFO::FontNorth);
    pass(&LABEL_INFO::FontOffset);
    pass(&LABEL_INFO::FontInterval);
    pass(&LABEL_INFO::FontAline);
    pass(&LABEL_INFO::LabelDup);
    pass(&LABEL_INFO::LabelAutoAdjust);
    pass(&LABEL_INFO::LabelLineWords);
    pass(&LABEL_INFO::LabelPos);
    pass(&LABEL_INFO::FontWeight);
    pass(&LABEL_INFO::FontAngle);
    pass(&LABEL_INFO::LabelVertical);
    pass(&LABEL_INFO::LabelScatter);
    pass(&LABEL_INFO::LabelOverlap);
    pass(&LABEL_INFO::LabelRepeat);
    pass(&LABEL_INFO::LabelSeparator);
}

template <typename Value>
bool differ(const Value& a, const Value& b)
{
    return a != b;
}

bool differ(const QString& a, const QString& b)
{
    return a.compare(b, Qt::CaseInsensitive) != 0;
}

template <typename Value>
void writeField(ByteWriter& writer, const Value& value)
{
    writer.write(value);
}

void writeField(ByteWriter& writer, const QString& text)
{
    for (const QChar character : text.left(longestFontName))
        writer.write(character.unicode());
    writer.write(char16_t(0));
}

template <typename Style>
void writeStyle(ByteWriter& writer, const Style& style)
{
    const Style usual;
    uint32_t flag = 1, flags = 0;
    ByteWriter fields;
    passFields(style, [&](auto... field) {
        if ((differ(style.*field, usual.*field) || ...)) {
            flags |= flag;
            (writeField(fields, style.*field), ...);
        }
        flag <<= 1;
    });
    writer.write(flags);
    writer.write(fields.bytes());
}

// A field that is cut off, or no number, keeps the value it has.

template <typename Value>
void readField(ByteReader& reader, Value& value)
{
    const Value stored = reader.read<Value>();
    if (reader.ok() && std::isfinite(double(stored)))
        value = stored;
}

void readField(ByteReader& reader, bool& value)
{
    const auto stored = reader.read<uint8_t>();
    if (reader.ok())
        value = stored != 0;
}

void readField(ByteReader& reader, QString& text)
{
    QString stored;
    while (const auto character = reader.read<char16_t>())
        stored += QChar(character);
    if (reader.ok())
        text = stored.left(longestFontName);
}

template <typename Style>
bool readStyle(ByteReader& reader, Style& style)
{
    const auto flags = reader.read<uint32_t>();
    uint32_t flag = 1, unknown = 1;
    passFields(style, [&unknown](auto...) { unknown <<= 1; });
    if (flags >= unknown)
        return false;
    passFields(style, [&](auto... field) {
        if (flags & flag)
            (readField(reader, style.*field), ...);
        flag <<= 1;
    });
    return true;
}
} // namespace

void WriteStyle(ByteWriter& writer, const SYMBOL_STYLE& style)
{
    writeStyle(writer, style);
}

void WriteStyle(ByteWriter& writer, const LABEL_INFO& style)
{
    writeStyle(writer, style);
}

bool ReadStyle(ByteReader& reader, SYMBOL_STYLE& style)
{
    return readStyle(reader, style);
}

bool ReadStyle(ByteReader& reader, LABEL_INFO& style)
{
    return readStyle(reader, style);
}

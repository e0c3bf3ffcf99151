// The bytes that stores keep beside a feature's geometry: where its label stands, then its two styles. A
// style is a word of flags and behind it those fields that differ from the defaults.

#include <cmath>

#include "platform/map/core/feature.h"
#include "support/base/bytes.h"

namespace {
const qsizetype longestFontName = 31;

/// The fields of a style, one call for each flag, from the lowest bit up.
template <typename Pass>
void passFields(Pass& pass, const SYMBOL_STYLE&)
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
void passFields(Pass& pass, const LABEL_INFO&)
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

template <typename Style>
class StyleWriter
{
public:
    StyleWriter(const Style& style, ByteWriter& writer) : style(style)
    {
        passFields(*this, style);
        writer.write(flags);
        writer.write(fields.bytes());
    }

    template <typename... Value>
    void operator()(Value Style::*... field)
    {
        if ((differ(style.*field, usual.*field) || ...)) {
            flags |= flag;
            (write(style.*field), ...);
        }
        flag <<= 1;
    }

private:
    template <typename Value>
    static bool differ(const Value& a, const Value& b)
    {
        return a != b;
    }
    static bool differ(const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) != 0; }

    template <typename Value>
    void write(const Value& value)
    {
        fields.write(value);
    }
    void write(const QString& text)
    {
        for (const QChar character : text.left(longestFontName))
            fields.write(character.unicode());
        fields.write(char16_t(0));
    }

    const Style& style;
    const Style usual;
    uint32_t flag = 1;
    uint32_t flags = 0;
    ByteWriter fields;
};

/// Fields that are cut off, or no numbers, keep the value they have.
template <typename Style>
class StyleReader
{
public:
    StyleReader(Style& style, ByteReader& reader)
        : style(style), reader(reader), flags(reader.read<uint32_t>())
    {
        passFields(*this, style);
    }

    template <typename... Value>
    void operator()(Value Style::*... field)
    {
        if (flags & flag)
            (read(style.*field), ...);
        flag <<= 1;
    }

private:
    template <typename Value>
    void read(Value& value)
    {
        const Value stored = reader.read<Value>();
        if (reader.ok() && std::isfinite(double(stored)))
            value = stored;
    }
    void read(bool& value)
    {
        const auto stored = reader.read<uint8_t>();
        if (reader.ok())
            value = stored != 0;
    }
    void read(QString& text)
    {
        QString stored;
        while (const auto character = reader.read<char16_t>())
            stored += QChar(character);
        if (reader.ok())
            text = stored.left(longestFontName);
    }

    Style& style;
    ByteReader& reader;
    const uint32_t flags;
    uint32_t flag = 1;
};
} // namespace

QByteArray CFeature::GetExternData() const
{
    ByteWriter writer;
    writeAnchor(writer);
    StyleWriter<SYMBOL_STYLE>(symbolStyle, writer);
    if (symbolStyle.LabelStyle != -1)
        StyleWriter<LABEL_INFO>(labelInfo, writer);
    return writer.bytes();
}

bool CFeature::SetExternData(QByteArrayView data)
{
    ByteReader reader(data);
    readAnchor(reader);
    if (!reader.ok())
        return false;
    StyleReader<SYMBOL_STYLE>(symbolStyle, reader);
    if (symbolStyle.LabelStyle != -1)
        StyleReader<LABEL_INFO>(labelInfo, reader);
    return true;
}

void CFeature::writeAnchor(ByteWriter& writer) const
{
    writer.write(labelPos.x);
    writer.write(labelPos.y);
}

void CFeature::readAnchor(ByteReader& reader)
{
    const double x = reader.read<double>(), y = reader.read<double>();
    if (reader.ok() && std::isfinite(x) && std::isfinite(y))
        labelPos.Set(x, y);
}

// The bytes that stores keep beside a feature's geometry: where its label stands, then its two styles.

#include <cmath>

#include "mapengine/map/core/feature.h"
#include "mapengine/map/core/style_bytes.h"

QByteArray CFeature::GetExternData() const
{
    ByteWriter writer;
    writeAnchor(writer);
    WriteStyle(writer, symbolStyle);
    if (symbolStyle.LabelStyle != -1)
        WriteStyle(writer, labelInfo);
    return writer.bytes();
}

bool CFeature::SetExternData(QByteArrayView data)
{
    if (data.size() < anchorSize())
        return false;
    ByteReader styles(data.sliced(anchorSize())), anchors(data);
    SYMBOL_STYLE symbol = symbolStyle;
    LABEL_INFO label = labelInfo;
    const bool understood =
        ReadStyle(styles, symbol) && (symbol.LabelStyle == -1 || ReadStyle(styles, label));
    // Some stores keep the whole buffer into which other programs write them.
    constexpr qsizetype buffer = 512, part = 24;
    const bool isBuffer = data.size() >= buffer && (data.size() - buffer) % part == 0;
    if (!understood || (styles.ok() && !styles.atEnd() && !isBuffer))
        return false;
    symbolStyle = symbol;
    labelInfo = label;
    readAnchor(anchors);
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

#include "mapengine/stores/ogr/row_values.h"

#include <cmath>

#include <QDate>
#include <QStringDecoder>

#include <ogrsf_frmts.h>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/wkb.h"
#include "mapengine/stores/engine/dataset.h"
#include "mapengine/stores/engine/field_value.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

QString TextOf(const char* bytes)
{
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(QByteArrayView(bytes));
    return utf8.hasError() ? fromGbk(bytes) : text;
}

FeildType FieldTypeOf(const OGRFieldDefn& field)
{
    switch (field.GetType()) {
    case OFTInteger:
        return FeildType::Integer;
    case OFTInteger64:
        return FeildType::BigInt;
    case OFTReal:
        return FeildType::Double;
    case OFTBinary:
        return FeildType::Blob;
    case OFTDate:
    case OFTDateTime:
        return FeildType::DateTime;
    default:
        return FeildType::Char;
    }
}

QVariant ValueOf(const OGRFeature& row, int column)
{
    if (!row.IsFieldSetAndNotNull(column))
        return {};
    switch (FieldTypeOf(*row.GetFieldDefnRef(column))) {
    case FeildType::Integer:
    case FeildType::BigInt:
        return qint64(row.GetFieldAsInteger64(column));
    case FeildType::Double:
        return row.GetFieldAsDouble(column);
    case FeildType::Blob: {
        int size = 0;
        const GByte* bytes = const_cast<OGRFeature&>(row).GetFieldAsBinary(column, &size);
        return QByteArray(reinterpret_cast<const char*>(bytes), size);
    }
    case FeildType::DateTime:
        return TimeText(TextOf(row.GetFieldAsString(column)));
    default:
        return TextOf(row.GetFieldAsString(column));
    }
}

bool IsSameValue(const OGRFeature& a, const OGRFeature& b, int column, bool fillsWidth)
{
    const OGRFieldDefn& field = *a.GetFieldDefnRef(column);
    switch (field.GetType()) {
    case OFTInteger:
    case OFTInteger64:
        return a.GetFieldAsInteger64(column) == b.GetFieldAsInteger64(column);
    case OFTReal: {
        const double value = a.GetFieldAsDouble(column), other = b.GetFieldAsDouble(column);
        if (!std::isfinite(value))
            return value == other || (std::isnan(value) && std::isnan(other));
        const double digits = 1e-9 * std::abs(value);
        const int room = field.GetWidth() - int(QByteArray::number(value, 'f', 0).size()) - 1;
        const int decimals = std::max(fillsWidth ? room : 0, field.GetPrecision());
        const double rounded = field.GetWidth() > 0 ? 0.51 * std::pow(10, -decimals) : 0;
        return std::abs(value - other) <= std::max(digits, rounded);
    }
    case OFTString:
        return QByteArray(a.GetFieldAsString(column)).trimmed() ==
               QByteArray(b.GetFieldAsString(column)).trimmed();
    default:
        return b.IsFieldSetAndNotNull(column);
    }
}

/// With as many digits as the column has room for: other programs write more than it declares, too. Null when
/// that isn't enough.
static QByteArray digitsOf(double number, int width, int decimals)
{
    if (QByteArray::number(number, 'f', 0).size() > width)
        return {};
    QByteArray digits = QByteArray::number(number, 'f', decimals);
    if (digits.size() <= width && digits.toDouble() == number)
        return digits;
    const QByteArray exact = QByteArray::number(number, 'g', QLocale::FloatingPointShortest);
    if (exact.size() <= width)
        return exact;
    while (digits.size() > width && decimals > 0)
        digits = QByteArray::number(number, 'f', --decimals);
    return digits;
}

int DecimalsOf(double number, const OGRFieldDefn& column)
{
    const auto digits = [number](int decimals) { return QByteArray::number(number, 'f', decimals); };
    int decimals = column.GetPrecision();
    while (decimals < column.GetWidth() && digits(decimals).toDouble() != number &&
           digits(decimals + 1).size() <= column.GetWidth())
        ++decimals;
    return decimals;
}

QByteArray BytesOf(const QVariant& value, const OGRFieldDefn& column)
{
    constexpr int longestNumber = 18; // beside a longer one GDAL rounds all in its column
    QByteArray bytes;
    if (column.GetType() == OFTDate) {
        bytes = QDate::fromString(value.toString().left(10), Qt::ISODate).toString(u"yyyyMMdd"_s).toLatin1();
    } else if (column.GetType() == OFTReal) {
        bytes = digitsOf(value.toDouble(), column.GetWidth(), column.GetPrecision());
    } else {
        const qint64 number = value.toLongLong();
        const bool isHeld = column.GetType() == OFTInteger64 || number == int(number);
        bytes = isHeld ? QByteArray::number(number) : QByteArray();
        if (bytes.size() > longestNumber)
            bytes.clear();
    }
    if (bytes.isEmpty())
        throw StoreError{
            u"%1: the field cannot hold \"%2\""_s.arg(TextOf(column.GetNameRef()), value.toString())};
    return column.GetType() == OFTDate ? bytes : bytes.rightJustified(column.GetWidth());
}

QByteArray Recoded(const QByteArray& text, const QByteArray& from, const QByteArray& to)
{
    char* recoded = CPLRecode(text.data(), from.data(), to.data());
    const QByteArray bytes(recoded);
    CPLFree(recoded);
    return bytes;
}

std::unique_ptr<CFeature> FeatureOf(const OGRFeature& row)
{
    const OGRGeometry* stored = row.GetGeometryRef();
    if (!stored)
        return nullptr;
    const std::unique_ptr<OGRGeometry> flat(stored->getLinearGeometry());
    flat->flattenTo2D();
    QByteArray wkb(qsizetype(flat->WkbSize()), Qt::Uninitialized);
    if (flat->exportToWkb(wkbNDR, reinterpret_cast<unsigned char*>(wkb.data())) != OGRERR_NONE)
        return nullptr;
    auto feature = FromWkb(wkb);
    std::unique_ptr<CGeoCollection> all;
    if (feature && feature->GetType() == FeatureType::PolyLine)
        all = std::make_unique<CGeoMultiPolyline>();
    else if (feature && feature->GetType() == FeatureType::Polygon)
        all = std::make_unique<CGeoMultiPolygon>();
    if (!all)
        return feature;
    all->AddFeature(std::move(feature));
    return all;
}

FeatureType KindOf(int geometryType)
{
    switch (wkbFlatten(geometryType)) {
    case wkbPoint:
        return FeatureType::Point;
    case wkbMultiPoint:
        return FeatureType::MultiPoint;
    case wkbLineString:
    case wkbMultiLineString:
        return FeatureType::MultiPolyline;
    case wkbPolygon:
    case wkbMultiPolygon:
        return FeatureType::MultiPolygon;
    default:
        return FeatureType::None;
    }
}

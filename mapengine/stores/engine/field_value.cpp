#include "mapengine/stores/engine/field_value.h"

#include <charconv>
#include <cmath>

#include "mapengine/stores/engine/dataset.h"

using namespace Qt::StringLiterals;

double ToDouble(float number)
{
    // Filled with zeros because to_chars writes no end mark, which QByteArray needs.
    char text[32] = {};
    std::to_chars(text, std::end(text), number);
    return QByteArray(text).toDouble();
}

QString TimeText(const QString& text)
{
    // "2026/03/01T08:00:00.250" becomes "2026-03-01 08:00:00"; a date alone has 10 characters and
    // gets midnight.
    QString time = text.left(19).replace(u'T', u' ').replace(u'/', u'-');
    if (time.size() == 10)
        time += u" 00:00:00"_s;
    return time;
}

QVariant FitValue(const QVariant& value, const CFeildDef& field)
{
    if (!value.isValid())
        return {};
    const bool isText = value.typeId() == QMetaType::QString;
    // Blank text is no value for a number or a date, but stays text in a Char field.
    if (isText && field.type != FeildType::Char && value.toString().trimmed().isEmpty())
        return {};
    bool fits = true;
    QVariant fitting;
    switch (field.type) {
    case FeildType::Char:
        fitting = value.typeId() == QMetaType::Double ? NumberText(value.toDouble()) : value.toString();
        break;
    case FeildType::Bool:
        fitting = qint64(value.toBool());
        break;
    case FeildType::TinyInt:
    case FeildType::SmallInt:
    case FeildType::Integer:
    case FeildType::BigInt: {
        const bool isWhole = value.typeId() != QMetaType::Double;
        qint64 number = value.toLongLong(&fits);
        // Text such as "2.6" fails as a whole number and is rounded to 3 here, as a double is.
        if (!isWhole || !fits) {
            const double rounded = std::round(value.toDouble(&fits));
            // Stays just below the limit of qint64, about 9.22e18, beyond which the cast is
            // undefined. NaN fails the comparison too.
            fits = fits && std::abs(rounded) < 9.2e18;
            number = fits ? qint64(rounded) : 0;
        }
        fitting = number;
        break;
    }
    case FeildType::Float:
    case FeildType::Double:
        fitting = value.toDouble(&fits);
        break;
    case FeildType::DateTime:
        fitting = TimeText(value.toString());
        break;
    case FeildType::Blob:
        fitting = value.toByteArray();
        break;
    }
    if (!fits)
        throw StoreError{u"%1: \"%2\" is no %3"_s.arg(field.name, value.toString(), field.GetTypeName())};
    return fitting;
}

#pragma once

#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>
#include <variant>

#include "netclient/devcontrol/parameter_values.h"
#include "support/base/number.h"
#include "support/base/xml.h"

/// Settings in the messages of devices. Every family is a table of elements and of the members that hold
/// their values, in the order in which they are sent.

/// How strictly numbers are read.
enum class NumberRule
{
    Lenient, ///< as far as there are digits, cut to the width of the value: what a device has once
    Exact    ///< what is no number, or doesn't fit, is a failure: what it has for each channel
};

template <std::integral Number>
bool readValue(const QString& text, Number& value, NumberRule rule)
{
    if (rule == NumberRule::Lenient) {
        value = Number(std::strtoull(text.toLatin1(), nullptr, 10));
        return true;
    }
    bool isNumber = false;
    const qint64 number = text.toLongLong(&isNumber);
    if (!isNumber || !std::in_range<Number>(number))
        return false;
    value = Number(number);
    return true;
}
template <std::integral Number>
QString valueText(Number value)
{
    return QString::number(value);
}

/// Digits of each value in turn, the highest first; what the text lacks stays as it is.
template <typename Bits, size_t count>
bool readValue(const QString& text, std::array<Bits, count>& values, NumberRule)
{
    constexpr int digits = 2 * sizeof(Bits);
    const QByteArray all = text.toLatin1();
    for (size_t i = 0; i < count; ++i) {
        const QByteArray group = all.mid(qsizetype(i) * digits, digits);
        char* end = nullptr;
        const auto value = Bits(std::strtoul(group, &end, 16));
        if (end != group.constData())
            values[i] = value;
    }
    return true;
}
template <typename Bits, size_t count>
QString valueText(const std::array<Bits, count>& values)
{
    QString text;
    for (const Bits value : values)
        text += QString::number(value, 16).rightJustified(2 * sizeof(Bits), u'0');
    return text;
}

inline bool readValue(const QString& text, double& value, NumberRule)
{
    value = readNumber(text);
    return true;
}
inline QString valueText(double value)
{
    return QString::number(value, 'f', 2);
}

inline bool readValue(const QString& text, QString& value, NumberRule)
{
    value = text;
    return true;
}
inline QString valueText(const QString& value)
{
    return value;
}

inline bool readValue(const QString& text, ByteAddress& value, NumberRule)
{
    value = ByteAddress::read(text);
    return true;
}
inline QString valueText(const ByteAddress& value)
{
    return value.text();
}

/// What becomes of a value, added up.
enum FieldUse
{
    Ordinary = 0, ///< an answer without it is a failure
    MayLack = 1,  ///< a device may not have it
    ReadOnly = 2  ///< it is never sent
};

template <typename Record>
struct Field
{
    QStringView element;
    std::variant<qint8 Record::*, quint8 Record::*, quint16 Record::*, int Record::*, quint32 Record::*,
                 quint64 Record::*, double Record::*, QString Record::*, ByteAddress Record::*,
                 std::array<quint8, 4> Record::*, std::array<quint8, 32> Record::*,
                 std::array<quint32, 8> Record::*>
        member;
    int use = Ordinary;

    bool read(const QString& text, Record& record, NumberRule rule) const
    {
        return std::visit([&](auto value) { return readValue(text, record.*value, rule); }, member);
    }
    QString text(const Record& record) const
    {
        return std::visit([&](auto value) { return valueText(record.*value); }, member);
    }
};
template <typename Record>
using Fields = std::span<const Field<std::type_identity_t<Record>>>;

/// Reads what a device has once, wherever it stands; false when the answer lacks something.
template <typename Record>
bool readFields(const XmlElement& answer, Fields<Record> fields, Record& record)
{
    return std::ranges::all_of(fields, [&](const Field<Record>& field) {
        const XmlElement* element = answer.find(field.element);
        return element ? field.read(element->text, record, NumberRule::Lenient) : bool(field.use & MayLack);
    });
}
/// Reads an item of a list from its own children, which may lack any; false when a value makes no sense.
template <typename Record>
bool readItem(const XmlElement& item, Fields<Record> fields, Record& record)
{
    return std::ranges::all_of(fields, [&](const Field<Record>& field) {
        const XmlElement* element = item.child(field.element);
        return !element || field.read(element->text, record, NumberRule::Exact);
    });
}
template <typename Record>
void addFields(XmlElement& parent, Fields<Record> fields, const Record& record)
{
    for (const Field<Record>& field : fields) {
        if (!(field.use & ReadOnly))
            parent.add(field.element.toString(), field.text(record));
    }
}

/// The alarm outputs of an item; false when it lacks them.
bool readAlarmOutputs(const XmlElement& item, AlarmOutputs& outputs);
/// As many as the device has.
void addAlarmOutputs(XmlElement& item, const AlarmOutputs& outputs, int count);

#pragma once

#include <charconv>
#include <cmath>

#include <QString>

/// The number with which the text begins, as in "80 km/h". 0 when there is none, or a larger one than any
/// record holds: whoever shows or draws it may make a whole number of it.
inline double readNumber(const QString& text)
{
    constexpr double limit = 1e9;
    const QByteArray digits = text.trimmed().toLatin1();
    double number = 0;
    std::from_chars(digits.begin() + digits.startsWith('+'), digits.end(), number);
    return std::abs(number) < limit ? number : 0;
}

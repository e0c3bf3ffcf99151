#pragma once

#include <cmath>

#include <QString>

/// 0 for what is no number, or larger than any that a record holds: whoever shows or draws it may make a
/// whole number of it.
inline double readNumber(const QString& text)
{
    constexpr double limit = 1e9;
    const double number = text.toDouble();
    return std::abs(number) < limit ? number : 0;
}

#pragma once

#include <tuple>

#include <QString>

/// Where a text stands in a sorted list: texts that read as numbers ("12.5", also an empty one, as 0) come
/// first and by value, then IPv4 addresses, then dates ("31-12-2024"), then all others by their pinyin
/// initials.
struct SortKey
{
    SortKey() = default;
    explicit SortKey(const QString& text, bool textOnly = false);

    bool operator<(const SortKey& other) const
    {
        return std::tie(kind, value, initials) < std::tie(other.kind, other.value, other.initials);
    }

private:
    enum Kind
    {
        Number,
        Address,
        Date,
        Text
    };
    Kind kind = Text;
    double value = 0; ///< of a number, an address or a date
    QString initials;
};

#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <tuple>
#include <type_traits>
#include <vector>

/// Records that several people change at the same time: what one of them changed goes into the record as it
/// is by now, and all else stays. A record that is more than one value tells its parts, except those that
/// nobody can change:
///
///     static auto parts(auto& record)
///     {
///         return std::tuple_cat(apart(record.name, record.cameras), together(record.period, record.day));
///     }
///
/// Of a list, each row counts for itself, and so does each value of an array. Rows that have a number
/// (channel or Id) are known by it. Rows that mean the same at each place of an array tell whether they are
/// free and whether they are the same row as another; what is new there goes to a free place.

/// Each for itself. Numbers that are one value, as an hour and its minute, come as std::tie(hour, minute).
template <typename... Values>
auto apart(Values&&... values)
{
    return std::tuple<Values...>(std::forward<Values>(values)...);
}

/// Values that are right only together: where others changed some of them and the operator more, he looks at
/// both first.
template <typename... Values>
struct Together
{
    std::tuple<Values...> values;
};
template <typename... Values>
auto together(Values&&... values)
{
    return std::tuple(Together<Values...>{{std::forward<Values>(values)...}});
}

/// Numbers of which every bit counts for itself.
template <typename Word>
struct Bits
{
    Word& word;
};
template <typename... Words>
auto bits(Words&... words)
{
    return std::tuple(Bits<Words>{words}...);
}

template <typename Record>
concept HasParts = requires(Record& record)
{
    Record::parts(record);
};

template <typename Row>
concept HasFreePlaces = requires(const Row& row)
{
    row.isFree();
    row.isSame(row);
};

template <typename Row>
int numberOf(const Row& row)
{
    if constexpr (requires { row.channel; })
        return row.channel;
    else
        return row.Id;
}

/// How somebody's changes go with those of others; of several the worst.
enum class Merge
{
    Whole,
    Clash,  ///< others changed what belongs to them
    NoPlace ///< others removed what was changed, or filled its place
};

template <typename Value, typename Seen>
Merge applyChanges(Value& now, const Seen& before, const Seen& wanted)
{
    if (!(wanted == before))
        now = wanted;
    return Merge::Whole;
}

template <typename Value, size_t count>
Merge applyChanges(std::array<Value, count>& now, const std::array<Value, count>& before,
                   const std::array<Value, count>& wanted)
{
    Merge worst = Merge::Whole;
    for (size_t i = 0; i < count; ++i)
        worst = std::max(worst, applyChanges(now[i], before[i], wanted[i]));
    return worst;
}

template <typename Word>
Merge applyChanges(Bits<Word>& now, const Bits<const Word>& before, const Bits<const Word>& wanted)
{
    if constexpr (std::integral<Word>) {
        const Word changed = Word(before.word ^ wanted.word);
        now.word = Word((now.word & ~changed) | (wanted.word & changed));
    } else {
        for (size_t i = 0; i < now.word.size(); ++i) {
            Bits<typename Word::value_type> one{now.word[i]};
            applyChanges(one, {before.word[i]}, {wanted.word[i]});
        }
    }
    return Merge::Whole;
}

template <HasFreePlaces Row, size_t count>
Merge applyChanges(std::array<Row, count>& now, const std::array<Row, count>& before,
                   const std::array<Row, count>& wanted)
{
    const auto countOf = [](const std::array<Row, count>& rows, const Row& row) {
        return std::ranges::count_if(rows, [&row](const Row& other) { return other.isSame(row); });
    };
    for (size_t i = 0; i < count; ++i) {
        const Row row = now[i];
        // A row may stand there twice, and only one of them be removed.
        const auto left = countOf(wanted, row);
        const bool isFewer = left < countOf(before, row) && left < countOf(now, row);
        if (!row.isFree() && isFewer && (left == 0 || !wanted[i].isSame(row)))
            now[i] = {};
    }
    Merge worst = Merge::Whole;
    for (size_t i = 0; i < count; ++i) {
        const Row& row = wanted[i];
        if (row.isFree() || std::ranges::find(before, row) != before.end())
            continue;
        // Its own place comes first.
        const auto put = [&](const auto& fits) {
            for (size_t tried = 0; tried < count; ++tried) {
                const size_t place = (i + tried) % count;
                if (fits(place)) {
                    now[place] = row;
                    return true;
                }
            }
            return false;
        };
        const auto isThere = [&](size_t place) {
            return now[place].isSame(row) && (place == i || !wanted[place].isSame(row));
        };
        const auto isFree = [&now](size_t place) { return now[place].isFree(); };
        if (!put(isThere) && (countOf(before, row) > 0 || !put(isFree)))
            worst = Merge::NoPlace;
    }
    return worst;
}

/// Without numbers, it is only told which rows there are.
template <typename Row>
Merge applyChanges(std::vector<Row>& now, const std::vector<Row>& before, const std::vector<Row>& wanted)
{
    Merge worst = Merge::Whole;
    if constexpr (HasParts<Row>) {
        for (auto row = wanted.begin(); row != wanted.end(); ++row) {
            const auto isSame = [&row](const Row& other) { return numberOf(other) == numberOf(*row); };
            const auto earlier = std::count_if(wanted.begin(), row, isSame);
            // Of those that a device gave no numbers the order tells which is which.
            const auto find = [&](auto& rows) {
                return std::ranges::find_if(rows, [&isSame, left = earlier](const Row& other) mutable {
                    return isSame(other) && left-- == 0;
                });
            };
            const auto old = find(before);
            const auto held = find(now);
            if (old != before.end() && !(*row == *old))
                worst = std::max(worst, held == now.end() ? Merge::NoPlace : applyChanges(*held, *old, *row));
        }
    } else {
        const auto has = [](const std::vector<Row>& rows, const Row& row) {
            return std::ranges::find(rows, row) != rows.end();
        };
        std::erase_if(now, [&](const Row& row) { return has(before, row) && !has(wanted, row); });
        std::ranges::copy_if(wanted, std::back_inserter(now),
                             [&](const Row& row) { return !has(before, row) && !has(now, row); });
    }
    return worst;
}

template <typename Parts, typename Seen>
Merge applyEach(Parts& now, const Seen& before, const Seen& wanted)
{
    return [&]<size_t... index>(std::index_sequence<index...>)
    {
        return std::max(
            {applyChanges(std::get<index>(now), std::get<index>(before), std::get<index>(wanted))...});
    }
    (std::make_index_sequence<std::tuple_size_v<Parts>>());
}

template <typename... Values, typename... Seen>
Merge applyChanges(Together<Values...>& now, const Together<Seen...>& before, const Together<Seen...>& wanted)
{
    const Merge each = applyEach(now.values, before.values, wanted.values);
    const bool isMixed = wanted.values != before.values && now.values != wanted.values;
    return isMixed ? std::max(each, Merge::Clash) : each;
}

template <HasParts Record>
Merge applyChanges(Record& now, const Record& before, const Record& wanted)
{
    auto parts = Record::parts(now);
    return applyEach(parts, Record::parts(before), Record::parts(wanted));
}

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
/// (channel or Id) are known by it.

/// Each for itself.
template <typename... Values>
auto apart(Values&... values)
{
    return std::make_tuple(std::tie(values)...);
}
/// Values that say something only together.
template <typename... Values>
auto together(Values&... values)
{
    return std::make_tuple(std::tie(values...));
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
    return std::make_tuple(std::tuple(Bits<Words>{words})...);
}

template <typename Record>
concept HasParts = requires(Record& record)
{
    Record::parts(record);
};

template <typename Row>
int numberOf(const Row& row)
{
    if constexpr (requires { row.channel; })
        return row.channel;
    else
        return row.Id;
}

template <typename Value>
void applyChanges(Value& now, const Value& before, const Value& wanted)
{
    if (!(wanted == before))
        now = wanted;
}

template <typename Value, size_t count>
void applyChanges(std::array<Value, count>& now, const std::array<Value, count>& before,
                  const std::array<Value, count>& wanted)
{
    for (size_t i = 0; i < count; ++i)
        applyChanges(now[i], before[i], wanted[i]);
}

template <typename Word>
void applyChanges(Bits<Word>& now, const Bits<const Word>& before, const Bits<const Word>& wanted)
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
}

/// Without numbers, it is only told which rows there are.
template <typename Row>
void applyChanges(std::vector<Row>& now, const std::vector<Row>& before, const std::vector<Row>& wanted)
{
    if constexpr (HasParts<Row>) {
        for (const Row& row : wanted) {
            const auto same = [&row](const Row& other) { return numberOf(other) == numberOf(row); };
            const auto old = std::ranges::find_if(before, same);
            const auto held = std::ranges::find_if(now, same);
            if (old != before.end() && held != now.end())
                applyChanges(*held, *old, row);
        }
    } else {
        const auto has = [](const std::vector<Row>& rows, const Row& row) {
            return std::ranges::find(rows, row) != rows.end();
        };
        std::erase_if(now, [&](const Row& row) { return has(before, row) && !has(wanted, row); });
        std::ranges::copy_if(wanted, std::back_inserter(now),
                             [&](const Row& row) { return !has(before, row) && !has(now, row); });
    }
}

template <HasParts Record>
void applyChanges(Record& now, const Record& before, const Record& wanted)
{
    const auto applyPart = [](auto& part, const auto& old, const auto& next) {
        if constexpr (std::tuple_size_v<std::remove_cvref_t<decltype(part)>> == 1)
            applyChanges(std::get<0>(part), std::get<0>(old), std::get<0>(next));
        else if (next != old)
            part = next;
    };
    auto parts = Record::parts(now);
    const auto old = Record::parts(before), next = Record::parts(wanted);
    [&]<size_t... index>(std::index_sequence<index...>)
    {
        (applyPart(std::get<index>(parts), std::get<index>(old), std::get<index>(next)), ...);
    }
    (std::make_index_sequence<std::tuple_size_v<decltype(parts)>>());
}

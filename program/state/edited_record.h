#pragma once

#include "program/state/orders.h"
#include "support/records/changes.h"

/// Text: others have changed something that doesn't go with what the operator changed.
inline constexpr quint32 RelatedWasChanged = 2775;

/// A record that a device or the platform holds, and the operator's changes of it. Others may change it at
/// the same time: only what the operator changed is set, in the record as it is by then.
///
///     record.read(answer);
///     record.values.name = typed;
///     app.orders.give(device, record.set(get, set), this, [this](const OrderResult& order) {
///         record.setEnded(order);
///         ...
///     });
template <typename Record>
class EditedRecord
{
public:
    using Get = std::function<Answer<Record>()>;
    using Set = std::function<KestriloResult(const Record&)>;
    /// What is held now, and what would be with the operator's changes in it: the text that tells why that
    /// can't be, or 0. Where his value can only give way, the check puts in another one, for him to see.
    using Check = std::function<quint32(const Record& now, Record& next)>;

    /// It was read anew; what the operator changed before is forgotten.
    void read(const Record& record)
    {
        values = stored = record;
        seen = {record};
    }
    const Record& told() const { return stored; }
    bool isChanged() const { return !(values == stored); }

    /// The order that sets what was changed until now; from then on that counts as no change. It reads the
    /// record before, and again when nobody answers. What can't be read is set whole.
    Orders::Work set(const Get& get, const Set& send, const Check& check = {})
    {
        checkOfBoth = check;
        held = std::make_shared<std::optional<Record>>();
        const auto work = [get, send, check, seen = seen, wanted = values, held = held] {
            return get ? change(get, send, check, seen, wanted, *held)
                       : giveOrder([&] { return send(wanted); });
        };
        stored = sent = values;
        seen.push_back(values);
        return work;
    }
    /// The latest order has ended: the values are those that are held now, and what the operator changed
    /// since. True when others had changed something, too.
    bool setEnded(const OrderResult& order)
    {
        if (!*held) {
            if (!order.isDone())
                stored = seen.front();
            return false;
        }
        const Record wanted = values;
        std::vector<Record> before(seen.begin(), seen.end() - 1);
        if (order.isDone())
            before = {sent};
        Record now = before.back(); // keeps its rows, and their order
        applyChanges(now, before.back(), **held);
        const bool hasOthers = !(now == before.back());
        read(now);
        for (const Record& earlier : before)
            applyChanges(values, earlier, wanted);
        if (hasOthers && checkOfBoth)
            checkOfBoth(stored, values);
        return hasOthers;
    }

    Record values{}; ///< as the operator wants them

private:
    /// Blocks. The operator changed what differs from any record that was seen there, or sent.
    static OrderResult change(const Get& get, const Set& send, const Check& check,
                              const std::vector<Record>& seen, const Record& wanted,
                              std::optional<Record>& held)
    {
        const auto change = [&](Record& record) {
            Merge worst = Merge::Whole;
            for (const Record& before : seen)
                worst = std::max(worst, applyChanges(record, before, wanted));
            return worst;
        };
        /// How those changes stand that are in the record.
        const auto merged = [&change](const Record& record) {
            Record again = record;
            const Merge merge = change(again);
            return again == record ? merge : Merge::NoPlace;
        };
        const Answer<Record> before = readHeld(get);
        if (!before)
            return {.result = before.result, .isUnreadable = true};
        Record next = *before;
        change(next);
        constexpr quint32 noPlace = 2770;
        const Merge merge = merged(next);
        const quint32 reason = merge == Merge::NoPlace ? noPlace
                               : merge == Merge::Clash ? RelatedWasChanged
                               : check                 ? check(*before, next)
                                                       : 0;
        if (reason) {
            held = *before;
            return {.reason = reason};
        }
        const auto look = [&]() -> std::optional<bool> {
            const Answer<Record> after = get();
            if (!after)
                return {};
            held = *after;
            const Merge end = merged(*after);
            // Whether it was done before others changed what belongs to it, nobody can tell.
            return end == Merge::Clash ? std::nullopt : std::optional(end == Merge::Whole);
        };
        const OrderResult order = giveOrder([&] { return send(next); }, look);
        if (!held && order.end != OrderEnd::Unknown)
            held = order.isDone() ? next : *before;
        return order;
    }

    Record stored{};          ///< what counts as unchanged
    Record sent{};            ///< by the latest order
    std::vector<Record> seen; ///< what may be held: what was read last, and what was sent since
    Check checkOfBoth;        ///< of the latest order
    std::shared_ptr<std::optional<Record>> held; ///< after the latest order, as far as it is known
};

#pragma once

#include <deque>
#include <functional>
#include <map>

#include <QPointer>

#include "netclient/result.h"
#include "program/state/deliveries.h"
#include "support/base/background.h"
#include "support/records/changes.h"
#include "support/records/device_id.h"

/// What became of an order, and why.
struct OrderResult
{
    OrderEnd end = OrderEnd::NotDone;
    KestriloResult result = KestriloResult::Failed;
    enum class Found
    {
        Nothing,   ///< there was nothing to look at
        NotThere,  ///< nobody answered, and it was looked at what is there now: it was not done
        Unreadable ///< nothing was sent, because what is there now can't be read
    };
    Found found = Found::Nothing;

    bool isDone() const { return end == OrderEnd::Done; }
};
/// For the operator, why something was not done, or may not have been.
QString whyNotDone(const OrderResult& order, const QString& reportPath);

/// Gives an order of which nobody can look afterwards whether it was done. Blocks.
OrderResult giveOrder(const std::function<KestriloResult()>& send);

/// The same for changes of a record that others may have changed, too. It is read again first, and only what
/// the operator changed is set in it: what differs from any record that was seen there, or sent. When nobody
/// answers, it is looked at what is there now. What is held after that is told as far as it is known.
template <typename Record>
OrderResult changeRecord(const std::function<Answer<Record>()>& get,
                         const std::function<KestriloResult(const Record&)>& set,
                         const std::vector<Record>& seen, const Record& wanted, std::optional<Record>& held)
{
    using Found = OrderResult::Found;
    const auto changed = [&](Record record) {
        for (const Record& before : seen)
            applyChanges(record, before, wanted);
        return record;
    };
    const Answer<Record> before = get();
    if (!before)
        return {OrderEnd::NotDone, before.result, Found::Unreadable};
    const Record next = changed(*before);
    const OrderResult order = giveOrder([&] { return set(next); });
    if (order.end != OrderEnd::Unknown) {
        held = order.isDone() ? next : *before;
        return order;
    }
    const Answer<Record> after = get();
    if (!after)
        return order;
    held = *after;
    if (changed(*after) == *after)
        return {OrderEnd::Done, KestriloResult::Ok};
    return {OrderEnd::NotDone, order.result, Found::NotThere};
}

/// Gives orders to devices, cameras and the platform. What one of them is told reaches it in order, and
/// before the session ends. GUI thread.
class Orders : public QObject
{
    Q_OBJECT

public:
    explicit Orders(Deliveries& deliveries) : deliveries(deliveries) {}

    using Work = std::function<OrderResult()>;
    using End = std::function<void(const OrderResult&)>;
    /// The work may block. The end is told as long as the receiver lives.
    void give(const DeviceId& to, Work work, QObject* receiver, End end);
    /// The session ends: what was not begun won't be done.
    void withdraw();

private:
    struct Order
    {
        Work work;
        QPointer<QObject> receiver;
        End end;
        std::shared_ptr<void> delivery;
        std::unique_ptr<BackgroundRequest> request; ///< since it was begun
    };
    void begin(const DeviceId& to);
    static void tell(const Order& order, const OrderResult& result);

    Deliveries& deliveries;
    std::map<DeviceId, std::deque<Order>> orders; ///< the first of each was begun
};

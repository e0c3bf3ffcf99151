#include "program/state/orders.h"

#include "program/controls/texts.h"
#include "program/state/helpers.h"

using namespace Qt::StringLiterals;

QString whyNotDone(const OrderResult& order, const QString& reportPath)
{
    constexpr quint32 mayBeDone = 2760, unreadable = 2762;
    if (order.reason)
        return LoadText(order.reason);
    if (order.end == OrderEnd::Unknown)
        return LoadText(mayBeDone);
    const QString reason = GetErrorText(quint32(order.result), reportPath);
    return order.isUnreadable ? LoadText(unreadable) + u' ' + reason : reason;
}

QString endText(const OrderResult& order, const QString& done, const QString& notDone,
                const QString& reportPath)
{
    if (order.isDone())
        return done;
    const QString why = whyNotDone(order, reportPath);
    return order.end == OrderEnd::Unknown ? why : notDone + u'\n' + why;
}

OrderResult giveOrder(const std::function<KestriloResult()>& send,
                      const std::function<std::optional<bool>()>& look)
{
    OrderResult order;
    order.end = carryOut([&] { return order.result = send(); });
    if (order.end != OrderEnd::Unknown || !look)
        return order;
    constexpr quint32 notThere = 2761;
    if (const std::optional<bool> isDone = look()) {
        order.end = *isDone ? OrderEnd::Done : OrderEnd::NotDone;
        order.reason = *isDone ? 0 : notThere;
    }
    return order;
}

void Orders::give(const DeviceId& to, Work work, QObject* receiver, End end)
{
    std::deque<Order>& queue = orders[to];
    queue.push_back({std::move(work), receiver, std::move(end), deliveries.begin(), {}});
    if (queue.size() == 1)
        begin(to);
}

void Orders::begin(const DeviceId& to)
{
    Order& order = orders.at(to).front();
    order.request = std::make_unique<BackgroundRequest>();
    order.request->start(order.work, [this, to](const OrderResult& result) {
        std::deque<Order>& queue = orders.at(to);
        const Order ended = std::move(queue.front());
        queue.pop_front();
        if (queue.empty())
            orders.erase(to);
        else
            begin(to);
        tell(ended, result);
    });
}

void Orders::tell(const Order& order, const OrderResult& result)
{
    if (order.receiver)
        order.end(result);
}

void Orders::withdraw()
{
    std::vector<Order> withdrawn;
    for (auto& [to, queue] : orders) {
        std::move(queue.begin() + 1, queue.end(), std::back_inserter(withdrawn));
        queue.erase(queue.begin() + 1, queue.end());
    }
    constexpr quint32 sessionEnded = 2742;
    for (const Order& order : withdrawn)
        tell(order, {.reason = sessionEnded});
}

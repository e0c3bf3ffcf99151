#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <map>

#include <QPointer>

#include "netclient/result.h"
#include "program/state/deliveries.h"
#include "support/base/background.h"
#include "support/records/device_id.h"

/// What became of an order, and why.
struct OrderResult
{
    OrderEnd end = OrderEnd::NotDone;
    KestriloResult result = KestriloResult::Failed;
    quint32 reason = 0;        ///< text that tells why it was not done, where the result doesn't
    bool isUnreadable = false; ///< nothing was sent, because what is there now can't be read

    bool isDone() const { return end == OrderEnd::Done; }
};
/// For the operator, why something was not done, or may not have been.
QString whyNotDone(const OrderResult& order, const QString& reportPath);
/// The same with what there is to say before it, and what of an order that was done.
QString endText(const OrderResult& order, const QString& done, const QString& notDone,
                const QString& reportPath);

/// Sends an order. When nobody answers, it is looked whether it was done, which may be unknown, too. Blocks.
OrderResult giveOrder(const std::function<KestriloResult()>& send,
                      const std::function<std::optional<bool>()>& look = {});

/// What is held now. Of a silent device the library may only say that it failed, as of one that refuses: here
/// it is told as silent. Blocks.
template <typename Get>
auto readHeld(const Get& get)
{
    decltype(get()) answer;
    const OrderEnd end = carryOut([&] { return (answer = get()).result; });
    const bool isSilent = end == OrderEnd::Unknown && answer.result == KestriloResult::Failed;
    return isSilent ? KestriloResult::NoDeviceAnswer : answer;
}

/// Whoever gets there first decides whether an order goes out: the thread that sends it, or somebody who
/// withdraws it.
class SendingPermit
{
public:
    bool take() { return !taken.test_and_set(); }
    bool isTaken() const { return taken.test(); }

private:
    std::atomic_flag taken;
};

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

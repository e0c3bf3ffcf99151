#pragma once

#include <list>

#include "netclient/devcontrol/locks.h"
#include "program/state/orders.h"
#include "program/state/waiting_drivers.h"

class CDunmarrowApp;

/// What the operator ordered the locks of one vehicle to do, and what came of it.
struct LockOrder
{
    enum class Kind
    {
        Seal,
        Unseal,
        Release ///< unseal for a driver's card
    };
    enum class Stage
    {
        Waiting,  ///< for those before it
        Sent,     ///< without an answer so far
        Checking, ///< the vehicle is asked how its locks stand now
        Done,
        NotDone,
        NotKnown, ///< it may have been done
        // Never sent:
        TooLate, ///< nobody stands at the locks any more
        Withdrawn,
        OffLine,
        NoRight
    };

    Kind kind;
    VideoRequest vehicle;  ///< its locks, as a node of the device list
    LockSelection locks{}; ///< those that are meant; to release: those that were sealed as he held his card
    QString ICCardID{};

    Stage stage = Stage::Waiting;
    OrderResult answer{}; ///< the platform's
    bool isRead = false;  ///< the operator has seen what came of it

    bool isUnderWay() const { return stage <= Stage::Checking; }
    bool isFailure() const { return stage > Stage::Done; }

    // For LockOrders alone
    int batch = 0;
    std::chrono::milliseconds given{}, answered{}; ///< Clock::steady()
    bool isAnswerShared = false;                   ///< with other vehicles: a refusal may mean them
    bool isAskedAgain = false;                     ///< its vehicle is, or will be in a moment
    bool isTold = false;                           ///< in a note
    std::shared_ptr<void> delivery{};
    std::shared_ptr<void> watch{};
};

/// All orders to locks, for whichever window. They go out one vehicle after the other, and those for drivers'
/// cards beside them, up to 50 at once; none waits for a thread. What came of an order is what the vehicle
/// says afterwards, and is kept until it was read. A later report may tell that it was done after all; but
/// what was done, or may have been, only fails when the vehicle says so.
///
/// An order to unseal isn't sent once 15 s have passed since it was given, or since a vehicle last answered.
/// GUI thread.
class LockOrders : public QObject
{
    Q_OBJECT

public:
    explicit LockOrders(CDunmarrowApp& app);
    ~LockOrders() override;

    struct Target
    {
        DeviceId vehicle;
        LockSelection locks{}; ///< to unseal; all are sealed
    };
    /// Seals or unseals vehicles, and forgets what came of the orders before. So many were ticked, with those
    /// that are no target.
    void give(LockOrder::Kind kind, const std::vector<Target>& targets, int ticked);
    /// Whoever is being served already is left out.
    void release(const std::vector<WaitingDriver>& drivers);

    /// Those given last, earlier ones that are still under way, and those for drivers who wait.
    const std::list<LockOrder>& all() const { return orders; }
    /// Whether orders that were given to vehicles have yet to go out, or to be answered.
    bool isSending() const;
    /// What was done of those given last: "Sealed: 3 of 4 vehicles".
    QString summary() const;
    /// Why an order was not done, or what else became of it.
    QString reason(const LockOrder& order) const;

    /// The operator has seen what came of them: of those for drivers' cards, or of the others.
    void markRead(bool forCards);
    /// Forgets what was read, but for drivers.
    void forgetRead();

    /// Sends nothing more that still waits.
    void withdraw();
    /// The user has signed out.
    void clear();

signals:
    void changed(bool forCards);
    /// It went out, whatever comes of it.
    void sent(const LockOrder& order);

private:
    /// Orders that go out in turn.
    struct Lane
    {
        const bool forCards;
        const size_t most; ///< at once
        std::vector<LockOrder*> underWay{};
        std::shared_ptr<SendingPermit> permit{};
        std::shared_ptr<bool> wanted{};         ///< alive while the answer is
        std::chrono::milliseconds lastAnswer{}; ///< Clock::steady()
    };

    void add(std::list<LockOrder> given);
    void sendNext(Lane& lane);
    void takeAnswer(Lane& lane, std::optional<OrderResult> answer);
    /// False when it was sent.
    bool keepBack(Lane& lane);
    bool isForNobody(const LockOrder& order) const;
    void followDrivers();
    void judgeAll(const DeviceId& vehicle);
    void judge(LockOrder& order);
    void takeBack(const AlarmInfo& alarm);
    void tell(bool forCards);

    CDunmarrowApp& app;
    std::list<LockOrder> orders;
    Lane vehicles{false, 1};
    Lane cards{true, 50};
    int batch = 0;                                ///< counts what was given at once
    LockOrder::Kind kind = LockOrder::Kind::Seal; ///< of the last batch
    int ticked = 0;                               ///< in the last batch
    bool isSessionOver = false;                   ///< windows close before anybody reads them
};

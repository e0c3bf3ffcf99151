#pragma once

#include <deque>

#include <QObject>

#include "netclient/devcontrol/locks.h"
#include "support/base/background.h"

/// What is said to the electronic locks of vehicles. Each command names its vehicle, and so does its result.
/// GUI thread.
class LockCommands : public QObject
{
    Q_OBJECT

public:
    explicit LockCommands(LibInstance& library) : library(library) {}

    enum class Order
    {
        Seal,
        Unseal
    };
    struct Command
    {
        Order order;
        VideoRequest vehicle; ///< its locks, as a node of the device list
        LockSelection locks{};
    };
    /// Commands go out one after the other, in the order in which they were given.
    void QueueLockRequest(const Command& command);
    bool isRunning() const { return !commands.empty(); }

    /// A card that somebody holds to a lock, for which the platform is to release it.
    struct Card
    {
        DeviceId vehicle;
        QString ICCardID;

        bool operator==(const Card&) const = default;
    };
    /// Cards go to the platform, up to 50 at once, and wait for no vehicle.
    void release(const std::vector<Card>& cards);

    /// The user signs out: nothing more is sent.
    void clear();

signals:
    void answered(const Command& command, KestriloResult result);
    /// No command is left.
    void finished();
    void released(const std::vector<Card>& cards, KestriloResult result);

private:
    void SendNextLockRequest();
    void releaseNext();

    LibInstance& library;
    std::deque<Command> commands; ///< the first one is under way
    BackgroundRequest request;
    std::deque<Card> cards;
    BackgroundRequest releasing;
};

#pragma once

#include <chrono>

#include "demo/fleet/fleet.h"
#include "demo/wire/answer.h"

namespace demo {

struct Account;

/// The gate of the fleet's depot, which is a door with a barrier, and the defense zone of its alarm input.
class Depot
{
public:
    explicit Depot(const Fleet& fleet);

    /// Answers a request on the session of a user; nothing when it is about something else.
    std::optional<Answer> answer(const QByteArray& command, const Values& values, const Account& account);
    /// Carries out a command to the device; nothing when it is about something else.
    std::optional<Answer> command(const QByteArray& command, const Values& values, const Account& account);

    /// Raises the barrier for a while; false while the gate is kept closed.
    bool open();
    /// The barrier stays up while the device's alarm output is on; false while the gate is kept closed.
    bool switchOutput(bool on);
    bool isBarrierUp() const;
    bool isArmed() const { return armed && !bypassed; }

    /// Whether an alarm of this channel, or its end, is told: that of the zone's input only while it is
    /// armed.
    bool tellsAlarm(int device, const QByteArray& channel, bool begins);

private:
    using Clock = std::chrono::steady_clock;

    Answer doorAreas(const Values& values) const;
    Answer zoneInfo() const;
    Answer unitInfo(const QByteArray& command, const Values& values, bool mayChange);
    int operate(int operation);
    void arm(bool on);

    const Fleet& fleet;
    const int device;
    const QString PUID;
    const QString domain;
    Clock::time_point openUntil{};
    bool keptOpen = false;
    bool outputOn = false;
    bool keptClosed = false;
    bool armed = true;
    bool bypassed = false;
    bool alarmed = false; ///< the input's alarm was told, and not its end
};

} // namespace demo

#pragma once

#include "netclient/session/record_queue.h"
#include "netclient/session/session.h"

/// What waits for the program, and the signals that tell it so.
class Notifications
{
public:
    explicit Notifications(LibInstance& instance) : instance(instance) {}

    void add(AlarmInfo alarm);
    /// A notice that the client makes itself, with the present time.
    void addNotice(int kind, AlarmInfo notice = {});
    void add(std::vector<PuGpsInfo_t> records);
    void add(PuUpgradeInfo_t upgrade);
    void tellFixedPointsChanged();
    /// Forgets the steps of earlier logins; the first of a new one is queued.
    void beginLogin();
    /// Beyond 256 that nobody takes, further ones are dropped.
    void add(LoginStatus status);

    /// A new user must not see what was meant for the one before.
    void clear();

    RecordQueue<AlarmInfo> alarms;
    RecordQueue<PuGpsInfo_t> positions;
    RecordQueue<PuUpgradeInfo_t> upgrades;
    std::optional<LoginStatus> takeLoginStatus();

private:
    LibInstance& instance;
    std::mutex mutex;
    std::deque<LoginStatus> loginStatuses;
};

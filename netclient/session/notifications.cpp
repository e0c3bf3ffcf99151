#include "netclient/session/notifications.h"

#include "support/base/time.h"

void Notifications::add(AlarmInfo alarm)
{
    if (alarms.push({std::move(alarm)}))
        emit instance.alarmsWaiting();
}

void Notifications::addNotice(int kind, AlarmInfo notice)
{
    notice.kind = kind;
    notice.time = PlatformTime::fromUtc(Clock::now());
    add(std::move(notice));
}

void Notifications::add(std::vector<PuGpsInfo_t> records)
{
    if (positions.push(std::move(records)))
        emit instance.positionsWaiting();
}

void Notifications::add(PuUpgradeInfo_t upgrade)
{
    if (upgrades.push({upgrade}))
        emit instance.upgradesWaiting();
}

void Notifications::tellFixedPointsChanged()
{
    emit instance.fixedPointsChanged();
}

void Notifications::beginLogin()
{
    std::lock_guard lock(mutex);
    loginStatuses = {LoginStatus::Started};
}

void Notifications::add(LoginStatus status)
{
    constexpr size_t most = 256;
    std::lock_guard lock(mutex);
    if (loginStatuses.size() < most)
        loginStatuses.push_back(status);
}

std::optional<LoginStatus> Notifications::takeLoginStatus()
{
    std::lock_guard lock(mutex);
    if (loginStatuses.empty())
        return {};
    const LoginStatus oldest = loginStatuses.front();
    loginStatuses.pop_front();
    return oldest;
}

void Notifications::clear()
{
    alarms.clear();
    positions.clear();
    upgrades.clear();
}

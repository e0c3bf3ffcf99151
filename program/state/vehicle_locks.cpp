#include "program/state/vehicle_locks.h"

#include "netclient/devcontrol/locks.h"
#include "program/controls/texts.h"
#include "program/state/event_dispatcher.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
template <size_t Count>
QString textOf(const std::array<quint32, Count>& texts, int value)
{
    return LoadText(value > 0 && size_t(value) < Count ? texts[size_t(value)] : texts[0]);
}
constexpr quint32 unknown = 99;
} // namespace

QString sealText(int state)
{
    return textOf<3>({unknown, 104, 105}, state);
}

QString lockText(int type)
{
    return textOf<5>({unknown, 113, 112, 106, 114}, type);
}

QString lockName(size_t position)
{
    constexpr quint32 firstGroup = 96;
    constexpr size_t inGroup = 4;
    return LoadText(firstGroup + quint32(position / inGroup)) + QString::number(position % inGroup + 1);
}

QString cardText(const QString& ICCardID)
{
    constexpr quint32 sealCard = 1379, unsealCard = 1380;
    return LoadText(ICCardID.endsWith(u'0') ? unsealCard : sealCard);
}

QString cardResultText(int errcode)
{
    return textOf<4>({117, 118, 119, 1381}, errcode);
}

VehicleLocks::VehicleLocks(LibInstance& library, const CManageList& devices, const EventDispatcher& events,
                           const SysConfig& settings)
    : library(library), devices(devices), settings(settings)
{
    connect(&events, &EventDispatcher::lockStateChanged, this,
            [this](const AlarmEvent& event) { set(event.alarm.PUID.device(), event.alarm.lock); });
    connect(&events, &EventDispatcher::connectionLost, this, &VehicleLocks::forget);
    // Nor does a vehicle tell what happens while it is off line.
    connect(&events, &EventDispatcher::deviceStateChanged, this,
            [this](const std::vector<DEVICE_NODE>& nodes) {
                const DeviceId vehicle = nodes.empty() ? DeviceId() : nodes.front().device.PUID.device();
                questions.erase(vehicle);
                if (states.erase(vehicle))
                    emit changed(vehicle);
            });
}

void VehicleLocks::set(const DeviceId& vehicle, const ELockState& state)
{
    questions.erase(vehicle); // its answer would be older
    states[vehicle] = state;
    emit changed(vehicle);
}

void VehicleLocks::clear()
{
    questions.clear();
    states.clear();
}

void VehicleLocks::forget()
{
    const auto known = std::exchange(states, {});
    questions.clear();
    for (const auto& [vehicle, state] : known)
        emit changed(vehicle);
}

void VehicleLocks::ask(const DeviceId& vehicle)
{
    const DeviceId id = vehicle.device();
    const auto locks = devices.FindNodeById(id.channel(DeviceId::Locks));
    if (settings.clientMode != ClientMode::Locks || !locks || !locks->device.State || states.contains(id) ||
        questions.contains(id))
        return;
    questions[id].start(
        [&library = library, locks = locks->device] { return QueryRealTimeLockState(library, locks); },
        [this, id](const Answer<LockStateRecord>& state) {
            if (state)
                set(id, state->state);
            else
                questions.erase(id);
        });
}

QStringList VehicleLocks::lines(const DeviceId& vehicle) const
{
    const auto known = states.find(vehicle.device());
    if (known == states.end() || settings.clientMode != ClientMode::Locks || !settings.PreviewVideoText)
        return {};
    const auto& [identification, state, locks] = known->second;

    QString each = LoadText(67) + u':';
    for (size_t i = 0; i < locks.size(); ++i) {
        if (locks[i].type != 0)
            each += lockName(i) + u':' + lockText(locks[i].type) + u' ';
    }
    return {LoadText(187) + u':' + sealText(state), each};
}

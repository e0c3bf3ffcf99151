#include "program/state/vehicle_locks.h"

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

QString cardText(const QString& ICCardID)
{
    constexpr quint32 sealCard = 1379, unsealCard = 1380;
    return LoadText(ICCardID.endsWith(u'0') ? unsealCard : sealCard);
}

QString cardResultText(int errcode)
{
    return textOf<4>({117, 118, 119, 1381}, errcode);
}

VehicleLocks::VehicleLocks(const EventDispatcher& events, const SysConfig& settings) : settings(settings)
{
    connect(&events, &EventDispatcher::lockStateChanged, this, [this](const AlarmEvent& event) {
        const DeviceId vehicle = event.alarm.PUID.device();
        states[vehicle] = event.alarm.lock;
        emit changed(vehicle);
    });
}

QStringList VehicleLocks::lines(const DeviceId& vehicle) const
{
    const auto known = states.find(vehicle.device());
    if (known == states.end() || settings.clientMode != ClientMode::Locks || !settings.PreviewVideoText)
        return {};
    const auto& [identification, state, locks] = known->second;

    constexpr std::array<quint32, 3> groups{188, 189, 190}; // of four locks each
    QString each = LoadText(67) + u':';
    for (size_t i = 0; i < locks.size(); ++i) {
        if (locks[i].type != 0)
            each += fillText(u"%s%d:%s "_s, {LoadText(groups[i / 4]), int(i), lockText(locks[i].type)});
    }
    return {LoadText(187) + u':' + sealText(state), each};
}

#include "demo/central/locks.h"

#include "demo/central/alarms.h"

namespace demo {

using namespace Qt::StringLiterals;

int Locks::rightsOf(const Account& account, int device) const
{
    return demo::rightsOf(account) & ~(has(device, Habit::StaysSealed) ? Right::Unseal : 0);
}

bool Locks::neverAnswers(const QByteArray& command, int vehicle) const
{
    return command.startsWith("LkCtrlCMD") && has(vehicle, Habit::NeverAnswers);
}

std::optional<Answer> Locks::command(const QByteArray& command, int vehicle, const Values& values,
                                     const Account& account)
{
    if (command == "LkCtrlCMDLock" || command == "LkCtrlCMDUNLock")
        return set(vehicle, values["LockValue"], command == "LkCtrlCMDLock", account);
    if (command == "GetELockState") {
        return XmlText()
            .element("GUID", fleet.devices()[size_t(vehicle)].channel("400"))
            .raw(lockDetails(fleet, vehicle, 0, QDateTime::currentDateTimeUtc()));
    }
    if (command == "GetELockSet" || command == "SearchELockID")
        return equipment(vehicle);
    if (command == "SetELockSet") {
        lockSets[vehicle] = {values.all("LockFlag"), values.all("LockId")};
        return Answer();
    }
    return {};
}

Answer Locks::set(int vehicle, const QString& chosen, bool sealed, const Account& account)
{
    constexpr int noRight = 4;
    if (!fleet.devices()[size_t(vehicle)].hasLocks || has(vehicle, Habit::Refuses))
        return Answer::refusal(1);
    if (!(rightsOf(account, vehicle) & (sealed ? Right::Seal : Right::Unseal)))
        return Answer::refusal(noRight);
    std::array<bool, 12>& locks = fleet.state(vehicle).sealed;
    for (size_t i = 0; i < std::min(size_t(chosen.size()), locks.size()); ++i) {
        if (chosen[qsizetype(i)] == u'1')
            locks[i] = sealed;
    }
    changed(vehicle);
    return {};
}

Answer Locks::release(const QStringList& vehicles, const Account& account)
{
    const QString all(12, u'1');
    Answer result;
    for (const QString& PUID : vehicles) {
        const int vehicle = fleet.find(PUID);
        const bool hears = vehicle >= 0 && fleet.state(vehicle).onLine && !has(vehicle, Habit::NeverAnswers);
        const Answer one = hears ? set(vehicle, all, false, account) : Answer::refusal(1);
        if (one.code != 0)
            result = one; // the others are unsealed all the same
    }
    return result;
}

Answer Locks::equipment(int vehicle) const
{
    const auto [flags, ids] = lockSets.value(
        vehicle, {{u"1"_s, u"1"_s, u"1"_s, u"1"_s}, {u"A10001"_s, u"A10002"_s, u"A10003"_s, u"A10004"_s}});
    XmlText set;
    set.raw("<CH Num=\"12\">");
    for (int i = 0; i < 12; ++i) {
        set.raw("<videoId Id=\"" + QByteArray::number(i) + "\">")
            .element("LockFlag", flags.value(i, u"0"_s))
            .element("LockId", ids.value(i))
            .close("videoId");
    }
    return set.close("CH");
}

} // namespace demo

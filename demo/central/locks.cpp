/*
 * Carries out lock commands for vehicles and decides who may give them. Requests come in through
 * command(), or through release() for several vehicles at once, and both use set() to seal or
 * unseal, which checks the vehicle first and the user's rights second. The sealed state lives in
 * the fleet, while the places of the locks are kept here, for vehicles where somebody has set
 * them. The callback changed has to be set before the first command, since set() calls it
 * unchecked and an empty std::function throws.
 */
#include "demo/central/locks.h"

#include "demo/central/alarms.h"

namespace demo {

using namespace Qt::StringLiterals;

int Locks::rightsOf(const Account& account, int device) const
{
    // The namespace is needed, as the member of the same name hides the free function. Clearing
    // the bit takes the right to unseal from every account, whatever its level.
    return demo::rightsOf(account) & ~(has(device, Habit::StaysSealed) ? Right::Unseal : 0);
}

bool Locks::neverAnswers(const QByteArray& command, int vehicle) const
{
    // Only sealing and unsealing stay unanswered; the same vehicle still answers queries about its
    // locks.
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
    constexpr int noRight = 4;
    if (command == "GetELockSet" || command == "SearchELockID")
        return demo::rightsOf(account) & Right::SeeSettings ? equipment(vehicle, command == "SearchELockID")
                                                            : Answer::refusal(noRight);
    if (command == "SetELockSet")
        return demo::rightsOf(account) & Right::ChangeSettings ? equip(vehicle, values)
                                                               : Answer::refusal(noRight);
    // No answer at all, which tells the caller that the command is not for locks. In set() and
    // equip() the same braces make an empty Answer, which means success.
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
    // Each character stands for one lock, and only a 1 touches it: "0110" changes the locks with
    // index 1 and 2. Locks beyond the end of the text stay as they are, and characters after the
    // twelfth are ignored.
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
        // Unknown vehicles, those off line and the one that never answers all count as refusals.
        const bool hears = vehicle >= 0 && fleet.state(vehicle).onLine && !has(vehicle, Habit::NeverAnswers);
        const Answer one = hears ? set(vehicle, all, false, account) : Answer::refusal(1);
        // Success is reported only if every vehicle obeyed; otherwise the last refusal is
        // returned. An empty list succeeds.
        if (one.code != 0)
            result = one; // the others are unsealed all the same
    }
    return result;
}

/// A controller also finds locks that are at no place yet.
Answer Locks::equipment(int vehicle, bool found) const
{
    const QStringList delivered{u"A10001"_s, u"A10002"_s, u"A10003"_s, u"A10004"_s};
    std::array<Place, 12> places;
    for (int i = 0; i < delivered.size(); ++i)
        places[size_t(i)] = {true, delivered[i]};
    // Until somebody sets them, a vehicle has the four delivered locks at places 0 to 3.
    places = equipped.value(vehicle, places);
    if (found) {
        // The spares take the last two places of this answer, B20001 at 11 and B20002 at 10, and
        // hide what is set there. The stored places don't change.
        for (int spare = 0; spare < 2; ++spare)
            places[places.size() - 1 - size_t(spare)] = {true, u"B2000%1"_s.arg(spare + 1)};
    }
    XmlText set;
    set.raw("<CH Num=\"12\">");
    for (size_t i = 0; i < places.size(); ++i) {
        set.raw("<videoId Id=\"" + QByteArray::number(i) + "\">")
            .element("LockFlag", places[i].isUsed)
            .element("LockId", places[i].id)
            .close("videoId");
    }
    return set.close("CH");
}

Answer Locks::equip(int vehicle, const Values& values)
{
    const QStringList numbers = values.all("Id"), flags = values.all("LockFlag"), ids = values.all("LockId");
    // Starts empty, so places that the request doesn't name are cleared. The set is stored only
    // after all numbers have passed, and a refusal leaves the earlier one untouched.
    std::array<Place, 12> places;
    for (qsizetype i = 0; i < numbers.size(); ++i) {
        const int number = numbers[i].toInt();
        if (number < 0 || number >= int(places.size()))
            return Answer::refusal(1);
        places[size_t(number)] = {flags.value(i) == "1"_L1, ids.value(i)};
    }
    equipped[vehicle] = places;
    return {};
}

} // namespace demo

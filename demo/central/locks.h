#pragma once

#include <functional>

#include "demo/central/accounts.h"
#include "demo/fleet/fleet.h"
#include "demo/wire/answer.h"

namespace demo {

/// The electronic locks of vehicles: who may seal and unseal them, and how they obey. Of tankers, the ninth
/// refuses, the tenth never answers, and nobody may unseal the eleventh.
class Locks
{
public:
    Locks(Fleet& fleet, bool tankers) : fleet(fleet), tankers(tankers) {}

    /// Told after every change, so that the vehicle can report it.
    std::function<void(int vehicle)> changed;

    /// What a user may do with a device.
    int rightsOf(const Account& account, int device) const;
    /// A command to the locks of a vehicle on line; nothing when it is another one.
    std::optional<Answer> command(const QByteArray& command, int vehicle, const Values& values,
                                  const Account& account);
    /// Whether the vehicle leaves this command without an answer.
    bool neverAnswers(const QByteArray& command, int vehicle) const;
    /// For cards that drivers hold to their locks.
    Answer release(const QStringList& vehicles, const Account& account);

private:
    /// That only one tanker has, by its index.
    enum class Habit
    {
        Refuses = 8,
        NeverAnswers,
        StaysSealed
    };
    bool has(int vehicle, Habit habit) const { return tankers && vehicle == int(habit); }
    Answer set(int vehicle, const QString& chosen, bool sealed, const Account& account);
    /// Where its locks are, or which its controller finds.
    Answer equipment(int vehicle, bool found) const;
    Answer equip(int vehicle, const Values& values);

    struct Place
    {
        bool isUsed = false;
        QString id;
    };

    Fleet& fleet;
    const bool tankers;
    QHash<int, std::array<Place, 12>> equipped; ///< vehicles whose locks somebody has set
};

} // namespace demo

#pragma once

#include <functional>

#include "demo/central/accounts.h"
#include "demo/fleet/fleet.h"
#include "demo/wire/answer.h"

namespace demo {

/// The electronic locks of vehicles: who may seal and unseal them, and how they obey.
class Locks
{
public:
    explicit Locks(Fleet& fleet) : fleet(fleet) {}

    /// Told after every change, so that the vehicle can report it.
    std::function<void(int vehicle)> changed;

    /// What a user may do with a device.
    static int rightsOf(const Account& account, const Device& device);
    /// A command to the locks of a vehicle on line; nothing when it is another one.
    std::optional<Answer> command(const QByteArray& command, int vehicle, const Values& values,
                                  const Account& account);
    /// Whether the vehicle leaves this command without an answer.
    bool neverAnswers(const QByteArray& command, int vehicle) const;
    /// For cards that drivers hold to their locks.
    Answer release(const QStringList& vehicles, const Account& account);

private:
    Answer set(int vehicle, const QString& chosen, bool sealed, const Account& account);
    Answer equipment(int vehicle) const;

    Fleet& fleet;
    QHash<int, std::pair<QStringList, QStringList>> lockSets; ///< by vehicle: in use, and their ids
};

} // namespace demo

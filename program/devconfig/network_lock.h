#pragma once

#include <QComboBox>

#include "program/devconfig/device_page.h"
#include "support/records/lock_state.h"

class QCheckBox;

/// The electronic locks of a vehicle, each by its place.
struct ElectronicLocks
{
    ELockSet places;   ///< the place is also the index
    QStringList found; ///< ids of the locks that the controller can reach

    bool operator==(const ElectronicLocks& other) const { return places == other.places; }
    static auto parts(auto& locks) { return apart(locks.places); }
};

/// Which electronic lock is at which place of a vehicle.
class CNetworkLock : public ParamPage<ElectronicLocks>
{
    Q_OBJECT

public:
    explicit CNetworkLock(CDunmarrowApp& app);

    void ReloadTexts() override;

protected:
    Get requestAgain() override;
    bool check() override;
    EditedRecord<ElectronicLocks>::Check checkOfBoth() const override;

private:
    struct Row
    {
        QLabel* name;
        QCheckBox* used;
        QComboBox* id;
    };
    void showPlace(size_t place);
    void takePlace(size_t place);
    /// The list of a place has the locks that no other place has.
    void listFreeLocks(size_t place);

    std::array<Row, 12> rows;
    std::array<QLabel*, 3> headings;
};

#pragma once

#include <functional>

#include "netclient/session/session.h"
#include "support/records/device_node.h"

/// Which of a vehicle's twelve locks are meant.
using LockSelection = std::array<bool, 12>;

/// Seals locks. Whether it may still be sent is asked at the last moment.
KESTRILO_EXPORT KestriloResult SetValueLock(LibInstance& instance, const VideoRequest& vehicle,
                                            const LockSelection& locks,
                                            const std::function<bool()>& maySend = {});
/// Unseals locks, if the platform answers a sign of life right before: SendFailed when not.
KESTRILO_EXPORT KestriloResult GetValueLock(LibInstance& instance, const VideoRequest& vehicle,
                                            const LockSelection& locks,
                                            const std::function<bool()>& maySend = {});
/// The same for drivers' cards: "PUID=...&ICCardID=...", again and again. At most 10,239 bytes.
KESTRILO_EXPORT KestriloResult BatchCMDUNLock(LibInstance& instance, const QString& request,
                                              const std::function<bool()>& maySend = {});

KESTRILO_EXPORT Answer<LockStateRecord> QueryRealTimeLockState(LibInstance& instance,
                                                               const VideoRequest& vehicle);

/// Which locks the controller of a vehicle is set up for.
KESTRILO_EXPORT Answer<ELockSet> GetElectronicLockID(LibInstance& instance, const VideoRequest& vehicle);
/// Which locks the controller of a vehicle can find.
KESTRILO_EXPORT Answer<ELockSet> SearchElectronicLockID(LibInstance& instance, const VideoRequest& vehicle);
KESTRILO_EXPORT KestriloResult SetElectronicLockID(LibInstance& instance, const VideoRequest& vehicle,
                                                   const ELockSet& locks);

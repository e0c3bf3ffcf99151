#pragma once

#include <vector>

#include "support/base/xml.h"
#include "support/records/alarm_info.h"
#include "support/records/gps_info.h"
#include "support/records/upgrade_info.h"

/// The records in the documents that the platform pushes or answers with.

/// The positions in a document; those without a vehicle are left out.
std::vector<PuGpsInfo_t> readPositions(const XmlElement& document);
AlarmInfo readAlarm(const XmlElement& document);
PuUpgradeInfo_t readUpgrade(const XmlElement& document);

/// From hexadecimal text; nothing when it is none.
std::optional<ELockState> readLockState(const QString& hexadecimal);

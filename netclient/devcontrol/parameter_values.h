#pragma once

#include <array>
#include <vector>

#include "netclient/session/session.h"
#include "support/records/changes.h"
#include "support/records/device_node.h"

/// What all settings of devices have in common.
///
/// A Get asks one device and returns all of a family or nothing; a Set sends all of it back, so values that
/// nobody changed stay as they are. Requests to one device go out one after the other, in the order in which
/// they were made; those to different devices run side by side. Numbers without a unit are positions in the
/// lists that the pages show.
///
/// Families of many cameras are asked by the numbers of the channels, and hold only those that the device
/// told, in its order.

/// An IPv4 address, first number first.
struct KESTRILO_EXPORT ByteAddress
{
    std::array<quint8, 4> numbers{};

    /// Numbers that the text lacks are 0.
    static ByteAddress read(const QString& text);
    QString text() const;

    bool operator==(const ByteAddress&) const = default;
};

/// What is switched on when something happens: 1 for each alarm output that is driven, output 1 first.
using AlarmOutputs = std::array<qint8, 16>;

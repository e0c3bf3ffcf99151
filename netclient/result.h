#pragma once

#include <functional>

#include <QtGlobal>

#include "netclient/export.h"

/// What a request to the platform came to.
enum class KestriloResult : quint32
{
    Ok = 0,
    Failed = 1,          ///< refused, or not signed in
    RefusedByDevice = 2, ///< a firmware upgrade
    UnreadableAnswer = 0x80008002,
    NoMediaRoute = 0x80008012, ///< the media server doesn't know the channel
    NotConnected = 0x80008013, ///< no connection for a device command
    SendFailed = 0x80008015,   ///< the server cannot be reached at present
    UnknownAddress = 0x80008016,
    NoAnswer = 0x80008021, ///< in time, or the wait was cancelled
    NoDeviceAnswer = 0x80008023,
    NoMediaServer = 0x80008033, ///< the platform names none for the channel
    Refused = 0x80008034,
    NoGatewayRoute = 0x80008035,
    NoFreeStream = 0x80008036 ///< the media server has as many as it can carry
};

/// What became of an order.
enum class OrderEnd
{
    Done,
    NotDone, ///< refused, or never sent: it won't be done later either
    Unknown  ///< sent, but nobody answered: it may have been done
};

/// Gives an order and tells what became of it; the codes above don't always tell a refusal from silence:
///
///     request.start([=, &library] { return carryOut([&] { return PUReboot(library, device); }); },
///                   [](OrderEnd end) { ... });
///
/// What counts is the latest request that the order made, on the calling thread.
KESTRILO_EXPORT OrderEnd carryOut(const std::function<KestriloResult()>& order);

/// The result of a request and, when it is Ok, what was asked for.
template <typename Value>
struct Answer
{
    KestriloResult result = KestriloResult::Failed;
    Value value{};

    Answer() = default;
    Answer(KestriloResult failure) : result(failure) {}
    Answer(Value answered) : result(KestriloResult::Ok), value(std::move(answered)) {}

    explicit operator bool() const { return result == KestriloResult::Ok; }
    const Value* operator->() const { return &value; }
    const Value& operator*() const { return value; }
};

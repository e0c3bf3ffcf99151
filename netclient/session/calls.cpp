#include "netclient/session/calls.h"

#include <pthread.h>

#include "netclient/session/session.h"

namespace {
thread_local Calls* callsOfThread = nullptr;

std::vector<Calls*> withThread(std::vector<Calls*> owners)
{
    if (callsOfThread)
        owners.push_back(callsOfThread);
    return owners;
}
} // namespace

Cancellation::Cancellation() : calls(std::make_unique<Calls>()) {}

Cancellation::~Cancellation() = default;

void Cancellation::cancel()
{
    calls->close();
}

Cancellation::Scope::Scope(const Cancellation& cancellation)
    : before(std::exchange(callsOfThread, cancellation.calls.get()))
{}

Cancellation::Scope::~Scope()
{
    callsOfThread = before;
}

void nameThread()
{
    pthread_setname_np(pthread_self(), "Kestrilo");
}

void Calls::cancel()
{
    std::lock_guard lock(mutex);
    for (Call* call : running)
        call->cancelled.set();
}

void Calls::close()
{
    std::lock_guard lock(mutex);
    closed = true;
    for (Call* call : running)
        call->cancelled.set();
}

Call::Call(std::vector<Calls*> owners) : owners(withThread(std::move(owners)))
{
    for (Calls* owner : this->owners) {
        std::lock_guard lock(owner->mutex);
        owner->running.insert(this);
        if (owner->closed)
            cancelled.set();
    }
}

Call::~Call()
{
    for (Calls* owner : owners) {
        std::lock_guard lock(owner->mutex);
        owner->running.erase(this);
    }
}

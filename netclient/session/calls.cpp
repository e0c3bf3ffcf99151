#include "netclient/session/calls.h"

#include <pthread.h>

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

Call::Call(std::vector<Calls*> owners) : owners(std::move(owners))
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

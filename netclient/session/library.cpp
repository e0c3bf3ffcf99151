#include "netclient/session/library.h"

Library::~Library()
{
    calls.close();
    endSession();
}

std::shared_ptr<CCmuSession> Library::session() const
{
    std::lock_guard lock(mutex);
    return current && current->IsLoggedIn() ? current : nullptr;
}

std::shared_ptr<CCmuSession> Library::beginSession(Credentials credentials)
{
    std::shared_ptr<CCmuSession> old; // ends outside the lock
    std::lock_guard lock(mutex);
    if (current && !current->isOver())
        return {};
    old = std::exchange(
        current, std::make_shared<CCmuSession>(std::move(credentials), timeOut.load(), notifications, log));
    return current;
}

void Library::endSession()
{
    std::shared_ptr<CCmuSession> ended;
    {
        std::lock_guard lock(mutex);
        ended = std::exchange(current, nullptr);
    }
    if (ended)
        ended->end();
}

#include "netclient/result.h"

#include "netclient/session/calls.h"

static thread_local bool isLatestUnknown = false;

void setUnknown(bool isUnknown)
{
    isLatestUnknown = isUnknown;
}

OrderEnd carryOut(const std::function<KestriloResult()>& order)
{
    isLatestUnknown = false;
    if (order() == KestriloResult::Ok)
        return OrderEnd::Done;
    return isLatestUnknown ? OrderEnd::Unknown : OrderEnd::NotDone;
}

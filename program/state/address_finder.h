#pragma once

#include <mutex>

#include "mappage/tamsel.h"

/// Finds the addresses of places for several threads at once, each over a connection that stays open.
class AddressFinder
{
public:
    /// As GisCreateAddressParse knows it.
    void setService(int service);
    /// Waits for the service; empty when it knows none.
    QString find(double lng, double lat);
    /// Lookups under way end at once, and later ones find nothing.
    void stop() { stopping.request_stop(); }

private:
    std::mutex mutex;
    int service = WebAddresses;
    std::vector<std::shared_ptr<CAddressParse>> idle; ///< of this service
    std::stop_source stopping;
};

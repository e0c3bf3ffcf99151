#include "program/state/address_finder.h"

void AddressFinder::setService(int next)
{
    const std::scoped_lock lock(mutex);
    if (std::exchange(service, next) != next)
        idle.clear();
}

QString AddressFinder::find(double lng, double lat)
{
    constexpr int timeOut = 5000;
    std::shared_ptr<CAddressParse> lookup;
    std::unique_lock lock(mutex);
    const int asked = service;
    if (!idle.empty()) {
        lookup = std::move(idle.back());
        idle.pop_back();
    }
    lock.unlock();
    if (!lookup)
        lookup = GisCreateAddressParse(asked, timeOut, timeOut, timeOut, stopping.get_token());
    GisOpenParseURL(lookup.get(), lng, lat);
    QString address = GisGetParseAddress(lookup.get());
    lock.lock();
    if (asked == service)
        idle.push_back(std::move(lookup));
    return address;
}

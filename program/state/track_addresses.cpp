#include "program/state/track_addresses.h"

#include "program/controls/texts.h"

void TrackAddresses::clear()
{
    stop();
    all.clear();
    addresses.clear();
    emit cleared();
}

void TrackAddresses::add(const std::vector<Position>& more)
{
    all.insert(all.end(), more.begin(), more.end());
    emit added();
    if (running && !request.isRunning())
        lookUp();
}

void TrackAddresses::setArriving(bool next)
{
    if (std::exchange(arriving, next) != next)
        emit arrivingChanged();
}

void TrackAddresses::start()
{
    if (running || addresses.size() == all.size())
        return;
    setRunning(true);
    lookUp();
}

void TrackAddresses::stop()
{
    request.cancel();
    setRunning(false);
}

void TrackAddresses::setRunning(bool next)
{
    if (std::exchange(running, next) != next)
        emit runningChanged();
}

void TrackAddresses::lookUp()
{
    constexpr size_t atOnce = 10;
    const auto first = all.begin() + long(addresses.size());
    const std::vector<Position> part(first, first + std::min(long(atOnce), all.end() - first));
    request.start(
        [find = find, part] {
            std::vector<QString> found;
            for (const Position& position : part)
                found.push_back(position.isValid ? find(position.lng, position.lat) : QString());
            return found;
        },
        [this](const std::vector<QString>& answers) {
            const size_t first = addresses.size();
            constexpr quint32 noAddress = 41, noPosition = 42;
            for (const QString& answer : answers) {
                const bool isValid = all[addresses.size()].isValid;
                addresses.push_back(answer.isEmpty() ? LoadText(isValid ? noAddress : noPosition) : answer);
            }
            emit found(int(first), int(addresses.size()) - 1);
            if (addresses.size() < all.size() && running)
                lookUp();
            else
                setRunning(false);
        });
}

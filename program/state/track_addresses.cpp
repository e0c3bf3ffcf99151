#include "program/state/track_addresses.h"

#include "program/controls/texts.h"

void TrackAddresses::clear()
{
    stop();
    all.clear();
    addresses.clear();
    done = 0;
    emit cleared();
}

void TrackAddresses::add(const std::vector<Position>& more)
{
    all.insert(all.end(), more.begin(), more.end());
    addresses.resize(all.size());
    emit added();
    if (running && !request.isRunning())
        lookUp();
}

void TrackAddresses::start()
{
    if (running || done == all.size())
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
    const size_t end = std::min(done + atOnce, all.size());
    const std::vector<Position> part(all.begin() + long(done), all.begin() + long(end));
    request.start(
        [find = find, part] {
            std::vector<QString> found;
            for (const Position& position : part)
                found.push_back(position.isValid ? find(position.lng, position.lat) : QString());
            return found;
        },
        [this](const std::vector<QString>& answers) {
            const size_t first = done;
            constexpr quint32 noAddress = 41, noPosition = 42;
            for (const QString& answer : answers) {
                addresses[done] =
                    answer.isEmpty() ? LoadText(all[done].isValid ? noAddress : noPosition) : answer;
                ++done;
            }
            emit found(int(first), int(done) - 1);
            if (done < all.size() && running)
                lookUp();
            else
                setRunning(false);
        });
}

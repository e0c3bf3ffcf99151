#include "netclient/session/outbox.h"

#include <algorithm>

using namespace std::chrono_literals;

void Outbox::addRequest(int seq, const QByteArray& message, Kind kind)
{
    const qint64 begin = sent + unsent.size();
    requests[seq] = {begin, begin + message.size(), kind};
    unsent += message;
}

bool Outbox::sendSome(CTcpClient& client)
{
    // A line that is alive confirms sooner: one that isn't must not do later what was told as failed.
    // In real time, also when a test hurries its clock: the line doesn't.
    constexpr auto longestWay = 1s;
    if (hasGivenUp()) {
        forgetArrived(client);
        const auto now = std::chrono::steady_clock::now();
        const bool mustEnd = std::ranges::any_of(requests, [&](const auto& entry) {
            const Request& request = entry.second;
            return request.isGivenUp && (request.end > sent || now - request.sentAt >= longestWay);
        });
        if (mustEnd)
            return false;
    }
    const qint64 before = sent;
    const qsizetype size = unsent.size();
    const bool isOpen = client.sendSome(unsent);
    sent += size - unsent.size();
    for (auto& [seq, request] : requests) {
        if (request.end > before && request.end <= sent)
            request.sentAt = std::chrono::steady_clock::now();
    }
    return isOpen;
}

bool Outbox::giveUp(int seq)
{
    const auto found = requests.find(seq);
    if (found == requests.end())
        return true;
    Request& request = found->second;
    if (request.begin < sent) {
        const bool isSent = request.end <= sent;
        if (request.kind == Kind::Question)
            requests.erase(found);
        else
            request.isGivenUp = true;
        return isSent;
    }
    const qint64 begin = request.begin, size = request.end - begin;
    requests.erase(found);
    unsent.remove(begin - sent, size);
    for (auto& [later, other] : requests) {
        if (other.begin > begin) {
            other.begin -= size;
            other.end -= size;
        }
    }
    return false;
}

bool Outbox::hasGivenUp() const
{
    return std::ranges::any_of(requests, [](const auto& entry) { return entry.second.isGivenUp; });
}

void Outbox::close(CTcpClient& client)
{
    forgetArrived(client);
    hasGivenUp() ? client.abandon() : client.close();
    *this = {};
}

void Outbox::forgetArrived(const CTcpClient& client)
{
    const qint64 arrived = sent - client.unconfirmed();
    std::erase_if(requests, [arrived](const auto& entry) {
        return entry.second.isGivenUp && entry.second.end <= arrived;
    });
}

#include "program/state/lock_commands.h"

#include <QUrl>

using namespace Qt::StringLiterals;

void LockCommands::QueueLockRequest(const Command& command)
{
    commands.push_back(command);
    if (commands.size() == 1)
        SendNextLockRequest();
}

void LockCommands::SendNextLockRequest()
{
    const auto send = [&library = library, command = commands.front()] {
        return command.order == Order::Seal ? SetValueLock(library, command.vehicle, command.locks)
                                            : GetValueLock(library, command.vehicle, command.locks);
    };
    request.start(send, [this](KestriloResult result) {
        const Command command = std::move(commands.front());
        commands.pop_front();
        if (!commands.empty())
            SendNextLockRequest();
        emit answered(command, result);
        if (commands.empty())
            emit finished();
    });
}

void LockCommands::release(const std::vector<Card>& more)
{
    cards.insert(cards.end(), more.begin(), more.end());
    if (!releasing.isRunning())
        releaseNext();
}

void LockCommands::releaseNext()
{
    constexpr size_t most = 50;
    const auto end = cards.begin() + qsizetype(std::min(most, cards.size()));
    const std::vector<Card> batch(cards.begin(), end);
    cards.erase(cards.begin(), end);
    if (batch.empty())
        return;
    QStringList pairs;
    for (const Card& card : batch)
        pairs.append(u"PUID="_s + card.vehicle.text() + u"&ICCardID="_s +
                     QString::fromLatin1(QUrl::toPercentEncoding(card.ICCardID)));
    releasing.start(
        [&library = library, request = pairs.join(u'&')] { return BatchCMDUNLock(library, request); },
        [this, batch](KestriloResult result) {
            releaseNext();
            emit released(batch, result);
        });
}

void LockCommands::clear()
{
    request.cancel();
    releasing.cancel();
    commands.clear();
    cards.clear();
}

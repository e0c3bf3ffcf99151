#include "demo/wire/script.h"

#include <QAbstractSocket>
#include <QTimer>

namespace demo {

DemoReply Script::next(const QByteArray& command, const QByteArray& bytes)
{
    // A platform that runs for days keeps only the latest.
    constexpr size_t mostKept = 20000;
    if (requests.size() >= mostKept)
        requests.erase(requests.begin(), requests.begin() + mostKept / 2);
    requests.push_back({command, bytes});
    return next(command);
}

DemoReply Script::next(const QByteArray& command)
{
    if (hanging)
        return {.silent = true};
    const auto entry = replies.find(command);
    if (entry == replies.end() || entry->second.times == 0)
        return {};
    --entry->second.times;
    return entry->second.reply;
}

void Script::send(QAbstractSocket* socket, QByteArray answer, const DemoReply& reply)
{
    if (reply.twice)
        answer += answer;
    if (reply.garbled) {
        for (char& byte : answer)
            byte = char(byte * 7 + 13);
    }
    const auto write = [socket, answer, cutAfter = reply.cutAfter] {
        if (socket->state() != QAbstractSocket::ConnectedState)
            return;
        socket->write(cutAfter < 0 ? answer : answer.first(qMin<qsizetype>(cutAfter, answer.size())));
        if (cutAfter >= 0)
            socket->disconnectFromHost();
    };
    if (reply.delay.count() > 0)
        QTimer::singleShot(reply.delay, socket, write);
    else
        write();
}

} // namespace demo

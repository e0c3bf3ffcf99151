#pragma once

#include <chrono>
#include <climits>
#include <map>
#include <optional>
#include <vector>

#include <QByteArray>

#include "demo/export.h"

class QAbstractSocket;

/// What happens to a request instead of the plain answer. Several may be set at once.
struct DemoReply
{
    std::chrono::milliseconds delay{0};
    int code = 0;                            ///< refuses: a result code, or an SIP or HTTP status
    std::optional<QByteArray> document = {}; ///< stands in the answer instead of the platform's own
    int cutAfter = -1;                       ///< bytes of the answer after which the connection is closed
    bool garbled = false;                    ///< sends something else in place of the answer
    bool silent = false;                     ///< neither carries the request out nor answers
    bool twice = false;                      ///< sends the answer two times
};

/// A request as it came in.
struct DemoRequest
{
    QByteArray command;
    QByteArray bytes;
};

namespace demo {

/// What a test told the platform to do, and what the platform heard. Every server asks it before answering.
class Script
{
public:
    void set(const QByteArray& command, const DemoReply& reply, int times)
    {
        replies[command] = {reply, times};
    }

    /// Notes a request and tells what to do with it.
    DemoReply next(const QByteArray& command, const QByteArray& bytes);
    /// What to do with the next message of this name.
    DemoReply next(const QByteArray& command);
    /// Sends an answer the way the reply says.
    static void send(QAbstractSocket* socket, QByteArray answer, const DemoReply& reply);

    const std::vector<DemoRequest>& received() const { return requests; }

    bool hanging = false; ///< connections stay open, but nothing is answered or pushed

private:
    struct Entry
    {
        DemoReply reply;
        int times = 0;
    };
    std::map<QByteArray, Entry> replies;
    std::vector<DemoRequest> requests;
};

} // namespace demo

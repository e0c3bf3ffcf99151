#pragma once

#include <optional>
#include <utility>
#include <vector>

#include <QByteArray>

#include "support/codec/export.h"

/// What platform messages and SIP messages have in common: a first line, header lines, an empty line and a
/// body of Content-Length bytes.
struct PARCELO_EXPORT TextMessage
{
    QByteArray firstLine;
    std::vector<std::pair<QByteArray, QByteArray>> headers; ///< without the blanks around them
    QByteArray body;

    /// A header by name, whatever its case; empty when there is none.
    QByteArray header(QByteArrayView name) const;
    /// Of the platform's session: begins like an HTTP answer.
    bool isAnswer() const { return firstLine.startsWith("HTTP/"); }
};

/// Cuts a stream of bytes from outside into messages. Anything that cannot be one, or is larger than the
/// limits, makes it fail for good: close the connection then.
class PARCELO_EXPORT TextMessageReader
{
public:
    static constexpr qsizetype LargestHeader = 64 << 10;
    static constexpr qsizetype LargestBody = 64 << 20;

    void add(QByteArrayView bytes);
    /// The next whole message, if it has arrived.
    std::optional<TextMessage> next();
    bool failed() const { return broken; }
    /// What has come after the messages taken: where a connection goes on with something else.
    QByteArrayView rest() const { return QByteArrayView(waiting).sliced(position); }

    /// Nothing has arrived of the message to come.
    bool isBetweenMessages() const { return !begun && position == waiting.size(); }
    /// The message whose body is still arriving; null when there is none.
    const TextMessage* arriving() const { return begun ? &*begun : nullptr; }

private:
    std::optional<TextMessage> fail();
    bool readHeader(QByteArrayView header);

    QByteArray waiting;
    qsizetype position = 0;           ///< of the first byte in waiting that was not taken yet
    std::optional<TextMessage> begun; ///< its body is still arriving
    qsizetype bodyLength = 0;
    bool broken = false;
};

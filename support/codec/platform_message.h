#pragma once

#include "support/codec/text_message.h"

/// A message of the platform's session, either way.
struct PARCELO_EXPORT PlatformMessage
{
    bool isAnswer = false;
    int seq = 0; ///< the same in a request and its answer
    QByteArray command;
    QByteArray body;

    /// Nothing when the message has no command or no valid number.
    static std::optional<PlatformMessage> read(TextMessage message);
};

/// Builds a message: "GET" with a query, "POST" with a body or a query, or "RESPONSE" with the number and
/// command of the request that it answers.
PARCELO_EXPORT QByteArray http_makeHttp(QByteArrayView method, int seq, QByteArrayView command,
                                        QByteArrayView query = {}, QByteArrayView body = {});

/// Joins names and values to a query or form, in order. Values are encoded only where they would change how
/// it is split.
class PARCELO_EXPORT QueryText
{
public:
    enum class Use
    {
        Query, ///< stands in a request line: blanks are encoded too
        Form
    };
    explicit QueryText(Use use = Use::Query) : use(use) {}

    QueryText& add(QByteArrayView name, const QString& value);
    QueryText& add(QByteArrayView name, qint64 value);
    /// Ready pairs, as they are.
    QueryText& addPairs(const QString& pairs);

    /// A value held a line end or a zero byte: not to be sent.
    bool isValid() const { return valid; }
    const QByteArray& text() const { return joined; }

private:
    void check(const QString& value);

    Use use;
    QByteArray joined;
    bool valid = true;
};

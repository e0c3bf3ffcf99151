#pragma once

#include <functional>

#include "demo/wire/message.h"

namespace demo {

/// Something that the server asks back, right behind its answer.
struct Question
{
    QByteArray command;
    QByteArray content;
    std::function<void(const Values& answer)> take; ///< the first answer alone
};

/// What a server says to a request: a result code, and with 0 what was asked for.
struct Answer
{
    Answer() = default;
    Answer(const XmlText& text) : content(text.text()) {}
    static Answer refusal(int code, const XmlText& text = {})
    {
        Answer answer(text);
        answer.code = code;
        return answer;
    }

    /// Text without a document around it.
    static Answer plain(const QByteArray& text)
    {
        Answer answer;
        answer.isPlain = true;
        answer.content = text;
        return answer;
    }

    int code = 0;
    QString why; ///< of a refusal, when there is more to say than the code does
    QByteArray content;
    QByteArray attributes; ///< more of the verdict's, each after a blank
    bool isPlain = false;
    QByteArray name; ///< when it is not that of the request
    std::optional<Question> question;

    /// The whole message, in the dialect of the central server.
    QByteArray message(const QByteArray& command, int seq) const;
};

} // namespace demo

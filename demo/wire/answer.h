#pragma once

#include "demo/wire/message.h"

namespace demo {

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

    int code = 0;
    QByteArray content;

    /// The whole message, in the dialect of the central server.
    QByteArray message(const QByteArray& command, int seq) const;
};

} // namespace demo

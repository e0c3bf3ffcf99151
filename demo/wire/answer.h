#pragma once

#include "demo/wire/message.h"

namespace demo {

/// What a server says to a request: a result code, and with 0 what was asked for.
struct Answer
{
    int code = 0;
    QByteArray content = {};

    /// The whole message, in the dialect of the central server.
    QByteArray message(const QByteArray& command, int seq) const;
};

} // namespace demo

#pragma once

#include "support/codec/text_message.h"

/// A SIP request or answer, with the headers that media signalling needs.
struct PARCELO_EXPORT SipMessage
{
    QByteArray method; ///< of a request, and of the request that an answer belongs to
    QByteArray uri;    ///< empty in an answer
    int status = 0;    ///< 0 in a request
    QByteArray via;
    QByteArray from;
    QByteArray to;
    QByteArray callId;
    int cseq = 0;
    QByteArray body; ///< an XML document, or nothing

    /// Nothing when the message is not SIP or lacks a header that an answer must repeat.
    static std::optional<SipMessage> read(TextMessage message);

    bool isRequest() const { return status == 0; }
    /// An answer to this request, without a body.
    SipMessage answer(int withStatus) const;
    QByteArray bytes() const;
};

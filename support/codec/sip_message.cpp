#include "support/codec/sip_message.h"

namespace {
constexpr QByteArrayView version("SIP/2.0");
}

std::optional<SipMessage> SipMessage::read(TextMessage message)
{
    SipMessage result;
    const QList<QByteArray> words = message.firstLine.split(' ');
    const QList<QByteArray> sequence = message.header("CSeq").simplified().split(' ');
    if (words.size() < 3 || sequence.size() != 2)
        return {};
    bool isNumber = false;
    result.cseq = sequence[0].toInt(&isNumber);
    result.method = sequence[1];
    if (!isNumber)
        return {};
    if (words[0] == version) {
        result.status = words[1].toInt();
        if (result.status < 100 || result.status > 699)
            return {};
    } else if (words[2] == version && words[0] == result.method) {
        result.uri = words[1];
    } else {
        return {};
    }
    result.via = message.header("Via");
    result.from = message.header("From");
    result.to = message.header("To");
    result.callId = message.header("Call-ID");
    if (result.callId.isEmpty())
        return {};
    result.body = std::move(message.body);
    return result;
}

SipMessage SipMessage::answer(int withStatus) const
{
    SipMessage reply = *this;
    reply.uri.clear();
    reply.status = withStatus;
    reply.body.clear();
    return reply;
}

QByteArray SipMessage::bytes() const
{
    QByteArray message;
    if (isRequest())
        message.append(method).append(' ').append(uri).append(' ').append(version);
    else
        message.append(version)
            .append(' ')
            .append(QByteArray::number(status))
            .append(status < 300 ? " OK" : " Refused");
    message.append("\r\nVia: ").append(via);
    if (isRequest())
        message.append("\r\nMax-Forwards: 70");
    message.append("\r\nFrom: ").append(from).append("\r\nTo: ").append(to);
    message.append("\r\nCall-ID: ").append(callId);
    message.append("\r\nCSeq: ").append(QByteArray::number(cseq)).append(' ').append(method);
    if (!body.isEmpty())
        message.append("\r\nContent-Type: text/xml");
    message.append("\r\nContent-Length: ").append(QByteArray::number(body.size()));
    return message.append("\r\n\r\n").append(body);
}

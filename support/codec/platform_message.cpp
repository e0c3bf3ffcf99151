#include "support/codec/platform_message.h"

namespace {
QByteArrayView nextWord(QByteArrayView& line)
{
    const qsizetype blank = line.indexOf(' ');
    const QByteArrayView word = blank < 0 ? line : line.first(blank);
    line = blank < 0 ? QByteArrayView() : line.sliced(blank + 1).trimmed();
    return word;
}
} // namespace

std::optional<PlatformMessage> PlatformMessage::read(TextMessage message)
{
    PlatformMessage result;
    QByteArrayView line(message.firstLine);
    result.isAnswer = message.isAnswer();
    if (result.isAnswer) {
        result.command = message.header("Command");
    } else {
        nextWord(line); // method
        const QByteArrayView path = nextWord(line);
        const qsizetype query = path.indexOf('?');
        if (path.startsWith('/'))
            result.command = (query < 0 ? path : path.first(query)).sliced(1).toByteArray();
    }
    bool isNumber = false;
    result.seq = message.header("Seq").toInt(&isNumber);
    if (!isNumber || result.command.isEmpty())
        return {};
    result.body = std::move(message.body);
    return result;
}

QByteArray http_makeHttp(QByteArrayView method, int seq, QByteArrayView command, QByteArrayView query,
                         QByteArrayView body)
{
    const QByteArray number = QByteArray::number(seq);
    const QByteArray length = QByteArray::number(body.size());
    QByteArray message;
    message.reserve(300 + query.size() + body.size());
    if (method == "RESPONSE") {
        message.append("HTTP/1.0 200 OK\r\nCommand:").append(command).append("\r\nSeq:").append(number);
        message.append("\r\nContent-Type:text/xml;charset=UTF-8\r\nContent-Length:").append(length);
    } else if (method == "POST") {
        // Servers compare these lines as they stand, blanks included.
        message.append("POST /").append(command);
        if (!query.isEmpty())
            message.append('?').append(query);
        message.append(" HTTP/1.0\r\nAccept:*/*\r\nAccept-Language: zh-cn\r\n"
                       "Content-Type:text/xml;charset=UTF-8\r\n"
                       "\t\t\t\t  Content-Length:");
        message.append(length).append("\r\nUser-Agent: Mozilla/4.0\r\nHost: NULL\r\nCookie: sessionId=");
        message.append(number).append("\r\nSeq:").append(number);
    } else {
        message.append(method).append(" /").append(command);
        if (!query.isEmpty())
            message.append('?').append(query);
        message.append(" HTTP/1.0\r\nSeq:").append(number);
    }
    return message.append("\r\n\r\n").append(body);
}

void QueryText::check(const QString& value)
{
    for (const QChar character : value) {
        if (character == u'\r' || character == u'\n' || character == u'\0')
            valid = false;
    }
}

QueryText& QueryText::add(QByteArrayView name, const QString& value)
{
    check(value);
    if (!joined.isEmpty())
        joined += '&';
    joined.append(name).append('=');
    for (const char byte : value.toUtf8()) {
        const bool splits = byte == '&' || byte == '#' || byte == '%' || (byte == ' ' && use == Use::Query);
        if (splits)
            joined.append('%').append(QByteArray(1, byte).toHex().toUpper());
        else
            joined += byte;
    }
    return *this;
}

QueryText& QueryText::add(QByteArrayView name, qint64 value)
{
    if (!joined.isEmpty())
        joined += '&';
    joined.append(name).append('=').append(QByteArray::number(value));
    return *this;
}

QueryText& QueryText::addPairs(const QString& pairs)
{
    check(pairs);
    if (!joined.isEmpty())
        joined += '&';
    joined += pairs.toUtf8();
    return *this;
}

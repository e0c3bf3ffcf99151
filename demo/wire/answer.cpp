#include "demo/wire/answer.h"

namespace demo {

namespace {

const char* wordsFor(int code)
{
    switch (code) {
    case 0:
        return "OK";
    case 4:
        return "No right to it";
    case 5:
        return "Unknown gateway";
    default:
        return "Failed";
    }
}

} // namespace

QByteArray Answer::message(const QByteArray& command, int seq) const
{
    const QByteArray body =
        XmlText::document("<response command=\"" + command + "\"><result code=\"" + QByteArray::number(code) +
                          "\">" + wordsFor(code) + "</result>" + content + "</response>");
    return "HTTP/1.0 200 OK\r\nCommand:" + command + "\r\nSeq:" + QByteArray::number(seq) +
           "\r\nContent-Type:text/xml;charset=UTF-8\r\nContent-Length:" + QByteArray::number(body.size()) +
           "\r\n\r\n" + body;
}

} // namespace demo

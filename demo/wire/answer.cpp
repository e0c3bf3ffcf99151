/*
 * Turns an Answer into the bytes of an HTTP reply; a refusal also travels with status 200, and its
 * code stands in the XML body.
 */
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
    QByteArray body = content;
    if (!isPlain) {
        // The reason is escaped here, while command, attributes and content go in as they stand
        // and must already be valid XML.
        body = XmlText::document("<response command=\"" + command + "\"><result code=\"" +
                                 QByteArray::number(code) + '"' + attributes + '>' +
                                 (why.isEmpty() ? QByteArray(wordsFor(code)) : XmlText::escaped(why)) +
                                 "</result>");
        body.append(content).append("</response>"); // may be the list of a large fleet: copied once
    }
    // The length counts the bytes of the finished body, so nothing may be added to it afterwards.
    return "HTTP/1.0 200 OK\r\nCommand:" + (name.isEmpty() ? command : name) +
           "\r\nSeq:" + QByteArray::number(seq) +
           "\r\nContent-Type:text/xml;charset=UTF-8\r\nContent-Length:" + QByteArray::number(body.size()) +
           "\r\n\r\n" + body;
}

} // namespace demo

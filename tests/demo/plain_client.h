#pragma once

#include <QMessageAuthenticationCode>
#include <QTcpSocket>

#include "demo/demo_platform.h"
#include "support/records/media_frame.h"

/// Talks to the platform by hand.
class PlainClient
{
public:
    explicit PlainClient(const DemoPlatform& platform, int offset = 0)
    {
        socket.connectToHost(QStringLiteral("127.0.0.1"), quint16(platform.port() + offset));
        socket.waitForConnected();
    }

    void send(const QByteArray& bytes)
    {
        socket.write(bytes);
        socket.flush();
    }
    /// The next message, or what arrived before the connection ended.
    QByteArray receive()
    {
        while (true) {
            const qsizetype header = waiting.indexOf("\r\n\r\n");
            if (header >= 0) {
                const qsizetype at = waiting.indexOf("Content-Length:");
                const qsizetype body =
                    at < 0 || at > header
                        ? 0
                        : waiting.sliced(at + 15, waiting.indexOf('\r', at) - at - 15).toInt();
                if (waiting.size() >= header + 4 + body) {
                    const QByteArray message = waiting.first(header + 4 + body);
                    waiting.remove(0, message.size());
                    return message;
                }
            }
            if (!socket.waitForReadyRead(60'000))
                return std::exchange(waiting, {});
            waiting += socket.readAll();
        }
    }
    QByteArray ask(const QByteArray& request)
    {
        send("GET /" + request + " HTTP/1.0\r\nSeq:7\r\n\r\n");
        return receive();
    }
    QByteArray post(const QByteArray& command, const QByteArray& form)
    {
        send("POST /" + command + " HTTP/1.0\r\nSeq:7\r\nContent-Length:" + QByteArray::number(form.size()) +
             "\r\n\r\n" + form);
        return receive();
    }
    QByteArray login(const QByteArray& user = "operator", const QByteArray& password = DemoPlatform::Password)
    {
        const QByteArray named = ask("CU_LoginNumber");
        const QByteArray number = named.mid(named.indexOf("<Number>") + 8, 32);
        const QByteArray proof =
            QMessageAuthenticationCode::hash(user + ":7:" + number, password, QCryptographicHash::Sha256)
                .toHex();
        const QByteArray answer = ask("CU_Login?User=" + user + "&Password=" + proof + "&SessionID=");
        session = answer.mid(answer.indexOf("<SessionID>") + 11, 32);
        return answer;
    }

    QByteArray invite(const QByteArray& command, const QByteArray& session, const QByteArray& channel)
    {
        const QByteArray body = "<?xml version=\"1.0\"?><POST command=\"" + command + "\"><SessionID>" +
                                session + "</SessionID><PUID>" +
                                channel.first(qMin<qsizetype>(28, channel.size())) + "</PUID><GUID>" +
                                channel + "</GUID></POST>";
        send("INVITE sip:x SIP/2.0\r\nCall-ID: 1\r\nCSeq: 1 INVITE\r\nContent-Length: " +
             QByteArray::number(body.size()) + "\r\n\r\n" + body);
        return receive();
    }
    void openStream(const QByteArray& answer)
    {
        const QByteArray id = answer.mid(answer.indexOf("<StreamID>") + 10, 16);
        ByteWriter greeting;
        greeting.write("VxSt");
        greeting.write(id.toULongLong(nullptr, 16));
        send(greeting.bytes());
    }
    QByteArray receiveFrame()
    {
        while (true) {
            const std::optional<VxFrameHeader> header = VxFrameHeader::read(waiting);
            const qsizetype size = VxFrameHeader::Size + (header ? header->payloadLength : 0);
            if (header && waiting.size() >= size) {
                const QByteArray frame = waiting.first(size);
                waiting.remove(0, size);
                return frame;
            }
            if (!socket.waitForReadyRead(60'000))
                return {};
            waiting += socket.readAll();
        }
    }

    QByteArray session;

    QTcpSocket socket;

private:
    QByteArray waiting;
};

#pragma once

#include "support/base/xml.h"
#include "support/codec/platform_message.h"
#include "support/net/media_frames.h"
#include "support/vod/vod.h"

/// One connection to a media server's recorded media: a request, its answer, then perhaps frames.
class VodConnection
{
public:
    struct Request
    {
        QByteArray command;
        std::vector<std::pair<QString, QString>> values; ///< after those that every request begins with
        bool isDocument = false;
        DeviceId GUID;
    };
    struct Opened
    {
        VodResult result = VodResult::NotReached;
        std::unique_ptr<VodConnection> connection; ///< with Ok
        XmlElement answer;
    };
    /// Gives up at the deadline or when end is set.
    static Opened open(const VodServer& server, const Request& request, std::chrono::milliseconds deadline,
                       const WakeEvent& end);

    /// Whether it could be sent.
    bool jump(const QDateTime& position, const WakeEvent& end);
    /// The next whole frame that has arrived.
    std::optional<QByteArray> next() { return frames.next(); }
    /// Reads what has arrived; false when the connection is over.
    bool receive();
    pollfd entry() const { return client.entry(); }

private:
    explicit VodConnection(CTcpClient client) : client(std::move(client)) {}

    CTcpClient client;
    MediaFrameReader frames;
};

/// "2026-03-01:07-30-00"
QString writeVodTime(const QDateTime& time);

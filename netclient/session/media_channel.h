#pragma once

#include <functional>
#include <memory>

#include "netclient/result.h"
#include "netclient/session/calls.h"
#include "support/codec/sip_message.h"
#include "support/net/media_frames.h"
#include "support/net/tcp_client.h"
#include "support/records/device_node.h"

/// What a media server is asked for.
struct MediaOrder
{
    QString command; ///< "StartMediaReq" or "StartTalkReq"
    Endpoint server;
    QString serverId;
    QString SessionID;
    VideoRequest channel;
    MediaTransport transport = MediaTransport::Tcp;
};

/// A stream that a media server has accepted: the signalling that keeps it alive, and its frames.
class MediaChannel
{
public:
    /// Blocks until the server has accepted or refused, until the deadline or until end is set.
    static Answer<std::unique_ptr<MediaChannel>>
    open(const MediaOrder& order, std::chrono::milliseconds deadline, const WakeEvent& end);
    /// Tells the server, without waiting for it.
    ~MediaChannel();

    /// Hands over every frame that arrives, until the stream ends or end is set.
    void run(const std::function<void(const QByteArray& frame)>& take, const WakeEvent& end);
    /// Sends a frame, from any thread. Dropped when the server takes none.
    void send(const QByteArray& frame);
    int lostPackets() const { return lost; }

private:
    MediaChannel(const MediaOrder& order, CTcpClient signalling);
    KestriloResult invite(const MediaOrder& order, std::chrono::milliseconds deadline, const WakeEvent& end);
    Answer<SipMessage> awaitAnswer(std::chrono::milliseconds deadline, const WakeEvent& end);
    SipMessage request(QByteArrayView method);
    void receive(const std::function<void(const QByteArray& frame)>& take, const WakeEvent& end);
    void hangUp();
    bool receiveSignalling();
    bool receiveMedia(const std::function<void(const QByteArray& frame)>& take);
    void greet();

    const MediaTransport transport;
    CTcpClient signalling;
    TextMessageReader messages;
    SipMessage dialog; ///< what all requests of the stream have in common
    QByteArray toSignal;
    bool accepted = false;

    CTcpClient media;
    quint64 stream = 0;
    bool hasMedia = false;
    MediaFrameReader frames;
    MediaPacketReader packets{0};
    std::atomic<int> lost = 0;

    std::mutex mutex;
    QByteArray toSend; ///< guarded by the mutex
    WakeEvent somethingToSend;
};

#pragma once

#include "netclient/session/library.h"
#include "netclient/session/media_channel.h"
#include "netclient/session/video.h"

bool isNoServer(const QString& address);
/// The route to a channel's media; the owner's cancellation ends the question.
Answer<MediaRoute> queryRoute(LibInstance& instance, const VideoRequest& request, Calls* owner);
/// For the media server of the route that is in charge of the channel.
MediaOrder makeOrder(const QString& command, const VideoRequest& channel, const MediaRoute& route,
                     const QString& SessionID);

/// A live stream and the thread that receives it.
class LiveStream
{
public:
    LiveStream(LibInstance& instance, VideoRequest request, VideoDataCallback callback);
    ~LiveStream() { stop(); }

    /// Blocks until the media server has decided.
    KestriloResult start(const MediaRoute& route);
    /// The same with a new route.
    KestriloResult restart();
    /// Ends a start in progress and forbids further ones.
    void cancel();
    void stop();

    bool hasData() const;
    MediaInfo info() const;

    Calls calls; ///< those made for this stream

private:
    struct Reception
    {
        Reception(std::unique_ptr<MediaChannel> accepted, std::function<void(const QByteArray&)> take);
        ~Reception();

        const std::unique_ptr<MediaChannel> channel;
        WakeEvent end;
        std::thread thread;
    };

    void take(const QByteArray& frame);
    bool isFlowing() const; ///< under the lock
    void endReception();

    LibInstance& instance; ///< not to be used once the stream is closed
    const VideoRequest request;
    const VideoDataCallback callback;

    mutable std::mutex mutex; ///< guards all below
    bool closed = false;
    std::unique_ptr<Reception> reception;
    MediaInfo figures;
    std::chrono::milliseconds lastData{0};
    std::chrono::milliseconds measured{0}; ///< when the counting of what follows began
    int pictures = 0;
    qint64 bytes = 0;
};

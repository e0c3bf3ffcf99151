#pragma once

#include <functional>

#include "netclient/session/session.h"
#include "support/records/device_node.h"

class LiveStream;
/// A live stream. It ends with its last handle or with RealVideoPreviewStop.
using VideoHandle = std::shared_ptr<LiveStream>;

/// Through which servers a channel's media comes. "NULL" stands for a server that is not there.
struct MediaRoute
{
    QString MDUIP0; ///< media server for devices of DomainType 0
    QString MDUID0;
    int MDUPORT0 = 0;
    QString SubCMUIP; ///< central server of the other domain
    int CMUPORT = 0;
    QString MDUIP1; ///< media server for all other devices
    QString MDUID1;
    int MDUPORT1 = 0;

    bool isEmpty() const;
};

/// Receives every media frame, VxFrameHeader first, on the stream's own thread. Keeping the frame costs no
/// copy.
using VideoDataCallback = std::function<void(const QByteArray& frame)>;

struct MediaInfo
{
    int frameRate = 0; ///< pictures a second
    int lostPackets = 0;
    int bitRate = 0;  ///< bits a second
    qint64 bytes = 0; ///< since the start
};

/// The route may hold an address even when the result is a failure. Asked for a stream, the question ends
/// with CancelVideoInstance of it.
KESTRILO_EXPORT Answer<MediaRoute> QueryPuRealRoute(LibInstance& instance, const VideoRequest& request,
                                                    const VideoHandle& stream = {});

/// Makes a stream that is not started yet.
KESTRILO_EXPORT VideoHandle CreateVideoInstance(LibInstance& instance, const VideoRequest& request,
                                                VideoDataCallback callback);
/// Blocks until the media server has accepted the stream or refused it.
KESTRILO_EXPORT KestriloResult RealVideoPreviewStart(const VideoHandle& stream, const MediaRoute& route);
/// Starts anew, with a route asked for again: after a start that failed, or when no data arrives any more.
KESTRILO_EXPORT KestriloResult Reconnect(const VideoHandle& stream);
/// Ends a start in progress on another thread, and makes later ones fail at once. Other streams go on.
KESTRILO_EXPORT void CancelVideoInstance(const VideoHandle& stream);
/// Afterwards the callback is not called any more. Not to be called from the callback.
KESTRILO_EXPORT void RealVideoPreviewStop(const VideoHandle& stream);

/// Whether media data arrived within the last three seconds.
KESTRILO_EXPORT bool GetMediaState(const VideoHandle& stream);
KESTRILO_EXPORT MediaInfo GetMediaInfo(const VideoHandle& stream);

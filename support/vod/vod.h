#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "support/net/tcp_client.h"
#include "support/records/device_id.h"
#include "support/records/record_file.h"
#include "support/vod/export.h"

/// Reads what storage servers and vehicle recorders hold (docs/protocol.md, "Recorded media").

/// Where recordings of a channel come from, and on whose behalf.
struct VodServerAddress
{
    Endpoint server; ///< the channel's media server
    QString SessionID;
    QString DomainID;
};
/// Asked before each connection, as both route and login may have changed; may wait for the platform, until
/// end is set. Nothing when there is no way at present.
using VodAddressFinder = std::function<std::optional<VodServerAddress>(const WakeEvent& end)>;

/// Who holds the recordings.
struct VodSource
{
    enum Kind
    {
        Recorder = 0,     ///< in the vehicle
        StorageServer = 1 ///< of the platform
    };
    Kind kind = StorageServer;
    QString id; ///< PUID of the vehicle or VodServerID
    QString VodDomainID;
};

enum class VodResult
{
    Ok,
    NoRoute,    ///< the platform names no media server
    NotReached, ///< neither it nor the source answers
    NoRight,
    Refused
};

/// Sums of these say what is wanted.
namespace VodType {
constexpr int Schedule = 1, Hand = 2, Alarm = 4, Recordings = 7;
constexpr int Pictures = 0x70;
constexpr int Days = 0x100; ///< besides: only as many files as tell on which days there are some
} // namespace VodType

/// A source, and how to get there. A plain value.
struct VodServer
{
    VodAddressFinder address;
    VodSource source;
};

struct VodFileList
{
    VodResult result = VodResult::NotReached;
    std::vector<RecordFileInfo> files; ///< all that touch the span, by their start
};
/// Waits for the answer, at most 20 seconds or until end is set. The id is a channel's, or a device's for all
/// its cameras. The type of a picture is its number among those of its second.
VOD_EXPORT VodFileList vod_getFileList(const VodServer& server, const DeviceId& id, int type,
                                       const QDateTime& start, const QDateTime& end, const WakeEvent& stop);

/// A stream or a transfer of pictures. Copies name the same one; it goes on until it is destroyed.
class VodSession;
using VodHandle = std::shared_ptr<VodSession>;

/// Called one at a time, on a thread of the session. All may be empty.
struct VodCallbacks
{
    /// A frame, VxFrameHeader first. Besides media: 'R' a jump has ended, and all that follows is from the
    /// position that is its time; 'E' the recording has ended; 'J' a picture. False: not now. Then it is
    /// offered again and again, and nothing else comes before it.
    std::function<bool(const QByteArray& frame)> frame;
    /// False: the connection was lost, and is being made again. True: it goes on after the last frame taken.
    std::function<void(bool connected)> connection;
    /// The last call of all: the session was destroyed, the pictures are complete (Ok), or it could not be
    /// opened.
    std::function<void(VodResult result)> finished;
};

/// A span of a channel's recordings.
struct VodSpan
{
    DeviceId GUID;
    int type = VodType::Recordings;
    QDateTime start;
    QDateTime end;
};
/// Returns at once. With a position the stream begins with its 'R'.
VOD_EXPORT VodHandle vod_openVideo(VodServer server, VodSpan span, const std::optional<QDateTime>& position,
                                   VodCallbacks callbacks);
/// Jumps, also back from the end. What was on its way is dropped; of several jumps only the last one is told
/// by its 'R'. Positions are whole seconds.
VOD_EXPORT void vod_play(const VodHandle& session, const QDateTime& position);

/// Names a picture of a channel.
struct VodPicture
{
    QDateTime time; ///< whole seconds; invalid for none
    int number = 0; ///< among those of this second, from 1
};
/// Fetches pictures in this order; those that are gone are left out.
VOD_EXPORT VodHandle vod_openPictures(VodServer server, const DeviceId& GUID,
                                      std::vector<VodPicture> pictures, VodCallbacks callbacks);
/// Fetches the next picture after that one, if there is one; after none, the newest.
VOD_EXPORT VodHandle vod_openNextPicture(VodServer server, const DeviceId& GUID, const VodPicture& after,
                                         VodCallbacks callbacks);

/// Returns at once, while the session ends in the background: a callback may still be running, and finished
/// is yet to come. So let callbacks share what they use.
VOD_EXPORT void vod_destroySession(const VodHandle& session);

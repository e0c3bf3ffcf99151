#pragma once

#include <vector>

#include "netclient/session/session.h"
#include "support/records/device_node.h"
#include "support/records/record_file.h"
#include "support/vod/vod.h"

/// A media storage server that holds recordings of a channel.
struct VodServerEntry
{
    QString VodDomainID;
    QString VodServerName;
    QString VodServerIp;
    QString VodServerID;
    int VodServerPort = 0; ///< for playback
};
KESTRILO_EXPORT Answer<std::vector<VodServerEntry>> VodServerQuery(LibInstance& instance,
                                                                   const VideoRequest& channel);

/// How recordings of a channel are reached: those on a storage server or, without one, in the vehicle's
/// recorder. To be used as long as the library lives.
KESTRILO_EXPORT VodServer MakeVodServer(LibInstance& instance, const VideoRequest& channel,
                                        const std::optional<VodServerEntry>& server = {});

enum class FileListKind
{
    Files = 0,
    Days = 2 ///< only as many as tell on which days there are some
};
/// What the device itself holds of a channel, at most 6,000 pieces. recordType is a sum of 1 by schedule, 2
/// by hand, 4 by alarm.
KESTRILO_EXPORT Answer<std::vector<RecordFileInfo>>
QueryGuFileLists(LibInstance& instance, const VideoRequest& channel, FileListKind kind, int recordType,
                 const QDateTime& start, const QDateTime& end);

/// Has a device take a snapshot of a channel and leave it on a storage server.
KESTRILO_EXPORT KestriloResult RemoteRetCapPic(LibInstance& instance, const VodServerEntry& server,
                                               const VideoRequest& channel);

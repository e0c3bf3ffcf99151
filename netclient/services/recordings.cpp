#include "netclient/services/recordings.h"

#include "netclient/session/device_command.h"
#include "netclient/session/live_stream.h"

using namespace Qt::StringLiterals;

namespace {
/// Devices write their calendar times without a blank.
const QString timeFormat = u"yyyy-MM-dd:HH-mm-ss"_s;

QString writeTime(const QDateTime& time)
{
    return PlatformTime::fromUtc(time).toString(timeFormat);
}

QDateTime readTime(const QString& text)
{
    QStringList parts = text.trimmed().split(u':');
    if (parts.size() != 2)
        return {};
    return PlatformTime::parse(parts[0] + u' ' + parts[1].replace(u'-', u':'));
}

QueryText channelValues(const VideoRequest& channel)
{
    QueryText values;
    values.add("PUID", channel.PUID.text());
    values.add("videoId", channel.GUID.channelNumber()).add("guType", channel.GUID.channelKind());
    return values;
}
} // namespace

Answer<std::vector<VodServerEntry>> VodServerQuery(LibInstance& instance, const VideoRequest& channel)
{
    const Answer<XmlElement> answer = SessionRequest(instance, "VodServerQueryReq")
                                          .addUser()
                                          .add("PUID", channel.PUID)
                                          .add("GUID", channel.GUID)
                                          .add("DomainID", channel.DomainID)
                                          .ask();
    if (!answer)
        return answer.result;
    std::vector<VodServerEntry> servers;
    for (const XmlElement& element : answer->children) {
        // Playback is served on the port after the server's own.
        if (element.name == "VodServer"_L1)
            servers.push_back({element.childText(u"VodDomainID"), element.childText(u"VodServerName"),
                               element.childText(u"VodServerIp"), element.childText(u"VodServerID"),
                               element.childText(u"VodServerPort").toUShort() + 1});
    }
    return servers;
}

VodServer MakeVodServer(LibInstance& instance, const VideoRequest& channel,
                        const std::optional<VodServerEntry>& server)
{
    const auto address = [&instance, channel](const WakeEvent&) -> std::optional<VodServerAddress> {
        const auto session = libraryOf(instance).session();
        if (!session || !session->IsLoggedIn())
            return {};
        const Answer<MediaRoute> route = QueryPuRealRoute(instance, channel);
        if (!route && route->isEmpty())
            return {};
        const QString SessionID = session->info().SessionID;
        Endpoint media = makeOrder({}, channel, *route, SessionID).server;
        if (isNoServer(media.address))
            return {};
        media.port += 2; // there it serves what is recorded
        return VodServerAddress{media, SessionID, channel.DomainID};
    };
    if (server)
        return {address, {VodSource::StorageServer, server->VodServerID, server->VodDomainID}};
    return {address, {VodSource::Recorder, channel.PUID.text(), {}}};
}

Answer<std::vector<RecordFileInfo>> QueryGuFileLists(LibInstance& instance, const VideoRequest& channel,
                                                     FileListKind kind, int recordType,
                                                     const QDateTime& start, const QDateTime& end)
{
    constexpr size_t mostFiles = 6000;
    QueryText values = channelValues(channel);
    values.add("listKind", int(kind)).add("recordType", recordType);
    values.add("startTime", writeTime(start)).add("endTime", writeTime(end)).add("nMaxNum", mostFiles);
    const Answer<XmlElement> answer = SendDeviceCommand(instance, channel, "GetFileList", values);
    if (!answer)
        return answer.result;
    if (const KestriloResult result = verdict(*answer); result != KestriloResult::Ok)
        return result;
    std::vector<RecordFileInfo> files;
    for (const XmlElement& element : answer->children) {
        if (element.name != "File"_L1 || files.size() >= mostFiles)
            continue;
        const RecordFileInfo file{readTime(element.childText(u"StartTime")),
                                  readTime(element.childText(u"EndTime")), element.childText(u"Type").toInt(),
                                  element.childText(u"Flag").toInt()};
        if (file.start.isValid() && file.end.isValid())
            files.push_back(file);
    }
    return files;
}

KestriloResult RemoteRetCapPic(LibInstance& instance, const VodServerEntry& server,
                               const VideoRequest& channel)
{
    QueryText values = channelValues(channel);
    values.add("VodServerID", server.VodServerID);
    const Answer<XmlElement> answer = SendDeviceCommand(instance, channel, "RemoteRetCapPic", values);
    return answer ? verdict(*answer) : answer.result;
}

#include "netclient/services/servers.h"

#include "netclient/session/request.h"
#include "support/base/number.h"

using namespace Qt::StringLiterals;

namespace {
Answer<std::vector<MediaServer>> queryServers(LibInstance& instance, QByteArrayView command)
{
    const Answer<XmlElement> answer = SessionRequest(instance, command).addUser().ask();
    if (!answer)
        return answer.result;
    std::vector<MediaServer> servers;
    for (const XmlElement& element : answer->children) {
        if (element.name == "Server"_L1)
            servers.push_back({element.childText(u"ServerID"), element.childText(u"ServerName"),
                               element.childText(u"ServerIP"), element.childText(u"ServerPort").toInt()});
    }
    return servers;
}
} // namespace

Answer<std::vector<MediaServer>> QueryMduInfo(LibInstance& instance)
{
    return queryServers(instance, "QueryMduInfo");
}

Answer<std::vector<MediaServer>> QueryMsuInfo(LibInstance& instance)
{
    return queryServers(instance, "QueryMsuInfo");
}

Answer<QString> GetCMUVersionInfo(LibInstance& instance)
{
    const Answer<XmlElement> answer =
        SessionRequest(instance, "QueryCMUVersion").addUser().ask(KestriloResult::Refused);
    if (!answer)
        return answer.result;
    return answer->childText(u"Version");
}

Answer<std::vector<MAP_SERVER_INFO>> MapServerList(LibInstance& instance)
{
    const Answer<XmlElement> answer = SessionRequest(instance, "MapServerListReq").addUser().ask();
    if (!answer)
        return answer.result;
    std::vector<MAP_SERVER_INFO> servers;
    for (const XmlElement& element : answer->children) {
        if (element.name != "MapServer"_L1)
            continue;
        MAP_SERVER_INFO server;
        server.MapIP = element.childText(u"MapIP");
        server.CMUIP = element.childText(u"CMUIP");
        server.MapPort = element.childText(u"MapPort").toInt();
        const QStringList corners = element.childText(u"MapParam").split(u',');
        if (corners.size() == 4) {
            server.lng1 = readNumber(corners[0]);
            server.lat1 = readNumber(corners[1]);
            server.lng2 = readNumber(corners[2]);
            server.lat2 = readNumber(corners[3]);
        }
        servers.push_back(std::move(server));
    }
    return servers;
}

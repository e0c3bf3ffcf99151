#include "netclient/tvwall/doors.h"

#include "netclient/tvwall/wall_request.h"

using namespace Qt::StringLiterals;

namespace {
Answer<XmlElement> askDoors(SessionRequest& request)
{
    const Answer<QByteArray> body = request.fetch();
    if (!body)
        return body.result;
    Answer<XmlElement> answer = readAnswer(*body);
    if (!answer)
        return answer;
    const auto code = verdictCode(*answer);
    if (!code)
        return KestriloResult::UnreadableAnswer;
    if (code != u"0"_s)
        return code == u"4"_s ? KestriloResult::Refused : KestriloResult::Failed;
    return answer;
}

/// One row of each element of a name.
template <typename Row, typename Read>
Answer<std::vector<Row>> readRows(const XmlElement& answer, QStringView list, QStringView item, Read read)
{
    FieldReader fields(answer);
    std::vector<Row> rows;
    for (const XmlElement* element : fields.list(list, item)) {
        FieldReader row(*element);
        rows.push_back(read(row));
        if (!row.ok())
            return KestriloResult::UnreadableAnswer;
    }
    return fields.answer(std::move(rows));
}

Answer<int> commandDoors(LibInstance& instance, QByteArrayView command, const QString& domainID,
                         const QString& puid, int channelMask)
{
    const auto session = libraryOf(instance).session();
    if (!session || domainID.isEmpty() || puid.isEmpty())
        return KestriloResult::Failed;
    QueryText query;
    query.add("CUID", session->info().user).add("DomainID", domainID);
    query.add("ChannelMask", channelMask).add("PUID", puid);
    const Answer<DeviceAnswer> sent = exchangeWithDevice(instance, "POST", command, query);
    if (!sent)
        return sent.result;
    const Answer<XmlElement> answer = readAnswer(sent->body);
    const auto code = answer ? verdictCode(*answer) : std::nullopt;
    const auto number = code ? leadingNumber(*code) : std::nullopt;
    return number ? Answer<int>(*number) : KestriloResult::Failed;
}
} // namespace

Answer<std::vector<DOOR_SYS_INFO>> GetDoorSysInfo(LibInstance& instance)
{
    const Answer<XmlElement> answer = askDoors(SessionRequest(instance, "QueryDoorSysList").addUser());
    if (!answer)
        return answer.result;
    return readRows<DOOR_SYS_INFO>(*answer, u"parameters", u"DoorSysInfo", [](FieldReader& row) {
        return DOOR_SYS_INFO{row.attribute(u"DoorSysPUID"),     row.attribute(u"DoorSysID"),
                             row.attribute(u"DoorSysName"),     row.attributeNumber(u"SysMode"),
                             row.attributeNumber(u"HeartFreq"), row.attributeNumber(u"State") != 0};
    });
}

Answer<std::vector<DOOR_SERVER_INFO>> GetDoorServerInfo(LibInstance& instance, const QString& doorSysID)
{
    const Answer<XmlElement> answer =
        askDoors(SessionRequest(instance, "QueryDoorServerList").addUser().add("DoorSysID", doorSysID));
    if (!answer)
        return answer.result;
    return readRows<DOOR_SERVER_INFO>(*answer, u"parameters", u"DoorServerInfo", [&](FieldReader& row) {
        DOOR_SERVER_INFO server;
        server.DoorServerID = row.attribute(u"DoorServerID");
        server.DoorServerName = row.attribute(u"DoorServerName");
        server.SysID = doorSysID; // the answer doesn't repeat it, but commands to its doors need it
        server.AccessMode = row.attributeNumber(u"AccessMode");
        server.DoorServerAddr = row.attribute(u"DoorServerAddr");
        server.Port = row.attributeNumber(u"Port");
        server.DoorServerType = row.attributeNumber(u"DoorServerType");
        server.SubType = row.attributeNumber(u"SubType");
        server.Baud = row.attributeNumber(u"Baud");
        server.Databit = row.attributeNumber(u"Databit");
        server.Stopbit = row.attributeNumber(u"Stopbit");
        server.Verify = row.attributeNumber(u"Verify");
        return server;
    });
}

Answer<DOOR_AREA_NODES> GetDoorAreaInfo(LibInstance& instance, const QString& queryID, int queryType)
{
    constexpr int areasAlone = 1;
    const Answer<XmlElement> answer = askDoors(SessionRequest(instance, "QueryDoorAreaList")
                                                   .addUser()
                                                   .add("QueryType", queryType)
                                                   .add("QueryID", queryID));
    if (!answer)
        return answer.result;
    auto areas = readRows<DOOR_AREA>(*answer, u"DoorAreaList", u"DoorAreaInfo", [](FieldReader& row) {
        return DOOR_AREA{row.attribute(u"DoorAreaID"), row.attribute(u"UpDoorAreaID"),
                         row.attribute(u"DoorSysID"), row.attribute(u"DoorAreaName")};
    });
    if (!areas || queryType == areasAlone)
        return areas ? Answer(DOOR_AREA_NODES{std::move(areas.value), {}}) : areas.result;
    auto doors = readRows<DOOR>(*answer, u"DoorList", u"DoorInfo", [](FieldReader& row) {
        return DOOR{row.attribute(u"DoorID"),         row.attribute(u"DoorName"),
                    row.attribute(u"DoorSysID"),      row.attribute(u"DoorServerID"),
                    row.attribute(u"DoorAreaID"),     row.attribute(u"DoorIndex"),
                    row.attributeNumber(u"DoorRight")};
    });
    if (!doors)
        return doors.result;
    return DOOR_AREA_NODES{std::move(areas.value), std::move(doors.value)};
}

Answer<std::vector<DOOR_VIDEO_INFO>> GetDoorVideoList(LibInstance& instance, const QString& doorID)
{
    const Answer<XmlElement> answer =
        askDoors(SessionRequest(instance, "QueryDoorVideoList").addUser().add("DoorID", doorID));
    if (!answer)
        return answer.result;
    return readRows<DOOR_VIDEO_INFO>(*answer, u"parameters", u"GUIDInfo", [&](FieldReader& row) {
        return DOOR_VIDEO_INFO{doorID, row.attribute(u"GUID"), row.attribute(u"GUName"),
                               row.attributeNumber(u"State")};
    });
}

KestriloResult ControlDoor(LibInstance& instance, const QString& puid, const DOOR_SERVER_INFO& server,
                           const QString& doorNo, int operate)
{
    QueryText query = deviceQuery(instance, {});
    query.add("CSGPORT", 0).add("PUID", puid).add("DoorNo", doorNo).add("Operate", operate);
    query.add("SysID", server.SysID).add("ServerID", server.DoorServerID);
    query.add("ServerName", server.DoorServerName).add("AcceMode", server.AccessMode);
    query.add("ServerAddr", server.DoorServerAddr).add("ServerPort", server.Port).add("Baud", server.Baud);
    query.add("DataBit", server.Databit).add("ServerType", server.DoorServerType);
    query.add("Stopbit", server.Stopbit).add("SubType", server.SubType).add("Verify", server.Verify);
    query.add("DomainID", domainOf(puid));
    return commandDevice(instance, "ControlDoor", query, KestriloResult::NoAnswer);
}

Answer<int> DoorRemoteOpen(LibInstance& instance, const QString& domainID, const QString& puid,
                           int channelMask)
{
    return commandDoors(instance, "DoorRemoteOpen", domainID, puid, channelMask);
}

Answer<int> EnableDoorCriticalPass(LibInstance& instance, const QString& domainID, const QString& puid,
                                   int channelMask)
{
    return commandDoors(instance, "EnableDoorCriticalPass", domainID, puid, channelMask);
}

Answer<int> DisableDoorCriticalPass(LibInstance& instance, const QString& domainID, const QString& puid,
                                    int channelMask)
{
    return commandDoors(instance, "DisableDoorCriticalPass", domainID, puid, channelMask);
}

Answer<int> EnableDoorCriticalBlock(LibInstance& instance, const QString& domainID, const QString& puid,
                                    int channelMask)
{
    return commandDoors(instance, "EnableDoorCriticalBlock", domainID, puid, channelMask);
}

Answer<int> DisableDoorCriticalBlock(LibInstance& instance, const QString& domainID, const QString& puid,
                                     int channelMask)
{
    return commandDoors(instance, "DisableDoorCriticalBlock", domainID, puid, channelMask);
}

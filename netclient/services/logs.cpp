#include "netclient/services/logs.h"

#include "netclient/session/push_reader.h"
#include "netclient/session/request.h"
#include "support/base/number.h"
#include "support/records/place.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// The rows of an answer: its elements of one name, never more than were asked for.
template <typename Row, typename Read>
std::vector<Row> readRows(const XmlElement& answer, QLatin1StringView name, LogPage page, Read read)
{
    std::vector<Row> rows;
    for (const XmlElement& element : answer.children) {
        if (element.name == name && int(rows.size()) < page.capacity)
            rows.push_back(read(element, int(rows.size())));
    }
    return rows;
}

LogPosition readPosition(const XmlElement& element, const QString& suffix = {})
{
    const auto text = [&](const QString& name) { return element.childText(name + suffix); };
    const auto letter = [&](const QString& name, char otherwise) {
        const QString value = text(name);
        return value.isEmpty() ? otherwise : value.front().toLatin1();
    };
    const double latitude = text(u"Latitude"_s).toDouble();
    const double longitude = text(u"Longitude"_s).toDouble();
    if (!isOnEarth(longitude, latitude))
        return {};
    return {letter(u"Status"_s, 'V'),
            latitude,
            longitude,
            readNumber(text(u"LatitudeOffset"_s)),
            readNumber(text(u"LongitudeOffset"_s)),
            letter(u"LatitudeDir"_s, 'N'),
            letter(u"LongitudeDir"_s, 'E')};
}

/// A position without a verdict of its own is valid unless it was left empty.
char judge(const LogPosition& position)
{
    constexpr double nowhere = 1e-6;
    return std::abs(position.Latitude) > nowhere || std::abs(position.Longitude) > nowhere ? 'A' : 'V';
}

AlarmEventLogRow readAlarmRow(const XmlElement& element)
{
    const auto text = [&element](QStringView name) { return element.childText(name); };
    const auto number = [&element](QStringView name) { return element.childText(name).toInt(); };
    AlarmEventLogRow row;
    row.PUID = DeviceId(text(u"PUID"));
    row.AlarmTime = text(u"AlarmTime");
    row.AlarmType = number(u"AlarmType");
    row.AlarmSubType = number(u"AlarmSubType");
    row.position = readPosition(element);
    row.GUID = DeviceId(text(u"GUID"));
    row.GUName = text(u"GUName");
    switch (row.AlarmType) {
    case 5:
        row.ICID = text(u"ICID");
        row.ICOwnName = text(u"ICOwnName");
        break;
    case 6:
        row.AIRuleType = number(u"AIRuleType");
        break;
    case 7:
        row.AlarmText = text(u"AlarmText");
        row.CarNumber = text(u"CarNumber");
        row.lock = readLockState(text(u"ELState")).value_or(ELockState());
        row.ICCardID = text(u"ICCardID");
        row.ICCardType = number(u"ICCardType");
        row.errcode = number(u"errcode");
        row.GasStationID = text(u"GasStationID");
        row.GasStationName = text(u"GasStationName");
        row.MinDistance = readNumber(text(u"MinDistance"));
        break;
    case 15:
        row.SubSystemID = number(u"SubSystemID");
        row.IsNewEvent = number(u"IsNewEvent");
        row.CodeType = number(u"CodeType");
        row.CID = text(u"CID");
        row.UserID = text(u"UserID");
        row.channel = text(u"channel");
        break;
    case 30:
        for (size_t i = 0; i < row.vehicles.size(); ++i) {
            const QString n = QString::number(i + 1);
            AlarmEventLogRow::Vehicle& vehicle = row.vehicles[i];
            vehicle.PUID = DeviceId(text(u"PUID"_s + n));
            vehicle.PUName = text(u"PUName"_s + n);
            vehicle.position = readPosition(element, n);
            vehicle.position.Status = judge(vehicle.position);
        }
        row.PUID = row.vehicles[0].PUID;
        row.position = row.vehicles[0].position;
        break;
    case 100:
        row.AlarmSubType = number(u"IsLogin");
        row.PUIpAddr = text(u"PUIpAddr");
        row.PUName = text(u"PUName");
        break;
    default:
        row.ParkTime = number(u"ParkTime");
        break;
    }
    return row;
}

ACTION_LOGS readAction(const XmlElement& element)
{
    const auto text = [&element](QStringView name) { return element.childText(name); };
    ACTION_LOGS row;
    row.ID = text(u"ID");
    row.ActionTime = text(u"ActionTime");
    row.IsRelation = text(u"IsRelation").toInt();
    row.ActionType = text(u"ActionType").toInt();
    row.SubType = text(u"SubType").toInt();
    row.ActionID = text(u"ActionID");
    row.ActionObjectID = text(u"ActionObjectID");
    row.ActionObjectName = text(u"ActionObjectName");
    row.ActionDestID = text(u"ActionDestID");
    row.ActionDestName = text(u"ActionDestName");
    row.ActionParm = text(u"ActionParm");
    row.ActionResult = text(u"ActionResult").toInt();
    return row;
}
} // namespace

Answer<AlarmLogRows> QueryCenterAlarmLog(LibInstance& instance, const AlarmLogFilter& filter, LogPage page,
                                         int SessionID)
{
    SessionRequest request(instance, "QueryAlarmEventLog", QueryText::Use::Form);
    request.addUser().add("StartTime", PlatformTime::format(filter.start));
    request.add("EndTime", PlatformTime::format(filter.end)).add("SessionID", SessionID);
    if (filter.AlarmType != -1)
        request.add("AlarmType", filter.AlarmType);
    if (!filter.PUID.isEmpty())
        request.add("PUID", filter.PUID);
    if (!filter.AreaID.isEmpty())
        request.add("AreaID", filter.AreaID);
    if (!filter.ICID.isEmpty())
        request.add("ICID", filter.ICID);
    if (!filter.AlarmSubType.isEmpty())
        request.add("AlarmSubType", filter.AlarmSubType);
    request.add("nMaxNum", page.capacity).add("Pos", page.position);
    const Answer<XmlElement> answer = request.within(20s).ask();
    if (!answer)
        return answer.result;
    return AlarmLogRows{
        readRows<AlarmEventLogRow>(*answer, "AlarmEventLog"_L1, page,
                                   [](const XmlElement& element, int) { return readAlarmRow(element); }),
        answer->childText(u"SessionID").toInt()};
}

Answer<std::vector<ACTION_LOGS>> QueryCenterActionLog(LibInstance& instance, const ActionLogFilter& filter,
                                                      LogPage page)
{
    SessionRequest request(instance, "QueryCenterActionLog", QueryText::Use::Form);
    request.addUser().add("StartTime", PlatformTime::format(filter.start));
    request.add("EndTime", PlatformTime::format(filter.end));
    if (filter.touchType == TouchType::ByCentre)
        request.add("AlarmID", filter.AlarmID);
    request.add("TouchType", int(filter.touchType)).add("ActionType", filter.ActionType);
    request.add("SubActionType", filter.SubActionType)
        .add("nMaxNum", page.capacity)
        .add("Pos", page.position);
    const Answer<XmlElement> answer = request.ask();
    if (!answer)
        return answer.result;
    return readRows<ACTION_LOGS>(*answer, "ActionLog"_L1, page,
                                 [](const XmlElement& element, int) { return readAction(element); });
}

Answer<std::vector<LOGIN_LOGS>> QueryCenterLoginLog(LibInstance& instance, const QString& user,
                                                    const QDateTime& start, const QDateTime& end, int Right,
                                                    LogPage page)
{
    const Answer<XmlElement> answer = SessionRequest(instance, "QueryLoginLog", QueryText::Use::Form)
                                          .add("User", user.isEmpty() ? u"NULL"_s : user)
                                          .add("StartTime", PlatformTime::format(start))
                                          .add("EndTime", PlatformTime::format(end))
                                          .add("nMaxNum", page.capacity)
                                          .add("Right", Right)
                                          .add("Pos", page.position)
                                          .ask();
    if (!answer)
        return answer.result;
    return readRows<LOGIN_LOGS>(*answer, "UserLog"_L1, page, [](const XmlElement& element, int) {
        return LOGIN_LOGS{element.childText(u"ID").toInt(), element.childText(u"ActionType").toInt(),
                          element.childText(u"User"), element.childText(u"Time"),
                          element.childText(u"UserIP")};
    });
}

Answer<std::vector<tag_user_info>> QueryCUUserInfo(LibInstance& instance, const QString& DomainID, int Right,
                                                   LogPage page)
{
    const Answer<XmlElement> answer = SessionRequest(instance, "QueryCUUserInfo", QueryText::Use::Form)
                                          .addUser()
                                          .add("DomainID", DomainID)
                                          .add("nMaxNum", page.capacity)
                                          .add("Right", Right)
                                          .add("Pos", page.position)
                                          .ask();
    if (!answer)
        return answer.result;
    return readRows<tag_user_info>(*answer, "CUUserInfo"_L1, page, [](const XmlElement& element, int index) {
        return tag_user_info{index, element.childText(u"User"), element.childText(u"Reserve1").toInt(),
                             element.childText(u"ActiveTime"), element.childText(u"ActiveTerm")};
    });
}

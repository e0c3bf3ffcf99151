#include "demo/central/queries.h"

#include <unordered_map>

#include "demo/central/depot.h"
#include "demo/central/history.h"
#include "demo/central/locks.h"
#include "demo/central/map_objects.h"
#include "demo/central/tv_wall.h"
#include "demo/settings/device_settings.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

// One for every verdict.
constexpr Account accounts[] = {{"admin", 1, 0},     {"operator", 2, 0},     {"guest", 3, 0},
                                {"locked", 2, 3},    {"crowded", 2, 4},      {"expired", 2, 6},
                                {"elsewhere", 2, 7}, {"unlicensed", 2, 1403}};

} // namespace

const Account* Queries::findAccount(const QString& user)
{
    for (const Account& account : accounts) {
        if (user == QLatin1String(account.name))
            return &account;
    }
    return nullptr;
}

Answer Queries::answer(const QByteArray& command, const Request& request)
{
    using Handler = std::function<Answer(Queries&, const Request&)>;
    static const auto nothing = [](Queries&, const Request&) { return Answer(); };
    static const std::unordered_map<QByteArray, Handler> handlers = {
        {"GetUserRight",
         [](Queries&, const Request& r) { return XmlText().element("Lever", r.account->level); }},
        {"QueryCMUVersion",
         [](Queries&, const Request&) { return XmlText().element("Version", u"1.0.0"_s); }},
        {"QueryMduInfo",
         [](Queries& q, const Request& r) { return q.servers(r, u"流媒体服务器"_s, q.ports.signalling()); }},
        {"QueryMsuInfo",
         [](Queries& q, const Request& r) { return q.servers(r, u"存储服务器"_s, q.ports.recordings()); }},
        {"MapServerListReq", &Queries::mapServers},
        {"DeviceListReq", &Queries::deviceList},
        {"GetEndGpsInfo", &Queries::lastPositions},
        {"QueryGuidRemark", &Queries::remark},
        {"RealVideoStartReq", &Queries::mediaRoute},
        {"QueryCSGRoute",
         [](Queries& q, const Request& r) {
             return XmlText().element("CSGIP", r.server).element("CSGPORT", q.ports.session);
         }},
        {"VodServerQueryReq", &Queries::recordingServers},
        {"DomeCtrlQuery", nothing},
        {"GetPURegCMUInfo", [](Queries&, const Request& r) { return XmlText().element("CMUIP", r.server); }},
        {"EnclosureListReq", [](Queries& q, const Request& r) { return q.mapObjects.enclosures(r.values); }},
        {"PreLineListReq", [](Queries& q, const Request& r) { return q.mapObjects.preLines(r.values); }},
        {"GETGasStationInfo", [](Queries& q, const Request& r) { return q.mapObjects.stations(r.values); }},
        {"QueryGasStationTime", [](Queries& q, const Request&) { return q.mapObjects.stationTime(); }},
        {"GETPuMapGasStation",
         [](Queries& q, const Request& r) { return q.mapObjects.assignment(r.values); }},
        {"SETPuMapGasStation",
         [](Queries& q, const Request& r) {
             return r.account->level == 1 ? q.mapObjects.assign(r.values) : Answer::refusal(4);
         }},
        {"BatchLkCtrlCMDUNLock",
         [](Queries& q, const Request& r) { return q.locks.release(r.values.all("PUID"), *r.account); }},
        {"QueryCUUserInfo", &Queries::users},
        {"GetCarFunSet", &Queries::terminalSettings},
        {"SetCarFunSet", &Queries::terminalSettings},
        {"NotifyPuOnline", &Queries::notifyOnLine},
        {"QueryLoginLog",
         [](Queries& q, const Request& r) { return q.history.logins(r.values, *r.account); }},
        {"QueryCenterActionLog", [](Queries& q, const Request& r) { return q.history.actions(r.values); }},
        {"QueryAlarmEventLog", [](Queries& q, const Request& r) { return q.history.alarms(r.values); }},
    };
    const auto handler = handlers.find(command);
    if (handler != handlers.end())
        return handler->second(*this, request);
    if (const auto answer = wall.answer(command, request.values, *request.account))
        return *answer;
    if (const auto answer = depot.answer(command, request.values, *request.account))
        return *answer;
    return Answer::refusal(1);
}

Answer Queries::servers(const Request& request, const QString& name, int port) const
{
    return XmlText()
        .open("Server")
        .element("ServerID", u"1"_s)
        .element("ServerName", name)
        .element("ServerIP", request.server)
        .element("ServerPort", port)
        .close("Server");
}

Answer Queries::mapServers(const Request& request) const
{
    return XmlText()
        .open("MapServer")
        .element("MapIP", request.server)
        .element("CMUIP", request.server)
        .element("MapPort", ports.map())
        .element("MapParam", u"112.9,25.1,113.6,25.6"_s)
        .close("MapServer");
}

Answer Queries::deviceList(const Request& request) const
{
    const QString domainId = request.values["DomainID"];
    const QString areaId = request.values["AreaID"];
    XmlText list;
    const auto addDomain = [&list](const Domain& domain) {
        list.open("Domain").element("DomainID", domain.id).element("DomainName", domain.name).close("Domain");
    };

    if (!areaId.isEmpty()) {
        const std::vector<Area>& areas = fleet.areas();
        const auto area =
            std::find_if(areas.begin(), areas.end(), [&](const Area& a) { return a.id == areaId; });
        if (area == areas.end())
            return Answer::refusal(1);
        list.element("AreaName", area->name);
        for (int i = 0; i < int(fleet.devices().size()); ++i) {
            if (fleet.devices()[size_t(i)].area == area - areas.begin())
                addDevice(list, i, *request.account);
        }
        return list;
    }

    const std::vector<Domain>& domains = fleet.domains();
    const auto parent = domainId.isEmpty() ? domains.begin()
                                           : std::find_if(domains.begin(), domains.end(),
                                                          [&](const Domain& d) { return d.id == domainId; });
    if (parent == domains.end())
        return Answer::refusal(1);
    if (domainId.isEmpty())
        addDomain(*parent);
    for (const Area& area : fleet.areas()) {
        if (area.domain == parent - domains.begin())
            list.open("Area").element("AreaID", area.id).element("AreaName", area.name).close("Area");
    }
    if (parent == domains.begin()) {
        for (size_t i = 1; i < domains.size(); ++i)
            addDomain(domains[i]);
    }
    return list;
}

void Queries::addDevice(XmlText& list, int index, const Account& account) const
{
    const Device& device = fleet.devices()[size_t(index)];
    const Domain& domain = fleet.domainOf(device);
    const auto add = [&](const QString& GUID, const QString& name, int type, bool dome) {
        list.open("GU")
            .element("DomainID", domain.id)
            .element("DomainType", domain.type)
            .element("GUID", GUID)
            .element("GUName", name)
            .element("PUID", device.PUID)
            .element("PUName", device.name)
            .element("GUType", type)
            .element("HasDome", dome)
            .element("UserRight", locks.rightsOf(account, index))
            .element("Reserve1", dome ? 4 - account.level : 0)
            .element("WndModeID", 0)
            .element("State", fleet.state(index).onLine)
            .close("GU");
    };
    add(device.channel("000"), device.name, 0, false);
    for (const Channel& channel : device.channels)
        add(channel.GUID, channel.name, channel.GUType, channel.HasDome);
}

Answer Queries::lastPositions(const Request& request) const
{
    XmlText list;
    for (const QString& id : request.values["GUID"].split(u',', Qt::SkipEmptyParts)) {
        const int device = fleet.find(id);
        if (device >= 0 && fleet.devices()[size_t(device)].isVehicle)
            list.raw(fleet.gpsInfo(device));
    }
    return list;
}

Answer Queries::remark(const Request& request) const
{
    const int index = fleet.find(request.values["GUID"]);
    if (index < 0)
        return Answer::refusal(1);
    const Device& device = fleet.devices()[size_t(index)];
    if (!device.isVehicle)
        return XmlText().element("Remark", QString());
    return XmlText().element(
        "Remark", u"驾驶员:%1\r\n电话:%2\r\n车牌号:%3\r\n"_s.arg(device.driver, device.phone, device.name));
}

Answer Queries::mediaRoute(const Request& request) const
{
    const int index = fleet.find(request.values["PUID"]);
    if (index < 0)
        return Answer::refusal(1);
    const bool isOwn = fleet.domainOf(fleet.devices()[size_t(index)]).type == 0;
    XmlText route;
    const auto add = [&](const QByteArray& number, bool exists) {
        route.element("MDUIP" + number, exists ? request.server : u"NULL"_s)
            .element("MDUID" + number, exists ? u"MDU1"_s : u"NULL"_s)
            .element("MDUPORT" + number, exists ? ports.signalling() : 0);
    };
    add("0", isOwn);
    route.element("SubCMUIP", request.server).element("CMUPORT", ports.session);
    add("1", !isOwn);
    return route.element("NeedEncrypt", 0);
}

Answer Queries::recordingServers(const Request& request) const
{
    if (fleet.find(request.values["PUID"]) < 0)
        return Answer::refusal(1);
    return XmlText()
        .element("Num", 1)
        .open("VodServer")
        .element("VodDomainID", homeDomain())
        .element("VodServerName", u"存储服务器"_s)
        .element("VodServerIp", request.server)
        .element("VodServerID", storageServerId)
        .element("VodServerPort", ports.recordings())
        .close("VodServer");
}

/// Right: 0 ordinary users, 1 administrators, 2 oneself.
Answer Queries::users(const Request& request) const
{
    const int wanted = request.values.number("Right");
    if (request.account->level != 1 && wanted != 2)
        return Answer::refusal(4);
    int toSkip = request.values.number("Pos"), count = 0;
    const int most = request.values.number("nMaxNum");
    XmlText rows;
    for (const Account& account : accounts) {
        const bool isWanted = wanted == 2 ? &account == request.account : wanted == (account.level == 1);
        if (!isWanted || toSkip-- > 0 || count >= most)
            continue;
        ++count;
        const QString name = QString::fromLatin1(account.name);
        rows.open("CUUserInfo")
            .element("User", name)
            .element("Reserve1", request.usersSignedIn.contains(name))
            .element("ActiveTime", u"2026-01-01 00:00:00"_s)
            .element("ActiveTerm", u"2030-12-31 23:59:59"_s)
            .close("CUUserInfo");
    }
    return XmlText().element("Num", count).raw(rows.text());
}

Answer Queries::terminalSettings(const Request& request)
{
    const int device = fleet.find(request.values["PUID"]);
    if (device < 0 || !fleet.devices()[size_t(device)].isVehicle || !fleet.state(device).onLine)
        return Answer::refusal(1);
    return *settings.answer(request.message.command(), device, request.message, *request.account);
}

Answer Queries::notifyOnLine(const Request& request)
{
    const int device = fleet.find(request.values["PUID"]);
    if (device < 0)
        return Answer::refusal(1);
    if (!mayActOnDevices(*request.account))
        return Answer::refusal(4);
    fleet.state(device).loggedOut = false;
    if (!fleet.state(device).onLine)
        bringOnLine(device);
    return {};
}

} // namespace demo

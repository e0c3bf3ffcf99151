#include "demo/queries.h"

#include <unordered_map>

namespace demo {

using namespace Qt::StringLiterals;

namespace {

// One account for every verdict. All share one password.
constexpr const char* password = "demo";
constexpr Account accounts[] = {{"admin", password, 1, 0},     {"operator", password, 2, 0},
                                {"guest", password, 3, 0},     {"locked", password, 2, 3},
                                {"crowded", password, 2, 4},   {"expired", password, 2, 6},
                                {"elsewhere", password, 2, 7}, {"unlicensed", password, 2, 1403}};

enum Right
{
    SetUp = 1,
    Talk = 4,
    Alarms = 8,
    Playback = 16,
    Pictures = 32,
    Record = 64,
    Seal = 256,
    Unseal = 512,
    Sound = 1024
};
int rightsOf(const Account& account)
{
    constexpr int guest = Alarms | Playback;
    constexpr int anOperator = guest | Talk | Pictures | Record | Seal | Unseal | Sound;
    return account.level == 3 ? guest : account.level == 2 ? anOperator : anOperator | SetUp;
}

const char* wordsFor(int code)
{
    switch (code) {
    case 0:
        return "OK";
    case 4:
        return "No right to it";
    case 5:
        return "Unknown gateway";
    default:
        return "Failed";
    }
}

} // namespace

QByteArray Answer::message(const QByteArray& command, int seq) const
{
    const QByteArray body =
        XmlText::document("<response command=\"" + command + "\"><result code=\"" + QByteArray::number(code) +
                          "\">" + wordsFor(code) + "</result>" + content + "</response>");
    return "HTTP/1.0 200 OK\r\nCommand:" + command + "\r\nSeq:" + QByteArray::number(seq) +
           "\r\nContent-Type:text/xml;charset=UTF-8\r\nContent-Length:" + QByteArray::number(body.size()) +
           "\r\n\r\n" + body;
}

const Account* Queries::findAccount(const QString& user)
{
    for (const Account& account : accounts) {
        if (user == QLatin1String(account.name))
            return &account;
    }
    return nullptr;
}

QString Queries::homeDomain() const
{
    return fleet.domains().front().id;
}

QString Queries::homeArea() const
{
    return fleet.areas().front().id;
}

Answer Queries::answer(const Request& request)
{
    using Handler = Answer (Queries::*)(const Request&) const;
    static const std::unordered_map<QByteArray, Handler> handlers = {
        {"GetUserRight", &Queries::userRight},
        {"DeviceListReq", &Queries::deviceList},
        {"GetEndGpsInfo", &Queries::lastPositions},
    };
    const auto handler = handlers.find(request.command);
    return handler == handlers.end() ? Answer{.code = 1} : (this->*handler->second)(request);
}

Answer Queries::userRight(const Request& request) const
{
    return {.content = XmlText().element("Lever", request.account->level).text()};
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
            return {.code = 1};
        list.element("AreaName", area->name);
        for (int i = 0; i < int(fleet.devices().size()); ++i) {
            if (fleet.devices()[size_t(i)].area == area - areas.begin())
                addDevice(list, i, *request.account);
        }
        return {.content = list.text()};
    }

    const std::vector<Domain>& domains = fleet.domains();
    const auto parent = domainId.isEmpty() ? domains.begin()
                                           : std::find_if(domains.begin(), domains.end(),
                                                          [&](const Domain& d) { return d.id == domainId; });
    if (parent == domains.end())
        return {.code = 1};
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
    return {.content = list.text()};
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
            .element("UserRight", rightsOf(account))
            .element("Reserve1", 4 - account.level)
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
    return {.content = list.text()};
}

} // namespace demo

#include "netclient/services/map_data.h"

#include "netclient/session/request.h"
#include "support/base/number.h"

using namespace Qt::StringLiterals;

namespace {
/// Fences, lines and stations are asked for in the same way: of one domain, of one area, or the user's own.
SessionRequest areaRequest(LibInstance& instance, QByteArrayView command, const QString& id, bool idIsArea)
{
    SessionRequest request(instance, command);
    request.addUser();
    const SessionInfo own = request.info();
    if (id.isEmpty())
        request.add("DomainID", own.DomainID).add("AreaID", own.AreaID);
    else
        request.add(idIsArea ? "AreaID" : "DomainID", id);
    return request;
}

struct Shape
{
    EnclosureKind kind = EnclosureKind::Circle;
    int radius = 0;
    std::vector<GIS_LINE_NODE> points;
};

Shape readShape(const XmlElement& element)
{
    Shape shape;
    const XmlElement* points = element.find(u"UsePoints");
    if (!points)
        return shape;
    shape.kind = EnclosureKind(points->attribute(u"type").toInt());
    const size_t count = std::min(points->children.size(), size_t(points->attribute(u"num").toUInt()));
    for (size_t i = 0; i < count; ++i) {
        const XmlElement& point = points->children[i];
        const auto number = [&point](QStringView name) { return readNumber(point.attribute(name)); };
        shape.points.push_back({number(u"lng"), number(u"lat"), number(u"lngOffset"), number(u"latOffset")});
        constexpr double earth = 2e7; // metres to the farthest place
        if (shape.kind == EnclosureKind::Circle)
            shape.radius = int(std::clamp(number(u"radius"), 0.0, earth));
    }
    return shape;
}

void readSpecialities(const XmlElement& element, SpecialityInfo& info)
{
    for (const XmlElement& child : element.children) {
        const int id = child.childText(u"SpecialityID").toInt();
        if (child.name == "enclosureInfo"_L1) {
            Shape shape = readShape(child);
            info.enclosures.push_back({id, false, shape.kind, shape.radius, std::move(shape.points)});
        } else if (child.name == "preLineInfo"_L1) {
            info.preLines.push_back({id, false, false, readShape(child).points});
        } else {
            if (const QString area = child.attribute(u"AreaID"); !area.isEmpty())
                info.areas.push_back(area);
            readSpecialities(child, info);
        }
    }
}

GIS_FIXED_POINT readStation(const XmlElement& element)
{
    const auto number = [&element](QStringView name) { return readNumber(element.childText(name)); };
    GIS_FIXED_POINT station;
    station.SpecialityName = element.childText(u"SpecialityName");
    station.Identifier = element.childText(u"Identifier");
    station.AreaName = element.childText(u"AreaName");
    station.lng = number(u"lng");
    station.lat = number(u"lat");
    station.lngOffset = number(u"lngOffset");
    station.latOffset = number(u"latOffset");
    station.SetState = element.childText(u"SetState").toInt();
    station.SpecialityID = element.childText(u"SpecialityID").toInt();
    station.radius = number(u"radius");
    if (const XmlElement* cards = element.child(u"UseIC")) {
        station.LockCard = cards->childText(u"LockCard");
        station.UnLockCard = cards->childText(u"UnLockCard");
    }
    station.FixedType = element.childText(u"FixedType").toInt();
    if (const QString level = element.childText(u"MapLevel"); !level.isEmpty())
        station.MapLevel = level.toInt();
    return station;
}
} // namespace

Answer<SpecialityInfo> QueryGPSSpecialityInfo(LibInstance& instance, SpecialityKind kind, const QString& id,
                                              bool idIsArea)
{
    const char* command = kind == SpecialityKind::Enclosures ? "EnclosureListReq" : "PreLineListReq";
    const Answer<XmlElement> answer = areaRequest(instance, command, id, idIsArea).ask();
    if (!answer)
        return answer.result;
    SpecialityInfo info;
    readSpecialities(*answer, info);
    return info;
}

Answer<std::vector<StationNode>> GetGasStationList(LibInstance& instance, const QString& id,
                                                   StationNodeKind parent)
{
    const bool idIsArea = parent == StationNodeKind::Area;
    const Answer<XmlElement> answer =
        areaRequest(instance, "GETGasStationInfo", id, idIsArea).ask(KestriloResult::Refused);
    if (!answer)
        return answer.result;
    std::vector<StationNode> nodes;
    for (const XmlElement& element : answer->children) {
        StationNode node;
        if (element.name == "Domain"_L1) {
            node.kind = StationNodeKind::Domain;
        } else if (element.name == "Area"_L1) {
            node.kind = StationNodeKind::Area;
        } else if (element.name == "fixedPointInfo"_L1) {
            node.kind = StationNodeKind::Station;
            node.station = readStation(element);
        } else {
            continue;
        }
        node.DomainID = element.childText(u"DomainID");
        node.DomainName = element.childText(u"DomainName");
        node.AreaID = node.kind == StationNodeKind::Station && idIsArea ? id : element.childText(u"AreaID");
        node.AreaName = element.childText(u"AreaName");
        nodes.push_back(std::move(node));
    }
    return nodes;
}

Answer<QString> QueryGasStationTime(LibInstance& instance)
{
    const Answer<XmlElement> answer = SessionRequest(instance, "QueryGasStationTime").addUser().ask();
    if (!answer)
        return answer.result;
    return answer->childText(u"ModifyTime");
}

Answer<StationAssignment> GetPuMapGasStation(LibInstance& instance, const VideoRequest& vehicle)
{
    const Answer<XmlElement> answer = SessionRequest(instance, "GETPuMapGasStation")
                                          .addUser()
                                          .add("DomainID", vehicle.DomainID)
                                          .add("PUID", vehicle.PUID)
                                          .ask();
    if (!answer)
        return answer.result;
    StationAssignment assignment;
    assignment.mode = UnsealMode(answer->childText(u"AuthMode").toInt());
    for (const XmlElement& element : answer->children) {
        if (element.name == "Identifier"_L1)
            assignment.stations.push_back(element.text);
    }
    return assignment;
}

KestriloResult SetPuMapGasStation(LibInstance& instance, const VideoRequest& vehicle,
                                  const StationAssignment& assignment)
{
    XmlElement document{u"POST"_s, {}, {{u"command"_s, u"SETPuMapGasStation"_s}}, {}};
    document.add(u"DomainID"_s, vehicle.DomainID);
    document.add(u"AuthMode"_s, QString::number(int(assignment.mode)));
    document.add(u"PUID"_s, vehicle.PUID.text());
    for (const QString& station : assignment.stations)
        document.add(u"Identifier"_s, station);
    return SessionRequest(instance, "SETPuMapGasStation").post(document).result;
}

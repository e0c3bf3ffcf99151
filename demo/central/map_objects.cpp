/*
 * Answers queries for what is drawn on the map: enclosures, planned lines and petrol stations, and
 * which stations a device is assigned to. The shapes are rendered to XML once, in the constructor,
 * and then only picked by area, whereas stations are built anew from the town's places for each
 * query. Queries name a domain, an area or both; a domain brings the areas below it, so that a
 * client can work its way down. Assignments are kept by PUID and replaced as a whole.
 */
#include "demo/central/map_objects.h"

#include "demo/town/town.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

// The values go out as the type attribute, so their order must not change. Line is never written;
// it selects the other element name instead.
enum Shape
{
    Circle,
    Rectangle,
    Polygon,
    Line
};

// Points are given on the town's plane and turned into degrees here. A circle has its centre as
// its only point, which also carries the radius; other shapes ignore the radius.
QByteArray speciality(int id, Shape shape, const QPolygonF& points, int radius = 0)
{
    const QByteArray name = shape == Line ? "preLineInfo" : "enclosureInfo";
    QByteArray text = "<SetParam><UsePoints num=\"" + QByteArray::number(points.size()) + '"';
    if (shape != Line)
        text += " type=\"" + QByteArray::number(shape) + '"';
    text += '>';
    const auto attribute = [&text](const char* key, double value, int decimals) {
        text += QByteArray(" ") + key + "=\"" + QByteArray::number(value, 'f', decimals) + '"';
    };
    for (const QPointF& point : points) {
        const QPointF degrees = Plane::toDegrees(point);
        text += "<Point";
        attribute("lat", degrees.y(), 7);
        attribute("lng", degrees.x(), 7);
        attribute("latOffset", streetMapOffset.y(), 7);
        attribute("lngOffset", streetMapOffset.x(), 7);
        if (shape == Circle)
            attribute("radius", radius, 0);
        text += "/>";
    }
    return XmlText()
        .open(name)
        .element("SpecialityID", id)
        .raw(text + "</UsePoints></SetParam>")
        .close(name)
        .text();
}

/// Every few points of a road, from one end to the other.
QPolygonF along(QStringView roadName)
{
    QPolygonF line;
    for (const Road& road : Town::instance().roads) {
        if (!road.name.startsWith(roadName))
            continue;
        // Takes every fourth point, so a stretch of 10 gives those with index 0, 4 and 8.
        // Stretches whose names begin alike are joined in the order of the town's list, up to 60
        // points in all.
        for (int i = 0; i < road.line.size() && line.size() < 60; i += 4)
            line.append(road.line[i]);
    }
    return line;
}

// Everything that identifies a station comes from its number: 7 gives GS0007, SpecialityID 307 and
// cards that end in 00000007. Starting at 300 keeps these IDs apart from the enclosures at 101 and
// the lines at 201.
QByteArray station(const Place& place, int number, const QString& areaName, bool isClosed)
{
    const QPointF degrees = Plane::toDegrees(place.position);
    return XmlText()
        .open("fixedPointInfo")
        .element("SpecialityName", place.name)
        .element("Identifier", u"GS%1"_s.arg(number, 4, 10, QLatin1Char('0')))
        .element("AreaName", areaName)
        .element("lng", degrees.x(), 7)
        .element("lat", degrees.y(), 7)
        .element("lngOffset", streetMapOffset.x(), 7)
        .element("latOffset", streetMapOffset.y(), 7)
        .element("SetState", 1)
        .element("SpecialityID", 300 + number)
        .element("radius", 100)
        .open("UseIC")
        .element("LockCard", u"88%1"_s.arg(number, 8, 10, QLatin1Char('0')))
        .element("UnLockCard", u"99%1"_s.arg(number, 8, 10, QLatin1Char('0')))
        .close("UseIC")
        .element("FixedType", isClosed)
        .element("MapLevel", 13)
        .close("fixedPointInfo")
        .text();
}

} // namespace

// The position in each list decides the area: specialities() gives the first shape to the first
// area of the fleet, and so on. The fleet therefore needs at least as many areas as the longer
// list has shapes.
MapObjects::MapObjects(const Fleet& fleet)
    : fleet(fleet),
      enclosureShapes{speciality(101, Circle, {bent(3330, 560)}, 400),
                      speciality(102, Polygon,
                                 {bent(1750, 2550), bent(3600, 2550), bent(3600, 1250), bent(2650, 1250),
                                  bent(2650, 1900), bent(1750, 1900)}),
                      speciality(103, Rectangle, {{-9900, -3900}, {-8500, -2500}})},
      preLineShapes{speciality(201, Line, along(u"人民路")), speciality(202, Line, along(u"临石公路"))}
{
}

Answer MapObjects::specialities(const Values& query, const std::vector<QByteArray>& shapes) const
{
    const QString domainId = query["DomainID"];
    const QString areaId = query["AreaID"];
    XmlText answer;
    if (!domainId.isEmpty()) {
        answer.open("Domain");
        for (const Area& area : fleet.areas()) {
            // The area asked for is left out, so that it isn't listed below itself.
            if (fleet.domains()[size_t(area.domain)].id == domainId && area.id != areaId)
                answer.raw("<SubArea AreaID=\"" + area.id.toUtf8() + "\"/>");
        }
        answer.close("Domain");
    }
    for (size_t i = 0; i < shapes.size(); ++i) {
        if (fleet.areas()[i].id == areaId)
            answer.raw(shapes[i]);
    }
    return answer;
}

Answer MapObjects::enclosures(const Values& query) const
{
    return specialities(query, enclosureShapes);
}

Answer MapObjects::preLines(const Values& query) const
{
    return specialities(query, preLineShapes);
}

Answer MapObjects::stations(const Values& query) const
{
    const QString domainId = query["DomainID"];
    const QString areaId = query["AreaID"];
    const std::vector<Domain>& domains = fleet.domains();
    const std::vector<Area>& areas = fleet.areas();
    XmlText answer;
    const auto addDomain = [&answer](const Domain& domain) {
        answer.open("Domain")
            .element("DomainID", domain.id)
            .element("DomainName", domain.name)
            .close("Domain");
    };

    // Stays at -1 for an empty or unknown domain, and the query is then answered by area alone.
    int domainAsked = -1;
    for (int i = 0; i < int(domains.size()) && !domainId.isEmpty(); ++i) {
        if (domains[size_t(i)].id == domainId)
            domainAsked = i;
    }
    if (domainAsked >= 0) {
        // With an area given as well, the domain itself is part of the answer.
        if (!areaId.isEmpty())
            addDomain(domains[size_t(domainAsked)]);
        for (const Area& area : areas) {
            if (area.domain == domainAsked)
                answer.open("Area").element("AreaID", area.id).element("AreaName", area.name).close("Area");
        }
        // The second domain has stations, too.
        if (domainAsked == 0)
            addDomain(domains[1]);
    }

    // Serves as a divisor and as an index below. This relies on the first domain having at least
    // one area, on its areas standing first in the fleet's list, and on another area following
    // them.
    const auto ownAreas =
        int(std::count_if(areas.begin(), areas.end(), [](const Area& area) { return area.domain == 0; }));
    constexpr int changing = 9;
    int number = 0;
    for (const Place& place : Town::instance().places) {
        if (place.kind != PlaceKind::PetrolStation)
            continue;
        // Most lie in an area, some directly in a domain.
        const int domain = ++number % 5 == 3;
        // Numbers 3, 8, 13 and so on go to the second domain, the rest to the first. Numbers 4, 11
        // and 18 lie directly in their domain and get -1: 4 in the first, 18 in the second. Any
        // other station of the first domain is spread over its areas by remainder, while those of
        // the second share the area that follows.
        const int area = number % 7 == 4 ? -1 : domain == 0 ? number % ownAreas : ownAreas;
        // A query by domain brings only the stations directly in it; those in areas come when the
        // area is asked for. The test for a negative area has to precede the lookup.
        const bool isWanted = domainAsked >= 0 ? area < 0 && domain == domainAsked
                                               : area >= 0 && areas[size_t(area)].id == areaId;
        // Numbers were counted before this choice, so a station keeps its identity in every query.
        // Station 9 is closed while stationChanges is even and open while it is odd.
        if (isWanted)
            answer.raw(station(place, number, area < 0 ? QString() : areas[size_t(area)].name,
                               number == changing && stationChanges % 2 == 0));
    }
    return answer;
}

Answer MapObjects::stationTime() const
{
    const QDateTime built(QDate(2026, 2, 11), QTime(9, 20));
    // Each change moves the time on by one second, so a client can tell from ModifyTime that its
    // stations are out of date.
    return XmlText().element("ModifyTime", built.addSecs(stationChanges).toString(u"yyyy-MM-dd HH:mm:ss"_s));
}

Answer MapObjects::assignment(const Values& query) const
{
    // A device that nobody has assigned gets mode 1 and the first two stations, named in the
    // format that station() writes.
    const auto [mode, stations] = assignments.value(query["PUID"], {u"1"_s, {u"GS0001"_s, u"GS0002"_s}});
    XmlText answer;
    answer.element("AuthMode", mode);
    for (const QString& station : stations)
        answer.element("Identifier", station);
    return answer;
}

Answer MapObjects::assign(const Values& document)
{
    if (fleet.find(document["PUID"]) < 0)
        return Answer::refusal(1);
    // The new list replaces the old one entirely. Only devices that the fleet knows get this far,
    // so the table can't fill up with others.
    assignments[document["PUID"]] = {document["AuthMode"], document.all("Identifier")};
    return {};
}

} // namespace demo

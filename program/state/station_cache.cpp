#include "program/state/station_cache.h"

#include "support/base/files.h"
#include "support/base/number.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {
QString path()
{
    return Folders::settings() + "/PetrolStation.xml"_L1;
}

// Older versions know the attributes by their order, and texts of their code page only.

XmlElement elementOf(const StationNode& node)
{
    if (node.kind == StationNodeKind::Domain)
        return {u"Domain"_s, {}, {{u"DomainID"_s, node.DomainID}, {u"DomainName"_s, node.DomainName}}, {}};
    if (node.kind == StationNodeKind::Area)
        return {u"Area"_s, {}, {{u"AreaID"_s, node.AreaID}, {u"AreaName"_s, node.AreaName}}, {}};
    const GIS_FIXED_POINT& station = node.station;
    const auto number = [](double value) {
        return QString::number(value, 'g', QLocale::FloatingPointShortest);
    };
    return {u"fixedPointInfo"_s,
            {},
            {{u"szGasStationName"_s, station.SpecialityName},
             {u"szGasStationCode"_s, station.Identifier},
             {u"szArea"_s, station.AreaName},
             {u"Longitude"_s, number(station.lng)},
             {u"Latitude"_s, number(station.lat)},
             {u"offLongitude"_s, number(station.lngOffset)},
             {u"offLatitude"_s, number(station.latOffset)},
             {u"nState"_s, QString::number(station.SetState)},
             {u"nID"_s, QString::number(station.SpecialityID)},
             {u"nRadius"_s, number(station.radius)},
             {u"szLock"_s, station.LockCard},
             {u"szUnLock"_s, station.UnLockCard},
             {u"nType"_s, QString::number(station.FixedType)},
             {u"nMapLevel"_s, QString::number(station.MapLevel)}},
            {}};
}

GIS_FIXED_POINT stationOf(const XmlElement& element)
{
    const auto number = [&element](QStringView name) { return readNumber(element.attribute(name)); };
    const auto integer = [&element](QStringView name) { return element.attribute(name).toInt(); };
    return {.SpecialityName = element.attribute(u"szGasStationName"),
            .Identifier = element.attribute(u"szGasStationCode"),
            .AreaName = element.attribute(u"szArea"),
            .lng = number(u"Longitude"),
            .lat = number(u"Latitude"),
            .lngOffset = number(u"offLongitude"),
            .latOffset = number(u"offLatitude"),
            .SetState = integer(u"nState"),
            .SpecialityID = integer(u"nID"),
            .radius = number(u"nRadius"),
            .LockCard = element.attribute(u"szLock"),
            .UnLockCard = element.attribute(u"szUnLock"),
            .FixedType = integer(u"nType"),
            .MapLevel = integer(u"nMapLevel")};
}

void read(const XmlElement& parent, int parentIndex, StationItems& items)
{
    for (const XmlElement& element : parent.children) {
        StationNode node;
        if (element.name == "Domain"_L1) {
            node.DomainID = element.attribute(u"DomainID");
            node.DomainName = element.attribute(u"DomainName");
        } else if (element.name == "Area"_L1) {
            node.kind = StationNodeKind::Area;
            node.AreaID = element.attribute(u"AreaID");
            node.AreaName = element.attribute(u"AreaName");
        } else if (element.name == "fixedPointInfo"_L1) {
            node.kind = StationNodeKind::Station;
            node.station = stationOf(element);
            if (parentIndex >= 0)
                node.AreaID = items[size_t(parentIndex)].node.AreaID;
        } else {
            continue;
        }
        // Older versions wrote the domains side by side; all belong to the first.
        const int index = int(items.size());
        items.push_back({std::move(node), parentIndex >= 0 || index == 0 ? parentIndex : 0});
        read(element, index, items);
    }
}
} // namespace

std::optional<StationCache> ReadStationCache()
{
    const auto file = readFile(path());
    const auto document = file ? parseXml(*file) : std::nullopt;
    if (!document)
        return {};
    StationCache cache{document->childText(u"ModifyTime"), document->childText(u"UserIP"), {}};
    read(*document, -1, cache.items);
    return cache;
}

bool WriteStationCache(const StationCache& cache, QString* error)
{
    XmlElement root{u"parameters"_s, {}, {}, {}};
    root.add(u"ModifyTime"_s, cache.ModifyTime);
    root.add(u"UserIP"_s, cache.UserIP);
    // From the end, so that each element is complete before it is put into its parent.
    std::vector<XmlElement> elements;
    for (const StationItem& item : cache.items)
        elements.push_back(elementOf(item.node));
    const auto finish = [](XmlElement& element) { std::ranges::reverse(element.children); };
    XmlElement top;
    for (size_t i = cache.items.size(); i-- > 0;) {
        finish(elements[i]);
        const int parent = cache.items[i].parent;
        (parent < 0 ? top : elements[size_t(parent)]).children.push_back(std::move(elements[i]));
    }
    finish(top);
    std::ranges::move(top.children, std::back_inserter(root.children));
    return writeFile(path(), writeXml(root), error);
}

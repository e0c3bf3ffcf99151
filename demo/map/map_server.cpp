/*
 * Answers HTTP requests for map pictures, addresses, places and directions out of the demo's town.
 * received works out a command from the parameters and asks the script first, which may keep
 * silent, refuse or supply a document; otherwise the matching helper builds the answer. Pictures
 * take a path of their own through sendTile: a pool of threads draws them, and the result comes
 * back to the server's thread, where it is cached and sent. The other answers are made and sent at
 * once.
 */
#include "demo/map/map_server.h"

#include <QBuffer>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPointer>

#include "demo/map/map_picture.h"
#include "demo/town/town.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

// The names of the layers must match those that drawTile compares with.
constexpr char capabilities[] = R"(<?xml version="1.0" encoding="UTF-8"?>
<WMT_MS_Capabilities version="1.1.1">
  <Service><Name>OGC:WMS</Name><Title>临溪市地图</Title></Service>
  <Capability>
    <Request>
      <GetCapabilities><Format>application/vnd.ogc.wms_xml</Format></GetCapabilities>
      <GetMap><Format>image/png</Format></GetMap>
    </Request>
    <Layer>
      <Title>临溪市 Linxi</Title>
      <SRS>EPSG:4326</SRS><SRS>EPSG:3857</SRS><SRS>EPSG:900913</SRS>
      <LatLonBoundingBox minx="-180" miny="-85" maxx="180" maxy="85"/>
      <Layer><Name>ground</Name><Title>地面 Ground</Title></Layer>
      <Layer><Name>roads</Name><Title>道路 Roads</Title></Layer>
      <Layer><Name>names</Name><Title>名称 Names</Title></Layer>
    </Layer>
  </Capability>
</WMT_MS_Capabilities>
)";

// The length counts bytes, not characters, as the body is already encoded. Every status but 200
// gets the same reason phrase.
QByteArray httpAnswer(const QByteArray& body, const QByteArray& type, int status = 200)
{
    return "HTTP/1.1 " + QByteArray::number(status) + (status == 200 ? " OK" : " Refused") +
           "\r\nContent-Type: " + type + "\r\nContent-Length: " + QByteArray::number(body.size()) +
           "\r\n\r\n" + body;
}

QString addressAt(const QString& lng, const QString& lat)
{
    // Text that is no number counts as 0. Coordinates outside the earth give an empty address, and
    // so does NaN, which fails both comparisons.
    const double x = lng.toDouble(), y = lat.toDouble();
    const bool onEarth = std::abs(x) <= 180 && std::abs(y) <= 90;
    return onEarth ? Town::instance().address(Plane::fromDegrees(x, y)) : QString();
}

/// What people type for a kind of place.
QStringList kindWords(PlaceKind kind)
{
    switch (kind) {
    case PlaceKind::PetrolStation:
        return {u"加油站"_s, u"petrol station"_s, u"fuel"_s};
    case PlaceKind::School:
        return {u"学校"_s, u"school"_s};
    case PlaceKind::Hospital:
        return {u"医院"_s, u"hospital"_s};
    case PlaceKind::Park:
        return {u"公园"_s, u"park"_s};
    case PlaceKind::Parking:
        return {u"停车场"_s, u"parking"_s};
    case PlaceKind::Station:
        return {u"车站"_s, u"station"_s};
    case PlaceKind::Market:
        return {u"市场"_s, u"market"_s};
    default:
        return {};
    }
}

// A place matches when its own name or a word for its kind contains what was typed, in upper or
// lower case. So "park" finds car parks as well, since "parking" contains it.
QByteArray findPlaces(const QString& words, int most)
{
    const auto matches = [&words](const QString& text) { return text.contains(words, Qt::CaseInsensitive); };
    XmlText list;
    int count = 0;
    for (const Place& place : Town::instance().places) {
        const QStringList kind = kindWords(place.kind);
        // Empty words find nothing, and once the limit is reached the remaining places are passed
        // over.
        if (words.isEmpty() || count == most ||
            (!matches(place.name) && !std::any_of(kind.begin(), kind.end(), matches)))
            continue;
        const QPointF degrees = Plane::toDegrees(place.position);
        list.open("poi")
            .element("name", place.name)
            .element("x", degrees.x(), 6)
            .element("y", degrees.y(), 6)
            .close("poi");
        ++count;
    }
    // The count stands before the list but is known after the loop, so the document is put
    // together here.
    return XmlText::document("<result>" + XmlText().element("record", count).text() + "<list>" + list.text() +
                             "</list></result>");
}

/// The road node nearest to "latitude,longitude"; -1 when that is no place.
int nodeAt(const QString& place)
{
    const std::vector<QPointF>& nodes = Town::instance().nodes;
    const QStringList numbers = place.split(u',');
    bool isLatitude = false, isLongitude = false;
    // A missing part reads as empty text, which fails to convert and leads to -1 just like a word
    // would.
    const double lat = numbers.value(0).toDouble(&isLatitude);
    const double lng = numbers.value(1).toDouble(&isLongitude);
    if (!isLatitude || !isLongitude || !(std::abs(lng) <= 180 && std::abs(lat) < 85))
        return -1;
    // Squared distances on the plane; comparing them needs no root.
    const auto distance = [position = Plane::fromDegrees(lng, lat)](QPointF node) {
        return QPointF::dotProduct(node - position, node - position);
    };
    const auto nearest = std::min_element(
        nodes.begin(), nodes.end(), [&distance](QPointF a, QPointF b) { return distance(a) < distance(b); });
    return int(nearest - nodes.begin());
}

/// Differences in steps of 0.00001 degrees, latitude first, in groups of 5 bits.
QByteArray encodeLine(const std::vector<QPointF>& degrees)
{
    QByteArray text;
    const auto write = [&text](int difference) {
        // Moves the sign into the lowest bit, so that small differences stay short in both
        // directions: 1 becomes 2 and -1 becomes 1. A difference of 100 becomes 200, whose lower
        // five bits are 8 and whose rest is 6, written as "gE".
        quint32 bits = difference < 0 ? ~(quint32(difference) << 1) : quint32(difference) << 1;
        for (; bits >= 32; bits >>= 5)
            text += char((32 | (bits & 31)) + 63);
        text += char(bits + 63);
    };
    int lat = 0, lng = 0;
    for (const QPointF& point : degrees) {
        // Rounds the positions and not their differences, so that errors do not add up along the
        // line.
        const int nextLat = qRound(point.y() * 1e5), nextLng = qRound(point.x() * 1e5);
        write(nextLat - lat);
        write(nextLng - lng);
        lat = nextLat;
        lng = nextLng;
    }
    return text;
}

/// The picture that a GetMap request asks for; empty when it makes no sense.
QByteArray drawTile(const Values& query)
{
    const QStringList box = query["bbox"].split(u',');
    const QSize size(query.number("width"), query.number("height"));
    // An empty size covers zero and negative numbers; the upper limit bounds the memory that one
    // request can take.
    if (box.size() != 4 || size.isEmpty() || size.width() > 4096 || size.height() > 4096)
        return {};
    const QPointF corner(box[0].toDouble(), box[1].toDouble());
    const QRectF area(corner, QPointF(box[2].toDouble(), box[3].toDouble()));
    constexpr double widest = 1e8; // metres; no number lies within it either
    // Also keeps drawMap from dividing by an area without width or height.
    if (!(area.width() > 0 && area.width() < widest && area.height() > 0 && area.height() < widest &&
          std::abs(corner.x()) < widest && std::abs(corner.y()) < widest))
        return {};
    int layers = 0;
    // Unknown names add nothing, and if none is known all layers are drawn. "roads,names" gives 2
    // | 4 = 6, a transparent picture without the ground.
    for (const QString& layer : query["layers"].split(u',', Qt::SkipEmptyParts))
        layers |= layer == u"ground"  ? GroundLayer
                  : layer == u"roads" ? RoadLayer
                  : layer == u"names" ? NameLayer
                                      : 0;

    QByteArray png;
    QBuffer buffer(&png);
    // Any other reference system, or none, is taken as metres.
    drawMap(area, query["srs"] == u"EPSG:4326", size, layers ? layers : AllLayers).save(&buffer, "PNG", 70);
    return png;
}

} // namespace

MapServer::MapServer(Script& script) : script(script)
{
    painters.setMaxThreadCount(4);
}

MapServer::~MapServer()
{
    // Drops the pictures not yet begun and waits for those in work, as their threads still use
    // this object.
    painters.clear();
    painters.waitForDone();
}

void MapServer::received(QTcpSocket* socket, const Message& message)
{
    // Scripts name the requests by what tells them apart.
    const Values query = message.values().withLowerCaseNames();
    // A request's name is put in lower case, but a service and its config are joined as written.
    // That is why the comparisons below mix "getmap" with "POSDES".
    QByteArray command = query["request"].toLower().toUtf8();
    if (command.isEmpty())
        command = query["service"].toUtf8() + query["config"].toUtf8();
    if (command.isEmpty())
        command = message.command();
    // Asked once per message, before any work is done. What the script decides takes precedence
    // over all answers below.
    const DemoReply reply = script.next(command, message.bytes);
    if (reply.silent)
        return;
    if (reply.code != 0)
        return Script::send(socket, httpAnswer({}, "text/plain", reply.code), reply);
    if (reply.document)
        return Script::send(socket, httpAnswer(*reply.document, "text/xml"), reply);
    if (command == "getmap")
        return sendTile(socket, message.firstLine.value(1), query, reply);

    QByteArray answer;
    if (command == "getcapabilities") {
        answer = httpAnswer(capabilities, "text/xml");
    } else if (command == "GLS") {
        // Reading the id as a number and writing it again lets nothing but a number into the
        // markup.
        const QString id = QString::number(query.number("requestid"));
        answer = httpAnswer(
            XmlText::document("<GLSResponse REQUESTID=\"" + id.toUtf8() + "\" CODE=\"0\">" +
                              XmlText().element("TextDesc", addressAt(query["lon"], query["lat"])).text() +
                              "</GLSResponse>\n"),
            "text/xml");
    } else if (command == "POSDES") {
        const QString address = addressAt(query["x1"], query["y1"]);
        answer = httpAnswer(address.isEmpty() ? ":" : address.toUtf8(), "text/plain");
    } else if (command == "BESN") {
        // Between 1 and 100 places, whatever number is asked for.
        answer =
            httpAnswer(findPlaces(query["searchname"], qBound(1, query.number("number"), 100)), "text/xml");
    } else if (command == "maps") {
        answer = httpAnswer(directions(query), "application/json");
    } else {
        answer = httpAnswer({}, "text/plain", 404);
    }
    Script::send(socket, answer, reply);
}

/// The quickest way over the roads, through all places in their order.
QByteArray MapServer::directions(const Values& query)
{
    // Made with the first request for directions and kept for later ones.
    if (!routes)
        routes.emplace();
    const std::vector<QPointF>& nodes = Town::instance().nodes;
    std::vector<QPointF> line;
    int at = -1;
    for (const QString& place : QStringList(query["saddr"]) + query["daddr"].split(u"+to:"_s)) {
        const int next = nodeAt(place);
        // One place that cannot be read makes the whole answer empty.
        if (next < 0)
            return "{\"polylines\":[]}";
        // The first place has no way leading to it, so just its node opens the line.
        if (at < 0)
            line.push_back(Plane::toDegrees(nodes[size_t(next)]));
        // Moves one node at a time and adds it after each step. From 4 to 9 by way of 7, the line
        // gets 7 and then 9. Two places at the same node add nothing between them.
        for (; at >= 0 && at != next; line.push_back(Plane::toDegrees(nodes[size_t(at)])))
            at = routes->next(at, next);
        at = next;
    }
    const QJsonObject way{{u"id"_s, u"route0"_s}, {u"points"_s, QString::fromLatin1(encodeLine(line))}};
    return QJsonDocument(QJsonObject{{u"polylines"_s, QJsonArray{way}}}).toJson(QJsonDocument::Compact);
}

void MapServer::sendTile(QTcpSocket* socket, const QByteArray& request, const Values& query,
                         const DemoReply& reply)
{
    // Holds a copy of the reply, because a picture may be ready long after the caller's reply is
    // gone.
    const auto send = [reply](QTcpSocket* to, const QByteArray& png) {
        Script::send(to, png.isEmpty() ? httpAnswer({}, "text/plain", 400) : httpAnswer(png, "image/png"),
                     reply);
    };
    // The request itself is the key, so the same picture asked for with its parameters in another
    // order is drawn again.
    if (const QByteArray* known = tiles.object(request))
        return send(socket, *known);
    // The socket may be closed and deleted while the picture is drawn; the QPointer is then null
    // and the picture is just cached.
    painters.start([this, socket = QPointer(socket), request, query, send] {
        const QByteArray png = drawTile(query);
        // Runs the rest on the thread of this object, so that the cache and the socket are not
        // touched by the painters.
        QMetaObject::invokeMethod(this, [this, socket, request, png, send] {
            // The cache owns its copy, counted by its bytes, and may delete it at once if it is
            // too large. Therefore png is sent below and not the cached object.
            tiles.insert(request, new QByteArray(png), png.size());
            if (socket)
                send(socket, png);
        });
    });
}

} // namespace demo

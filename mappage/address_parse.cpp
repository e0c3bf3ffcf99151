/*
 * Asks web services for the address of a position or for places with a given name.
 * CAddressParse::Find builds the URL for its kind of service, downloads it and reads the answer as
 * XML or plain text; without a URL it sends nothing. FindPlaceAddress wraps that for the
 * configured service, while FindPlaces sends its own request and reads a list of places.
 */
#include "mappage/address_parse.h"

#include <QStringDecoder>

#include "mappage/tamsel_app.h"
#include "support/base/text.h"
#include "support/base/xml.h"
#include "support/http/web_services.h"
#include "support/records/place.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// In bytes, and for plain answers; XML is parsed whole.
constexpr qsizetype longestAddress = 2048;
const HttpOptions patience{.connectTimeout = 3s, .timeout = 3s};

/// Elements are found by their names in any case.
const XmlElement* childOf(const XmlElement& parent, QLatin1StringView name)
{
    const auto child = std::ranges::find_if(parent.children, [name](const XmlElement& element) {
        return element.name.compare(name, Qt::CaseInsensitive) == 0;
    });
    // Points into parent, so it is valid only as long as parent's children stay unchanged.
    return child == parent.children.end() ? nullptr : &*child;
}

QString textOf(const XmlElement& parent, QLatin1StringView name)
{
    const XmlElement* child = childOf(parent, name);
    return child ? child->text.trimmed() : QString();
}

/// Plain answers don't name their code: some services write UTF-8, others the Chinese code page.
QString plainText(QByteArrayView answer)
{
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(answer);
    // The decoder works when its result becomes a QString, so hasError has a meaning only after
    // that line. The fallback starts again from the raw bytes.
    return (utf8.hasError() ? fromGbk(answer) : text).trimmed();
}

/// The first server of a web service with the path that both services share.
QString serviceUrl(const WebService& service, const QString& query)
{
    // The empty URL makes Find give up before any request.
    if (service.servers.isEmpty())
        return {};
    return service.servers.first() + "/sisserver?"_L1 + query + "&a_k="_L1 + service.key;
}

} // namespace

int CAddressParse::Find(const PointD& place, const QString& ownUrl)
{
    address.clear();
    answered = false;
    const QString url = makeUrl(place, ownUrl);
    if (url.isEmpty())
        return 0;
    const HttpAnswer answer = http.HttpDownload(url);
    // Stays true when the answer holds no address, which lets callers tell "nothing there" from a
    // silent service.
    answered = answer.ok();
    if (answered)
        address = readAddress(answer.body);
    return int(address.size());
}

QString CAddressParse::makeUrl(const PointD& place, const QString& ownUrl) const
{
    // Fixed notation keeps exponents out of the URL: 0.00001 becomes 0.00001000, not 1e-05.
    const QString lng = QString::number(place.x, 'f', 8), lat = QString::number(place.y, 'f', 8);
    switch (service) {
    case WebAddresses:
        return serviceUrl(ReadWebService(u"AddressLookup"_s), u"config=POSDES&x1=%1&y1=%2"_s.arg(lng, lat));
    case PlatformAddresses: {
        const QString server = CTamselApp::GetInstance().GetOptions().serverUrl;
        if (!server.contains("/Hallowel.exe"_L1))
            return {};
        return server + u"?service=GLS&LON=%1&LAT=%2&REQUESTID=1"_s.arg(lng, lat);
    }
    case OwnAddresses:
        // Taken as it is; the place is not filled in.
        return ownUrl;
    default:
        return {};
    }
}

QString CAddressParse::readAddress(const QByteArray& answer) const
{
    if (service == PlatformAddresses) {
        const auto document = parseXml(answer);
        return document ? textOf(*document, "TextDesc"_L1) : QString();
    }
    const QString text = plainText(answer.first(std::min(answer.size(), longestAddress)));
    constexpr int shortest = 8; // a service that finds nothing answers ":"
    // The size is that of the raw bytes, before decoding and trimming. Text with "xml" in it is
    // taken for a message, not an address.
    if (service == WebAddresses && (answer.size() < shortest || text.contains("xml"_L1)))
        return {};
    return service == WebAddresses ? QString(text).remove(u';') : text;
}

std::optional<QString> FindPlaceAddress(const PointD& place, const std::stop_token& stop)
{
    CAddressParse service(CTamselApp::GetInstance().GetOptions().addressService, patience, stop);
    service.Find(place, {});
    // Keeps what stands before the first hyphen: "A-B" gives "A", and text without one stays
    // whole. An empty address from a service that answered is still a value.
    return service.HasAnswered() ? std::optional(service.GetAddress().section(u'-', 0, 0)) : std::nullopt;
}

std::optional<std::vector<PlaceResult>> FindPlaces(const QString& name, const std::stop_token& stop)
{
    // Encoding keeps the name inside its parameter: "a&b" becomes "a%26b". The result is ASCII, so
    // Latin-1 loses nothing.
    const QString words = QString::fromLatin1(name.toUtf8().toPercentEncoding());
    const QString url = serviceUrl(ReadWebService(u"PlaceSearch"_s),
                                   "highLight=false&enc=utf-8&config=BESN&searchName="_L1 + words +
                                       "&searchType=&number=10&batch=1&resType=xml&srctype=&language="_L1);
    const HttpAnswer answer = HttpClient(patience, stop).HttpDownload(url);
    const auto document = answer.ok() ? parseXml(answer.body) : std::nullopt;
    // No value: the download or the parsing failed. An empty list further down means that the
    // service answered but knows no such place.
    if (!document)
        return {};

    std::vector<PlaceResult> places;
    const XmlElement* list = childOf(*document, "list"_L1);
    // A missing or unreadable count reads as 0 and ends here too.
    if (!list || textOf(*document, "record"_L1).toInt() <= 0)
        return places;
    for (const XmlElement& element : list->children) {
        if (element.name.compare("poi"_L1, Qt::CaseInsensitive) != 0)
            continue;
        const double lng = textOf(element, "x"_L1).toDouble(), lat = textOf(element, "y"_L1).toDouble();
        if (isOnEarth(lng, lat))
            places.push_back({{lng, lat}, textOf(element, "name"_L1), {}});
    }
    return places;
}

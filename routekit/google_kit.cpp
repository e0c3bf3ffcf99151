#include "routekit/google_kit.h"

#include "routekit/route_decoder.h"
#include "support/http/http.h"

using namespace Qt::StringLiterals;

namespace {
/// The service takes latitude before longitude.
QString written(const PointD& place)
{
    return QString::number(place.y, 'f', 6) + u',' + QString::number(place.x, 'f', 6);
}
} // namespace

bool CGoogleKit::GetPath(const QString& address, const CCoordSequence& waypoints, CCoordSequence& route) const
{
    if (address.isEmpty() || waypoints.getSize() < 2)
        return false;
    QStringList between;
    QString places =
        u"&saddr="_s + written(waypoints.getStart()) + u"&daddr="_s + written(waypoints.getAt(1));
    for (int i = 2; i < waypoints.getSize(); ++i) {
        between << QString::number(i - 1);
        places += u"+to:"_s + written(waypoints.getAt(i));
    }
    return GetPath2(address + u"/maps?mra=dp&via="_s + between.join(u',') +
                        u"&jsv=475c&vpsrc=0&output=dragdir&doflg=s"_s + places,
                    route);
}

bool CGoogleKit::GetPath2(const QString& url, CCoordSequence& route) const
{
    if (!url.contains("//"_L1))
        return false;
    const HttpAnswer answer = HttpClient().HttpDownload(url);
    const int before = route.getSize();
    if (answer.ok())
        DecodePolyline(FindPoints(answer.body), route);
    return route.getSize() > before;
}

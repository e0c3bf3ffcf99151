#include "routekit/route_decoder.h"

#include <memory>
#include <optional>

#include <json/json.h>

namespace {
/// The first value of a name in an object or in the objects inside it, but not in their lists.
const Json::Value* find(const Json::Value& object, const char* name)
{
    if (!object.isObject())
        return nullptr;
    for (auto member = object.begin(); member != object.end(); ++member) {
        if (member->isObject()) {
            if (const Json::Value* found = find(*member, name))
                return found;
        } else if (member.name() == name) {
            return &*member;
        }
    }
    return nullptr;
}

/// One number of an encoded line; nothing when it is cut or too large for a coordinate.
std::optional<int> takeNumber(QByteArrayView& text)
{
    constexpr int first = 63, last = 126, more = 32, groupBits = 5, mostBits = 30;
    quint32 bits = 0;
    for (int shift = 0; !text.isEmpty() && shift < mostBits; shift += groupBits) {
        const int byte = text.front();
        if (byte < first || byte > last)
            break;
        text = text.sliced(1);
        bits |= quint32((byte - first) % more) << shift;
        if (byte - first < more)
            return bits & 1 ? ~int(bits >> 1) : int(bits >> 1);
    }
    return {};
}
} // namespace

QByteArray FindPoints(const QByteArray& document)
{
    try {
        Json::Value root;
        const std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
        if (!reader->parse(document.constData(), document.constData() + document.size(), &root, nullptr))
            return {};
        const Json::Value* lines = find(root, "polylines");
        const Json::Value* points =
            lines && lines->isArray() && !lines->empty() ? find((*lines)[0], "points") : nullptr;
        return points && points->isString() ? QByteArray::fromStdString(points->asString()) : QByteArray();
    } catch (const Json::Exception&) {
        return {}; // nested too deep
    }
}

void DecodePolyline(QByteArrayView text, CCoordSequence& route)
{
    constexpr double step = 0.00001;
    qint64 latitude = 0, longitude = 0; // whole steps: a sum of fractions would lose the small ones
    while (const auto north = takeNumber(text)) {
        const auto east = takeNumber(text);
        if (!east)
            return;
        latitude += *north;
        longitude += *east;
        route.insert(double(longitude) * step, double(latitude) * step);
    }
}

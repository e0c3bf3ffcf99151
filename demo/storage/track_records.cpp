/*
 * Builds the binary records that tell of a vehicle's position, alarms and locks within a
 * recording. Each function lays out its content and passes it to record(), which puts the common
 * head before it. The functions keep no state, so the same arguments give the same bytes.
 */
#include "demo/storage/track_records.h"

#include "demo/past/alarm_types.h"
#include "support/base/bytes.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

// The length in the head counts the content alone, without the head.
QByteArray record(char letter, const QByteArray& content, qint64 microseconds)
{
    ByteWriter writer;
    writer.write(QByteArray(3, '\0') + letter);
    writer.write(quint32(content.size()));
    writer.write(microseconds);
    writer.write(content);
    return writer.bytes();
}

QString degrees(double value)
{
    return QString::number(std::abs(value), 'f', 6);
}

} // namespace

QByteArray positionRecord(const Whereabouts& there, qint64 microseconds)
{
    // Without a fix the place becomes 0, 0, which is then written as N and E with the letter V.
    const QPointF place = there.hasFix ? there.place : QPointF();
    ByteWriter writer;
    // Longitude goes first. Both values lose their sign, which the letters S or N and W or E carry
    // further down.
    writer.write(std::abs(place.x()));
    writer.write(std::abs(place.y()));
    writer.write(float(there.speed));
    // The zeros hold places: leaving one out would shift all that follows.
    writer.write(quint32(0));
    writer.write(float(there.heading));
    writer.write(quint32(0));
    writer.write(quint32(there.mileage));
    writer.write(quint32(0));
    writer.write(place.y() < 0 ? 'S' : 'N');
    writer.write(place.x() < 0 ? 'W' : 'E');
    writer.write('\0');
    writer.write(there.hasFix ? 'A' : 'V');
    writer.write(there.engine ? '1' : '0');
    writer.write(QByteArray(19, '\0'));
    return record('G', writer.bytes(), microseconds);
}

QByteArray alarmRecord(const Device& device, const AlarmEvent& alarm, const Whereabouts& there,
                       qint64 microseconds)
{
    using namespace AlarmTypes;
    // Two alarms have fixed numbers, the others count from lockState: lockState + 9 gives 9. Only
    // 5 and 9 to 12 are written, besides parking.
    const int lock = alarm.alarmType == cardPresented    ? 11
                     : alarm.alarmType == farFromStation ? 12
                                                         : alarm.alarmType - lockState;
    const bool isOfLock = lock == 5 || (lock >= 9 && lock <= 12);
    if (alarm.alarmType != parked && !isOfLock)
        return {};

    const QString lng = degrees(there.place.x()), lat = degrees(there.place.y());
    const QString ends = u",0,0,%1,%2,%3,0"_s.arg(there.place.y() < 0 ? u'S' : u'N')
                             .arg(there.place.x() < 0 ? u'W' : u'E')
                             .arg(there.hasFix ? u'A' : u'V');
    const QString position = lng + u',' + lat + ends;
    const QString station = u"GS0001"_s, stationName = u"建设加油站"_s;
    // Older recorders write documents.
    const bool isDocument = device.card().back().digitValue() % 2 == 0;
    QString text;
    const auto add = [&](const char* name, const QString& value) {
        const QLatin1String key(name);
        if (isDocument)
            text += u'<' + key + u'>' + value + "</"_L1 + key + u'>';
        else
            text += (text.isEmpty() ? ""_L1 : "&"_L1) + key + u'=' + value;
    };
    add("kind", QString::number(isOfLock ? 7 : 4));
    add("subType", QString::number(isOfLock ? lock : 14));
    if (!isOfLock) {
        add("parkTime", QString::number(alarm.minutes));
    } else if (lock == 11) {
        add("cardId", device.card());
        add("errcode", u"0"_s);
        add("stationId", station);
        add("stationName", stationName);
        add("carNumber", device.name);
        add("cardType", u"1"_s);
    } else if (lock == 12) {
        add("stationId", station);
        add("stationName", stationName);
        add("carNumber", device.name);
        add("distance", u"3.2"_s);
    } else {
        add("cardId", device.card());
    }
    // Number 12 has latitude before longitude, the others the reverse.
    add("position", lock == 12 && isOfLock ? lat + u',' + lng + ends : position);

    if (isDocument)
        text = "<alarm>"_L1 + text + "</alarm>"_L1;

    constexpr quint32 alarmText = 103;
    // The inner length counts the Base64 text: 100 bytes of UTF-8 become 136.
    const QByteArray encoded = text.toUtf8().toBase64();
    ByteWriter block;
    block.write(quint32(encoded.size()));
    block.write(alarmText);
    block.write(encoded);
    return record('X', block.bytes(), microseconds);
}

/// Sealed on the way, open where the vehicle stands.
QByteArray lockRecord(const Fleet& fleet, int device, const Whereabouts& there, qint64 microseconds)
{
    DeviceState state;
    // All locks follow the engine, so none is both sealed and open.
    state.sealed.fill(there.engine);
    state.open.fill(!there.engine);
    // The state comes as hex digits and is stored as plain bytes.
    return record('L', QByteArray::fromHex(fleet.lockState(device, state)), microseconds);
}

} // namespace demo

/*
 * Turns binary frames of a recorded track into positions and alarms. A position is read from fixed
 * offsets, while an alarm goes through three stages: textIn unpacks its blocks, readAlarm splits
 * the text into values, and readPlace reads the coordinates among them. A failure at any stage
 * ends in an empty optional.
 */
#include "mappage/track_frame.h"

#include <QStringList>

#include "mappage/drift_filter.h"
#include "support/base/bytes.h"

namespace {

bool isKind(QByteArrayView frame, char kind)
{
    constexpr qsizetype letter = 3;
    return frame.size() > letter && frame[letter] == kind;
}

bool isTime(qint64 microseconds)
{
    constexpr qint64 year10000 = 253'402'300'800'000'000;
    return microseconds >= 0 && microseconds < year10000;
}

bool isOnEarth(const PointD& place)
{
    // NaN fails these comparisons and is thus refused, too.
    return std::abs(place.x) <= 180 && std::abs(place.y) <= 90;
}

/// The text in the one or two blocks of an alarm frame.
QString textIn(QByteArrayView blocks)
{
    enum Block : quint32
    {
        Base64Text = 103,
        Position = 108
    };
    constexpr quint32 longestText = 511, positionSize = 72;
    // A block is its size, its type and then its content: a text of 40 bytes and a position of 72
    // make 128 bytes in all. Bytes left over after two blocks make the result empty, and readAlarm
    // finds no kind in an empty text.
    ByteReader reader(blocks);
    QByteArrayView text;
    for (int block = 0; block < 2 && !reader.atEnd(); ++block) {
        const auto size = reader.read<quint32>(), type = reader.read<quint32>();
        const QByteArrayView content = reader.take(size);
        if ((type == Base64Text && size > longestText) || (type == Position && size != positionSize))
            return {};
        if (type == Base64Text)
            text = content;
    }
    return reader.ok() && reader.atEnd() ? QString::fromUtf8(QByteArray::fromBase64(text.toByteArray()))
                                         : QString();
}

std::optional<PointD> readPlace(const QString& text, bool latitudeFirst)
{
    const QStringList parts = text.split(u',');
    constexpr int count = 8, northSouth = 4, eastWest = 5;
    if (parts.size() != count)
        return {};
    bool isNumber = false, isNumberToo = false;
    // The flag serves as an index: false takes the longitude from part 0 and the latitude from
    // part 1, true the other way round. With false, 120.5 and 30.25 followed by S in part 4 and W
    // in part 5 give -120.5 and -30.25.
    PointD place(parts[latitudeFirst].toDouble(&isNumber), parts[!latitudeFirst].toDouble(&isNumberToo));
    if (parts[eastWest] == u'W')
        place.x = -place.x;
    if (parts[northSouth] == u'S')
        place.y = -place.y;
    return isNumber && isNumberToo && isOnEarth(place) ? std::optional(place) : std::nullopt;
}

/// Reads "key=value&..."; what a value means follows from its place.
std::optional<TrackAlarm> readAlarm(const QString& text)
{
    QStringList values;
    for (const QString& pair : text.split(u'&'))
        values << pair.section(u'=', 1);
    TrackAlarm alarm;
    alarm.kind = values.value(0).toInt();
    alarm.subType = values.value(1).toInt();
    // Where the place stands depends on the subtype: value 3 unless changed below. value() gives
    // an empty string past the end of the list, so a text that is too short fails in readPlace.
    int place = 3;
    if (alarm.kind == TrackAlarm::Lock && (alarm.subType == 5 || alarm.subType == 9 || alarm.subType == 10)) {
        alarm.cardNumber = values.value(2);
    } else if (alarm.kind == TrackAlarm::Lock && alarm.subType == 11) {
        alarm.cardNumber = values.value(2);
        alarm.stationCode = values.value(4);
        place = 8;
    } else if (alarm.kind == TrackAlarm::Lock && alarm.subType == 12) {
        place = 6;
    } else if (alarm.kind == TrackAlarm::Vehicle && alarm.subType == 14) {
        alarm.duration = values.value(2);
    } else {
        return {};
    }
    const bool latitudeFirst = alarm.subType == 12;
    const auto found = readPlace(values.value(place), latitudeFirst);
    if (!found)
        return {};
    alarm.place = *found;
    return alarm;
}

} // namespace

std::optional<PuGpsInfo_t> ReadTrackPosition(QByteArrayView frame)
{
    // Fields and gaps add up to 80 bytes; whether reading them went well is asked once, after the
    // last skip.
    constexpr qsizetype head = 8, rest = 19;
    if (!isKind(frame, 'G'))
        return {};
    ByteReader reader(frame);
    reader.skip(head);
    PuGpsInfo_t gps;
    gps.time = reader.read<qint64>();
    gps.lng = reader.read<double>();
    gps.lat = reader.read<double>();
    gps.speed = reader.read<float>();
    reader.skip(4);
    gps.heading = reader.read<float>();
    reader.skip(4);
    gps.mileage = reader.read<quint32>();
    reader.skip(4);
    gps.latDir = reader.read<char>();
    gps.lngDir = reader.read<char>();
    reader.skip(1);
    gps.status = reader.read<char>();
    gps.acc = reader.read<char>();
    reader.skip(rest);
    if (!reader.ok() || !isTime(gps.time) || !isOnEarth({gps.lng, gps.lat}) || !HasPlace(gps))
        return {};
    return gps;
}

std::optional<TrackAlarm> ReadTrackAlarm(QByteArrayView frame)
{
    if (!isKind(frame, 'X'))
        return {};
    ByteReader reader(frame);
    reader.skip(4);
    const auto size = reader.read<quint32>();
    const auto time = reader.read<qint64>();
    std::optional<TrackAlarm> alarm = readAlarm(textIn(reader.take(size)));
    if (!alarm || !isTime(time))
        return {};
    // The time comes from the head of the frame, as readAlarm leaves it at 0.
    alarm->time = time;
    return alarm;
}

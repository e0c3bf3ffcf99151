/*
 * Turns the bytes of one track record into a position, an alarm or a lock state, or into nothing.
 * Each reader checks the kind letter first, then walks the record with a ByteReader and asks ok()
 * once its reads are done, before anything is handed out. Alarms go a longer way: their blocks are
 * split, the text is parsed into kind, subtype and values, and the values get their meaning from
 * their order. Nothing is kept between calls.
 */
#include "support/records/track_frame.h"

#include <QStringList>

#include "support/base/bytes.h"
#include "support/base/xml.h"
#include "support/records/place.h"

using namespace Qt::StringLiterals;

namespace {

bool isKind(QByteArrayView record, char kind)
{
    // The letter is the fourth byte, so a record of three bytes or fewer is refused before it is
    // indexed.
    constexpr qsizetype letter = 3;
    return record.size() > letter && record[letter] == kind;
}

bool isTime(qint64 microseconds)
{
    // In microseconds, the first moment of the year 10000 in UTC. It is itself refused, so a year
    // has at most four digits.
    constexpr qint64 year10000 = 253'402'300'800'000'000;
    return microseconds >= 0 && microseconds < year10000;
}

/// The text of an alarm: "key=value&...", of which only the order counts, or a document with an element for
/// each value, where kind and subtype bear their names and the kind may be missing.
struct AlarmText
{
    int kind = 0;
    int subType = 0;
    QStringList values; ///< those behind kind and subtype
};

// Goes depth first, so values keep the order of the document at whatever depth they stand. Of
// several kinds or subtypes the last one counts, and one that is no number becomes 0.
void addTexts(const XmlElement& element, AlarmText& text)
{
    if (element.name == "kind"_L1)
        text.kind = element.text.toInt();
    else if (element.name == "subType"_L1)
        text.subType = element.text.toInt();
    else if (element.children.empty())
        text.values << element.text;
    for (const XmlElement& child : element.children)
        addTexts(child, text);
}

AlarmText readText(const QByteArray& bytes)
{
    AlarmText text;
    if (bytes.trimmed().startsWith('<')) {
        if (const auto document = parseXml(bytes))
            addTexts(*document, text);
        constexpr int parkedTooLong = 14;
        // Only subtype 14 without a kind belongs to a vehicle. A document that could not be parsed
        // also ends here, as a lock's with subtype 0, which makes ReadTrackAlarm turn to the lock
        // block.
        if (text.kind == 0)
            text.kind = text.subType == parkedTooLong ? TrackAlarm::Vehicle : TrackAlarm::Lock;
        return text;
    }
    // Takes what follows the first '=': "a=7&b=5&c=12" gives 7, 5 and 12, the first two of which
    // become kind and subtype. A pair without '=' gives an empty value but keeps its place.
    for (const QString& pair : QString::fromUtf8(bytes).split(u'&'))
        text.values << pair.section(u'=', 1);
    // Splitting gives at least one entry, even for empty text, so there is something to take; kind
    // is then 0.
    text.kind = text.values.takeFirst().toInt();
    if (!text.values.isEmpty())
        text.subType = text.values.takeFirst().toInt();
    return text;
}

/// What the one or two blocks of an alarm record say; nothing when they don't fill it exactly.
struct AlarmBlocks
{
    QByteArray text;
    int lockAlarm = 0;
};
std::optional<AlarmBlocks> readBlocks(QByteArrayView blocks)
{
    enum Block : quint32
    {
        Base64Text = 103,
        Locks = 108 ///< an ELockState, whose first byte is the number of the alarm
    };
    constexpr quint32 longestText = 511, stateSize = 72;
    ByteReader reader(blocks);
    AlarmBlocks found;
    // Each block is its size, its type and its content. A type not known here is stepped over, and
    // bytes behind a second block fail the atEnd() below.
    for (int block = 0; block < 2 && !reader.atEnd(); ++block) {
        const auto size = reader.read<quint32>(), type = reader.read<quint32>();
        const QByteArrayView content = reader.take(size);
        // Sizes are checked before the content is used: text may be shorter than its limit, a lock
        // state must match exactly.
        if ((type == Base64Text && size > longestText) || (type == Locks && size != stateSize))
            return {};
        // Of two blocks of the same type the later one counts. The lock's byte goes through uchar,
        // so that 200 does not become -56 where char is signed.
        if (type == Base64Text)
            found.text = QByteArray::fromBase64(content.toByteArray());
        else if (type == Locks && !content.isEmpty())
            found.lockAlarm = uchar(content[0]);
    }
    return reader.ok() && reader.atEnd() && !blocks.isEmpty() ? std::optional(found) : std::nullopt;
}

void readPlace(const QString& text, bool latitudeFirst, TrackAlarm& alarm)
{
    const QStringList parts = text.split(u',');
    constexpr int count = 8, northSouth = 4, eastWest = 5;
    if (parts.size() != count)
        return;
    bool isNumber = false, isNumberToo = false;
    // The flag serves as an index: when false, longitude is part 0 and latitude part 1; when true,
    // they change places.
    alarm.lng = parts[latitudeFirst].toDouble(&isNumber);
    alarm.lat = parts[!latitudeFirst].toDouble(&isNumberToo);
    if (parts[eastWest] == u'W')
        alarm.lng = -alarm.lng;
    if (parts[northSouth] == u'S')
        alarm.lat = -alarm.lat;
    // Numbers out of range stay in lng and lat, so hasPlace has to be asked before they are used.
    alarm.hasPlace = isNumber && isNumberToo && isOnEarth(alarm.lng, alarm.lat);
}

/// What a value means follows from its place.
void readValues(const QStringList& values, TrackAlarm& alarm)
{
    // The index of the place among the values, right for subtypes 5, 9, 10 and 14. A missing value
    // reads as empty text, which readPlace turns down because it has not eight parts.
    int place = 1;
    if (alarm.kind == TrackAlarm::Lock && (alarm.subType == 5 || alarm.subType == 9 || alarm.subType == 10)) {
        alarm.cardNumber = values.value(0);
    } else if (alarm.kind == TrackAlarm::Lock && alarm.subType == 11) {
        alarm.cardNumber = values.value(0);
        alarm.stationCode = values.value(2);
        place = 6;
    } else if (alarm.kind == TrackAlarm::Lock && alarm.subType == 12) {
        place = 4;
    } else if (alarm.kind == TrackAlarm::Vehicle && alarm.subType == 14) {
        alarm.duration = values.value(0);
    } else {
        return;
    }
    // Only a lock's subtype 12 gives latitude first. The subtype alone decides, as a vehicle gets
    // here only with 14.
    readPlace(values.value(place), alarm.subType == 12, alarm);
}

} // namespace

std::optional<PuGpsInfo_t> ReadTrackPosition(QByteArrayView record)
{
    // With these two, the reads and skips below come to 80 bytes. Longer records are accepted.
    constexpr qsizetype head = 8, rest = 19;
    if (!isKind(record, 'G'))
        return {};
    ByteReader reader(record);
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
    if (!reader.ok() || !isTime(gps.time))
        return {};
    // Written so that what is no number is nowhere, too.
    if (!isOnEarth(gps.lng, gps.lat)) {
        // Only the position is given up; time, speed and mileage still count. A latitude of 91
        // thus gives 0, 0 and 'V'.
        gps.lng = gps.lat = 0;
        gps.status = 'V';
    }
    return gps;
}

std::optional<TrackAlarm> ReadTrackAlarm(QByteArrayView record)
{
    if (!isKind(record, 'X'))
        return {};
    ByteReader reader(record);
    reader.skip(4);
    const auto size = reader.read<quint32>();
    TrackAlarm alarm;
    alarm.time = reader.read<qint64>();
    const auto blocks = readBlocks(reader.take(size));
    if (!reader.ok() || !blocks || !isTime(alarm.time))
        return {};
    const AlarmText text = readText(blocks->text);
    const bool isNamed = text.subType != 0;
    alarm.kind = isNamed ? text.kind : TrackAlarm::Lock;
    // Without a subtype in the text the lock block names the alarm: empty text and a first byte of
    // 5 give a lock's alarm 5, with no card number and no place.
    alarm.subType = isNamed ? text.subType : blocks->lockAlarm;
    readValues(text.values, alarm);
    return alarm;
}

std::optional<TrackLocks> ReadTrackLocks(QByteArrayView record)
{
    constexpr quint32 stateSize = 72;
    if (!isKind(record, 'L'))
        return {};
    ByteReader reader(record);
    reader.skip(4);
    const auto size = reader.read<quint32>();
    const auto time = reader.read<qint64>();
    const auto state = ELockState::read(reader.take(size));
    if (!reader.ok() || size != stateSize || !state || !isTime(time))
        return {};
    return TrackLocks{time, *state};
}

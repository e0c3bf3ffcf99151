/*
 * Answers queries about the centre's logs of alarms, actions and logins with XML rows, one page at
 * a time. A query names a stretch of time and conditions, and gets at most nMaxNum rows. Alarms go
 * through logTypes() both when they are filtered and when they are written, so that filter and row
 * agree on type and subtype. Long alarm answers go on from bookmarks that alarms() leaves and
 * placeOf() finds; actions are counted off from the start of the span again, and logins go on by
 * record ID.
 */
#include "demo/central/history.h"

#include <algorithm>

#include "demo/central/alarms.h"
#include "demo/town/town.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

/// A stretch of time that a query names, in seconds since 1970.
struct Span
{
    explicit Span(const Values& filter) : start(read(filter["StartTime"])), end(read(filter["EndTime"])) {}
    // Clock times in queries count as UTC+8, whatever zone the server runs in. Missing or
    // malformed text gives 0: as a start it takes in the log from its beginning, as an end it
    // shuts out everything later than 1970 began.
    static qint64 read(const QString& text)
    {
        QDateTime time = QDateTime::fromString(text, u"yyyy-MM-dd HH:mm:ss"_s);
        // This keeps the clock reading and changes only its meaning: 08:00:00 in the text becomes
        // midnight UTC.
        time.setOffsetFromUtc(8 * 3600);
        return time.isValid() ? time.toSecsSinceEpoch() : 0;
    }
    bool contains(qint64 time) const { return time >= start && time <= end; }

    qint64 start;
    qint64 end;
};

QString timeText(qint64 seconds)
{
    return platformTime(QDateTime::fromSecsSinceEpoch(seconds, Qt::UTC));
}

/// The events of a stretch of time.
template <typename Event>
auto within(const std::deque<Event>& events, const Span& span)
{
    // Both ends belong to the span, as in contains(), so the second bound is looked up one second
    // later.
    return std::pair(firstAt(events, span.start), firstAt(events, span.end + 1));
}

/// Type and subtype of an alarm in the log.
std::pair<int, int> logTypes(int alarmType, bool begins)
{
    // Subtypes of type 5, which repeat every five numbers: 1792 gives 1, 1796 gives 11 and 1797
    // gives 1 again.
    constexpr int cards[] = {1, 2, 3, 10, 11};
    switch (alarmType) {
    case 0:
    case 1:
        return {100, alarmType == 0};
    case 256:
    case 272:
        return {0, begins};
    case 257:
    case 273:
        return {1, begins};
    case 258:
    case 274:
        return {2, begins};
    case 260:
    case 276:
        return {3, begins};
    case 287:
        return {18, begins};
    // These two must be caught here, since both lie above 1792 and would become type 5 below. 1840
    // gives subtype 1 and 1841 gives 2.
    case 1840:
    case 1841:
        return {30, alarmType - 1839};
    default:
        break;
    }
    if (alarmType >= 1792)
        return {5, cards[(alarmType - 1792) % 5]};
    // The ranges are tested from the top down, so each check only needs its lower bound. 1664
    // gives subtype 11 and 1649 gives 1, while 1648 itself goes on to type 4.
    if (alarmType >= 1664)
        return {7, alarmType - 1653};
    if (alarmType > 1648)
        return {7, alarmType - 1648};
    // Takes the two hexadecimal digits of the distance from 1536 as decimal tens and units. 1572
    // is 36 away, hexadecimal 24, so the number is 24 and the subtype 25. From number 25 on,
    // subtypes continue at 1000: 1573 gives 1000.
    const int number = (alarmType - 1536) / 16 * 10 + (alarmType - 1536) % 16;
    return {4, number < 25 ? number + 1 : 975 + number};
}

// The end is appended to the name of each element, so that one row can hold two places, such as
// Latitude1 and Latitude2. In a place, x is the longitude and y the latitude.
XmlText& addPosition(XmlText& row, QPointF place, const QByteArray& end = {})
{
    return row.element("Latitude" + end, place.y(), 7)
        .element("Longitude" + end, place.x(), 7)
        .element("LatitudeOffset" + end, streetMapOffset.y(), 7)
        .element("LongitudeOffset" + end, streetMapOffset.x(), 7)
        .element("LatitudeDir" + end, u"N"_s)
        .element("LongitudeDir" + end, u"E"_s);
}

} // namespace

void History::addLogin(const QString& user, const QString& address, bool isLogin)
{
    past.add(LoginEvent{QDateTime::currentSecsSinceEpoch(), user, address, isLogin});
}

/// What an alarm must be to be in the answer.
struct History::AlarmFilter
{
    // An empty value sets no condition. AlarmType is tested for that first, because 0 is a type of
    // its own. A PUID that the fleet doesn't know leaves a negative device, which fits no alarm,
    // and isOfDevice keeps this from being taken for any device.
    AlarmFilter(const Fleet& fleet, const Values& values)
        : fleet(fleet),
          type(values["AlarmType"].isEmpty() ? -1 : values.number("AlarmType")),
          device(values["PUID"].isEmpty() ? -1 : fleet.find(values["PUID"])),
          isOfDevice(!values["PUID"].isEmpty()),
          areaId(values["AreaID"]),
          card(values["ICID"]),
          subtypes(values["AlarmSubType"])
    {
    }

    bool matches(const AlarmEvent& alarm) const
    {
        const auto [itsType, subtype] = logTypes(alarm.alarmType, alarm.begins);
        // Only those that channels raise have an end in the log.
        if (!alarm.begins && itsType > 3 && itsType != 18)
            return false;
        const Device& itsDevice = fleet.devices()[size_t(alarm.device)];
        // A card can only fit alarms of type 5, so a query with an ICID leaves out all other
        // types.
        if ((type >= 0 && type != itsType) || (isOfDevice && device != alarm.device) ||
            (!areaId.isEmpty() && areaId != fleet.areas()[size_t(itsDevice.area)].id) ||
            (!card.isEmpty() && (itsType != 5 || card != itsDevice.card())))
            return false;
        // A character for each subtype; fences and lines follow the vehicle's own alarms. Unusual alarms have
        // none.
        const int digit = subtype < 1000 ? subtype : subtype - 973;
        // The subtype is an index into the string. For types 0 to 3, "10" asks for ends only and
        // "01" for beginnings only; subtype 1000 looks at the character with index 27. An alarm
        // whose index lies beyond the string is left out.
        return subtypes.isEmpty() || (digit >= 0 && digit < subtypes.size() && subtypes[digit] != u'0');
    }

    const Fleet& fleet;
    int type;
    int device;
    bool isOfDevice;
    QString areaId;
    QString card;
    QString subtypes;
};

// 0 means that no bookmark fits, and the caller then has to count rows from the start of the span.
// The newest bookmarks stand in front, so of two for the same page the later one is found.
size_t History::placeOf(const QByteArray& query, int rows) const
{
    for (const Bookmark& bookmark : bookmarks) {
        if (bookmark.rows == rows && bookmark.query == query)
            return bookmark.event;
    }
    return 0;
}

// Pos is the number of rows the client already has. If a first page of 50 rows ends with the event
// at index 120, its bookmark holds 50 rows and event 121, and the same query with Pos 50 starts
// there with nothing to skip.
Answer History::alarms(const Values& values)
{
    constexpr size_t mostBookmarks = 32;
    const AlarmFilter filter(fleet, values);
    const std::deque<AlarmEvent>& events = past.alarms();
    const auto [begin, end] = within(events, Span(values));
    const int before = values.number("Pos"), most = values.number("nMaxNum");

    // Pos and nMaxNum stay out of the key, as they belong to the page and not to the query. A
    // client may thus change its page size half-way.
    QByteArray query;
    for (const char* name : {"StartTime", "EndTime", "AlarmType", "PUID", "AreaID", "ICID", "AlarmSubType"})
        query += values[name].toUtf8() + '&';
    const size_t marked = before > 0 ? placeOf(query, before) : 0;
    auto event = marked > 0 ? events.begin() + qptrdiff(marked) : begin;
    int toSkip = marked > 0 ? 0 : before;
    int count = 0;
    QByteArray rows;
    // The comparison by order also ends the loop at once when begin lies behind end.
    for (; event < end && count < most; ++event) {
        // The filter comes first, so that only matching alarms use up toSkip.
        if (!filter.matches(*event) || toSkip-- > 0)
            continue;
        rows += row(*event);
        ++count;
    }
    bookmarks.push_front({query, before + count, size_t(event - events.begin())});
    // Dropping the oldest bookmark costs only time, since its page can still be counted off.
    if (bookmarks.size() > mostBookmarks)
        bookmarks.pop_back();
    return XmlText().element("Num", count).element("SessionID", 1).raw(rows);
}

QByteArray History::row(const AlarmEvent& alarm) const
{
    const Device& device = fleet.devices()[size_t(alarm.device)];
    const auto [type, subtype] = logTypes(alarm.alarmType, alarm.begins);
    XmlText row;
    row.open("AlarmEventLog")
        .element("PUID", device.PUID)
        .element("AlarmTime", timeText(alarm.time))
        .element("AlarmType", type);
    // Logins and logouts carry no place, so their row ends early. IsLogin is the subtype from
    // logTypes(): 1 for alarm type 0, otherwise 0.
    if (type == 100) {
        row.element("IsLogin", subtype)
            .element("PUIpAddr", u"10.20.0.%1"_s.arg(alarm.device % 250 + 1))
            .element("PUName", device.name);
        return row.close("AlarmEventLog").text();
    }

    const Whereabouts there = past.whereabouts(alarm.device, alarm.time);
    row.element("AlarmSubType", subtype);
    if (type == 30) {
        // The other vehicle is simply the next one in the fleet, and the first one after the last.
        // Its place is set 0.0002 degrees further east, so that the two don't coincide.
        const int otherVehicle = (alarm.device + 1) % fleet.vehicleCount();
        const Device& other = fleet.devices()[size_t(otherVehicle)];
        row.element("PUID1", device.PUID).element("PUName1", device.name);
        addPosition(row, there.place, "1");
        row.element("PUID2", other.PUID).element("PUName2", other.name);
        addPosition(row, there.place + QPointF(0.0002, 0), "2");
        return row.close("AlarmEventLog").text();
    }
    if (type == 5) {
        row.element("ICID", device.card()).element("ICOwnName", device.driver);
    } else {
        const QString GUID = device.PUID + QString::fromLatin1(alarm.channel);
        // Null when the GUID belongs to no channel; the row then gives the device's name.
        const Channel* channel = fleet.findChannel(GUID);
        row.element("GUID", GUID)
            .element("GUName", channel ? channel->name : device.name)
            .element("ParkTime", alarm.minutes);
    }
    if (type == 7)
        row.raw(lockDetails(fleet, alarm.device, alarm.alarmType, QDateTime::fromSecsSinceEpoch(alarm.time)))
            .element("AlarmText", AlarmTypes::text(alarm.alarmType));
    row.element("Status", there.hasFix ? u"A"_s : u"V"_s);
    addPosition(row, there.place);
    return row.close("AlarmEventLog").text();
}

// Pos is the number of matching actions to skip, and 0 sets no condition in the three type fields.
// An event without a user is the centre's own: TouchType 2 asks for those, 1 for what users did.
Answer History::actions(const Values& filter) const
{
    const int touch = filter.number("TouchType"), type = filter.number("ActionType"),
              subtype = filter.number("SubActionType");
    const std::deque<ActionEvent>& events = past.actions();
    const auto [begin, end] = within(events, Span(filter));
    int toSkip = filter.number("Pos"), count = 0;
    const int most = filter.number("nMaxNum");
    XmlText rows;
    for (auto event = begin; event != end && count < most; ++event) {
        const bool byCentre = event->user.isEmpty();
        if ((type != 0 && type != event->type) || (subtype != 0 && subtype != event->subtype) ||
            (touch != 0 && touch != (byCentre ? 2 : 1)) || toSkip-- > 0)
            continue;
        ++count;
        const Device& device = fleet.devices()[size_t(event->device)];
        const QString GUID = device.PUID + QString::fromLatin1(event->channel);
        const Channel* channel = fleet.findChannel(GUID);
        // The ID is the position in the whole log, counted from 1, so it doesn't depend on the
        // filter or the page. For the centre's own actions, the speeding alarm and the device
        // stand where a user's name would be.
        rows.open("ActionLog")
            .element("ID", event - events.begin() + 1)
            .element("ActionTime", timeText(event->time))
            .element("IsRelation", byCentre)
            .element("ActionType", event->type)
            .element("SubType", event->subtype)
            .element("ActionID", byCentre ? QString::number(AlarmTypes::speeding) : event->user)
            .element("ActionObjectID", byCentre ? device.PUID : event->user)
            .element("ActionObjectName", byCentre ? device.name : event->user)
            .element("ActionDestID", GUID)
            .element("ActionDestName", channel ? device.name + u' ' + channel->name : device.name)
            .element("ActionParm", event->parameter)
            .element("ActionResult", event->isDone)
            .close("ActionLog");
    }
    return XmlText().element("Num", count).raw(rows.text());
}

Answer History::logins(const Values& filter, const Account& reader) const
{
    const QString user = filter["User"];
    // Below level 1 rights, readers have to ask by their own name, which also keeps them from
    // asking with NULL for all users.
    if (reader.level != 1 && user != QLatin1String(reader.name))
        return Answer::refusal(4);
    const std::deque<LoginEvent>& events = past.logins();
    const Span span(filter);
    // Pos is the ID of the first record wanted.
    const int first = std::max(1, filter.number("Pos")), most = filter.number("nMaxNum");
    int count = 0;
    XmlText rows;
    for (int id = first; id <= int(events.size()) && count < most; ++id) {
        const LoginEvent& event = events[size_t(id) - 1];
        if (!span.contains(event.time) || (user != u"NULL" && user != event.user))
            continue;
        ++count;
        rows.open("UserLog")
            .element("ID", id)
            .element("User", event.user)
            .element("Time", timeText(event.time))
            .element("UserIP", event.address)
            .element("ActionType", event.isLogin)
            .close("UserLog");
    }
    return XmlText().element("Num", count).raw(rows.text());
}

} // namespace demo

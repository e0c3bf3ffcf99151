#include "demo/central/history.h"

#include <QRandomGenerator>

#include "demo/central/alarms.h"
#include "demo/town/town.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 pastStep = 420; ///< seconds between things that happened in the past
constexpr size_t mostKept = 100000;

/// A stretch of time that a query names, in seconds since 1970.
struct Span
{
    explicit Span(const Values& filter) : start(read(filter["StartTime"])), end(read(filter["EndTime"])) {}
    static qint64 read(const QString& text)
    {
        QDateTime time = QDateTime::fromString(text, u"yyyy-MM-dd HH:mm:ss"_s);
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

/// The part of an answer that was asked for, counted.
class Page
{
public:
    explicit Page(const Values& filter) : before(filter.number("Pos")), most(filter.number("nMaxNum")) {}

    /// Whether the next row that matches belongs to it.
    bool takesNext() { return before-- <= 0 && count < most && ++count; }
    void add(const QByteArray& row) { rows += row; }
    Answer answer(const QByteArray& head = {}) const
    {
        return XmlText().element("Num", count).raw(head).raw(rows);
    }

private:
    int before;
    int most;
    int count = 0;
    QByteArray rows;
};

/// Type and subtype of an alarm in the log.
std::pair<int, int> logTypes(int alarmType, bool begins)
{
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
    case 1840:
    case 1841:
        return {30, alarmType - 1839};
    default:
        break;
    }
    if (alarmType >= 1792)
        return {5, cards[(alarmType - 1792) % 5]};
    if (alarmType >= 1664)
        return {7, alarmType - 1653};
    if (alarmType > 1648)
        return {7, alarmType - 1648};
    const int number = (alarmType - 1536) / 16 * 10 + (alarmType - 1536) % 16;
    return {4, number < 25 ? number + 1 : 975 + number};
}

XmlText& addPosition(XmlText& row, double lng, double lat, const QByteArray& end = {})
{
    return row.element("Latitude" + end, lat, 7)
        .element("Longitude" + end, lng, 7)
        .element("LatitudeOffset" + end, streetMapOffset.y(), 7)
        .element("LongitudeOffset" + end, streetMapOffset.x(), 7)
        .element("LatitudeDir" + end, u"N"_s)
        .element("LongitudeDir" + end, u"E"_s);
}

} // namespace

History::History(const Fleet& fleet) : fleet(fleet), started(QDateTime::currentSecsSinceEpoch()) {}

void History::addAlarm(int device, int alarmType, bool begins, const QByteArray& channel)
{
    const DeviceState& state = fleet.state(device);
    recentAlarms.push_back(
        {QDateTime::currentSecsSinceEpoch(), device, alarmType, begins, channel, state.lng, state.lat});
    if (recentAlarms.size() > mostKept)
        recentAlarms.pop_front();
}

void History::addLogin(const QString& user, const QString& address, bool isLogin)
{
    recentLogins.push_back({QDateTime::currentSecsSinceEpoch(), user, address, isLogin});
    if (recentLogins.size() > mostKept)
        recentLogins.pop_front();
}

History::Alarm History::pastAlarm(qint64 number) const
{
    QRandomGenerator random(quint32(number * 2654435761u));
    const std::vector<int>& types = allAlarmTypes();
    const std::vector<QPointF>& nodes = Town::instance().nodes;
    const QPointF where = Plane::toDegrees(nodes[size_t(random.bounded(int(nodes.size())))]);
    return {number * pastStep + random.bounded(int(pastStep)),
            random.bounded(fleet.vehicleCount()),
            types[size_t(random.bounded(int(types.size())))],
            random.bounded(2) == 0,
            "001",
            where.x(),
            where.y()};
}

bool History::matches(const Alarm& alarm, const Values& filter) const
{
    const auto [type, subtype] = logTypes(alarm.alarmType, alarm.begins);
    const Device& device = fleet.devices()[size_t(alarm.device)];
    if (const QString wanted = filter["AlarmType"]; !wanted.isEmpty() && wanted.toInt() != type)
        return false;
    if (const QString wanted = filter["PUID"]; !wanted.isEmpty() && wanted != device.PUID)
        return false;
    if (const QString wanted = filter["AreaID"];
        !wanted.isEmpty() && wanted != fleet.areas()[size_t(device.area)].id)
        return false;
    if (const QString wanted = filter["ICID"]; !wanted.isEmpty() && (type != 5 || wanted != device.card()))
        return false;
    // A character for each subtype; fences and lines follow the vehicle's own alarms.
    const QString wanted = filter["AlarmSubType"];
    const int digit = subtype < 1000 ? subtype : subtype - 973;
    return wanted.isEmpty() || (digit < wanted.size() && wanted[digit] != u'0');
}

QByteArray History::row(const Alarm& alarm) const
{
    const Device& device = fleet.devices()[size_t(alarm.device)];
    const auto [type, subtype] = logTypes(alarm.alarmType, alarm.begins);
    XmlText row;
    row.open("AlarmEventLog")
        .element("PUID", device.PUID)
        .element("AlarmTime", timeText(alarm.time))
        .element("AlarmType", type);
    if (type == 100) {
        row.element("IsLogin", subtype)
            .element("PUIpAddr", u"10.20.0.%1"_s.arg(alarm.device % 250 + 1))
            .element("PUName", device.name);
        return row.close("AlarmEventLog").text();
    }
    row.element("AlarmSubType", subtype);
    if (type == 30) {
        const Device& other = fleet.devices()[size_t(alarm.device + 1) % size_t(fleet.vehicleCount())];
        row.element("PUID1", device.PUID).element("PUName1", device.name);
        addPosition(row, alarm.lng, alarm.lat, "1");
        row.element("PUID2", other.PUID).element("PUName2", other.name);
        addPosition(row, alarm.lng + 0.0002, alarm.lat, "2");
        return row.close("AlarmEventLog").text();
    }
    if (type == 5)
        row.element("ICID", device.card()).element("ICOwnName", device.driver);
    else
        row.element("GUID", device.PUID + QString::fromLatin1(alarm.channel))
            .element("GUName", device.name)
            .element("ParkTime", alarm.alarmType == 1549 ? 1260 : 0);
    if (type == 7)
        row.raw(lockDetails(fleet, alarm.device, alarm.alarmType))
            .element("AlarmText", alarmText(alarm.alarmType));
    row.element("Status", u"A"_s);
    addPosition(row, alarm.lng, alarm.lat);
    return row.close("AlarmEventLog").text();
}

Answer History::alarms(const Values& filter) const
{
    const Span span(filter);
    Page page(filter);
    const auto take = [&](const Alarm& alarm) {
        if (span.contains(alarm.time) && matches(alarm, filter) && page.takesNext())
            page.add(row(alarm));
    };
    for (qint64 number = span.start / pastStep; number < std::min(span.end, started) / pastStep; ++number)
        take(pastAlarm(number));
    for (const Alarm& alarm : recentAlarms)
        take(alarm);
    return page.answer(XmlText().element("SessionID", 1).text());
}

Answer History::actions(const Values& filter) const
{
    constexpr int types[] = {1, 2, 4, 8, 32, 64, 256};
    const Span span(filter);
    Page page(filter);
    const int touch = filter.number("TouchType");
    const int wantedType = filter.number("ActionType");
    const int wantedSubtype = filter.number("SubActionType");
    for (qint64 number = span.start / pastStep; number <= std::min(span.end, started) / pastStep; ++number) {
        QRandomGenerator random(quint32(number * 40503 + 7));
        const Device& device = fleet.devices()[size_t(random.bounded(fleet.vehicleCount()))];
        const qint64 time = number * pastStep + random.bounded(int(pastStep));
        const int type = types[random.bounded(int(std::size(types)))];
        const int subtype = type == 2                  ? 1 + random.bounded(2)
                            : type == 1 || type == 256 ? 1 + random.bounded(3)
                                                       : 0;
        const bool byAlarm = random.bounded(3) == 0;
        if (!span.contains(time) || (wantedType != 0 && wantedType != type) ||
            (wantedSubtype != 0 && wantedSubtype != subtype) || (touch != 0 && touch != 1 + byAlarm) ||
            !page.takesNext())
            continue;
        page.add(XmlText()
                     .open("ActionLog")
                     .element("ID", number % 1000000)
                     .element("ActionTime", timeText(time))
                     .element("IsRelation", byAlarm)
                     .element("ActionType", type)
                     .element("SubType", subtype)
                     .element("ActionID", byAlarm ? u"1537"_s : u"operator"_s)
                     .element("ActionObjectID", byAlarm ? device.PUID : u"operator"_s)
                     .element("ActionObjectName", byAlarm ? device.name : u"operator"_s)
                     .element("ActionDestID", device.channel("001"))
                     .element("ActionDestName", device.name)
                     .element("ActionParm", QString())
                     .element("ActionResult", random.bounded(12) != 0)
                     .close("ActionLog")
                     .text());
    }
    return page.answer();
}

Answer History::logins(const Values& filter) const
{
    const Span span(filter);
    const QString user = filter["User"];
    Page page(filter);
    qint64 number = 0;
    const auto take = [&](const Login& login) {
        ++number;
        if (!span.contains(login.time) || (user != u"NULL" && user != login.user) || !page.takesNext())
            return;
        page.add(XmlText()
                     .open("UserLog")
                     .element("ID", number)
                     .element("User", login.user)
                     .element("Time", timeText(login.time))
                     .element("UserIP", login.address)
                     .element("ActionType", login.isLogin)
                     .close("UserLog")
                     .text());
    };
    // In the past everybody worked from half past seven to five.
    constexpr qint64 day = 86400;
    const QStringList users{u"admin"_s, u"operator"_s, u"guest"_s};
    for (qint64 today = span.start / day; today <= std::min(span.end, started - day) / day; ++today) {
        const qint64 morning = today * day - 1800;
        for (const bool isLogin : {true, false}) {
            for (const QString& name : users) {
                const qint64 late = (today * 37 + name.size() * 101) % 900;
                take({morning + late + (isLogin ? 0 : 34200), name, u"10.20.1.%1"_s.arg(10 + name.size()),
                      isLogin});
            }
        }
    }
    for (const Login& login : recentLogins)
        take(login);
    return page.answer();
}

} // namespace demo

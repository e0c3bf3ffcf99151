#include "demo/settings/device_reports.h"

#include <QTimeZone>

namespace demo {

using namespace Qt::StringLiterals;

namespace {

/// When the watchman is due at each point of his round, every day.
const QTime dueTimes[] = {QTime(8, 0), QTime(14, 0), QTime(20, 0), QTime(23, 30)};

/// How a round went on a day: in time, early, late, by a stranger, or not at all.
int roundState(const QDate& day, size_t round)
{
    return (day.day() + int(round) * 3) % 5;
}

QString timeText(const QDate& day, const QTime& time)
{
    return day.toString(Qt::ISODate) + u' ' + time.toString(u"HH:mm:ss");
}

} // namespace

std::optional<Answer> DeviceReports::answer(const QByteArray& command, int device, const Values& values)
{
    if (command == "GetAIRule")
        return analysisRules(values["GUID"]);
    if (command == "GetPuLog")
        return alarmLog(device, values);
    if (command == "GetScoutNotes")
        return rounds(device, QDate::fromString(values["queryDate"], Qt::ISODate));
    if (command == "GetPatrolStatus")
        return pointsNow(device);
    if (command == "GetLatestRemoteMeasure")
        return XmlText().element("Temperature", 24).element("Voltage", 12.6, 1);
    return {};
}

Answer DeviceReports::analysisRules(const QString& GUID) const
{
    const Channel* camera = fleet.findChannel(GUID);
    if (!camera || !camera->isVideo())
        return Answer::refusal(1);
    // Only the first camera of a device looks for anything.
    if (camera->number() != 1)
        return {};
    return XmlText()
        .raw(R"(<AIRule AIType="TriWire" x1="40" y1="410" x2="660" y2="430">)")
        .element("No", 1)
        .close("AIRule")
        .raw(
            R"(<AIRule AIType="Perimeter" x1="100" y1="120" x2="240" y2="90" x3="420" y3="90" x4="600" y4="130")"
            R"( x5="610" y5="300" x6="440" y6="380" x7="250" y7="380" x8="90" y8="290">)")
        .element("No", 2)
        .close("AIRule");
}

Answer DeviceReports::alarmLog(int device, const Values& values)
{
    const QString from = values["startLogDate"], to = values["endLogDate"];
    const int first = values.number("s_num"), last = values.number("e_num");
    int number = 0;
    XmlText rows;
    for (const AlarmEvent& event : past.alarms()) {
        // Alarm input, motion and video loss, also from behind a gateway.
        constexpr std::array kinds = {1, 3, 2};
        const int kind = event.alarmType % 16;
        const bool isKept = event.device == device && event.begins && event.alarmType >= 256 &&
                            event.alarmType < 287 && kind < int(kinds.size());
        const QString time = platformTime(QDateTime::fromSecsSinceEpoch(event.time));
        if (!isKept || time < from || time > to || ++number < first || number > last)
            continue;
        rows.open("logInfo")
            .element("channel", event.channel.right(2).toInt())
            .element("alarmType", kinds[size_t(kind)])
            .element("log_time", time)
            .close("logInfo");
    }
    return XmlText().open("parameters").raw(rows.text()).close("parameters");
}

Answer DeviceReports::rounds(int device, const QDate& day) const
{
    if (!day.isValid())
        return Answer::refusal(1);
    constexpr int missed = 4;
    constexpr std::array minutes = {2, -25, 40, 3, 0};
    QString content;
    for (size_t i = 0; i < std::size(dueTimes) && !fleet.devices()[size_t(device)].isVehicle; ++i) {
        const int state = roundState(day, i);
        const QTime came = state == missed ? QTime(0, 0) : dueTimes[i].addSecs(minutes[size_t(state)] * 60);
        content +=
            timeText(day, dueTimes[i]) + u' ' + timeText(day, came) + u' ' + QString::number(state) + u"; "_s;
    }
    return XmlText().element("content", content);
}

Answer DeviceReports::pointsNow(int device) const
{
    constexpr auto none = u'5', done = u'6', due = u'7';
    const QDateTime now = QDateTime::currentDateTimeUtc().toOffsetFromUtc(8 * 3600);
    QString content;
    for (size_t i = 0; i < std::size(dueTimes) && !fleet.devices()[size_t(device)].isVehicle; ++i) {
        const bool isOver = dueTimes[i] < now.time();
        const QChar state = !isOver ? due : roundState(now.date(), i) == 4 ? none : done;
        content +=
            u"%1 %2 %3 %4 %5;"_s.arg(i + 1, 2, 10, QLatin1Char('0'))
                .arg(timeText(now.date(), dueTimes[i]), timeText(now.date(), dueTimes[i].addSecs(1800)))
                .arg(state)
                .arg(u"巡更点%1"_s.arg(i + 1), -20);
    }
    return XmlText().element("content", content);
}

} // namespace demo

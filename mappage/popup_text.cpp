/*
 * Turns vehicles, alarms and fixed points into the texts of their pop-ups. The three public
 * functions each fill a Table with labelled rows and return it as rich text, together with a title
 * and, where they apply, a time and flags. Values go in as plain text, because the table escapes
 * them on the way; one that is already escaped would show its entities to the reader. Title and
 * time do not pass through the table and stay unescaped. Labels are looked up when the pop-up is
 * made, so texts loaded later show only in pop-ups made after that.
 */
#include "mappage/popup_text.h"

#include "mapengine/mapwindow/map_text.h"
#include "mappage/car_state.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {

/// The text with places to break in words that are too long for a line.
QString breakable(const QString& text)
{
    constexpr int longest = 16;
    constexpr char16_t firstChinese = 0x2E80; // these break anywhere
    QString broken;
    int letters = 0;
    for (const QChar letter : text) {
        // A blank or a character from firstChinese up starts the count again, because a line can
        // break there anyway. A word of 40 Latin letters gets breaks before its 17th and its 33rd
        // letter.
        letters = letter.isSpace() || letter >= firstChinese ? 0 : letters + 1;
        if (letters > longest && !letter.isLowSurrogate()) {
            broken += u'\u200B';
            letters = 1;
        }
        broken += letter;
    }
    // Escaping comes last. Done earlier, an ampersand would count as the five letters of its
    // entity, and a break could fall inside it.
    return broken.toHtmlEscaped();
}

/// Rows of a label and a value, or two of each. Labels are numbers of interface texts.
class Table
{
public:
    Table& add(quint32 label, const QString& value)
    {
        // The value spans three columns, since a row with two pairs has three more cells after its
        // first label.
        html += "<tr>"_L1 + labelCell(label) + "<td colspan=3>"_L1 + breakable(value) + "</td></tr>"_L1;
        return *this;
    }
    Table& add(quint32 label, const QString& value, quint32 label2, const QString& value2)
    {
        html += "<tr>"_L1 + labelCell(label) + shortCell(value) + labelCell(label2) + shortCell(value2) +
                "</tr>"_L1;
        return *this;
    }
    QString text() const { return "<table cellspacing=0 cellpadding=1>"_L1 + html + "</table>"_L1; }

private:
    // Labels keep to one line; the blanks are the distance to the next cell.
    static QString labelCell(quint32 label)
    {
        return "<td style='white-space: pre'><b>"_L1 + MapText(label).toHtmlEscaped() + "</b>  </td>"_L1;
    }
    static QString shortCell(const QString& value)
    {
        return "<td>"_L1 + breakable(value) + u"\u00A0\u00A0 </td>"_s;
    }

    QString html;
};

QString timeText(qint64 microseconds)
{
    // Half a second is added so that dropping the fraction rounds to the nearest second: 1'600'000
    // becomes 2'100'000, which is second 2, and 1'400'000 becomes 1'900'000, second 1.
    constexpr qint64 half = 500'000;
    return PlatformTime::format(PlatformTime::fromMicroseconds(microseconds + half));
}

QString placeText(const PuGpsInfo_t& gps)
{
    return fillText(u"%s%0.8f\u00A0 %s%0.8f"_s,
                    {QChar::fromLatin1(gps.lngDir), gps.lng, QChar::fromLatin1(gps.latDir), gps.lat});
}

QString placeText(const PointD& place)
{
    return fillText(u"%0.6f,%0.6f"_s, {place.x, place.y});
}

QString alarmText(const TrackAlarm& alarm)
{
    constexpr int parkedTooLong = 14;
    if (alarm.kind == TrackAlarm::Vehicle && alarm.subType == parkedTooLong)
        return fillText(MapText(90), {alarm.duration});
    if (alarm.kind != TrackAlarm::Lock)
        return {};
    switch (alarm.subType) {
    case 5:
        return MapText(85);
    case 9:
    case 10:
    case 11:
    case 12:
        // Texts 86 to 89 stand in the order of subtypes 9 to 12, so subtype 11 gives 86 + 11 - 9 =
        // 88.
        return MapText(quint32(86 + alarm.subType - 9));
    default:
        return {};
    }
}

} // namespace

PopupText CarPopup(const CarPin& pin, bool played, bool coordinatesOnly)
{
    const GIS_CAR_PIN& car = pin.car;
    const int state = ShownCarState(car), stateText = CarStateText(state);
    Table table;
    table.add(28, car.base.plate.isEmpty() ? car.label : car.base.plate, 29,
              MapText(quint32(HeadingText(car.gps.heading))));
    table.add(30, fillText(u"%.3f\u00A0%s"_s, {car.gps.mileage / 1000.0, MapText(46)}));
    table.add(31, fillText(u"%.1f\u00A0%s"_s, {car.gps.speed, MapText(45)}));
    table.add(32, car.base.driver);
    // A negative number means that the state has no text. Cast to quint32 it would ask for a huge
    // text number, so the value stays blank instead.
    table.add(34, stateText < 0 ? QString() : MapText(quint32(stateText)));
    if (state == CarState::Alarm && !played)
        table.add(81, pin.alarmText);
    table.add(36, car.base.AreaName);
    if (coordinatesOnly)
        table.add(35, placeText(car.gps));
    else
        table.add(33, placeText(car.gps)).add(35, car.address);
    // The alarm flag compares urgencies, so another state that is as urgent as Alarm sets it, too,
    // while the alarm row above needs Alarm itself.
    return {.title = car.label,
            .time = timeText(car.gps.time),
            .rows = table.text(),
            .alarm = CarUrgency(state) == CarUrgency(CarState::Alarm),
            .video = !played && state != CarState::OffLine};
}

PopupText AlarmPopup(const GIS_CAR_PIN& car, const TrackAlarm& alarm,
                     const std::vector<GIS_FIXED_POINT>& stations)
{
    Table table;
    table.add(28, car.label).add(32, car.base.driver).add(36, car.base.AreaName).add(34, alarmText(alarm));
    constexpr int cardLength = 9;
    // Other lengths get neither the card row nor the station row. The check also guarantees that
    // there is a first character to read.
    if (alarm.cardNumber.size() == cardLength) {
        // The first digit says what the card is for.
        const QChar kind = alarm.cardNumber[0];
        const QString kindText = kind == u'0' ? MapText(93) : kind == u'1' ? MapText(92) : QString();
        // Passing both texts to one arg call replaces them in a single pass, so a "%2" within the
        // card number is not taken for a placeholder.
        table.add(91, u"%1(%2)"_s.arg(alarm.cardNumber, kindText));
        const auto station = std::ranges::find(stations, alarm.stationCode, &GIS_FIXED_POINT::Identifier);
        if (station != stations.end())
            table.add(94, station->SpecialityName);
    }
    table.add(82, placeText({alarm.lng, alarm.lat}));
    return {.title = MapText(84), .time = timeText(alarm.time), .rows = table.text(), .alarm = true};
}

PopupText FixedPointPopup(const GIS_FIXED_POINT& point)
{
    Table table;
    // The radius is rounded to a whole number, 150.4 to "150". A fixed point has no time, so that
    // field stays empty.
    table.add(78, point.Identifier)
        .add(82, placeText(PointD(point.lng, point.lat)))
        .add(83, QString::number(point.radius, 'f', 0))
        .add(79, point.LockCard)
        .add(80, point.UnLockCard);
    return {.title = point.SpecialityName, .rows = table.text()};
}

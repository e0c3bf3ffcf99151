/*
 * Turns rows of the alarm, lock, action and login logs into LogLine records, whose texts stand in
 * the order of the list's columns. Codes become words by a number for LoadText(), partly through
 * tables and partly by adding an offset; a code without words shows as its number or as nothing,
 * depending on the column. alarmLine() and lockAlarmLine() may refuse a row, and they alone set an
 * image and a place for the map. subtypeFilter() goes the other way and packs chosen subtypes into
 * a string for a query.
 */
#include "program/alarmlog/log_texts.h"

#include <map>

#include "program/controls/texts.h"
#include "program/state/device_list.h"
#include "program/state/vehicle_locks.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int placeImage = 0, sealedLockImage = 1, plainImage = 2; // cells of carlist.bmp

/// The words for a code; the code itself when it has none.
QString word(const std::map<int, quint32>& texts, int code)
{
    const auto text = texts.find(code);
    return text == texts.end() ? QString::number(code) : LoadText(text->second);
}

QString inBrackets(quint32 text)
{
    return u'[' + LoadText(text) + u']';
}

// Prefers the name in the device list to the one stored in the row. Rows of type 30 fall back on
// the first of their vehicles.
QString deviceName(const AlarmEventLogRow& row, const CManageList& devices)
{
    if (const auto device = devices.GetDeviceNode(row.PUID))
        return device->device.PUName;
    return row.AlarmType == 30 ? row.vehicles[0].PUName : row.PUName; // it was removed since
}

QString typeText(int AlarmType)
{
    static const std::map<int, quint32> texts = {{0, 1134}, {1, 1133},  {2, 1135},  {3, 1136},  {4, 1132},
                                                 {5, 1140}, {18, 1139}, {30, 1137}, {100, 1138}};
    const auto text = texts.find(AlarmType);
    // An empty result also makes alarmLine() give the row no image.
    return text == texts.end() ? QString() : LoadText(text->second);
}

/// What happened, in brackets behind whom it happened to.
QString eventText(const AlarmEventLogRow& row)
{
    const int subtype = row.AlarmSubType;
    switch (row.AlarmType) {
    case 0:
    case 1:
    case 2:
    case 3:
        return inBrackets(subtype > 0 ? 1144 : 1145);
    case 4:
        // Two ranges of texts: subtype 3 gives 529, while 1000 gives 552 and 1002 gives 554.
        return inBrackets(quint32(subtype < 1000 ? 526 + subtype : subtype - 448));
    case 5: {
        static const std::map<int, quint32> cards = {{1, 561}, {2, 562}, {3, 563}, {10, 564}, {11, 565}};
        const auto text = cards.find(subtype);
        return text == cards.end() ? QString() : inBrackets(text->second);
    }
    case 18:
        return row.GUName + u' ' + inBrackets(1139);
    case 30:
        if (subtype == 1)
            return fillText(u"%s,%s  %s"_s,
                            {row.vehicles[0].PUName, row.vehicles[1].PUName, inBrackets(580)});
        return subtype == 2 ? inBrackets(581) : QString();
    case 100:
        return inBrackets(subtype > 0 ? 1142 : 1143);
    default:
        return {};
    }
}

QString description(const AlarmEventLogRow& row)
{
    const QString event = eventText(row);
    // For subtype 1 the event already names both vehicles, so nobody is put in front.
    if (row.AlarmType == 30)
        return event;
    constexpr int longestId = 28; // longer ones tell the operator nothing
    QString who = row.AlarmType == 5 ? row.ICID : row.AlarmType == 100 ? row.PUIpAddr : row.GUID.text();
    if (who.size() > longestId)
        who.clear();
    QStringList parts{who, event};
    if (row.AlarmType == 4 && row.ParkTime)
        parts = {who, row.GUName, event + u' ' + QString::number(row.ParkTime) + LoadText(888)};
    // Qt counts null and empty strings as equal, so this drops both kinds and leaves no doubled
    // gaps.
    parts.removeAll(QString());
    return parts.join("  "_L1);
}

/// The card that was held to a lock and where, or the petrol station nearest to a fault.
QString stationText(const AlarmEventLogRow& row)
{
    constexpr int cardUsed = 11, faultOutside = 12;
    const bool hasStation = !row.GasStationID.isEmpty() || !row.GasStationName.isEmpty();
    const QString station = row.GasStationName + u'(' + row.GasStationID + u')';
    if (row.AlarmSubType == cardUsed) {
        const QString card =
            fillText(u"%s:%s,%s"_s, {cardText(row.ICCardID), row.ICCardID, cardResultText(row.errcode)});
        return hasStation ? LoadText(1296) + u':' + station + u',' + card : card;
    }
    // Without a station there is nothing to measure to, so the column stays empty rather than
    // showing a distance.
    if (row.AlarmSubType == faultOutside)
        return hasStation
                   ? fillText(u"%s %s %.2f%s"_s, {LoadText(121), station, row.MinDistance, LoadText(122)})
                   : QString();
    return LoadText(99);
}
} // namespace

std::optional<LogLine> alarmLine(int number, const AlarmEventLogRow& row, const CManageList& devices)
{
    constexpr int pictureAnalysis = 6, locks = 7, intruder = 15, others = 17;
    for (const int leftOut : {pictureAnalysis, locks, intruder, others}) {
        if (row.AlarmType == leftOut)
            return {};
    }
    if (row.AlarmTime.isEmpty())
        return {};
    const QString type = typeText(row.AlarmType);
    LogLine line{{QString::number(number), deviceName(row, devices), row.AlarmTime, type, description(row)},
                 type.isEmpty() ? -1 : plainImage,
                 {}};
    const bool happensSomewhere = row.AlarmType == 4 || row.AlarmType == 5 || row.AlarmType == 30;
    // Only these three types get a place, and only with status 'A'; other rows keep the plain
    // image or, for an unknown type, none.
    if (happensSomewhere && row.position.Status == 'A') {
        line.image = placeImage;
        line.place = row.position;
    }
    return line;
}

std::optional<LogLine> lockAlarmLine(int number, const AlarmEventLogRow& row, const CManageList& devices)
{
    constexpr int unsealRequest = 1, lastSubtype = 13;
    if (row.AlarmSubType < unsealRequest || row.AlarmSubType > lastSubtype)
        return {};
    // Subtypes 1 to 13 lead to texts 566 to 578, a range that the check above ensures.
    LogLine line{{QString::number(number), row.AlarmTime,
                  row.CarNumber.isEmpty() ? deviceName(row, devices) : row.CarNumber,
                  LoadText(quint32(565 + row.AlarmSubType)), sealText(row.lock.state)},
                 plainImage,
                 {}};
    // Each lock takes one column, so the station and the identification land behind as many
    // columns as there are locks.
    for (const LockPosition& lock : row.lock.locks)
        line.texts.append(lockText(lock.type));
    line.texts.append(stationText(row));
    line.texts.append(row.lock.identification);
    if (row.position.Status == 'A') {
        line.image = row.AlarmSubType == unsealRequest ? sealedLockImage : placeImage;
        line.place = row.position;
    }
    return line;
}

LogLine actionLine(int number, const ACTION_LOGS& row)
{
    static const std::map<int, quint32> triggers = {{0, 402}, {1, 403}};
    static const std::map<int, quint32> actions = {{1, 406},  {2, 407},  {4, 408},  {8, 409},
                                                   {32, 410}, {64, 411}, {256, 412}};
    // Only these three actions have subtypes. Action 2 with subtype 2 gives text 423 and with
    // subtype 9 the figure 9, while action 4 leaves the column empty.
    static const std::map<int, std::map<int, quint32>> subtypes = {{1, {{1, 419}, {2, 420}, {3, 421}}},
                                                                   {2, {{1, 422}, {2, 423}}},
                                                                   {256, {{1, 424}, {2, 425}, {3, 426}}}};
    static const std::map<int, quint32> results = {{0, 1366}, {1, 1568}};
    const auto kinds = subtypes.find(row.ActionType);
    return {{QString::number(number), row.ActionTime, word(triggers, row.IsRelation),
             word(actions, row.ActionType),
             kinds == subtypes.end() ? QString() : word(kinds->second, row.SubType), row.ActionObjectID,
             row.ActionObjectName, row.ActionDestID, row.ActionDestName, row.ActionParm,
             word(results, row.ActionResult)}};
}

// The first column is the record's own ID, not a number passed in as for the other lines.
LogLine loginLine(const LOGIN_LOGS& row)
{
    static const std::map<int, quint32> actions = {{0, 453}, {1, 452}, {3, 466},
                                                   {4, 463}, {5, 464}, {7, 465}};
    return {{QString::number(row.ID), row.User, row.Time, row.UserIP, word(actions, row.ActionType)}};
}

QString subtypeFilter(int AlarmType, const std::vector<int>& chosen)
{
    constexpr int vehicle = 4, locks = 7;
    if (AlarmType == vehicle) {
        // A flag for each of the first 25, then a mark and the rest, which has numbers of its own.
        constexpr int before = 25;
        // Place 0 stays '0' and place 26 holds the mark, so 0, 24 and 25 set places 1, 25 and 27.
        // The 32 places end at subtype 29, so callers must not choose a higher one.
        QString filter(32, u'0');
        filter[before + 1] = u'a';
        for (const int subtype : chosen)
            filter[subtype < before ? subtype + 1 : subtype + 2] = subtype < before ? u'1' : u'2';
        return filter;
    }
    // Again shifted by one: locks have room for subtypes 0 to 12, other types for 0 and 1.
    QString filter(AlarmType == locks ? 14 : 3, u'0');
    for (const int subtype : chosen)
        filter[subtype + 1] = u'1';
    return filter;
}

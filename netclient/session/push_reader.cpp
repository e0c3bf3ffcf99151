#include "netclient/session/push_reader.h"

#include "support/base/number.h"
#include "support/base/time.h"
#include "support/records/place.h"

using namespace Qt::StringLiterals;

namespace {
char letter(const QString& text, char otherwise)
{
    return text.isEmpty() ? otherwise : text.front().toLatin1();
}

PuGpsInfo_t readPosition(const XmlElement& element)
{
    PuGpsInfo_t position;
    for (const auto& [name, value] : element.attributes) {
        if (name == "PUID"_L1)
            position.PUID = DeviceId(value).device();
        else if (name == "Time"_L1)
            position.time = value.toLongLong();
        else if (name == "lng"_L1)
            position.lng = value.toDouble();
        else if (name == "lat"_L1)
            position.lat = value.toDouble();
        else if (name == "lngDir"_L1)
            position.lngDir = letter(value, 'E');
        else if (name == "latDir"_L1)
            position.latDir = letter(value, 'N');
        else if (name == "Speed"_L1)
            position.speed = float(readNumber(value));
        else if (name == "Heading"_L1)
            position.heading = float(readNumber(value));
        else if (name == "Mileage"_L1)
            position.mileage = value.toUInt();
        else if (name == "Temperature"_L1)
            position.temperature = float(readNumber(value));
        else if (name == "ACC"_L1)
            position.acc = letter(value, '0');
        else if (name == "Status"_L1)
            position.status = letter(value, 'V');
    }
    if (!isOnEarth(position.lng, position.lat)) {
        position.lng = position.lat = 0;
        position.status = 'V';
    }
    return position;
}
} // namespace

std::vector<PuGpsInfo_t> readPositions(const XmlElement& document)
{
    std::vector<PuGpsInfo_t> positions;
    for (const XmlElement& element : document.children) {
        if (element.name != "GPSInfo"_L1)
            continue;
        if (PuGpsInfo_t position = readPosition(element); !position.PUID.isEmpty())
            positions.push_back(std::move(position));
    }
    return positions;
}

std::optional<ELockState> readLockState(const QString& hexadecimal)
{
    const QByteArray digits = hexadecimal.trimmed().toLatin1();
    const QByteArray bytes = QByteArray::fromHex(digits);
    if (bytes.size() * 2 != digits.size())
        return {}; // fromHex skips what is no digit
    return ELockState::read(bytes);
}

AlarmInfo readAlarm(const XmlElement& document)
{
    const auto text = [&document](QStringView name) { return document.childText(name); };
    AlarmInfo alarm;
    alarm.kind = text(u"AlarmType").toInt();
    alarm.PUID = DeviceId(text(u"PUID")).device();
    alarm.GUID = DeviceId(text(u"GUID"));
    alarm.sourceName = text(u"SourceName");
    alarm.alarmText = text(u"AlarmText");
    alarm.time =
        PlatformTime::fromUtc(QDateTime::fromSecsSinceEpoch(text(u"AlarmTime").toLongLong(), Qt::UTC));
    alarm.begins = text(u"IsBegin") != "0"_L1;
    alarm.SpecialityID = text(u"SpecialityID").toInt();
    alarm.CarNumber = text(u"CarNumber");
    alarm.lockTime = text(u"Time");
    alarm.lock = readLockState(text(u"ELState")).value_or(ELockState());
    alarm.ICCardID = text(u"ICCardID");
    alarm.ICCardType = text(u"ICCardType").toInt();
    alarm.errcode = text(u"errcode").toInt();
    alarm.GasStationID = text(u"GasStationID");
    alarm.GasStationName = text(u"GasStationName");
    alarm.MinDistance = readNumber(text(u"MinDistance"));
    alarm.ICOwnName = text(u"ICOwnName");
    alarm.PUName1 = text(u"PUName1");
    alarm.PUName2 = text(u"PUName2");
    return alarm;
}

PuUpgradeInfo_t readUpgrade(const XmlElement& document)
{
    return {DeviceId(document.childText(u"GUID")).device(), document.childText(u"UpgradeResult").toInt(),
            document.childText(u"UpgradeSchedule").toInt()};
}

#include "demo/central/alarms.h"

#include <QDateTime>

#include "demo/wire/message.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView vehicleAlarms[] = {
    u"紧急报警",     u"超速",       u"疲劳驾驶",    u"急刹车",      u"急加速",         u"急转弯",
    u"碰撞",         u"侧翻",       u"GPS信号丢失", u"GPS天线故障", u"主电源断开",     u"主电源欠压",
    u"非法点火",     u"停车超时",   u"非法移动",    u"车门打开",    u"温度异常",       u"油量异常",
    u"当天驾驶超时", u"摄像头故障", u"存储故障",    u"显示屏故障",  u"语音模块故障",   u"读卡器故障",
    u"终端故障",     u"驶入围栏",   u"驶出围栏",    u"围栏内超速",  u"围栏内停留超时", u"偏离路线"};
constexpr QStringView lockAlarms[] = {u"请求解封",         u"锁电量低",   u"锁通信中断", u"非法开锁",
                                      u"锁被拆",           u"锁故障",     u"施封失败",   u"施封状态改变",
                                      u"已施封但阀门未关", u"未施封行车", u"刷卡",       u"区域外锁异常",
                                      u"锁未安装"};
constexpr QStringView cardAlarms[] = {u"驾驶员上班刷卡", u"驾驶员下班刷卡", u"更换驾驶员", u"无效卡",
                                      u"未刷卡行驶"};

constexpr int vehicleAlarm = 1536;
constexpr int lockState = 1648;
constexpr int cardPresented = 1664;
constexpr int farFromStation = 1665;
constexpr int driverCard = 1792;
constexpr int vehiclesTogether = 1840;

/// Number of a vehicle alarm from its type; -1 for any other type.
int vehicleAlarmNumber(int alarmType)
{
    const int number = (alarmType - vehicleAlarm) / 16 * 10 + (alarmType - vehicleAlarm) % 16;
    return alarmType >= vehicleAlarm && alarmType % 16 < 10 && number < int(std::size(vehicleAlarms)) ? number
                                                                                                      : -1;
}

} // namespace

QString alarmText(int alarmType)
{
    if (const int number = vehicleAlarmNumber(alarmType); number >= 0)
        return vehicleAlarms[number].toString();
    if (alarmType > lockState && alarmType <= lockState + 10)
        return lockAlarms[alarmType - lockState - 1].toString();
    if (alarmType >= cardPresented && alarmType <= cardPresented + 2)
        return lockAlarms[alarmType - cardPresented + 10].toString();
    if (alarmType >= driverCard && alarmType < driverCard + int(std::size(cardAlarms)))
        return cardAlarms[alarmType - driverCard].toString();
    switch (alarmType) {
    case 0:
        return u"上线"_s;
    case 1:
        return u"离线"_s;
    case 256:
    case 272:
        return u"报警输入"_s;
    case 257:
    case 273:
        return u"移动侦测"_s;
    case 258:
    case 274:
        return u"视频丢失"_s;
    case 260:
    case 276:
        return u"硬盘故障"_s;
    case 287:
        return u"视频遮挡"_s;
    case lockState:
        return u"锁状态"_s;
    case vehiclesTogether:
        return u"两车靠近"_s;
    case vehiclesTogether + 1:
        return u"两车长时间停靠"_s;
    default:
        return {};
    }
}

const std::vector<int>& allAlarmTypes()
{
    static const std::vector<int> types = [] {
        std::vector<int> found;
        for (int type = 0; type < 2000; ++type) {
            if (type != lockState && !alarmText(type).isEmpty())
                found.push_back(type);
        }
        return found;
    }();
    return types;
}

QByteArray lockDetails(const Fleet& fleet, int device, int alarmType)
{
    const QString name = fleet.devices()[size_t(device)].name;
    XmlText details;
    details.element("CarNumber", name)
        .element("Time", platformTime(QDateTime::currentDateTimeUtc()))
        .element("ELState", QString::fromLatin1(fleet.lockState(device)));
    if (alarmType == cardPresented)
        details.element("ICCardID", fleet.devices()[size_t(device)].card())
            .element("ICCardType", 1)
            .element("errcode", 0);
    if (alarmType == cardPresented || alarmType == farFromStation)
        details.element("GasStationID", u"GS0001"_s).element("GasStationName", u"建设加油站"_s);
    if (alarmType == farFromStation)
        details.element("MinDistance", 3.2, 1);
    return details.text();
}

void Alarms::raise(int index, int alarmType, bool begins, const QByteArray& channel)
{
    if (alarmType == 0 || alarmType == 1)
        fleet.state(index).onLine = alarmType == 0;
    history.addAlarm(index, alarmType, begins, channel);

    const Device& device = fleet.devices()[size_t(index)];
    XmlText alarm;
    alarm.element("PUID", device.PUID)
        .element("GUID", device.PUID + QString::fromLatin1(channel))
        .element("AlarmType", alarmType)
        .element("AlarmTime", QDateTime::currentSecsSinceEpoch())
        .element("IsBegin", begins)
        .element("SourceName", device.name)
        .element("AlarmText", alarmText(alarmType));
    if (vehicleAlarmNumber(alarmType) >= 25)
        alarm.element("SpecialityID", vehicleAlarmNumber(alarmType) == 29 ? 201 : 101);
    if (alarmType >= lockState && alarmType <= farFromStation + 1)
        alarm.raw(lockDetails(fleet, index, alarmType));
    if (alarmType >= driverCard && alarmType < driverCard + 5)
        alarm.element("ICOwnName", device.driver);
    if (alarmType == vehiclesTogether || alarmType == vehiclesTogether + 1) {
        const size_t other = size_t(index + 1) % size_t(fleet.vehicleCount());
        alarm.element("PUName1", device.name).element("PUName2", fleet.devices()[other].name);
    }
    central.push("AlarmInfoNotify", alarm.text(), NotifyAlarms);
}

} // namespace demo

#include "demo/past/alarm_types.h"

namespace demo::AlarmTypes {

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView vehicleAlarms[] = {u"紧急报警 Panic button",
                                         u"超速 Speeding",
                                         u"疲劳驾驶 Fatigue driving",
                                         u"急刹车 Hard braking",
                                         u"急加速 Hard acceleration",
                                         u"急转弯 Sharp turn",
                                         u"碰撞 Collision",
                                         u"侧翻 Rollover",
                                         u"GPS信号丢失 No GPS signal",
                                         u"GPS天线故障 GPS antenna fault",
                                         u"主电源断开 Main power lost",
                                         u"主电源欠压 Main power low",
                                         u"非法点火 Unauthorised start",
                                         u"超时停车 Parked too long",
                                         u"非法移动 Unauthorised movement",
                                         u"车门打开 Door opened",
                                         u"温度异常 Temperature out of range",
                                         u"油量异常 Fuel drop",
                                         u"当天驾驶超时 Too many hours today",
                                         u"摄像头故障 Camera fault",
                                         u"存储故障 Storage fault",
                                         u"显示屏故障 Display fault",
                                         u"语音模块故障 Voice module fault",
                                         u"读卡器故障 Card reader fault",
                                         u"终端故障 Terminal fault",
                                         u"驶入围栏 Entered the fence",
                                         u"驶出围栏 Left the fence",
                                         u"围栏内超速 Speeding in the fence",
                                         u"围栏内停留超时 Too long in the fence",
                                         u"偏离路线 Left the route"};
constexpr QStringView lockAlarms[] = {u"请求解封 Unseal requested",
                                      u"锁电量低 Lock battery low",
                                      u"锁通信中断 Lock not responding",
                                      u"非法开锁 Lock forced open",
                                      u"锁被拆 Lock removed",
                                      u"锁故障 Lock fault",
                                      u"施封失败 Sealing failed",
                                      u"施封状态改变 Seal changed",
                                      u"已施封但阀门未关 Sealed with open valve",
                                      u"未施封行车 Driving unsealed",
                                      u"刷卡 Card used",
                                      u"区域外锁异常 Lock fault outside area",
                                      u"锁未安装 Lock not fitted"};
constexpr QStringView cardAlarms[] = {u"驾驶员上班刷卡 Driver on duty", u"驾驶员下班刷卡 Driver off duty",
                                      u"更换驾驶员 Driver changed", u"无效卡 Invalid card",
                                      u"未刷卡行驶 Driving without card"};

constexpr int vehicleAlarm = 1536;

} // namespace

int vehicleAlarmNumber(int type)
{
    const int number = (type - vehicleAlarm) / 16 * 10 + (type - vehicleAlarm) % 16;
    return type >= vehicleAlarm && type % 16 < 10 && number < int(std::size(vehicleAlarms)) ? number : -1;
}

QString text(int type)
{
    if (const int number = vehicleAlarmNumber(type); number >= 0)
        return vehicleAlarms[number].toString();
    if (type > lockState && type <= lockState + 10)
        return lockAlarms[type - lockState - 1].toString();
    if (type >= cardPresented && type <= cardPresented + 2)
        return lockAlarms[type - cardPresented + 10].toString();
    if (type >= driverCard && type < driverCard + int(std::size(cardAlarms)))
        return cardAlarms[type - driverCard].toString();
    switch (type) {
    case 0:
        return u"上线 On line"_s;
    case 1:
        return u"离线 Off line"_s;
    case 256:
    case 272:
        return u"报警输入 Alarm input"_s;
    case 257:
    case 273:
        return u"移动侦测 Motion"_s;
    case 258:
    case 274:
        return u"视频丢失 Video loss"_s;
    case 260:
    case 276:
        return u"硬盘故障 Disk fault"_s;
    case 287:
        return u"视频遮挡 Camera covered"_s;
    case lockState:
        return u"锁状态 Lock state"_s;
    case vehiclesTogether:
        return u"两车靠近 Vehicles close together"_s;
    case vehiclesTogether + 1:
        return u"两车长时间停靠 Vehicles parked together"_s;
    default:
        return {};
    }
}

const std::vector<int>& all()
{
    static const std::vector<int> types = [] {
        std::vector<int> found;
        for (int type = 0; type < 2000; ++type) {
            if (type != lockState && !text(type).isEmpty())
                found.push_back(type);
        }
        return found;
    }();
    return types;
}

int vehicleFor(int type, const Fleet& fleet, QRandomGenerator& random)
{
    const bool needsLocks = type > lockState && type <= lastOfLocks;
    int vehicle = random.bounded(fleet.vehicleCount());
    for (int i = 0; needsLocks && i < fleet.vehicleCount() && !fleet.devices()[size_t(vehicle)].hasLocks; ++i)
        vehicle = (vehicle + 1) % fleet.vehicleCount();
    return vehicle;
}

} // namespace demo::AlarmTypes

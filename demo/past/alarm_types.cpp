#include "demo/past/alarm_types.h"

namespace demo::AlarmTypes {

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView vehicleAlarms[] = {
    u"紧急报警",     u"超速",       u"疲劳驾驶",    u"急刹车",      u"急加速",         u"急转弯",
    u"碰撞",         u"侧翻",       u"GPS信号丢失", u"GPS天线故障", u"主电源断开",     u"主电源欠压",
    u"非法点火",     u"超时停车",   u"非法移动",    u"车门打开",    u"温度异常",       u"油量异常",
    u"当天驾驶超时", u"摄像头故障", u"存储故障",    u"显示屏故障",  u"语音模块故障",   u"读卡器故障",
    u"终端故障",     u"驶入围栏",   u"驶出围栏",    u"围栏内超速",  u"围栏内停留超时", u"偏离路线"};
constexpr QStringView lockAlarms[] = {u"请求解封",         u"锁电量低",   u"锁通信中断", u"非法开锁",
                                      u"锁被拆",           u"锁故障",     u"施封失败",   u"施封状态改变",
                                      u"已施封但阀门未关", u"未施封行车", u"刷卡",       u"区域外锁异常",
                                      u"锁未安装"};
constexpr QStringView cardAlarms[] = {u"驾驶员上班刷卡", u"驾驶员下班刷卡", u"更换驾驶员", u"无效卡",
                                      u"未刷卡行驶"};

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

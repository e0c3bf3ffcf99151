// Look-ups by id in the device list of a large fleet: 20,000 devices with 100,000 channels.

#include <chrono>
#include <cstdio>
#include <random>
#include <thread>

#include "program/state/device_list.h"

using namespace Qt::StringLiterals;

namespace {
double lookUpsPerSecond(const CManageList& list, const std::vector<DeviceId>& ids)
{
    const auto start = std::chrono::steady_clock::now();
    size_t found = 0;
    for (const DeviceId& id : ids)
        found += list.FindNodeById(id).has_value();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    return double(found) / time.count();
}
} // namespace

int main()
{
    constexpr int devices = 20'000, channels = 5, lookUps = 1'000'000;
    CManageList list;
    std::vector<DeviceId> ids;
    for (int number = 0; number < devices; ++number) {
        const DeviceId device(u"4403000101%1"_s.arg(number, 18, 10, QChar(u'0')));
        for (int channel = 0; channel <= channels; ++channel) {
            DEVICE_NODE node;
            node.kind = channel ? DeviceNodeKind::Channel : DeviceNodeKind::Device;
            node.AreaName = u"Area"_s;
            node.device.PUID = device;
            node.device.GUID = device.channel(QByteArray::number(channel).rightJustified(3, '0').constData());
            node.device.PUName = u"Vehicle %1"_s.arg(number);
            node.device.GUName = u"Camera %1"_s.arg(channel);
            ids.push_back(node.device.GUID);
            list.AddNode(std::move(node));
        }
    }
    std::mt19937 random(1);
    std::vector<DeviceId> asked(lookUps);
    for (DeviceId& id : asked)
        id = ids[random() % ids.size()];

    std::printf("one thread: %.1f million look-ups a second\n", lookUpsPerSecond(list, asked) / 1e6);
    std::vector<std::jthread> threads;
    std::atomic<double> all = 0;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] { all += lookUpsPerSecond(list, asked); });
    threads.clear();
    std::printf("four at once: %.1f million\n", all / 1e6);
}

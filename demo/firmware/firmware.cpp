#include "demo/firmware/firmware.h"

#include <algorithm>

namespace demo {

using namespace Qt::StringLiterals;

QString Firmware::type(int device) const
{
    constexpr int mostOfSmallOne = 4;
    const std::vector<Channel>& channels = fleet.devices()[size_t(device)].channels;
    const auto cameras = std::ranges::count(channels, 1, &Channel::GUType);
    return cameras > mostOfSmallOne ? u"VR8"_s : u"VR4"_s;
}

QString Firmware::model(int device) const
{
    return u"录像机 "_s + type(device);
}

QString Firmware::version(int device) const
{
    const auto version = upgraded.find(device);
    if (version != upgraded.end())
        return version->second;
    return type(device) == "VR8"_L1 ? u"2.0.5"_s : device % 3 == 0 ? u"4.1.7"_s : u"4.2.1"_s;
}

} // namespace demo

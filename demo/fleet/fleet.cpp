/*
 * Generates a fleet of vehicles and one recorder in a building from a count and a seed, and writes
 * their position and lock state as text. The constructor lays down domains and areas first, since
 * addVehicle() picks an area and begins the id with its domain; the depot follows last. From then
 * on a device is known by its index, which counts in allDevices and states alike. byId leads from
 * an id to that index.
 */
#include "demo/fleet/fleet.h"

#include <span>

#include <QRandomGenerator>

namespace demo {

using namespace Qt::StringLiterals;

namespace {

// The first six areas appear from the smallest fleet on; the last two lie in other domains.
constexpr QStringView areaNames[] = {u"城东配送车队",   u"石桥油品运输队",     u"临溪快运 Linxi Express",
                                     u"北岗工程车队",   u"沙河口港务车队",     u"第二公交公司",
                                     u"东环出租车队",   u"西苑环卫车队",       u"南园校车服务",
                                     u"青田冷链物流",   u"柳树庄农产品运输队", u"人民路旅游客运",
                                     u"清溪河砂石车队", u"小营救援车队",       u"杨家湾茶叶运输队",
                                     u"和平街家电配送", u"Eastgate Couriers"};
constexpr int mostAreas = int(std::size(areaNames));

constexpr QStringView cameraNames[] = {u"前视", u"驾驶室", u"右侧", u"货厢",
                                       u"左侧", u"后视",   u"车门", u"车顶 Roof"};
constexpr int cameraCounts[] = {4, 4, 2, 4, 8, 1, 4, 6, 3, 4, 7, 5};

// One character of a family name and one or two of a given name. The number of draws varies, so
// whatever is drawn afterwards from the same generator depends on the name.
QString personName(QRandomGenerator& random)
{
    static const QString family = u"王李张刘陈杨黄赵周吴徐孙马朱胡郭何林罗高"_s;
    static const QString given = u"建国伟芳敏静丽强磊军洋勇艳杰娟涛明超秀兰霞平刚桂英志文华玉春海"_s;
    QString name = family[random.bounded(int(family.size()))];
    for (int i = 1 + random.bounded(2); i > 0; --i)
        name += given[random.bounded(int(given.size()))];
    return name;
}

} // namespace

Fleet::Fleet(int vehicles, quint32 seed, bool tankers)
    : vehicles(std::max(1, vehicles)),
      allDomains{{u"4499000000"_s, u"临溪市车联网平台"_s, 0},
                 {u"4499220000"_s, u"柳溪县监控中心"_s, 1},
                 {u"4498000000"_s, u"宁川市车联网平台"_s, 2}}
{
    // One own area for every 60 vehicles, but at least 3 and at most the 17 names: 600 vehicles
    // give 10. With the two added below the areas are then 0 to 11, and vehicles 10 and 11 land in
    // the other domains.
    const int ownAreas = qBound(3, vehicles / 60, mostAreas);
    for (int i = 0; i < ownAreas; ++i)
        allAreas.push_back({u"44990000%1"_s.arg(i + 1, 2, 10, QLatin1Char('0')), areaNames[i].toString(), 0});
    allAreas.push_back({u"4499220001"_s, u"柳溪县客运公司"_s, 1});
    allAreas.push_back({u"4498000001"_s, u"宁川跨市货运"_s, 2});

    allDevices.reserve(size_t(vehicles) + 1);
    // The parameter hides the member, so this-> is needed to get the raised count: 0 passed still
    // makes one vehicle.
    for (int i = 0; i < this->vehicles; ++i)
        addVehicle(i, seed, tankers);
    addDepot();
    states.resize(allDevices.size());
    QRandomGenerator random(seed);
    for (int i = 0; i < int(allDevices.size()); ++i) {
        byId.insert(allDevices[size_t(i)].PUID, i);
        DeviceState& state = states[size_t(i)];
        state.onLine = i % 12 != 7;
        state.mileage = random.bounded(300'000'000);
        state.sealed.fill(i % 3 != 0);
    }
}

void Fleet::addVehicle(int index, quint32 seed, bool isTanker)
{
    // A generator for each vehicle makes driver and phone follow from seed and index alone,
    // whatever the size of the fleet. The factor is odd, so even after wrapping at 32 bits no two
    // indices start alike.
    QRandomGenerator random(seed + quint32(index) * 2654435761u);
    Device device;
    // Must be set before domainOf() reads it for the id.
    device.area = index % int(allAreas.size());
    // An id begins with six characters of its domain.
    device.PUID = domainOf(device).id.left(6) + u"0101%1"_s.arg(index + 1, 18, 10, QLatin1Char('0'));
    // 7919 and 90,000 have no common factor: no plate comes twice.
    device.name = u"岭A·%1"_s.arg(10000 + (quint64(index) * 7919 + seed * 31) % 90000);
    device.hasLocks = isTanker || device.area == 1;
    device.driver = personName(random);
    device.phone = u"199%1"_s.arg(random.bounded(100'000'000), 8, 10, QLatin1Char('0'));

    // The tests on the index below build on this table. Remainders 3 and 9, which get second
    // streams, have 4 cameras and no gap, so 601 to 604 match cameras 1 to 4.
    const int cameras = cameraCounts[index % std::size(cameraCounts)];
    // Three characters follow a PUID of 28 (6 + 4 + 18). find() cuts ids at 28 to get from a
    // channel to its device.
    const auto add = [&device](const QString& end, const QString& name, int type, bool dome = false) {
        device.channels.push_back({device.PUID + end, name, type, dome});
    };
    // Remainder 8 has 3 cameras, which get the numbers 1, 2 and 4. No number exceeds 8, the length
    // of cameraNames.
    for (int i = 0; i < cameras; ++i) {
        // Some have a socket without a camera between the others.
        const int number = i + 1 + (index % 12 == 8 && i == 2);
        add(u"0%1"_s.arg(number, 2, 10, QLatin1Char('0')), cameraNames[number - 1].toString(), 1,
            number == 8);
    }
    // Some recorders have a smaller second stream of each camera.
    for (int i = 0; i < cameras && index % 6 == 3; ++i)
        add(u"60%1"_s.arg(i + 1), cameraNames[i].toString() + u" 子码流"_s, 6);
    add(u"201"_s, u"紧急按钮"_s, 2);
    add(u"301"_s, u"警示灯"_s, 3);
    if (device.hasLocks)
        add(u"400"_s, u"电子锁"_s, 4);
    add(u"910"_s, u"定位"_s, 91);
    allDevices.push_back(std::move(device));
}

/// A recorder in a building: cameras that can be moved, each with a smaller second stream.
void Fleet::addDepot()
{
    Device device;
    device.PUID = u"4499000100000000000000000001"_s;
    device.name = u"东环停车场"_s;
    // Its area stays 0, so it belongs to the platform's own domain. vehicleCount() leaves it out,
    // though it has an index and a state.
    device.isVehicle = false;
    const QString places[] = {u"入口"_s, u"出口"_s, u"加油区"_s};
    for (int i = 0; i < int(std::size(places)); ++i) {
        device.channels.push_back({device.PUID + u"00%1"_s.arg(i + 1), places[i], 1, true});
        device.channels.push_back({device.PUID + u"60%1"_s.arg(i + 1), places[i] + u" 子码流"_s, 6, true});
    }
    device.channels.push_back({device.PUID + u"201"_s, u"门禁"_s, 2, false});
    device.channels.push_back({device.PUID + u"301"_s, u"道闸"_s, 3, false});
    allDevices.push_back(std::move(device));
}

// find() looks at the first 28 characters only, so the whole GUID is compared here: an unknown
// channel of a known device gives nullptr, as does the device's own id. The pointer leads into
// allDevices and mustn't outlive the fleet.
const Channel* Fleet::findChannel(const QString& GUID) const
{
    const int device = find(GUID);
    if (device < 0)
        return nullptr;
    for (const Channel& channel : allDevices[size_t(device)].channels) {
        if (channel.GUID == GUID)
            return &channel;
    }
    return nullptr;
}

const Domain& Fleet::domainOf(const Device& device) const
{
    return allDomains[size_t(allAreas[size_t(device.area)].domain)];
}

QByteArray Fleet::gpsInfo(int device, qint64 time) const
{
    const DeviceState& now = state(device);
    QByteArray text;
    text.reserve(300); // there are thousands of these a second
    text.append("<GPSInfo");
    const auto add = [&text](const char* name, const QByteArray& value) {
        text.append(' ').append(name).append("=\"").append(value).append('"');
    };
    add("PUID", allDevices[size_t(device)].PUID.toLatin1());
    // From milliseconds to microseconds: 1500 becomes 1500000.
    add("Time", QByteArray::number(time * 1000));
    // The sign moves into lngDir and latDir: -3.5 is written as 3.5000000 with W.
    add("lng", QByteArray::number(std::abs(now.lng), 'f', 7));
    add("lat", QByteArray::number(std::abs(now.lat), 'f', 7));
    add("lngDir", now.lng < 0 ? "W" : "E");
    add("latDir", now.lat < 0 ? "S" : "N");
    add("Speed", QByteArray::number(now.speed, 'f', 1));
    add("Heading", QByteArray::number(int(now.heading)));
    add("Mileage", QByteArray::number(qint64(now.mileage)));
    add("Temperature", "24");
    add("ACC", now.engine ? "1" : "0");
    add("Status", "A");
    return text.append("/>");
}

QByteArray Fleet::lockState(int device, const DeviceState& now) const
{
    constexpr int fitted = 4;
    QByteArray bytes(72, '\0');
    // Eight bytes replace eight. Another length would resize the array and shift the fields behind
    // it.
    bytes.replace(4, 8, "LC" + allDevices[size_t(device)].PUID.right(6).toLatin1());
    bytes[20] = std::ranges::all_of(std::span(now.sealed).first(size_t(fitted)), std::identity()) ? 1 : 2;
    // Four bytes for each lock from 24 on, so twelve end exactly at 72. Lock 2, open and unsealed,
    // sets bytes 32 and 33 to 2; locks from 4 on aren't fitted and get 4 and 0.
    for (int i = 0; i < 12; ++i) {
        bytes[24 + i * 4] = i >= fitted ? 4 : now.open[size_t(i)] ? 2 : 1;
        bytes[25 + i * 4] = i >= fitted ? 0 : now.sealed[size_t(i)] ? 1 : 2;
    }
    return bytes.toHex();
}

} // namespace demo

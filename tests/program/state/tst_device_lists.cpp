/*
 * Checks how the device list and the station list look up, replace and drop their entries, using
 * nodes built in memory. Each test carries one list through all its steps, so a check depends on
 * the calls before it and the steps can't be reordered freely. The device test goes from lookups
 * to online states, then to a replacement and to positions. The station test covers lookups by
 * code and by card, including codes and cards that two stations share.
 */
#include "program/state/device_list.h"
#include "program/state/station_list.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {
// Pads the number with zeros to 18 digits after a fixed prefix of 10, so each id has 28 characters
// and device(1) ends in 17 zeros and a 1.
DeviceId device(int number)
{
    return DeviceId(u"4403000101%1"_s.arg(number, 18, 10, QChar(u'0')));
}

DEVICE_NODE node(DeviceNodeKind kind, const DeviceId& id, ChannelType type, bool onLine, int right = 0)
{
    DEVICE_NODE node;
    node.kind = kind;
    node.device.GUID = id;
    node.device.PUID = id.device();
    node.device.GUType = type;
    node.device.State = onLine;
    node.device.UserRight = right;
    return node;
}

StationNode station(const QString& area, const QString& code, const QString& card, int fixedType = 0)
{
    StationNode node;
    node.kind = StationNodeKind::Station;
    node.AreaID = area;
    node.station.Identifier = code;
    // The name joins area and code, so stations with the same code can be told apart: B and 1 give
    // B1, C and 1 give C1.
    node.station.SpecialityName = area + code;
    node.station.LockCard = card;
    node.station.FixedType = fixedType;
    return node;
}
} // namespace

class DeviceListsTest : public Test
{
    Q_OBJECT

private slots:
    void devices();
    void stations();
};

void DeviceListsTest::devices()
{
    CManageList list;
    const DeviceId first = device(1), second = device(2);
    list.AddNode(node(DeviceNodeKind::Device, first.channel("000"), {}, true));
    list.AddNode(node(DeviceNodeKind::Channel, first.channel("001"), ChannelType::Video, true));
    const int locks = int(DeviceRight::Unseal);
    list.AddNode(node(DeviceNodeKind::Channel, first.channel("400"), ChannelType::Locks, true, locks));
    list.AddNode(node(DeviceNodeKind::Channel, second.channel("001"), ChannelType::Video, false));
    // Has the id of the video channel above but another type, which shows below which of the two a
    // lookup returns.
    DEVICE_NODE twin = node(DeviceNodeKind::Channel, first.channel("001"), ChannelType::Matrix, true);
    list.AddNode(twin);
    list.AddNode(DEVICE_NODE()); // a domain has no id

    // Any id of a device leads to it; the first node of an id stays.
    const std::vector<DEVICE_NODE> nodes = list.GetDeviceNodes(first.channel("001"));
    // The nodes 000, 001 and 400 and the twin; the channel of the second device is left out.
    QCOMPARE(nodes.size(), 4u);
    QVERIFY(nodes[0].device.GUID.isNode());
    QCOMPARE(list.GetDeviceNode(first)->device.GUID, first.channel("000"));
    QCOMPARE(list.FindNodeById(first.channel("001"))->device.GUType, ChannelType::Video);
    // Only a channel was added for the second device, so there is no device node to return.
    QVERIFY(!list.GetDeviceNode(second));
    QVERIFY(!list.FindNodeById({}) && !list.FindNodeById(first));
    QVERIFY(list.HasLocks(first) && !list.HasLocks(second));

    QVERIFY(list.SetDeviceState(first, false));
    QVERIFY(!list.SetDeviceState(device(3), true));
    QCOMPARE(list.GetVideoRequests(false).size(), 1u);
    QVERIFY(list.GetVideoRequests(true).empty());
    // The lock channel is still in the list, but locks count only while the device is online.
    QVERIFY(!list.HasLocks(first));
    list.SetDeviceState(first, true);
    // Taking the nodes also empties the collection, so a second call returns none.
    QCOMPARE(list.TakeOnlineNodes().size(), 4u);
    QVERIFY(list.TakeOnlineNodes().empty());

    // A state told while newer nodes are on their way is newer still.
    list.BeginReplace();
    list.SetDeviceState(second, true);
    DeviceNodes next;
    for (const DeviceId& id : {first, second})
        next.add(node(DeviceNodeKind::Device, id.channel("000"), {}, false));
    const int position = list.Replace(next);
    // Both new nodes say offline, so the one online request comes from the state set after
    // BeginReplace().
    QCOMPARE(list.GetVideoRequests(true).size(), 1u);
    QVERIFY(list.GetDeviceNode(second)->device.State);

    // A position from before names nothing afterwards.
    QCOMPARE(list.GetNodeAt(position)->device.PUID, first);
    list.RemoveAll();
    const int later = list.AddNode(node(DeviceNodeKind::Device, second.channel("000"), {}, true));
    // Positions are neither reused nor counted from 0 again after RemoveAll(), so an old one can't
    // lead to a different node.
    QVERIFY(!list.GetNodeAt(position) && !list.GetNodeAt(0) && !list.GetNodeAt(later + 1));
    QCOMPARE(list.GetNodeAt(later)->device.PUID, second);
}

void DeviceListsTest::stations()
{
    CManageStationList list;
    QVERIFY(!list.GetFirstStation());
    list.Replace({{station(u"A"_s, u"3"_s, u"card2"_s, 1)}, // not in use
                  {station(u"B"_s, u"1"_s, u"card1"_s)},
                  {station(u"C"_s, u"1"_s, u"card1"_s)}});
    // The first station is the first one in use, so A3 is passed over here, though a lookup by its
    // code still finds it.
    QCOMPARE(list.GetFirstStation()->SpecialityName, u"B1"_s);
    QCOMPARE(list.FindStation(u"3"_s)->SpecialityName, u"A3"_s);
    QCOMPARE(list.FindStation(u"1"_s)->SpecialityName, u"B1"_s);
    QVERIFY(!list.FindStation(u"9"_s) && !list.FindStation({}));
    // B1 and C1 share this card as well as their code, and the earlier one wins.
    QCOMPARE(list.GetStationName(u"card1"_s), u"B1"_s);
    QCOMPARE(list.GetStationName({}), QString());
    list.RemoveAll();
    QVERIFY(!list.FindStation(u"1"_s));
}

QTEST_GUILESS_MAIN(DeviceListsTest)
#include "tst_device_lists.moc"

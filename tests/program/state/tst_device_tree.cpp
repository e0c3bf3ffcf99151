#include <QSignalSpy>

#include "demo/demo_platform.h"
#include "program/state/device_tree.h"
#include "program/state/speciality.h"
#include "support/base/time.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
QByteArray unit(const QByteArray& category, const QByteArray& end, int type)
{
    return "<GU><GUID>4403000" + category + QByteArray(18, '7') + end + "</GUID><GUName>" + category + '/' +
           end + "</GUName><GUType>" + QByteArray::number(type) + "</GUType></GU>";
}

/// Whatever it is asked for, the platform tells this: an area that contains itself, with the id of its
/// domain.
const QByteArray circle = "<Domain><DomainID>1</DomainID><DomainName>top</DomainName></Domain>"
                          "<Area><AreaID>1</AreaID><AreaName>area</AreaName></Area>" +
                          unit("101", "000", 0) + unit("101", "001", 1) + unit("101", "201", 2) +
                          unit("101", "400", 4) + unit("101", "500", 5) + //
                          unit("102", "000", 0) + unit("102", "001", 1);

struct SignedIn
{
    SignedIn()
    {
        RequestLogin(*library, u"127.0.0.1"_s, platform.port(), u"operator"_s,
                     QLatin1String(DemoPlatform::Password));
    }
    ~SignedIn()
    {
        RequestLogout(*library);
        waitForBackground(std::chrono::seconds(5));
    }

    DemoPlatform platform;
    const std::unique_ptr<LibInstance> library = InitilLibInstance();
};

/// The tree as text: "top(area,101/000(101/001))".
QString describe(const DeviceTree& tree, const CManageList& devices, int parent = -1)
{
    QStringList children;
    for (int i = 0; i < int(tree.nodes().size()); ++i) {
        const auto& [position, above] = tree.nodes()[size_t(i)];
        if (above != parent)
            continue;
        const DEVICE_NODE node = devices.GetNodeAt(position).value();
        const QString name = node.kind == DeviceNodeKind::Domain ? node.DomainName
                             : node.kind == DeviceNodeKind::Area ? node.AreaName
                                                                 : node.device.GUName;
        const QString below = describe(tree, devices, i);
        children.append(below.isEmpty() ? name : name + u'(' + below + u')');
    }
    return children.join(u',');
}
} // namespace

class DeviceTreeTest : public Test
{
    Q_OBJECT

private slots:
    void readsEachBranchOnce();
    void asksAgain();
    void leavesSilentAreasForLater();
    void readsFencesAndRoutes();
};

void DeviceTreeTest::readsEachBranchOnce()
{
    SignedIn client;
    client.platform.reply("DeviceListReq", {.document = circle});
    CManageList devices;
    DeviceTree tree(*client.library, devices);
    QSignalSpy loaded(&tree, &DeviceTree::loaded);
    tree.load();
    QTRY_COMPARE(loaded.size(), 1);
    // Channels without a place in trees are in the list all the same, devices of other categories nowhere.
    const QString inside = u"top,area,101/000(101/001,101/201)"_s;
    QCOMPARE(describe(tree, devices), u"top(area(%1),101/000(101/001,101/201))"_s.arg(inside));
    QCOMPARE(devices.GetVideoRequests().size(), size_t(2));
    QVERIFY(devices.FindNodeById(DeviceId(u"4403000101"_s + QString(18, u'7') + u"400"_s)));
    QVERIFY(!devices.FindNodeById(DeviceId(u"4403000101"_s + QString(18, u'7') + u"500"_s)));

    tree.clear();
    QVERIFY(tree.nodes().empty());
    QVERIFY(devices.GetVideoRequests().empty());
}

void DeviceTreeTest::asksAgain()
{
    SignedIn client;
    client.platform.reply("DeviceListReq", {.code = 1}, 3);
    CManageList devices;
    DeviceTree tree(*client.library, devices);
    QSignalSpy loaded(&tree, &DeviceTree::loaded), failed(&tree, &DeviceTree::failed);
    tree.load();
    QTRY_COMPARE(loaded.size(), 1);
    QCOMPARE(failed.size(), 3);
    QCOMPARE(devices.GetVideoRequests().size(), client.platform.devices().size());

    // The user may see nothing, until somebody lets them.
    QSignalSpy foundEmpty(&tree, &DeviceTree::foundEmpty);
    client.platform.reply("DeviceListReq", {.document = "<Nothing/>"}, 2);
    tree.load();
    QTRY_COMPARE(loaded.size(), 2);
    QCOMPARE(foundEmpty.size(), 2);
}

void DeviceTreeTest::leavesSilentAreasForLater()
{
    // Or those that are refused.
    for (const DemoReply& trouble : {DemoReply{.silent = true}, DemoReply{.code = 1}}) {
        SignedIn client;
        Clock::advance(1ms); // short pauses from now on
        CManageList devices;
        DeviceTree tree(*client.library, devices);
        QSignalSpy loaded(&tree, &DeviceTree::loaded);
        client.platform.reply("DeviceListReq", {.delay = 500ms, .document = circle});
        tree.load();
        QTRY_COMPARE(client.platform.received("DeviceListReq").size(), size_t(1));
        client.platform.reply("DeviceListReq", trouble);
        QVERIFY(loaded.wait(60'000));
        QCOMPARE(describe(tree, devices), u"top(area,101/000(101/001,101/201))"_s);
        QVERIFY(!tree.isComplete());

        client.platform.reply("DeviceListReq", {.document = circle});
        QTRY_VERIFY(tree.isComplete());
        QCOMPARE(loaded.size(), 2);
    }
}

void DeviceTreeTest::readsFencesAndRoutes()
{
    SignedIn client;
    client.platform.reply("EnclosureListReq",
                          {.document =
                               "<Domain><SubArea AreaID=\"A\"/></Domain><Area><SubArea AreaID=\"A\"/></Area>"
                               "<enclosureInfo><SpecialityID>5</SpecialityID></enclosureInfo>"});
    const SpecialityList list = LoadEnclosuresAndPreLines(*client.library);
    QCOMPARE(list.enclosures.size(), size_t(2)); // of the user's own domain, and of the area below
    QVERIFY(!list.preLines.empty());
}

QTEST_GUILESS_MAIN(DeviceTreeTest)
#include "tst_device_tree.moc"

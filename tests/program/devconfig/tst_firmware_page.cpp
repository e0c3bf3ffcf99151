#include <QComboBox>
#include <QPushButton>
#include <QSignalSpy>
#include <QTreeView>

#include "program/controls/texts.h"
#include "program/controls/window_messages.h"
#include "program/devconfig/device_update.h"
#include "program/state/firmware_account.h"
#include "program/views/device_tree_view.h"
#include "support/base/time.h"
#include "support/base/xml.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr int upgradeTime = 60'000; ///< with the restart, on a busy machine

/// Types the firmware server's password into the settings.
void enterPassword()
{
    const QString path = Folders::settings() + "/SysConfig.xml"_L1;
    auto document = parseXml(readFile(path).value_or(QByteArray()));
    document->find(u"FirmwarePassword")->text = QLatin1String(DemoPlatform::Password);
    writeFile(path, writeXml(*document));
}

/// The firmware page of an administrator, with every device on line ticked.
struct Page : Client
{
    explicit Page(int vehicles = 12, bool withServer = true)
        : Client({.vehicles = vehicles, .firmwareServer = withServer}, u"admin"_s)
    {
        enterPassword();
        app.login.server = u"127.0.0.1"_s;
        app.login.FtpPort = GetFtpPort(app.library);
        QSignalSpy finished(&app.initialQuery, &InitialQuery::finished);
        app.initialQuery.start();
        if (!finished.wait(30'000))
            qWarning("not ready");
        page.show();
        for (auto view : page.findChildren<QTreeView*>()) {
            if (qobject_cast<UpgradeList*>(view->model()))
                list = view;
        }
        tickAll(true);
        if (!QTest::qWaitFor([this] { return count(605) == rows(); }, 20'000))
            qWarning("not all devices told their version");
    }

    void tickAll(bool on) const
    {
        DeviceModel& devices = page.findChild<DeviceTreeView*>()->devices();
        devices.setData(devices.index(0, 0), on ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
    }
    QString text(int row, int column) const { return list->model()->index(row, column).data().toString(); }
    UpgradeList& upgrades() const { return *qobject_cast<UpgradeList*>(list->model()); }
    int rows() const { return list->model()->rowCount(); }
    /// Rows whose status begins with that text.
    int count(quint32 status) const
    {
        int found = 0;
        for (int row = 0; row < rows(); ++row)
            found += text(row, 3).startsWith(LoadText(status));
        return found;
    }
    /// Failures that were told with that text.
    size_t countTold(quint32 text) const
    {
        return size_t(std::ranges::count_if(app.failures.unread(), [text](const Failure& failure) {
            return failure.text() == LoadText(text);
        }));
    }
    /// As if the device of that row had told how far its upgrade is.
    void tellProgress(int row)
    {
        emit app.intake.upgradeProgress(
            {.GUID = upgrades().at(row).device.PUID, .UpgradeResult = 4, .UpgradeSchedule = 10});
    }
    int deviceOf(int row) const
    {
        const auto& devices = platform.devices();
        return int(std::ranges::find(devices, text(row, 0), &demo::Device::name) - devices.begin());
    }
    void choose(int box, const QString& entry) const
    {
        QComboBox* combo = page.findChildren<QComboBox*>()[box];
        QTRY_VERIFY_WITH_TIMEOUT(combo->findText(entry) >= 0, 10'000);
        combo->setCurrentText(entry);
        emit combo->activated(combo->currentIndex());
    }
    void press(quint32 text) const
    {
        for (QPushButton* button : page.findChildren<QPushButton*>()) {
            if (button->text() == LoadText(text))
                button->click();
        }
    }

    CDeviceUpdate page{app};
    QTreeView* list = nullptr;
};
} // namespace

class FirmwarePageTest : public Test
{
    Q_OBJECT

private slots:
    void upgradesAllOfOneType();
    void saysWhatBecameOfEach();
    void hearsOfWhatItMissed();
    void untickedVehiclesGetNothing();
    void loggingOutKeepsOrdersBack();
    void tellsWhatFailsUnseen();
    void earlierAnswersEndNoWait();
    void restartsMayNeverEnd();
    void onlyThoseWhoMayUpgrade();
    void keepsThePasswordSecret();
};

void FirmwarePageTest::upgradesAllOfOneType()
{
    Page page;
    page.platform.setFirmwarePace(2'000'000);
    QCOMPARE(page.rows(), 12); // 11 vehicles and the depot
    page.choose(0, u"VR4"_s);
    page.choose(1, u"VR4_4.3.0.bin"_s);
    const int meant =
        int(std::ranges::count_if(page.app.devices.GetVideoRequests(true), [&](const auto& device) {
            const auto& devices = page.platform.devices();
            const auto found = std::ranges::find(devices, device.PUID.text(), &demo::Device::PUID);
            return page.platform.firmwareType(int(found - devices.begin())) == "VR4"_L1;
        }));
    QVERIFY(meant > 1 && meant < page.rows());
    page.press(595);
    QTRY_COMPARE_WITH_TIMEOUT(page.count(600), meant, upgradeTime);
    sendToAllWindows(ReloadTextsMessage); // takes nothing away
    QTRY_COMPARE_WITH_TIMEOUT(page.count(596), meant, upgradeTime);
    for (int row = 0; row < page.rows(); ++row) {
        const int device = page.deviceOf(row);
        const bool isMeant = page.platform.firmwareType(device) == "VR4"_L1;
        QCOMPARE(page.text(row, 3), LoadText(isMeant ? 596 : 605));
        QTRY_COMPARE(page.text(row, 2), page.platform.firmwareVersion(device));
        QCOMPARE(page.text(row, 2) == "4.3.0"_L1, isMeant);
    }
    QCOMPARE(page.platform.received("PUUpgrade").size(), size_t(meant));
}

void FirmwarePageTest::saysWhatBecameOfEach()
{
    Page page;
    // One of each, in the order of the rows.
    UpgradeList& upgrades = page.upgrades();
    page.platform.reply("PUUpgrade", {.code = 1}, 1);
    upgrades.upgrade(0);
    QTRY_COMPARE(page.text(0, 3), LoadText(2101));
    page.platform.reply("GetPURegCMUInfo", {.code = 1}, 1);
    upgrades.upgrade(1);
    QTRY_COMPARE(page.text(1, 3), LoadText(608));
    page.platform.reply("PUUpgrade", {.silent = true}, 1);
    upgrades.upgrade(2);
    QTRY_COMPARE_WITH_TIMEOUT(page.text(2, 3), LoadText(2100), 20'000);
    page.platform.setFirmwarePace(20'000);
    for (const int row : {3, 4})
        upgrades.upgrade(row);
    QTRY_VERIFY(page.text(3, 3).startsWith(LoadText(600)) && page.text(4, 3).startsWith(LoadText(600)));
    upgrades.cancel(3);
    QTRY_COMPARE(page.text(3, 3), LoadText(602));
    // Another one begins before it answers, and is cancelled at once.
    page.platform.reply("PUUpgrade", {.delay = 500ms}, 1);
    const size_t before = page.platform.received("PUUpgrade").size();
    upgrades.upgrade(7);
    QTRY_COMPARE(page.platform.received("PUUpgrade").size(), before + 1);
    page.tellProgress(7);
    upgrades.cancel(7);
    QTRY_COMPARE(page.text(7, 3), LoadText(602));
    QCOMPARE(page.app.deliveries.names(Deliveries::End::Session), QStringList());
    page.platform.stopFirmwareServer();
    QTRY_COMPARE_WITH_TIMEOUT(page.text(4, 3), LoadText(599), upgradeTime);
    // A result that nobody knows changes nothing.
    page.platform.pushUpgrade(page.deviceOf(5), 77, 0);
    page.platform.pushUpgrade(page.deviceOf(6), 4, 41);
    QTRY_COMPARE(page.text(6, 3), LoadText(600) + u"41%"_s);
    QCOMPARE(page.text(5, 3), LoadText(605));
    // Nor is there anything to cancel any more when the end was missed.
    upgrades.cancel(6);
    QTRY_COMPARE(page.text(6, 3), LoadText(597));
}

void FirmwarePageTest::hearsOfWhatItMissed()
{
    Page page;
    UpgradeList& upgrades = page.upgrades();
    page.platform.setFirmwarePace(1'000'000);
    upgrades.upgrade(0);
    const int device = page.deviceOf(0);
    const QString before = page.text(0, 2);
    QTRY_VERIFY(page.text(0, 3).startsWith(LoadText(600)));
    page.platform.stop();
    QTRY_COMPARE_WITH_TIMEOUT(page.count(606), page.rows(), 20'000);
    QTRY_VERIFY_WITH_TIMEOUT(page.platform.firmwareVersion(device) != before, upgradeTime);
    page.platform.start();
    QTRY_COMPARE_WITH_TIMEOUT(page.text(0, 3), LoadText(596), upgradeTime);
    QTRY_COMPARE(page.count(605), page.rows() - 1);
}

void FirmwarePageTest::untickedVehiclesGetNothing()
{
    constexpr int offLine = 1, onLine = 0;
    Page page(24, false);
    const int leaves = page.deviceOf(3);
    page.platform.raiseAlarm(leaves, offLine);
    QTRY_COMPARE(page.text(3, 3), LoadText(606));
    page.platform.reply("GetPURegCMUInfo", {.delay = 3s});
    page.platform.reply("PUUpgrade", {.code = 1});
    page.press(595);
    const int last = page.rows() - 1;
    QCOMPARE(page.text(last, 3), LoadText(2102));
    page.upgrades().cancel(last);
    QCOMPARE(page.text(last, 3), LoadText(602));
    QTRY_COMPARE(page.platform.received("GetPURegCMUInfo").size(), GroupRequests::Most);
    page.tickAll(false);
    QCOMPARE(page.rows(), 0);
    page.platform.raiseAlarm(leaves, onLine);
    const DeviceId returned(page.platform.devices()[size_t(leaves)].PUID);
    QTRY_VERIFY(page.app.devices.GetDeviceNode(returned)->device.State);
    QCOMPARE(page.rows(), 0);

    // Orders that nobody had sent yet are over when others are asked again.
    page.tickAll(true);
    QTRY_COMPARE(page.rows(), last + 1);
    QTRY_COMPARE(page.count(605), page.rows());
    QCOMPARE(page.platform.received("GetPURegCMUInfo").size(), GroupRequests::Most);
    QVERIFY(page.platform.received("PUUpgrade").empty());

    // The platform's next list lacks them, before any was sent.
    QVERIFY(page.app.deliveries.names(Deliveries::End::Session).isEmpty());
    page.press(595);
    QCOMPARE(page.app.deliveries.names(Deliveries::End::Session).size(), page.rows());
    const size_t orders = size_t(page.rows());
    page.app.deviceTree.clear();
    emit page.app.deviceTree.loaded();
    QCOMPARE(page.rows(), 0);
    QCOMPARE(page.countTold(2576), orders);
}

/// However long another order holds up the end of the session.
void FirmwarePageTest::loggingOutKeepsOrdersBack()
{
    Page page(24, false);
    const size_t waiting = size_t(page.rows()) - GroupRequests::Most;
    const auto sent = [&page] { return page.platform.received("PUUpgrade").size(); };
    page.platform.reply("PUUpgrade", {.delay = 2s, .code = 1});
    page.press(595);
    QTRY_COMPARE(sent(), GroupRequests::Most);
    page.tellProgress(page.rows() - 1); // of a colleague's upgrade
    {
        // Unticked too late, one is waited for.
        bool isQuiet = false;
        QObject context;
        page.upgrades().remove({page.upgrades().at(0).device.PUID});
        page.app.deliveries.afterAll(&context, [&isQuiet] { isQuiet = true; });
        QVERIFY(!isQuiet);
    }
    auto other = page.app.deliveries.begin();
    QSignalSpy signedOut(&page.app, &CDunmarrowApp::signedOut);
    page.app.SignOut();
    QVERIFY(!QTest::qWaitFor([&sent] { return sent() > GroupRequests::Most; }, 2500));
    other.reset();
    QTRY_COMPARE(signedOut.size(), 1);
    QCOMPARE(page.countTold(2576), waiting);
}

void FirmwarePageTest::tellsWhatFailsUnseen()
{
    Page page(4, false);
    page.platform.reply("PUUpgrade", {.code = 1});
    page.press(595);
    QTRY_COMPARE(page.count(2101), page.rows());
    page.page.hide();
    const std::vector<Failure>& failures = page.app.failures.unread();
    QVERIFY(failures.empty());
    page.press(595);
    const size_t devices = size_t(page.rows());
    QTRY_COMPARE(failures.size(), devices);
    QCOMPARE(failures[0].text(), LoadText(2101));

    // Some were still to tell whether the firmware is for them, and never do.
    page.tickAll(false);
    page.platform.reply("GetPuUpgradeInfo", {.code = 1}, int(devices));
    page.tickAll(true);
    page.upgrades().choose({.folder = u"VR4"_s, .file = {}});
    page.press(595);
    QCOMPARE(page.app.deliveries.names(Deliveries::End::Session).size(), page.rows());
    QTRY_COMPARE(failures.size(), 2 * devices);
    page.upgrades().choose({});

    // The operator logs out: that ends the wait for an answer.
    page.platform.reply("PUUpgrade", {.silent = true});
    const size_t before = page.platform.received("PUUpgrade").size();
    page.press(595);
    QTRY_COMPARE(page.platform.received("PUUpgrade").size(), before + devices);
    CancelWaitting(page.app.library);
    QTRY_COMPARE(page.count(2100), page.rows());
    page.page.ResetContent();
    QCOMPARE(failures.size(), 3 * devices);
}

/// Devices are asked once more, after an order that was taken back, before they have told their type.
void FirmwarePageTest::earlierAnswersEndNoWait()
{
    Page page(4, false);
    page.tickAll(false);
    for (const QByteArray request : {"GetPuUpgradeInfo", "GetPURegCMUInfo"})
        page.platform.reply(request, {.delay = 500ms});
    page.tickAll(true);
    UpgradeList& upgrades = page.upgrades();
    upgrades.upgrade(0);
    upgrades.cancel(0);
    upgrades.refresh();
    upgrades.choose({.folder = page.platform.firmwareType(page.deviceOf(0)), .file = {}});
    page.platform.reply("PUUpgrade", {.code = 1});
    page.press(595);
    QTRY_COMPARE(page.text(0, 3), LoadText(2101));
}

void FirmwarePageTest::restartsMayNeverEnd()
{
    constexpr int offLine = 1, restarting = 5;
    Page page(12, false);
    const int device = page.deviceOf(0);
    page.platform.pushUpgrade(device, restarting, 0);
    QTRY_COMPARE(page.text(0, 3), LoadText(601));
    page.platform.raiseAlarm(device, offLine);
    QTRY_VERIFY(!page.upgrades().at(0).device.State);
    QCOMPARE(page.text(0, 3), LoadText(601));
    Clock::advance(6min);
    QCOMPARE(page.text(0, 3), LoadText(606));
}

void FirmwarePageTest::onlyThoseWhoMayUpgrade()
{
    Client client({.vehicles = 4}, u"operator"_s); // sees settings, but changes none
    UpgradeList upgrades(client.app);
    QVERIFY(upgrades.mayUpgradeAny()); // nobody is refused yet
    upgrades.add({client.cameras.front().PUID});
    QVERIFY(!upgrades.mayUpgradeAny());
    QCOMPARE(upgrades.statusText(0), LoadText(2617));
    upgrades.upgradeAll();
    QTRY_VERIFY(!upgrades.at(0).SoftVer.startsWith(u'-'));
    QVERIFY(client.platform.received("PUUpgrade").empty());

    // Nor does one wait for the version of a device whose settings are hidden.
    DEVICE_NODE hidden;
    hidden.kind = DeviceNodeKind::Device;
    hidden.device.PUID = DeviceId(u"4499000101000000000000009999"_s);
    hidden.device.GUID = hidden.device.PUID.channel(DeviceId::Node);
    hidden.device.UserRight = int(DeviceRight::ChangeSetUp);
    hidden.device.State = true;
    client.app.devices.AddNode(hidden);
    upgrades.add({hidden.device.PUID});
    QCOMPARE(upgrades.statusText(1), LoadText(2617));
}

void FirmwarePageTest::keepsThePasswordSecret()
{
    const Home home;
    ReadSysConfig(); // makes the settings
    enterPassword();
    QCOMPARE(ReadFirmwareAccount().password, u"demo"_s);
    ReadSysConfig(); // the next start
    QVERIFY(!readFile(Folders::settings() + "/SysConfig.xml"_L1)->contains(">demo<"));
    QCOMPARE(ReadFirmwareAccount().password, u"demo"_s);
    QCOMPARE(ReadFirmwareAccount().user, u"puUpdate"_s);
}

QTEST_MAIN(FirmwarePageTest)
#include "tst_firmware_page.moc"

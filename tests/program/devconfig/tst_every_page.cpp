#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QTimeEdit>

#include "demo/settings/families.h"
#include "program/controls/texts.h"
#include "program/devconfig/check_group_ctrl.h"
#include "program/devconfig/display_live.h"
#include "program/devconfig/item_page.h"
#include "program/devconfig/marked_picture.h"
#include "program/devconfig/page_remote_param.h"
#include "program/pages.h"
#include "support/base/seam.h"
#include "support/base/xml.h"
#include "tests/demo/plain_client.h"
#include "tests/program/live/client.h"

using namespace Qt::StringLiterals;

namespace {
/// What changes when the operator changes every control of a page; of several cameras, inputs or events only
/// the one that is shown.
const std::map<quint32, QString> expectations = {
    {737, u"OsdSet: ChnName Position Preview PreviewTimeSet RecordTimeSet"_s},
    {738, u"VideoCoverSet: VideoCoverArea VideoCoverSwitch"_s},
    {740, u"RecordSet: ChnCloseOrOpen PreRecordTime"_s},
    {741, u"ScheduleSet: AlarmHour MotionHour NormalHour"_s},
    {742, u"MainStreamSet: MainAudio MainBitrate MainFps MainResolution"_s},
    // It becomes a wireless connection, which has no address of its own.
    {744, u"NetworkSet: APN DialCode Dns1 Dns2 NetworkMode UseUPNP WirelessPwd WirelessUser"_s},
    {745, u"SubStreamSet: SubAudio SubBitrate SubFps SubVideo"_s},
    {746, u"EmailSet: EmailSwitch Port RecvEmail SMTP SSLSwitch SendEmail SendEmailPW intervaltime"_s},
    {747, u"MobileSet: MobilePort MobileUserName MobileUserPwd"_s},
    {749, u"PlatformSet: CompressFlag MediaConType PlatformAddr PlatformEnable PlatformPort PuID"_s},
    {751, u"MotionSet: AlarmOut AlarmOutTime ChnSwitch FullScreen Record RecordChannel RecordDelayTime "
          "RegionSetting SendEmail Sensitivity ShowMessage"_s},
    {752, u"IOAlarmSet: AlarmOut AlarmOutManager AlarmOutTime FullScreen IoAlarmSet Record RecordChannel "
          "RecordDelayTime SendEmail ShowMessage"_s},
    {754, u"HddSet: OverWrite"_s},
    {755, u"PTZSet: Baudrate Check DataBit EnablePtzCruise Number Protocol StopBit"_s},
    {763, u"AbnormalSet: AlarmOut AlarmOutManager AlarmOutTime Enable SendEmail ShowMessage"_s},
    {764, u"MaintainSet: automaintain maintainperiod1 maintainperiod2 time"_s},
    {1349, u"DDNSSet: HostName ServerAddr UseDDNS UserName UserPW"_s},
};

/// Where a device holds a value: family, element, and the number of the camera or whatever has it.
using Place = std::tuple<QString, QString, QString>;
using Held = std::map<Place, QString>;

/// Of a list, or a list of rectangles, too.
QString valueOf(const XmlElement& element)
{
    QString value = element.text;
    for (const XmlElement& part : element.children)
        value += valueOf(part) + u' ';
    return value;
}

void collect(const XmlElement& element, const QString& family, const QString& item, Held& held)
{
    const bool isValue = element.children.empty() || element.children.front().name == "ARRAY"_L1;
    if (isValue) {
        held[{family, element.name, item}] = valueOf(element);
        return;
    }
    for (const XmlElement& child : element.children)
        collect(child, family, element.attribute(u"Id"), held);
}

Held heldBy(const DemoPlatform& platform, const DeviceId& device)
{
    Held held;
    PlainClient session(platform); // vehicle terminals are asked through it
    session.login();
    for (const demo::Family& family : demo::Family::all()) {
        const QByteArray request = "Get" + family.name +
                                   "?CUID=operator&CSGIP=NULL&CSGPORT=0&PUID=" + device.text().toLatin1() +
                                   "&ChannelMask=2147483647&DomainID=1";
        const QByteArray answer =
            family.name == "CarFunSet" ? session.ask(request) : PlainClient(platform, 1).ask(request);
        if (const auto document = parseXml(answer.mid(answer.indexOf("\r\n\r\n") + 4)))
            collect(*document, QString::fromLatin1(family.name), {}, held);
    }
    return held;
}

/// As the table above has it. Changes of a second camera would tell an element twice.
QString changes(const Held& before, const Held& after)
{
    QString text;
    for (const auto& [place, value] : before) {
        const auto now = after.find(place);
        if (now != after.end() && now->second == value)
            continue;
        const auto& [family, element, item] = place;
        if (!text.startsWith(family))
            text += family + u':';
        text += u' ' + element;
    }
    return text;
}

struct Window : Client
{
    Window() : Client({.vehicles = 8}, u"admin"_s)
    {
        app.login.user = u"admin"_s;
        addDevicePages(*window, app);
        window->resize(1200, 900);
    }
    /// One that has smaller streams, too.
    VideoRequest vehicleWithAll() const
    {
        for (const VideoRequest& vehicle : app.devices.GetVideoRequests(true)) {
            if (vehicle.isVehicle() && !camerasOf(app, vehicle.PUID, {ChannelType::SubStream}).empty())
                return vehicle;
        }
        qWarning("no vehicle has smaller streams");
        return {};
    }
    std::vector<DevicePage*> pages() const
    {
        std::vector<DevicePage*> all;
        for (DevicePage* page : window->findChildren<DevicePage*>())
            all.push_back(page);
        return all;
    }
    std::unique_ptr<CPageRemoteParam> window = std::make_unique<CPageRemoteParam>(nullptr);
};

/// Every control that the operator can use, one after the other; those that can be used only after others
/// were ticked, too.
void changeEverything(const QWidget& page)
{
    const auto isUsable = [&page](const QWidget* control) {
        return control->isEnabled() && control->isVisibleTo(&page);
    };
    const auto change = [](QComboBox* box) {
        const int last = box->count() - 1;
        box->setCurrentIndex(box->currentIndex() == last ? 0 : last);
        emit box->activated(box->currentIndex());
    };
    // First the camera or input whose settings are shown.
    QList<QComboBox*> lists = page.findChildren<QComboBox*>();
    for (qsizetype i = page.findChildren<ItemChoice*>().size(); i > 0; --i)
        change(lists.takeFirst());

    const QList<QCheckBox*> boxes = page.findChildren<QCheckBox*>();
    QList<QCheckBox*> ticked;
    for (QCheckBox* box : boxes) {
        const bool isForAll = box->text() == LoadText(1006) || box->text() == LoadText(1171);
        if (!isUsable(box) || isForAll)
            continue;
        if (box->isChecked())
            ticked.prepend(box);
        else
            box->click();
    }
    for (QComboBox* box : lists) {
        if (isUsable(box) && box->count() > 1)
            change(box);
    }
    for (QLineEdit* edit : page.findChildren<QLineEdit*>()) {
        if (!isUsable(edit))
            continue;
        for (const QString& text : {u"10.9.8.7"_s, u"77"_s}) {
            const QString before = edit->text();
            edit->setText(text);
            if (edit->hasAcceptableInput() && text != before)
                break;
            edit->setText(before);
        }
    }
    for (CCheckGroupCtrl* hours : page.findChildren<CCheckGroupCtrl*>())
        QTest::mouseClick(hours, Qt::LeftButton, {}, hours->rect().center());
    for (MarkedPicture* picture : page.findChildren<MarkedPicture*>()) {
        const QPoint middle = picture->rect().center();
        QTest::mousePress(picture, Qt::LeftButton, {}, middle);
        QTest::mouseMove(picture, middle + QPoint(60, 60));
        QTest::mouseRelease(picture, Qt::LeftButton, {}, middle + QPoint(60, 60));
    }
    for (QTimeEdit* edit : page.findChildren<QTimeEdit*>()) {
        if (isUsable(edit))
            edit->setTime(edit->time().addSecs(3660));
    }
    for (QCheckBox* box : ticked) {
        if (isUsable(box))
            box->click();
    }
}
} // namespace

class EveryPageTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        Theme::apply();
        showMessage.provide([](const QString& text, const QString&, MessageKind) {
            qWarning() << text;
            return false;
        });
    }
    void setChangesWhatTheOperatorChanged();
    void setKeepsWhatOthersChanged();
    void silentDevicesHoldUpNobody();
};

void EveryPageTest::setChangesWhatTheOperatorChanged()
{
    Window client;
    const VideoRequest device = client.vehicleWithAll();
    const DeviceId other =
        (device.PUID == client.cameras.front().PUID ? client.cameras.back() : client.cameras.front()).PUID;
    QVERIFY(device.PUID != other);
    const Held othersBefore = heldBy(client.platform, other);
    client.window->OpenDevice(device);

    for (DevicePage* page : client.pages()) {
        const QByteArray name = LoadText(page->title()).toUtf8();
        constexpr quint32 defaults = 762; // it holds nothing that could stay
        if (!page->isForSetting() || page->title() == defaults)
            continue;
        client.window->SelectPage(page);
        QTRY_VERIFY2(page->canSet(), name);
        const Held before = heldBy(client.platform, device.PUID);

        const auto set = [page] {
            return page->save() && QTest::qWaitFor([page] { return page->canSet(); }) && !page->hasFailed();
        };
        QVERIFY2(set(), name);
        QCOMPARE(changes(before, heldBy(client.platform, device.PUID)), QString());

        changeEverything(*page);
        QVERIFY2(set(), name);
        QVERIFY2(expectations.contains(page->title()), name);
        QCOMPARE(changes(before, heldBy(client.platform, device.PUID)), expectations.at(page->title()));
    }
    QCOMPARE(changes(othersBefore, heldBy(client.platform, other)), QString());
}

/// A page is shown twice. One changes everything, and never gets an answer; then the other one is set as it
/// was shown.
void EveryPageTest::setKeepsWhatOthersChanged()
{
    Window client;
    CPageRemoteParam second(nullptr);
    addDevicePages(second, client.app);
    const VideoRequest device = client.vehicleWithAll();
    client.window->OpenDevice(device);

    for (DevicePage* page : client.pages()) {
        const auto expected = expectations.find(page->title());
        if (expected == expectations.end())
            continue;
        const QByteArray name = LoadText(page->title()).toUtf8();
        const QList<DevicePage*> others = second.findChildren<DevicePage*>();
        const std::unique_ptr<DevicePage> other(
            *std::ranges::find(others, page->title(), &DevicePage::title));
        other->setParent(nullptr);
        other->resize(1000, 800);
        other->setDevice(device);
        other->show();
        client.window->SelectPage(page);
        QTRY_VERIFY2(page->canSet() && other->canSet(), name);
        const Held before = heldBy(client.platform, device.PUID);

        const auto set = [](DevicePage& shown) {
            return shown.save() && QTest::qWaitFor([&shown] { return shown.canSet(); }) && !shown.hasFailed();
        };
        changeEverything(*other);
        const QByteArray family = expected->second.section(u':', 0, 0).toLatin1();
        client.platform.reply("Set" + family, {.cutAfter = 0}, 1);
        QVERIFY2(set(*other), name);
        const Held changed = heldBy(client.platform, device.PUID);
        QCOMPARE(changes(before, changed), expected->second);
        QVERIFY2(set(*page), name);
        QCOMPARE(changes(changed, heldBy(client.platform, device.PUID)), QString());
        QVERIFY2(page->status().endsWith(LoadText(2763)), name);
    }
}

void EveryPageTest::silentDevicesHoldUpNobody()
{
    Window client;
    const std::vector<DevicePage*> pages = client.pages();
    const VideoRequest silent = client.cameras.front(), next = client.cameras.back();
    client.window->OpenDevice(silent);
    client.window->SelectPage(pages.front());
    QTRY_VERIFY(pages.front()->canSet());
    const std::vector<Failure>& failures = client.app.failures.unread();

    // Its platform waits with the client for a device that went off line.
    client.subscribe();
    const auto& fleet = client.platform.devices();
    const auto index = std::ranges::find(fleet, silent.PUID.text(), &demo::Device::PUID) - fleet.begin();
    client.platform.raiseAlarm(int(index), 1);
    QTRY_VERIFY(!client.app.devices.GetDeviceNode(silent.PUID)->device.State);
    QVERIFY(pages.front()->save());
    for (size_t click = 1; click <= 50; ++click) {
        client.window->SelectPage(pages[click % pages.size()]);
        QTest::qWait(1);
    }

    // All threads would wait ten seconds for it; the next device's page is there long before.
    client.window->OpenDevice(next);
    auto* names = client.window->findChild<CDisplayLive*>();
    client.window->SelectPage(names);
    QTRY_VERIFY_WITH_TIMEOUT(names->canSet(), 9'000);
    QCOMPARE(names->findChild<QLineEdit*>()->text(), camerasOf(client.app, next.PUID).front().GUName);
    QVERIFY(failures.empty());
    // What was sent is not forgotten.
    QTRY_COMPARE_WITH_TIMEOUT(failures.size(), 1, 30'000);
    QCOMPARE(failures.front().subject(), silent.PUName);
}

QTEST_MAIN(EveryPageTest)
#include "tst_every_page.moc"

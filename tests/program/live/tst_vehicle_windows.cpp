#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSignalSpy>
#include <QTabBar>

#include "program/controls/texts.h"
#include "program/state/message_presets.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "tests/program/live/live_page.h"
#include "tests/testing/visible.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
const DemoOptions tankers{.vehicles = 12, .tankers = true};

struct Page : LivePage
{
    explicit Page(const DemoOptions& options = {.vehicles = 12}) : LivePage(options)
    {
        SetCmdTimeOut(app.library, 1s);
        before = showMessage.provide([this](const QString& text, const QString&, MessageKind) {
            messages.append(text);
            return agrees;
        });
    }
    ~Page() { showMessage.provide(before); }

    CDeviceTreeCtrl& tree() { return page->left().tree(); }
    std::vector<VideoRequest> vehicles(bool onLineOnly = true) const
    {
        std::vector<VideoRequest> all = app.devices.GetVideoRequests();
        std::erase_if(all, [onLineOnly](const VideoRequest& device) {
            return !device.isVehicle() || (onLineOnly && !device.State);
        });
        return all;
    }
    static void press(QWidget* window, quint32 text)
    {
        for (auto button : window->findChildren<QPushButton*>()) {
            if (button->isVisible() && button->text() == LoadText(text))
                return button->click();
        }
        QFAIL("no such button");
    }
    /// Whether a text or label of a window holds these words.
    static bool shows(const QWidget* window, const QString& words)
    {
        for (const auto* label : window->findChildren<QLabel*>()) {
            if (label->isVisible() && label->text().contains(words))
                return true;
        }
        for (const auto* text : window->findChildren<QPlainTextEdit*>()) {
            if (text->isVisible() && text->toPlainText().contains(words))
                return true;
        }
        return false;
    }
    void tick(const VideoRequest& vehicle, bool on)
    {
        DeviceModel& model = tree().devices();
        model.setData(model.find(vehicle.GUID), on ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
    }

    QStringList messages;
    bool agrees = true; ///< to what is asked
    decltype(showMessage)::Function before;
};

QPlainTextEdit* messageText(const QWidget* window)
{
    for (auto text : window->findChildren<QPlainTextEdit*>()) {
        if (!text->isReadOnly())
            return text;
    }
    return nullptr;
}
} // namespace

class VehicleWindowsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        Theme::apply();
        const CDunmarrowApp language;
    }

    void keepsPresets();
    void losesNoPresets();
    void limitsMessages();
    void writesToAGroup();
    void guestsWriteToNobody();
    void endsAMessage();
    void keepsWhatDidNotReachEveryone();
    void goesOnAtTheEndOfAMessage();
    void ticksJoinTheGroup();
    void findsVehiclesInAnArea();
    void sealsAllTankers();
    void sealsNothingWithoutLocks();
    void tellsWhatFailedBehindTheOperatorsBack();
    void keepsFailuresBesideMessages();
    void unsealsOnlyTickedLocks();
    void refusesEachVehicleByItsRight();
    void showsWhatIsNotedAboutVehicles();
};

void VehicleWindowsTest::keepsPresets()
{
    const Home home;
    const QString file = Folders::settings() + "/SMS.dat"_L1;
    QString error;
    QCOMPARE(readMessagePresets(), QStringList());
    const QStringList three{u"回场"_s, u"first\nsecond"_s, QString(LongestMessage, u'x')};
    QVERIFY(writeMessagePresets(three, &error));
    QCOMPARE(QFileInfo(file).size(), 3 * 1024);
    QCOMPARE(readMessagePresets(), three);
    const QByteArray content = *readFile(file);
    QCOMPARE(content.sliced(1024, 14), QByteArray("first\r\nsecond\0", 14));

    // The last record may be short, and a record may have no end.
    QVERIFY(writeFile(file, QByteArray(1024, 'a') + QByteArray(476, 'b')));
    QCOMPARE(readMessagePresets(), (QStringList{QString(1023, u'a'), QString(476, u'b')}));

    // What cannot be written leaves those that are there.
    const QString folder = Folders::settings();
    QFile::setPermissions(folder, QFile::ReadOwner | QFile::ExeOwner);
    if (!QFile(folder + "/probe"_L1).open(QFile::WriteOnly)) { // else this user may write everywhere
        QVERIFY(!writeMessagePresets({}, &error));
        QVERIFY(!error.isEmpty());
    }
    QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    QCOMPARE(readMessagePresets().size(), 2);
}

void VehicleWindowsTest::losesNoPresets()
{
    Page live;
    emit live.tree().writeToVehicle(live.vehicle(0));
    auto window = visible<CDlgSMSAndRegionalSearchVehicles>();
    QCOMPARE(window->focusWidget(), messageText(window)); // one can write at once
    for (const QString& text : {u"回场"_s, u"加油😀é😀"_s}) {
        messageText(window)->setPlainText(text);
        Page::press(window, 1048);
    }
    QVERIFY(Page::shows(window, fillText(LoadText(2672), {u"😀"_s})));
    QCOMPARE(readMessagePresets(), QStringList(u"回场"_s));

    live.agrees = false;
    Page::press(window, 1047);
    QCOMPARE(live.messages, QStringList(fillText(LoadText(2671), {1})));
    QCOMPARE(readMessagePresets().size(), 1);
    live.agrees = true;
    Page::press(window, 1047);
    QVERIFY(readMessagePresets().isEmpty());
}

void VehicleWindowsTest::limitsMessages()
{
    const Client client;
    CDlgSMS page(const_cast<CDunmarrowApp&>(client.app));
    page.show();
    QPlainTextEdit* text = messageText(&page);
    text->setPlainText(QString(1020, u'a'));
    QVERIFY(Page::shows(&page, LoadText(1053) + u'3' + LoadText(1054)));
    text->insertPlainText(u"车"_s); // at the start; two bytes
    text->insertPlainText(u"辆辆辆"_s);
    QCOMPARE(text->toPlainText(), u'车' + QString(1020, u'a'));
    text->insertPlainText(u"\n"_s); // two bytes as well
    text->insertPlainText(u"b"_s);
    QCOMPARE(text->toPlainText(), u"车b"_s + QString(1020, u'a'));
    text->setPlainText(QString(600, u'车'));
    QCOMPARE(text->toPlainText(), QString(511, u'车'));

    // Megabytes are cut before they are laid out.
    text->clear();
    QApplication::clipboard()->setText(QString(5'000'000, u'x'));
    text->paste();
    QCOMPARE(text->toPlainText().size(), LongestMessage);
    page.SetTargetVehicles(std::vector<VideoRequest>(5000));
    QCOMPARE(page.targets().size(), 5000);
    QVERIFY(Page::shows(&page, fillText(LoadText(1951), {4800})));
}

void VehicleWindowsTest::writesToAGroup()
{
    Page live;
    const std::vector<VideoRequest> group = live.vehicles();
    QVERIFY(group.size() > 4);
    emit live.tree().writeToVehicles(group);
    auto window = visible<CDlgSMSAndRegionalSearchVehicles>();
    QVERIFY(window);
    QCOMPARE(window->windowTitle(), LoadText(252));

    Page::press(window, 1052);
    QCOMPARE(live.messages.takeFirst(), LoadText(1058));
    messageText(window)->setPlainText(u"回场\n加油 & <检查>"_s);
    messageText(window)->setFocus();
    QTest::keyClick(messageText(window), Qt::Key_Tab);
    QVERIFY(qobject_cast<QCheckBox*>(window->focusWidget())); // not what empties the text
    Page::press(window, 1052);
    QTRY_VERIFY(Page::shows(window, LoadText(1057)));
    const auto sent = live.platform.received("PUMessage");
    QCOMPARE(sent.size(), group.size());
    QVERIFY(sent.front().bytes.contains("<Message>回场 加油 &amp; &lt;检查&gt;</Message>"));
    QVERIFY(sent.front().bytes.contains("<Purpose>1</Purpose>"));

    // One refuses and one never answers: both are named, the others have it.
    live.platform.reply("PUMessage", {.code = 1}, 1);
    Page::press(window, 1052);
    QTRY_VERIFY(Page::shows(window, LoadText(1056)));
    live.platform.reply("PUMessage", {.silent = true}, 1);
    Page::press(window, 1052);
    QTRY_VERIFY(!Page::shows(window, LoadText(1056)));
    QTRY_VERIFY(Page::shows(window, LoadText(2760)));
    QVERIFY(live.messages.isEmpty()); // no box over what the operator does meanwhile
}

void VehicleWindowsTest::guestsWriteToNobody()
{
    Page live;
    live.app.login.userRight = 3;
    emit live.tree().writeToVehicle(live.vehicles().front());
    auto window = visible<CDlgSMSAndRegionalSearchVehicles>();
    QVERIFY(Page::shows(window, LoadText(2618)));
    messageText(window)->setPlainText(u"text"_s);
    Page::press(window, 1052);
    QVERIFY(live.platform.received("PUMessage").empty());
}

void VehicleWindowsTest::endsAMessage()
{
    Page live;
    live.platform.reply("PUMessage", {.silent = true}, 1);
    emit live.tree().writeToVehicle(live.vehicle(0));
    auto window = visible<CDlgSMSAndRegionalSearchVehicles>();
    messageText(window)->setPlainText(u"x"_s);
    Page::press(window, 1052);
    QTRY_COMPARE(live.platform.received("PUMessage").size(), 1);
    Page::press(window, 38);
    QVERIFY(Page::shows(window, live.vehicle(0).PUName + u"; "_s + LoadText(2760))); // it was sent
    QVERIFY(waitForBackground(2s)); // no thread waits for the silent vehicle
    // As when the page covers the screen.
    window->hide();
    window->show();
    QVERIFY(Page::shows(window, LoadText(2760)));
    // Seen once, it does not stand beside the next recipients.
    window->close();
    emit live.tree().writeToVehicle(live.vehicle(1));
    QVERIFY(!Page::shows(window, LoadText(2760)));
    // Nor when the window stays open for them.
    messageText(window)->setPlainText(u"y"_s);
    Page::press(window, 1052);
    QTRY_VERIFY(Page::shows(window, LoadText(1057)));
    emit live.tree().writeToVehicle(live.vehicle(2));
    QVERIFY(!Page::shows(window, LoadText(1057)));
}

void VehicleWindowsTest::keepsWhatDidNotReachEveryone()
{
    Page live;
    const VideoRequest one = live.vehicle(0), two = live.vehicle(1);
    const auto write = [&live](const std::vector<VideoRequest>& vehicles) {
        emit live.tree().writeToVehicles(vehicles);
        return visible<CDlgSMSAndRegionalSearchVehicles>();
    };
    const auto textFor = [&write](const std::vector<VideoRequest>& vehicles) {
        return messageText(write(vehicles))->toPlainText();
    };
    auto window = write({one, two});
    messageText(window)->setPlainText(u"first"_s);
    live.platform.reply("PUMessage", {.code = 1}, 1);
    Page::press(window, 1052);
    QTRY_VERIFY(Page::shows(window, LoadText(1056)));
    QCOMPARE(textFor({one}), QString());
    window->close();
    QCOMPARE(textFor({two, one}), u"first"_s);

    // It arrives when the window is closed, or open for another.
    live.platform.reply("PUMessage", {.delay = 300ms});
    QSignalSpy notes(&live.app, &CDunmarrowApp::note);
    Page::press(window, 1052);
    live.tick(live.vehicle(2), true); // joins too late
    live.tick(live.vehicle(2), false);
    QCOMPARE(messageText(window)->toPlainText(), u"first"_s);
    window->close();
    QTRY_COMPARE(notes.size(), 1);
    QCOMPARE(textFor({one, two}), QString());

    // Who joins after it was sent has not got it.
    messageText(window)->setPlainText(u"second"_s);
    Page::press(window, 1052);
    QTRY_VERIFY(Page::shows(window, LoadText(1057)));
    live.tick(live.vehicle(2), true);
    window->close();
    QCOMPARE(textFor({one, two}), QString());
    QCOMPARE(textFor({one, two, live.vehicle(2)}), u"second"_s);
}

void VehicleWindowsTest::goesOnAtTheEndOfAMessage()
{
    Page live;
    QString error;
    QVERIFY(writeMessagePresets({u"Come "_s}, &error));
    emit live.tree().writeToVehicle(live.vehicle(0));
    auto window = visible<CDlgSMSAndRegionalSearchVehicles>();
    QPlainTextEdit* text = messageText(window);
    auto* presets = window->findChild<QComboBox*>();
    presets->setCurrentIndex(0);
    emit presets->activated(0);
    QTest::keyClicks(text, u"back "_s);
    emit live.tree().writeToVehicle(live.vehicle(1));
    emit live.tree().writeToVehicle(live.vehicle(0));
    QTest::keyClicks(text, u"now"_s);
    QCOMPARE(text->toPlainText(), u"Come back now"_s);
}

void VehicleWindowsTest::ticksJoinTheGroup()
{
    Page live;
    const std::vector<VideoRequest> all = live.vehicles();
    emit live.tree().writeToVehicles({all[0], all[1]});
    auto message = visible<CDlgSMSAndRegionalSearchVehicles>()->findChild<CDlgSMS*>();
    live.tick(all[2], true);
    QCOMPARE(message->targets().size(), 3);
    live.tick(all[2], false);
    QCOMPARE(message->targets().size(), 2);
    // Loading the tree anew ticks them once more: that is nobody's wish.
    live.tick(all[3], true);
    emit live.tree().writeToVehicles({all[0]});
    live.app.deviceTree.load();
    QSignalSpy loaded(&live.app.deviceTree, &DeviceTree::loaded);
    QVERIFY(loaded.wait(20'000));
    QCOMPARE(message->targets().size(), 1);
    // A message to one vehicle stays with it.
    emit live.tree().writeToVehicle(all[0]);
    live.tick(all[2], true);
    QCOMPARE(message->targets().size(), 1);
}

void VehicleWindowsTest::findsVehiclesInAnArea()
{
    Page live;
    for (int i = 0; i < 4; ++i)
        live.platform.moveVehicle(i, 113.9 + i * 0.01, 22.5);
    const auto isAt = [&live](int vehicle, double lng) {
        const auto pin = live.app.fleet.GetCachedAddress(live.vehicle(vehicle).PUID);
        return pin && qFuzzyCompare(pin->gps.lng, lng);
    };
    QTRY_VERIFY(isAt(3, 113.93) && isAt(0, 113.9) && isAt(1, 113.91) && isAt(2, 113.92));
    emit live.page->middle().map().areaSearched(RectB(113.9, 22.4, 113.92, 22.5)); // borders count
    auto window = visible<CDlgSMSAndRegionalSearchVehicles>();
    QVERIFY(window);
    QCOMPARE(window->windowTitle(), LoadText(1069));
    QCOMPARE(window->focusWidget(), messageText(window));
    auto list = window->findChild<CDlgRegionalSearchVehicles*>();
    auto message = window->findChild<CDlgSMS*>();
    QCOMPARE(list->GetRowCount(), 3);
    QCOMPARE(message->targets().size(), 3);
    list->topLevelItem(1)->setCheckState(0, Qt::Unchecked);
    QCOMPARE(message->targets().size(), 2);
    list->setAllChecked(false);
    QCOMPARE(message->targets().size(), 0);

    // Who is off line can't be ticked.
    list->setAllChecked(true);
    live.platform.raiseAlarm(1, AlarmKind::DeviceOffLine);
    QTRY_COMPARE(message->targets().size(), 2);
    list->setAllChecked(true);
    QCOMPARE(list->checkedRows().size(), size_t(2));
    const auto offLine = list->findItems(live.vehicle(1).PUName, Qt::MatchExactly, 1);
    QCOMPARE(offLine.size(), 1);
    QCOMPARE(offLine[0]->checkState(0), Qt::Unchecked);
    QVERIFY(list->areAllChecked());

    // Nothing moves while a message is sent, or after.
    auto text = messageText(window);
    const auto places = [&] {
        QTest::qWait(50);
        return std::array{list->geometry(), text->geometry()};
    };
    const auto before = places();
    text->setPlainText(u"x"_s);
    live.platform.reply("PUMessage", {.delay = 500ms, .code = 1}, 2);
    Page::press(window, 1052);
    QCOMPARE(places(), before);
    QTRY_VERIFY(Page::shows(window, LoadText(1056)));
    QCOMPARE(places(), before);

    live.platform.raiseAlarm(1, AlarmKind::DeviceOnLine);
    QTRY_COMPARE(message->targets().size(), 3);
    emit live.page->middle().map().areaSearched(RectB(1, 1, 2, 2));
    QCOMPARE(list->GetRowCount(), 0);
    QCOMPARE(message->targets().size(), 0);
}

// --- Locks ---

void VehicleWindowsTest::sealsAllTankers()
{
    Page live(tankers);
    emit live.tree().sealVehicles(live.vehicles(false));
    auto window = visible<CCarControl>();
    QCOMPARE(window->vehicles().GetRowCount(), 12);
    Page::press(window, 115);
    const QString end = fillText(LoadText(2570), {LoadText(104), 10, 12});
    QTRY_VERIFY(Page::shows(window, end)); // the tenth is waited for

    // The eighth is off line, the ninth refuses, being sealed, and the tenth never answers.
    for (int i = 0; i < 12; ++i)
        QCOMPARE(Page::shows(window, live.vehicle(i).PUName + u": "_s), i == 7 || i == 9);
    for (int i = 0; i < 12; ++i) {
        const VideoRequest vehicle = live.vehicle(i);
        if (!vehicle.State || i == 8 || i == 9)
            continue;
        const auto state = QueryRealTimeLockState(live.app.library, vehicle);
        QCOMPARE(state->state.state, 1);
    }
    // Loading them again lists nobody twice.
    emit live.tree().sealVehicles(live.vehicles(false));
    QCOMPARE(window->vehicles().GetRowCount(), 12);
}

void VehicleWindowsTest::sealsNothingWithoutLocks()
{
    Page live;
    std::vector<VideoRequest> lockless = live.vehicles();
    std::erase_if(lockless, [&live](const VideoRequest& vehicle) {
        return live.app.devices.FindNodeById(vehicle.PUID.channel(DeviceId::Locks)).has_value();
    });
    QVERIFY(!lockless.empty());
    emit live.tree().sealVehicles(lockless);
    QCOMPARE(live.messages, QStringList(LoadText(2720)));
    QVERIFY(!visible<CCarControl>());
}

void VehicleWindowsTest::tellsWhatFailedBehindTheOperatorsBack()
{
    Page live(tankers);
    live.platform.reply("LkCtrlCMDLock", {.code = 1}, 1);
    emit live.tree().sealVehicles({live.vehicle(3), live.vehicle(1)});
    Page::press(visible<CCarControl>(), 115);
    emit live.tree().showVehicleInfo({live.vehicle(0)}); // closes the window
    QTRY_VERIFY(!live.app.lockOrders.isSending());
    QTRY_COMPARE(live.app.failures.unread().size(), 1);
    QCOMPARE(live.app.failures.unread()[0].subject(), live.vehicle(3).PUName);
    // The next opening tells it once more, the one after that no more.
    const QString failure = live.vehicle(3).PUName + u": "_s;
    emit live.tree().sealVehicles({live.vehicle(2)});
    QVERIFY(Page::shows(visible<CCarControl>(), failure));
    visible<CCarControl>()->close();
    emit live.tree().sealVehicles({live.vehicle(2)});
    QVERIFY(!Page::shows(visible<CCarControl>(), failure));
}

/// Whoever writes to the vehicles that were found finds their locks as they were left.
void VehicleWindowsTest::keepsFailuresBesideMessages()
{
    Page live(tankers);
    live.platform.moveVehicle(3, 113.9, 22.5);
    live.platform.reply("LkCtrlCMDLock", {.code = 1}, 1);
    const auto place = [&live] {
        return live.app.fleet.GetCachedAddress(live.vehicle(3).PUID).value_or(GIS_CAR_PIN()).gps;
    };
    QTRY_VERIFY(qFuzzyCompare(place().lng, 113.9));
    const RectB area(113.89, 22.49, 113.91, 22.51);
    emit live.page->middle().map().areaSearched(area);
    auto window = visible<CDlgSMSAndRegionalSearchVehicles>();
    auto tabs = window->findChild<QTabBar*>();
    const QString failure = live.vehicle(3).PUName + u": "_s;
    tabs->setCurrentIndex(1);
    Page::press(window, 115);
    QTRY_VERIFY(Page::shows(window, failure));
    tabs->setCurrentIndex(0);
    tabs->setCurrentIndex(1);
    QVERIFY(Page::shows(window, failure));
    emit live.page->middle().map().areaSearched(area);
    QVERIFY(!Page::shows(window, failure));
}

void VehicleWindowsTest::unsealsOnlyTickedLocks()
{
    Page live(tankers);
    const VideoRequest one = live.vehicle(1), other = live.vehicle(2);
    SetValueLock(live.app.library, one, {true, true, true, true});
    SetValueLock(live.app.library, other, {true, true, true, true});
    emit live.tree().sealVehicles({one, other});
    auto window = visible<CCarControl>();
    CCheckListCtrl* locks = nullptr;
    for (auto list : window->findChildren<CCheckListCtrl*>()) {
        if (list != &window->vehicles())
            locks = list;
    }
    QTRY_COMPARE(locks->topLevelItemCount(), 12);
    QCOMPARE(locks->topLevelItem(5)->text(1), LoadText(97) + u'2');
    QCOMPARE(locks->topLevelItem(3)->text(2), LoadText(104));
    QCOMPARE(locks->topLevelItem(4)->text(2), LoadText(99)); // there is no lock
    Page::press(window, 1378);
    QVERIFY(Page::shows(window, LoadText(1289))); // no lock is ticked

    locks->topLevelItem(1)->setCheckState(0, Qt::Checked);
    locks->topLevelItem(2)->setCheckState(0, Qt::Checked);
    locks->topLevelItem(3)->setCheckState(0, Qt::Checked);
    // A report of the vehicle leaves the ticks, another vehicle has its own.
    live.platform.raiseAlarm(1, AlarmKind::LockState, true, "400");
    QTest::qWait(500);
    QCOMPARE(locks->checkedRows(), (std::vector{1, 2, 3}));
    window->vehicles().setCurrentItem(window->vehicles().topLevelItem(1));
    QTRY_COMPARE(locks->topLevelItemCount(), 12);
    QVERIFY(locks->checkedRows().empty());
    window->vehicles().setCurrentItem(window->vehicles().topLevelItem(0));
    QTRY_COMPARE(locks->checkedRows(), (std::vector{1, 2, 3}));
    locks->topLevelItem(3)->setCheckState(0, Qt::Unchecked);

    Page::press(window, 1378);
    QTRY_COMPARE(live.platform.received("LkCtrlCMDUNLock").size(), 1);
    QVERIFY(live.platform.received("LkCtrlCMDUNLock")
                .front()
                .bytes.contains("<LockValue>011000000000</LockValue>"));
    QTRY_COMPARE(locks->topLevelItemCount() ? locks->topLevelItem(1)->text(2) : QString(), LoadText(105));
    QCOMPARE(locks->topLevelItem(3)->text(2), LoadText(104));
    QTRY_VERIFY(locks->checkedRows().empty());
    // Both vehicles are ticked, but no lock of the other.
    QTRY_VERIFY(Page::shows(window, fillText(LoadText(2570), {LoadText(105), 1, 2}) + u'\n' + one.PUName));

    // Nothing is told of a vehicle off line; afterwards its locks are read anew.
    live.platform.raiseAlarm(1, AlarmKind::DeviceOffLine);
    QTRY_COMPARE(locks->topLevelItemCount(), 0);
    live.platform.raiseAlarm(1, AlarmKind::DeviceOnLine);
    QTRY_COMPARE(locks->topLevelItemCount(), 12);
}

void VehicleWindowsTest::refusesEachVehicleByItsRight()
{
    Page live(tankers);
    const VideoRequest one = live.vehicle(1), staysSealed = live.vehicle(10);
    emit live.tree().sealVehicles({staysSealed, one});
    auto window = visible<CCarControl>();
    const auto tickAndUnseal = [&](int row) {
        window->vehicles().setCurrentItem(window->vehicles().topLevelItem(row));
        CCheckListCtrl* locks = window->findChildren<CCheckListCtrl*>().last();
        QTRY_COMPARE(locks->topLevelItemCount(), 12);
        locks->setAllChecked(true);
    };
    tickAndUnseal(0);
    Page::press(window, 1378);
    QCOMPARE(live.messages, QStringList(LoadText(1285))); // nobody else is ticked
    tickAndUnseal(1);
    Page::press(window, 1378);
    QTRY_COMPARE(live.platform.received("LkCtrlCMDUNLock").size(), 1);
    QVERIFY(Page::shows(window, staysSealed.PUName + u": "_s + LoadText(1285)));
}

void VehicleWindowsTest::showsWhatIsNotedAboutVehicles()
{
    Page live;
    live.platform.moveVehicle(0, 113.94, 22.53);
    QTRY_VERIFY(live.app.fleet.GetCachedAddress(live.vehicle(0).PUID));
    emit live.tree().showVehicleInfo({live.vehicle(0), live.vehicle(1)});
    auto window = visible<CDlgCarInfo>();
    const QString driver = live.platform.devices()[0].driver;
    QTRY_VERIFY(Page::shows(window, driver)); // the remark comes later than the position
    auto list = window->findChild<QTreeWidget*>();
    list->setCurrentItem(list->topLevelItem(0)->child(1));
    QVERIFY(Page::shows(window, live.vehicle(1).PUName));
    QVERIFY(!Page::shows(window, driver)); // nothing of the one before
    emit live.tree().showVehicleInfo({live.vehicle(1)});
    QVERIFY(!list->isVisible());
}

QTEST_MAIN(VehicleWindowsTest)
#include "tst_vehicle_windows.moc"

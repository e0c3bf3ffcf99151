#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTimeEdit>

#include "netclient/devcontrol/locks.h"
#include "program/controls/num_edit.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "program/controls/window_messages.h"
#include "program/devconfig/gps_alarm.h"
#include "program/devconfig/network_ic_card.h"
#include "program/devconfig/network_lock.h"
#include "program/views/device_tree_view.h"
#include "support/base/seam.h"
#include "tests/program/live/client.h"

using namespace Qt::StringLiterals;

namespace {
/// The program of an administrator, in the edition for electronic locks.
struct Office : Client
{
    Office() : Client({.vehicles = 6, .tankers = true}, u"admin"_s)
    {
        app.settings.clientMode = ClientMode::Locks;
        app.login.userRight = 1;
        app.deviceTree.load(); // as that user may see it
    }
    VideoRequest vehicleOnLine(int index) const
    {
        std::vector<VideoRequest> vehicles = app.devices.GetVideoRequests(true);
        std::erase_if(vehicles, [](const VideoRequest& device) { return !device.isVehicle(); });
        return vehicles.at(size_t(index));
    }
};

/// The control beside a label, or the check box or button with that text itself.
template <typename Control>
Control* find(const QWidget& page, const QString& text)
{
    for (const QLabel* label : page.findChildren<QLabel*>()) {
        if (label->text() == text && label->buddy())
            return qobject_cast<Control*>(label->buddy());
    }
    if constexpr (std::is_base_of_v<QAbstractButton, Control>) {
        for (Control* button : page.findChildren<Control*>()) {
            if (button->text() == text)
                return button;
        }
    }
    return nullptr;
}
template <typename Control>
Control* find(const QWidget& page, quint32 text)
{
    return find<Control>(page, LoadText(text));
}
/// Types a text in place of the one that is there, and leaves the field.
void type(const QWidget& page, quint32 label, const QString& text)
{
    auto edit = find<CNumEdit>(page, label);
    edit->selectAll();
    edit->insert(text);
    emit edit->editingFinished();
}
} // namespace

class TerminalPageTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void changesWhatTheOperatorChanges();
    void keepsLimitsWithinReason();
    void othersSwitchAWatchOff();
    void saysWhyNothingWasSaved();
    void exchangesLocks();
    void putsNoLockAtTwoPlaces();
    void keepsLocksApart();
    void changesTheLocksOfACard();

private:
    static void open(CGpsAlarm& page, const VideoRequest& vehicle)
    {
        auto tree = page.findChild<DeviceTreeView*>();
        tree->select(vehicle.GUID);
        emit tree->clicked(tree->currentIndex());
    }
};

void TerminalPageTest::changesWhatTheOperatorChanges()
{
    Office office;
    LibInstance& library = office.app.library;
    const VideoRequest vehicle = office.vehicleOnLine(0), other = office.vehicleOnLine(1);
    QVERIFY(vehicle.PUID != other.PUID);
    const CarFunSet before = *GetCarParam(library, vehicle), ofOther = *GetCarParam(library, other);

    CGpsAlarm page(office.app);
    page.resize(1000, 700);
    page.show();
    auto save = find<QPushButton>(page, 504);
    QVERIFY(!save->isEnabled());
    open(page, vehicle);
    QTRY_VERIFY(save->isEnabled());
    sendToAllWindows(ReloadTextsMessage);
    save->click();
    QTRY_COMPARE(office.platform.received("SetCarFunSet").size(), 1u);
    QTRY_VERIFY(save->isEnabled());
    QVERIFY(*GetCarParam(library, vehicle) == before);

    CarFunSet after = before;
    const auto choose = [&](quint32 label, auto CarFunSet::*field) {
        auto box = find<QComboBox>(page, label);
        box->setCurrentIndex(box->currentIndex() == 1 ? 0 : 1);
        after.*field = box->currentIndex();
    };
    choose(494, &CarFunSet::RecordCarNumber);
    choose(493, &CarFunSet::PreviewCarNumber);
    choose(495, &CarFunSet::RecordGps);
    choose(496, &CarFunSet::DelayTime);
    choose(497, &CarFunSet::SpeedSource);
    choose(523, &CarFunSet::RecordLockState);
    for (const quint32 watch : {499, 502, 510, 514}) {
        if (!find<QCheckBox>(page, watch)->isChecked())
            find<QCheckBox>(page, watch)->click();
    }
    const auto fill = [&](quint32 label, int value, auto CarFunSet::*field) {
        type(page, label, QString::number(value));
        after.*field = value;
    };
    type(page, 498, u"A&B=12"_s);
    after.CarNumber = u"A&B=12"_s;
    fill(512, 12345, &CarFunSet::Pulse);
    fill(516, 77, &CarFunSet::GpsUpdataTime);
    type(page, 500, u"200.99"_s);
    after.MaxSpeed = 200.99;
    fill(501, 12, &CarFunSet::MaxSpeedSecond);
    type(page, 507, u"慢一点 & slower"_s);
    after.MaxSpeedPromptContent = u"慢一点 & slower"_s;
    fill(503, 233, &CarFunSet::TireMinute);
    fill(509, 22, &CarFunSet::TireRestMinute);
    fill(513, 9, &CarFunSet::TireAlarmFrequencyMinute);
    fill(511, 7, &CarFunSet::ScramAcceleration);
    fill(515, 44, &CarFunSet::OverParkTimeMinute);
    fill(521, 66, &CarFunSet::LockStateUpdatetime);
    auto period = find<QCheckBox>(page, LoadText(519) + u'3');
    if (!period->isChecked())
        period->click();
    const QList<QTimeEdit*> times = period->parentWidget()->findChildren<QTimeEdit*>();
    times[0]->setTime({5, 6});
    times[1]->setTime({17, 8});
    after.ParkPeriod_StartHour[2] = 5;
    after.ParkPeriod_StartMin[2] = 6;
    after.ParkPeriod_EndHour[2] = 17;
    after.ParkPeriod_EndMin[2] = 8;
    save->click();
    QTRY_COMPARE(office.platform.received("SetCarFunSet").size(), 2u);
    QTRY_VERIFY(save->isEnabled());
    const CarFunSet told = *GetCarParam(library, vehicle);
    QCOMPARE(told.CarNumber, after.CarNumber);
    QCOMPARE(told.MaxSpeedPromptContent, after.MaxSpeedPromptContent);
    QVERIFY(told == after);
    QVERIFY(*GetCarParam(library, other) == ofOther);

    // Switched off, a watch has no limits.
    find<QCheckBox>(page, 499)->click();
    save->click();
    QTRY_COMPARE(office.platform.received("SetCarFunSet").size(), 3u);
    QTRY_VERIFY(save->isEnabled());
    after.MaxSpeed = after.MaxSpeedSecond = 0;
    after.MaxSpeedPromptContent.clear();
    QVERIFY(*GetCarParam(library, vehicle) == after);
}

void TerminalPageTest::keepsLimitsWithinReason()
{
    Office office;
    CGpsAlarm page(office.app);
    page.show();
    open(page, office.vehicleOnLine(0));
    QTRY_VERIFY(find<QPushButton>(page, 504)->isEnabled());
    for (const quint32 watch : {499, 502}) {
        if (!find<QCheckBox>(page, watch)->isChecked())
            find<QCheckBox>(page, watch)->click();
    }
    const std::tuple<quint32, const char*, const char*> fields[] = {
        {500, "29.99", "30.00"}, {500, "201", "200.00"}, {500, "200.5", "200.5"},  {501, "9999", "3600"},
        {503, "9", "10"},        {513, "999", "240"},    {512, "700000", "600000"}};
    for (const auto& [label, typed, kept] : fields) {
        type(page, label, QString::fromLatin1(typed));
        QCOMPARE(find<CNumEdit>(page, label)->text(), QLatin1String(kept));
    }

    auto plate = find<CNumEdit>(page, 498);
    for (const QString& typed : {u"粤BD12345"_s, u"粤BD123456"_s}) { // the second is too long
        type(page, 498, typed);
        QCOMPARE(plate->text(), u"粤BD12345"_s);
    }

    // No interval at all.
    type(page, 516, u"0"_s);
    for (const quint32 label : {512, 521})
        type(page, label, {});
    find<QPushButton>(page, 504)->click();
    QTRY_COMPARE(office.platform.received("SetCarFunSet").size(), 1u);
    const QByteArray sent = office.platform.received("SetCarFunSet").front().bytes;
    for (const QByteArray name : {"Pulse", "GpsUpdataTime", "LockStateUpdatetime"})
        QVERIFY2(sent.contains('&' + name + "=0&"), sent);
}

void TerminalPageTest::othersSwitchAWatchOff()
{
    Office office;
    const VideoRequest vehicle = office.vehicleOnLine(0);
    CarFunSet theirs = *GetCarParam(office.app.library, vehicle);
    theirs.MaxSpeed = theirs.MaxSpeedSecond = 80;
    theirs.TireMinute = theirs.TireRestMinute = theirs.TireAlarmFrequencyMinute = 80;
    QCOMPARE(SetCarParam(office.app.library, vehicle, theirs), KestriloResult::Ok);
    CGpsAlarm page(office.app);
    page.show();
    open(page, vehicle);
    auto save = find<QPushButton>(page, 504);
    QTRY_VERIFY(save->isEnabled());
    theirs.MaxSpeed = theirs.MaxSpeedSecond = 0;
    theirs.TireMinute = theirs.TireRestMinute = theirs.TireAlarmFrequencyMinute = 0;
    QCOMPARE(SetCarParam(office.app.library, vehicle, theirs), KestriloResult::Ok);

    for (const quint32 limit : {500, 503, 509})
        type(page, limit, u"90"_s);
    auto* terminal = page.findChild<TerminalPage*>();
    for (const bool isRefused : {true, false}) {
        save->click();
        QTRY_VERIFY(save->isEnabled());
        QCOMPARE(terminal->status().endsWith(LoadText(2774)), isRefused);
        QVERIFY(!find<QCheckBox>(page, 499)->isChecked() && !find<QCheckBox>(page, 502)->isChecked());
    }
    QVERIFY(*GetCarParam(office.app.library, vehicle) == theirs);
}

void TerminalPageTest::saysWhyNothingWasSaved()
{
    Office office;
    CGpsAlarm page(office.app);
    page.show();
    const VideoRequest vehicle = office.vehicleOnLine(0);
    auto save = find<QPushButton>(page, 504);
    office.platform.reply("GetCarFunSet", {.code = 1}, 1);
    open(page, vehicle);
    const auto says = [&page](const QString& text) {
        return std::ranges::any_of(page.findChildren<QLabel*>(),
                                   [&text](const QLabel* label) { return label->text().startsWith(text); });
    };
    QTRY_VERIFY(says(vehicle.PUName + LoadText(492)));
    QVERIFY(!save->isEnabled()); // it would get the values of another one
    open(page, vehicle);
    QTRY_VERIFY(save->isEnabled());
    office.platform.reply("SetCarFunSet", {.code = 1}, 1);
    save->click();
    QTRY_VERIFY(says(LoadText(489)));
    office.app.devices.SetDeviceState(vehicle.PUID, false);
    save->click();
    QTRY_VERIFY(says(LoadText(489) + u',' + LoadText(491)));
    QCOMPARE(office.platform.received("SetCarFunSet").size(), 1u);

    // Who may only look is not asked to send anything.
    int questions = 0;
    const auto before = askBeforeLeaving.provide([&questions](auto&&...) {
        ++questions;
        return Leaving::Drop;
    });
    page.findChild<TerminalPage*>()->findChild<QLineEdit*>()->setText(u"x"_s);
    QVERIFY(page.mayClose());
    QCOMPARE(questions, 1);
    office.app.login.userRight = 2;
    sendToAllWindows(ReloadTextsMessage);
    QVERIFY(!save->isVisible());
    QVERIFY(page.mayClose());
    QCOMPARE(questions, 1);
    askBeforeLeaving.provide(before);
}

void TerminalPageTest::exchangesLocks()
{
    Office office;
    const VideoRequest vehicle = office.vehicleOnLine(0);
    const ELockSet before = *GetElectronicLockID(office.app.library, vehicle);
    CNetworkLock page(office.app);
    page.setDevice(vehicle);
    page.show();
    QTRY_VERIFY(page.canSet());
    const QList<QComboBox*> ids = page.findChildren<QComboBox*>();
    QCOMPARE(ids.size(), 12);
    QCOMPARE(ids[1]->currentText(), before[1].LockId);

    // Only free locks are offered.
    ids[0]->showPopup();
    QVERIFY(ids[0]->findText(before[0].LockId) >= 0 && ids[0]->findText(before[1].LockId) < 0);
    QVERIFY(ids[0]->findText(u"B20001"_s) >= 0);
    ids[0]->hidePopup();
    ids[0]->setEditText(before[1].LockId);
    QVERIFY(!page.save()); // two places for one lock
    ids[1]->setEditText(before[0].LockId);
    QVERIFY(page.save());
    QTRY_VERIFY(page.canSet());
    ELockSet after = before;
    std::swap(after[0].LockId, after[1].LockId);
    const ELockSet told = *GetElectronicLockID(office.app.library, vehicle);
    for (size_t i = 0; i < after.size(); ++i) {
        QCOMPARE(told[i].LockId, after[i].LockId);
        QCOMPARE(told[i].LockFlag, after[i].LockFlag);
    }
    // And back again.
    ids[0]->setEditText(before[0].LockId);
    ids[1]->setEditText(before[1].LockId);
    QVERIFY(page.save());
    QTRY_VERIFY(page.canSet());
    QCOMPARE(GetElectronicLockID(office.app.library, vehicle)->at(0).LockId, before[0].LockId);
    ids[2]->setEditText(u"000000"_s);
    QVERIFY(!page.save());
}

/// Somebody else puts the same lock at another place while the page is open.
void TerminalPageTest::putsNoLockAtTwoPlaces()
{
    Office office;
    const VideoRequest vehicle = office.vehicleOnLine(0);
    CNetworkLock page(office.app);
    page.setDevice(vehicle);
    page.show();
    QTRY_VERIFY(page.canSet());
    const QString lock = u"B20001"_s;
    ELockSet theirs = *GetElectronicLockID(office.app.library, vehicle);
    theirs[3].LockId = lock;
    QCOMPARE(SetElectronicLockID(office.app.library, vehicle, theirs), KestriloResult::Ok);

    const QList<QComboBox*> ids = page.findChildren<QComboBox*>();
    ids[0]->setEditText(lock);
    QVERIFY(page.save());
    QTRY_VERIFY(page.canSet());
    QVERIFY2(page.hasFailed() && page.status().endsWith(LoadText(2771)), qPrintable(page.status()));
    QCOMPARE(GetElectronicLockID(office.app.library, vehicle)->at(0).LockId, theirs[0].LockId);
    QCOMPARE(ids[3]->currentText(), lock); // both are in view
    QVERIFY(!page.save());
    ids[0]->setEditText(theirs[0].LockId);
    QVERIFY(page.save());
    QTRY_VERIFY(page.canSet() && !page.hasFailed());
}

/// A controller that tells of some places, of one by its order, of locks that only the end of their ids tells
/// apart, and of places without a lock.
void TerminalPageTest::keepsLocksApart()
{
    Office office;
    const QByteArray told = "<videoId Id=\"0\"><LockFlag>1</LockFlag><LockId>A1000123</LockId></videoId>"
                            "<videoId><LockFlag>1</LockFlag><LockId>A1000124</LockId></videoId>"
                            "<videoId Id=\"2\"><LockFlag>1</LockFlag><LockId>A10003</LockId></videoId>"
                            "<videoId Id=\"3\"><LockFlag>0</LockFlag><LockId>000000</LockId></videoId>";
    office.platform.reply("GetELockSet", {.document = "<CH Num=\"4\">" + told + "</CH>"});
    CNetworkLock page(office.app);
    page.setDevice(office.vehicleOnLine(0));
    page.show();
    QTRY_VERIFY(page.canSet());
    page.findChildren<QComboBox*>()[2]->setEditText(u"B20001"_s);
    QVERIFY(page.save());
    QTRY_VERIFY(page.canSet());
    const QByteArray sent = office.platform.received("SetELockSet").at(0).bytes;
    QVERIFY(sent.contains("<videoId Id=\"0\"><LockFlag>1</LockFlag><LockId>A1000123</LockId>"));
    QVERIFY(sent.contains("<videoId Id=\"1\"><LockFlag>1</LockFlag><LockId>A1000124</LockId>"));
    QVERIFY(sent.contains("<videoId Id=\"2\"><LockFlag>1</LockFlag><LockId>B20001</LockId>"));
}

void TerminalPageTest::changesTheLocksOfACard()
{
    Office office;
    const VideoRequest vehicle = office.vehicleOnLine(0);
    const ICCardSet before = *GetICCard(office.app.library, vehicle);
    CNetworkICCard page(office.app);
    page.setDevice(vehicle);
    page.show();
    QTRY_VERIFY(page.canSet());
    auto card = find<QCheckBox>(page, LoadText(1118) + u'1');
    if (!card->isChecked())
        card->click();
    for (QPushButton* edit : page.findChildren<QPushButton*>()) {
        if (edit->text() == LoadText(1121)) {
            edit->click();
            break;
        }
    }
    auto editor = page.findChild<CNetworkSubICCard*>();
    QVERIFY(editor->isVisible());
    QList<QCheckBox*> locks = editor->findChildren<QCheckBox*>();
    QCOMPARE(locks.size(), 13);
    QString list;
    for (int i = 0; i < 12; ++i) {
        if (locks[i]->isChecked() != (i % 3 == 0))
            locks[i]->click();
        list += i % 3 == 0 ? u'1' : u'0';
    }
    QVERIFY(!page.mayClose()); // they count, though the editor is still open
    QVERIFY(page.save());
    QTRY_VERIFY(page.canSet());
    ICCardSet after = before;
    after[0].ICCardLockList = list;
    QVERIFY(*GetICCard(office.app.library, vehicle) == after);
}

QTEST_MAIN(TerminalPageTest)
#include "tst_terminal_page.moc"

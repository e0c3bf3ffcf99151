#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalSpy>

#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "program/devconfig/alarm_motion.h"
#include "program/devconfig/channel_copy_dlg.h"
#include "program/devconfig/check_group_ctrl.h"
#include "program/devconfig/device_hdd.h"
#include "program/devconfig/display_live.h"
#include "program/devconfig/display_shelter.h"
#include "program/devconfig/network_base.h"
#include "program/devconfig/network_ic_card.h"
#include "program/devconfig/network_lock.h"
#include "program/devconfig/network_pages.h"
#include "program/devconfig/page_remote_param.h"
#include "program/devconfig/record_pages.h"
#include "program/devconfig/stream_rates.h"
#include "program/devconfig/system_pages.h"
#include "program/pages.h"
#include "program/state/helpers.h"
#include "support/base/seam.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// Answers every message, and keeps what they said.
struct Answers
{
    explicit Answers(bool yes, Leaving leaving = Leaving::Keep)
    {
        before = showMessage.provide([this, yes](const QString& text, const QString&, MessageKind) {
            asked += text;
            return yes;
        });
        beforeLeaving =
            askBeforeLeaving.provide([this, leaving](const QString& text, const QString&, const QString&) {
                asked += text;
                return leaving;
            });
    }
    ~Answers()
    {
        showMessage.provide(before);
        askBeforeLeaving.provide(beforeLeaving);
    }

    QStringList asked;
    decltype(showMessage)::Function before;
    decltype(askBeforeLeaving)::Function beforeLeaving;
};

struct Window : Client
{
    explicit Window(const QString& user = u"admin"_s) : Client({.vehicles = 4}, user)
    {
        addDevicePages(*window, app);
        QObject::connect(&app.failures, &Failures::told,
                         [this] { failures += app.failures.unread().back().subject(); });
        window->OpenDevice(cameras.front());
    }
    template <typename Page>
    Page* open() const
    {
        const auto page = window->findChild<Page*>();
        window->SelectPage(page);
        if (!QTest::qWaitFor([page] { return page->canRead(); }))
            qWarning("The page still reads");
        return page;
    }

    /// Whether a label in view has that text.
    bool says(quint32 text) const
    {
        return std::ranges::any_of(window->findChildren<QLabel*>(), [text](const QLabel* label) {
            return label->isVisible() && label->text() == LoadText(text);
        });
    }

    std::unique_ptr<CPageRemoteParam> window = std::make_unique<CPageRemoteParam>(nullptr);
    QStringList failures; ///< that no window tells
};

void drag(QWidget* picture, const QPoint& from, const QPoint& to)
{
    QTest::mousePress(picture, Qt::LeftButton, {}, from);
    QTest::mouseMove(picture, to);
    QTest::mouseRelease(picture, Qt::LeftButton, {}, to);
}

int markedCells(const MotionGrid& cells)
{
    int count = 0;
    for (const quint8 byte : cells)
        count += std::popcount(byte);
    return count;
}
} // namespace

class DeviceWindowTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void fitsASmallScreen();
    void bitRatesFollowResolutionAndRate();
    void copiesGoToTheItemsChosen();
    void hoursAreMarked();
    void cellsAreMarked();
    void coversAreDrawn();

    void picturesFollowTheirPages();

    void whatWasNotSentStays();
    void whatIsTypedDuringASetIsSentToo();
    void whatIsSentArrivesBeforeTheSessionEnds();
    void changesOfALostCameraAreNotSent();
    void othersChangesAreSeenFirst();
    void whatDoesNotFitIsNotSent();
    void strangeValuesStay();
    void cardsAndLocksNeedTheirNumbers();
    void onlyChangedNamesAreLimited();
    void halfAddressesAreNotSent();
    void daysAreCopied();
    void failuresAreToldElsewhere();
    void nothingIsSetWithoutTheRight();
    void defaultsAreRestoredOnRequest();
    void whatIsMissingIsNoFailure();
    void silenceIsNoRefusal();
    void motionIsDetectedByAnyNumberOfCameras();
};

/// Whatever page is shown, the buttons below it stay within reach.
void DeviceWindowTest::fitsASmallScreen()
{
    Window client;
    constexpr QSize smallest(1024, 600);
    client.window->resize(smallest);
    for (const int language : {0, 1}) {
        client.app.LoadLanguage(language);
        for (DevicePage* page : client.window->findChildren<DevicePage*>()) {
            client.window->SelectPage(page);
            QTRY_VERIFY(page->canRead() || page->status().isEmpty());
            QCoreApplication::processEvents();
            QCOMPARE(client.window->size(), smallest);
        }
    }
}

void DeviceWindowTest::bitRatesFollowResolutionAndRate()
{
    MainStreamParam pal, ntsc, other, singleRate;
    ntsc.VideoFormat = 1;
    other.VideoFormat = 2;
    singleRate.DeviceType = 0x5678000000010300;
    const auto rates = [](const MainStreamParam& device, int resolution, int frames) {
        const BitrateRange range = mainBitrateRange(device, resolution, frames);
        return range.last < range.first ? QString()
                                        : u"%1-%2"_s.arg(mainBitrates()[size_t(range.first)])
                                              .arg(mainBitrates()[size_t(range.last)]);
    };
    QCOMPARE(rates(ntsc, 0, 25), u"640-2048"_s);
    QCOMPARE(rates(pal, 2, 1), u"32-32"_s);
    QCOMPARE(rates(pal, 1, 25), u"192-1024"_s);
    QCOMPARE(rates(ntsc, 0, 31), QString());
    QCOMPARE(rates(pal, -1, 5), QString());
    QCOMPARE(rates(other, 0, 5), QString());
    QCOMPARE(rates(singleRate, 0, 25), u"224-512"_s);
    QCOMPARE(mainFrameRates(singleRate).first, 25);
    QCOMPARE(mainFrameRates(ntsc).last, 30);
}

void DeviceWindowTest::copiesGoToTheItemsChosen()
{
    QPushButton button;
    CChannelCopyDlg dialog({u"Front"_s, u"Rear"_s, u"Load"_s}, 1, &button);
    QList<QCheckBox*> boxes = dialog.findChildren<QCheckBox*>();
    const auto named = [&boxes](const QString& name) {
        return *std::ranges::find_if(boxes, [&name](const QCheckBox* box) { return box->text() == name; });
    };
    QCheckBox* all =
        *std::ranges::find_if(boxes, [&dialog](QCheckBox* box) { return box->parent() == &dialog; });
    QVERIFY(named(u"Rear"_s)->isChecked() && !named(u"Rear"_s)->isEnabled());
    QCOMPARE(dialog.chosen(), std::vector<int>());
    named(u"Load"_s)->click();
    QCOMPARE(dialog.chosen(), std::vector{2});
    named(u"Front"_s)->click();
    QCOMPARE(dialog.chosen(), (std::vector{0, 2}));
    QVERIFY(all->isChecked());
    all->click();
    QCOMPARE(dialog.chosen(), std::vector<int>());

    QStringList inputs;
    for (int i = 1; i <= 300; ++i)
        inputs += u"I/O%1"_s.arg(i);
    CChannelCopyDlg many(inputs, 0, &button);
    boxes = many.findChildren<QCheckBox*>();
    named(u"I/O33"_s)->click();
    named(u"I/O300"_s)->click();
    QCOMPARE(many.chosen(), (std::vector{32, 299}));
    QVERIFY(many.height() < button.screen()->availableGeometry().height());
}

void DeviceWindowTest::hoursAreMarked()
{
    CCheckGroupCtrl cells(Theme::onLine);
    cells.resize(cells.sizeHint());
    const QPoint all(10, 8), three(61 + 3 * 21 + 10, 8);
    QTest::mouseClick(&cells, Qt::LeftButton, {}, three);
    QCOMPARE(cells.hours(), 1U << 3);
    QTest::mouseClick(&cells, Qt::LeftButton, {}, all);
    QCOMPARE(cells.hours(), 0xFFFFFFU);
    QTest::mouseClick(&cells, Qt::LeftButton, {}, three);
    QCOMPARE(cells.hours(), 0xFFFFFFU & ~(1U << 3));
    QTest::mouseClick(&cells, Qt::LeftButton, {}, three);
    QTest::mouseClick(&cells, Qt::LeftButton, {}, all);
    QCOMPARE(cells.hours(), 0U);
}

void DeviceWindowTest::cellsAreMarked()
{
    const Home home;
    CDunmarrowApp app;
    CMoveStatic grid(app);
    grid.resize(450, 300); // cells of 30 by 30
    grid.setCells({}, 10);
    drag(&grid, {95, 65}, {35, 5});
    QCOMPARE(markedCells(grid.cells()), 9);
    QCOMPARE(grid.cells()[0], 0b1110); // from the second column on
    drag(&grid, {35, 5}, {36, 6});
    QCOMPARE(grid.cells()[0], 0b1100);
    drag(&grid, {449, 299}, {600, 600}); // the end lies outside
    QCOMPARE(markedCells(grid.cells()), 9);
    QVERIFY(grid.cells()[149 / 8] & (1 << 149 % 8));
    grid.markAll(true);
    QCOMPARE(markedCells(grid.cells()), 150);
}

void DeviceWindowTest::coversAreDrawn()
{
    const Home home;
    CDunmarrowApp app;
    COverlayStatic covers(app);
    covers.resize(352, 288);                    // half of the space in which covers count
    const CoverArea withoutSize{1, 0, 0, 0, 0}; // is no cover yet
    const COverlayStatic::Areas none{{{}, withoutSize, withoutSize, withoutSize}};
    covers.setAreas(none);
    drag(&covers, {10, 20}, {60, 21});
    QCOMPARE(covers.areas(), none);
    drag(&covers, {109, 119}, {10, 20});
    QCOMPARE(covers.areas()[0], (CoverArea{1, 20, 40, 200, 200}));
    for (int i = 0; i < 4; ++i)
        drag(&covers, {150 + i * 40, 20}, {170 + i * 40, 60});
    QVERIFY(std::ranges::all_of(covers.areas(), &CoverArea::CoverSwitch));
    QCOMPARE(covers.areas()[3].x, 460);

    QTest::mouseClick(&covers, Qt::LeftButton, {}, {50, 50});
    covers.removeSelected();
    QCOMPARE(covers.areas()[0], CoverArea());
    QCOMPARE(covers.areas()[1].CoverSwitch, 1);

    constexpr int far = 2'000'000'000;
    covers.setAreas({{{1, far, 7'000'000, far, far}, {1, 0, 0, far, far}}});
    covers.grab();
    QTest::mouseClick(&covers, Qt::LeftButton, {}, {50, 50}); // hits the second
    covers.removeSelected();
    QCOMPARE(covers.areas()[1], CoverArea());
    QCOMPARE(covers.areas()[0].x, far);
}

/// In the live window of whoever watches the camera, whatever its shape.
void DeviceWindowTest::picturesFollowTheirPages()
{
    Window client;
    client.app.settings.RealSize = 1;
    const std::vector<VideoRequest> devices = client.app.devices.GetVideoRequests(true);
    const VideoRequest depot = *std::ranges::find_if_not(devices, &VideoRequest::isVehicle);
    client.window->OpenDevice(depot);
    auto* page = client.open<CDisplayShelter>();
    auto* cameras = page->findChild<QComboBox*>();
    cameras->setCurrentIndex(1); // sees the gate
    emit cameras->activated(1);

    auto* picture = page->findChild<COverlayStatic*>();
    QTRY_VERIFY_WITH_TIMEOUT(picture->pictures().hasPicture(), firstPicture);
    picture->grab(); // it has been drawn
    const QRectF cover(0.5, 0.1, 0.25, 0.3);
    const auto placeIn = [](const QWidget& view) {
        QRect place({}, QSize(16, 9).scaled(view.size(), Qt::KeepAspectRatio));
        place.moveCenter(view.rect().center());
        return place;
    };
    const auto at = [&placeIn](const QWidget& view, const QPointF& part) {
        const QRect place = placeIn(view);
        return place.topLeft() + QPoint(int(part.x() * place.width()), int(part.y() * place.height()));
    };
    drag(picture, at(*picture, cover.topLeft()), at(*picture, cover.bottomRight()));
    page->findChild<QCheckBox*>()->setChecked(true);
    QVERIFY(page->save());

    VideoView live(client.app);
    live.open(camerasOf(client.app, depot.PUID)[1]);
    live.show();
    QTRY_VERIFY_WITH_TIMEOUT(live.pictures().hasPicture(), firstPicture);
    for (const QSize size : {QSize(640, 360), QSize(300, 500)}) {
        live.resize(size);
        const auto isBlack = [&live, &at](const QPointF& part) {
            return qGray(live.grab().toImage().pixel(at(live, part))) < 24;
        };
        constexpr double near = 0.02;
        const QRectF inside = cover.adjusted(near, near, -near, -near);
        const QRectF outside = cover.adjusted(-near, -near, near, near);
        QTRY_VERIFY_WITH_TIMEOUT(isBlack(inside.topLeft()) && isBlack(inside.bottomRight()), firstPicture);
        QVERIFY(!isBlack(outside.topLeft()) && !isBlack(outside.bottomRight()));
    }

    // The name stands below at the right; a longer one begins farther left.
    live.resize(640, 360);
    const auto hasLetters = [&live](const QRect& part) {
        const QImage image = live.grab(part).toImage();
        int bright = 0;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x)
                bright += qGray(image.pixel(x, y)) > 128;
        }
        return bright > 10;
    };
    const QRect end(600, 340, 40, 20), before(560, 340, 35, 20);
    QTRY_VERIFY(hasLetters(end) && !hasLetters(before));
    auto* names = client.open<CDisplayLive>();
    cameras = names->findChild<QComboBox*>();
    cameras->setCurrentIndex(1);
    emit cameras->activated(1);
    names->findChild<QLineEdit*>()->setText(u"南门出口"_s);
    QVERIFY(names->save());
    QTRY_VERIFY_WITH_TIMEOUT(hasLetters(before), firstPicture);
}

void DeviceWindowTest::whatWasNotSentStays()
{
    Window client;
    const auto* page = client.open<CRecordParam>();
    auto* recording = page->findChildren<QComboBox*>().last();
    const int other = 1 - recording->currentIndex();
    recording->setCurrentIndex(other);
    client.open<CDisplayLive>();
    client.open<CRecordParam>();
    QCOMPARE(recording->currentIndex(), other);
    {
        const Answers answers(true, Leaving::Stay);
        QVERIFY(!client.window->close());
        QCOMPARE(recording->currentIndex(), other);
    }
    QVERIFY(client.platform.received("SetRecordSet").empty());
    {
        const Answers answers(true);
        client.window->close();
        QCOMPARE(answers.asked.size(), 1);
    }
    QTRY_COMPARE(client.platform.received("SetRecordSet").size(), 1U);
    QVERIFY(!client.window->isVisible());

    // The device holds it; another has its own.
    client.window->OpenDevice(client.cameras.front());
    QVERIFY(client.open<CRecordParam>()->canSet());
    QCOMPARE(recording->currentIndex(), other);
    client.window->OpenDevice(client.cameras.back());
    client.open<CRecordParam>();
    QCOMPARE(recording->currentIndex(), 1 - other);
}

void DeviceWindowTest::whatIsTypedDuringASetIsSentToo()
{
    Window client;
    auto* page = client.open<CRecordParam>();
    auto* recording = page->findChildren<QComboBox*>().last();
    const int before = recording->currentIndex();
    recording->setCurrentIndex(1 - before);
    client.platform.reply("SetRecordSet", {.delay = 300ms}, 1);
    QVERIFY(page->save());
    recording->setCurrentIndex(before);
    const Answers answers(true);
    client.window->close();
    QCOMPARE(answers.asked.size(), 1);
    QTRY_COMPARE(client.platform.received("SetRecordSet").size(), 2U);
    client.window->OpenDevice(client.cameras.front());
    client.open<CRecordParam>();
    QCOMPARE(recording->currentIndex(), before);
}

void DeviceWindowTest::changesOfALostCameraAreNotSent()
{
    Window client;
    auto* page = client.open<CRecordParam>();
    auto* recording = page->findChildren<QComboBox*>().last();
    recording->setCurrentIndex(1 - recording->currentIndex());
    client.platform.reply(
        "GetRecordSet", {.document = "<PackTime>0</PackTime><PreRecordTime>0</PreRecordTime><CH Num=\"1\">"
                                     "<videoId Id=\"2\"><ChnCloseOrOpen>0</ChnCloseOrOpen></videoId></CH>"});
    QVERIFY(page->save());
    QTRY_VERIFY(page->canSet());
    QVERIFY2(page->hasFailed() && page->status().endsWith(LoadText(2770)), qPrintable(page->status()));
    QVERIFY(client.platform.received("SetRecordSet").empty());
}

/// Two people have a page in view, and change values that belong together.
void DeviceWindowTest::othersChangesAreSeenFirst()
{
    Window client;
    auto* page = client.open<CNetworkEmail>();
    CNetworkEmail other(client.app);
    other.setDevice(client.cameras.front());
    other.show();
    QTRY_VERIFY(other.canSet());
    const auto field = [](const DevicePage& page, qsizetype row) {
        return page.findChildren<QLineEdit*>()[row];
    };
    constexpr qsizetype port = 0, server = 1;
    field(other, server)->setText(u"new"_s);
    QVERIFY(other.save());
    QTRY_VERIFY(other.canSet());

    field(*page, port)->setText(u"587"_s);
    for (const size_t sent : {1, 2}) {
        QVERIFY(page->save());
        QTRY_VERIFY(page->canSet());
        QCOMPARE(page->status().endsWith(LoadText(2775)), sent == 1);
        QCOMPARE(page->hasFailed(), sent == 1);
        QCOMPARE(field(*page, port)->text(), u"587"_s);
        QCOMPARE(field(*page, server)->text(), u"new"_s);
        QCOMPARE(client.platform.received("SetEmailSet").size(), sent);
    }
}

/// An entry of one of a page's lists.
struct Choice
{
    qsizetype list;
    int entry;
};

void DeviceWindowTest::whatDoesNotFitIsNotSent()
{
    Window client;
    const auto choose = [](const DevicePage& page, const Choice& choice) {
        page.findChildren<QComboBox*>()[choice.list]->setCurrentIndex(choice.entry);
    };
    const auto set = [](DevicePage& page) {
        return page.save() && QTest::qWaitFor([&page] { return page.canSet(); }) && !page.hasFailed();
    };
    const auto clash = [&]<typename Page>(Page* page, Choice before, Choice theirs, Choice mine) {
        choose(*page, before);
        QVERIFY(set(*page));
        Page other(client.app);
        other.setDevice(page->device());
        other.show();
        QTRY_VERIFY(other.canSet());
        choose(other, theirs);
        choose(*page, mine);
        const QComboBox* list = page->template findChildren<QComboBox*>()[mine.list];
        const QString chosen = list->currentText();
        QVERIFY(set(other));
        for (int i = 0; i < 2; ++i) {
            QVERIFY(!set(*page));
            QVERIFY2(page->status().endsWith(LoadText(2775)), qPrintable(page->status()));
            QCOMPARE(list->placeholderText(), chosen);
        }
        choose(*page, {mine.list, 0}); // of those that there are now
        QVERIFY(set(*page));
    };
    constexpr qsizetype period = 1, day = 2, rate = 2, bitRate = 3;
    clash(client.open<CAdvancedMainTain>(), {period, 1}, {period, 2}, {day, 4});
    clash(client.open<CRecordMainStream>(), {rate, 24}, {rate, 0}, {bitRate, 5});

    // What another program gave to one camera can be copied to another, even changed.
    constexpr qint8 known = 0, unknown = 9;
    const std::vector<int> cameras = channelsOf(camerasOf(client.app, client.cameras.front().PUID));
    auto* page = client.open<CRecordMainStream>();
    for (const qint8 resolution : {known, unknown}) {
        MainStreamParam streams = *GetMainStreamParam(client.app.library, client.cameras.front(), cameras);
        streams.channels[0].MainBitrate = 99;
        streams.channels[0].MainResolution = resolution;
        streams.channels[1] = {.channel = streams.channels[1].channel, .MainBitrate = 17, .MainFps = 25};
        QCOMPARE(SetMainStreamParam(client.app.library, client.cameras.front(), streams), KestriloResult::Ok);
        page->read();
        QTRY_VERIFY(page->canSet());
        if (resolution == unknown)
            choose(*page, {rate, 9});
        emit page->findChild<ItemChoice*>()->copyWanted({1});
        QVERIFY2(set(*page), qPrintable(page->status()));
    }
}

void DeviceWindowTest::cardsAndLocksNeedTheirNumbers()
{
    Client client({.vehicles = 4, .tankers = true}, u"admin"_s);
    CNetworkICCard cards(client.app);
    CNetworkLock locks(client.app);
    for (DevicePage* page : std::initializer_list<DevicePage*>{&cards, &locks}) {
        page->setDevice(client.cameras.front());
        page->show();
        QTRY_VERIFY(page->canSet());
    }
    auto* card = cards.findChildren<QCheckBox*>()[4];
    QVERIFY(!card->isChecked() && card->text().startsWith(LoadText(1118)));
    card->click();
    QVERIFY(!cards.save() && cards.hasFailed());
    card->click();
    QVERIFY(cards.save());

    auto* id = locks.findChild<QComboBox*>();
    const QString before = id->currentText();
    QVERIFY(locks.findChild<QCheckBox*>()->isChecked() && !before.isEmpty());
    id->setEditText({});
    QVERIFY(!locks.save() && locks.hasFailed());
    id->setEditText(before);
    QVERIFY(locks.save());
}

void DeviceWindowTest::strangeValuesStay()
{
    Window client;
    const QByteArray never =
        "<automaintain>7</automaintain><maintainperiod1>9</maintainperiod1>"
        "<maintainperiod2>200</maintainperiod2><time><ARRAY Id=\"0\">255</ARRAY>"
        "<ARRAY Id=\"1\">70</ARRAY><ARRAY Id=\"2\">3</ARRAY><ARRAY Id=\"3\">4</ARRAY></time>";
    client.platform.reply("GetMaintainSet", {.document = never});
    auto* page = client.open<CAdvancedMainTain>();
    QVERIFY(page->canSet());
    constexpr qsizetype day = 2;
    QCOMPARE(page->findChildren<QComboBox*>()[day]->placeholderText(), u"200"_s);
    page->save();
    QTRY_COMPARE(client.platform.received("SetMaintainSet").size(), 1U);
    QVERIFY(client.platform.received("SetMaintainSet").front().bytes.contains(never));

    client.platform.reply(
        "GetHddSet",
        {.document = "<OverWrite>1</OverWrite><CH Num=\"1\"><videoId Id=\"2147483647\"><HddState>1</HddState>"
                     "<HddFreeRecord>1</HddFreeRecord><HddTotalSize>1</HddTotalSize><HddFreeSize>1"
                     "</HddFreeSize></videoId></CH>"});
    QVERIFY(client.open<CDeviceHDD>()->canSet());

    // What a list lacks can be read all the same.
    client.platform.reply("GetDDNSSet",
                          {.document = "<HostName/><UserName/><UserPW/><DDNSUseFlag>0</DDNSUseFlag>"
                                       "<ServerAddr>9</ServerAddr><UseDDNS>1</UseDDNS>"});
    const auto service = client.open<CNetworkDdns>()->findChild<QComboBox*>();
    QCOMPARE(service->currentText() + service->placeholderText(), u"9"_s);
}

void DeviceWindowTest::onlyChangedNamesAreLimited()
{
    Window client;
    client.platform.reply("GetOsdSet", {}, 0);
    auto* page = client.open<CDisplayLive>();
    auto* name = page->findChild<QLineEdit*>();
    QVERIFY(page->canSet());
    const Answers answers(true);
    name->setText(u"南门入口南门入口南"_s);
    QVERIFY(!page->save());
    QVERIFY(page->hasFailed());
    QCOMPARE(answers.asked.size(), 1);
    name->setText(u"南门入口南门入口"_s); // eight characters
    QVERIFY(name->hasAcceptableInput());
    QVERIFY(page->save());
    QTRY_VERIFY(page->canSet());
    QVERIFY(!page->hasFailed());
}

void DeviceWindowTest::whatIsSentArrivesBeforeTheSessionEnds()
{
    Window client;
    auto* page = client.open<CDisplayLive>();
    page->findChild<QLineEdit*>()->setText(u"南门"_s);
    client.platform.reply("SetOsdSet", {.delay = 500ms});
    QVERIFY(page->save());
    QSignalSpy signedOut(&client.app, &CDunmarrowApp::signedOut);
    client.app.SignOut();
    QTRY_COMPARE(signedOut.size(), 1);
    QCOMPARE(client.platform.received("SetOsdSet").size(), size_t(1));
    QCOMPARE(client.failures, QStringList());
}

void DeviceWindowTest::halfAddressesAreNotSent()
{
    Window client;
    const QByteArray device = "<UseUPNP>0</UseUPNP><Port>1</Port><WebPort>1</WebPort><PPPOEuser/><Password/>"
                              "<IPAddr>10.1.2.3</IPAddr><NetMask>255.0.0.0</NetMask><GateWay>10.0.0.1"
                              "</GateWay><Dns1>10.0.0.2</Dns1><Dns2>0.0.0.0</Dns2>";
    client.platform.reply("GetNetworkSet", {.document = "<NetworkMode>2</NetworkMode>" + device});
    auto* page = client.open<CNetworkBase>();
    const auto fields = page->findChildren<QLineEdit*>();
    auto* ip = *std::ranges::find(fields, u"10.1.2.3"_s, &QLineEdit::text);
    ip->setText(u"10.9."_s);
    const Answers answers(true);
    QVERIFY(!page->save());
    QCOMPARE(answers.asked.size(), 1);
    QVERIFY(!page->mayClose()); // asks, and then says why it cannot be sent
    QCOMPARE(answers.asked.size(), 3);
    auto* ways = page->findChild<QComboBox*>();
    ways->setCurrentIndex(0); // one in which the address can't be changed
    emit ways->activated(0);
    QVERIFY(page->save());
    QTRY_VERIFY(page->canSet());
    QVERIFY(client.platform.received("SetNetworkSet").at(0).bytes.contains("<IPAddr>10.1.2.3</IPAddr>"));

    // A way that nobody knows.
    client.platform.reply("GetNetworkSet", {.document = "<NetworkMode>7</NetworkMode>" + device});
    page->read();
    QTRY_VERIFY(page->hasFailed());
    QVERIFY(!page->canSet());
}

void DeviceWindowTest::daysAreCopied()
{
    Window client;
    auto* page = client.open<CRecordSchedule>();
    const auto cells = page->findChildren<CCheckGroupCtrl*>();
    const auto day = page->findChildren<QComboBox*>().at(1);
    const auto choose = [day](int index) {
        day->setCurrentIndex(index);
        emit day->activated(index);
    };
    cells[0]->setHours(0x123);
    choose(1);
    QVERIFY(cells[0]->hours() != 0x123);
    choose(0);
    QCOMPARE(cells[0]->hours(), 0x123U);
    QTimer::singleShot(0, page, [] {
        auto dialog = qobject_cast<CChannelCopyDlg*>(QApplication::activeModalWidget());
        dialog->findChildren<QCheckBox*>().at(0)->click(); // all
        dialog->accept();
    });
    page->findChildren<QPushButton*>().at(1)->click();
    choose(6);
    QCOMPARE(cells[0]->hours(), 0x123U);
}

void DeviceWindowTest::failuresAreToldElsewhere()
{
    Window client;
    auto* page = client.open<CRecordParam>();
    auto* recording = page->findChildren<QComboBox*>().last();

    // Not when newer settings follow, which say it all again.
    client.platform.reply("SetRecordSet", {.code = 1}, 1);
    QVERIFY(page->save());
    recording->setCurrentIndex(1 - recording->currentIndex());
    QVERIFY(page->save());
    client.open<CDisplayLive>();
    QTRY_VERIFY(page->canSet());
    QCOMPARE(client.platform.received("SetRecordSet").size(), 2U);
    QCOMPARE(client.failures.size(), 0);
    client.open<CRecordParam>();

    client.platform.reply("SetRecordSet", {.code = 1});
    QVERIFY(page->save());
    QVERIFY(!page->canSet());
    client.open<CDisplayLive>();
    QTRY_COMPARE(client.failures.size(), 1);
    QVERIFY(client.failures.front() == client.cameras.front().PUName);

    // In view, the page itself tells it.
    client.open<CRecordParam>();
    QVERIFY(page->save());
    QTRY_VERIFY(page->hasFailed());
    QCOMPARE(client.failures.size(), 1);

    // Other defaults that are restored next don't say it again.
    const Answers answers(true);
    client.platform.reply("SetDefaultSet", {.code = 1}, 1);
    auto* defaults = client.window->findChild<CAdvancedDefault*>();
    for (const int group : {1, 2}) {
        client.window->OpenDevice(client.cameras.front());
        client.window->SelectPage(defaults);
        defaults->findChildren<QCheckBox*>()[group]->setChecked(true);
        QVERIFY(defaults->save());
    }
    QTRY_VERIFY(defaults->canSet());
    QVERIFY(!defaults->hasFailed());
    QCOMPARE(client.failures.size(), 2);
}

void DeviceWindowTest::nothingIsSetWithoutTheRight()
{
    Window client(u"operator"_s);
    const auto* page = client.open<CRecordParam>();
    QVERIFY(!page->hasFailed());
    QVERIFY(!page->canSet());
    const QList<QComboBox*> boxes = page->findChildren<QComboBox*>();
    QVERIFY(boxes.first()->isEnabled()); // chooses the camera
    QVERIFY(!boxes.last()->isEnabled());
    boxes.last()->setCurrentIndex(0);
    const Answers answers(true);
    client.window->close();
    QCOMPARE(answers.asked.size(), 0);

    Window guest(u"guest"_s);
    guest.open<CRecordParam>();
    QVERIFY(guest.says(2616));
    QVERIFY(guest.platform.received("GetRecordSet").empty());
}

void DeviceWindowTest::defaultsAreRestoredOnRequest()
{
    Window client;
    auto* page = client.window->findChild<CAdvancedDefault*>();
    client.window->SelectPage(page);
    const QList<QPushButton*> buttons = client.window->findChildren<QPushButton*>();
    QPushButton* set = *std::ranges::find(buttons, LoadText(735), &QPushButton::text);
    QVERIFY(set->isVisible() && !set->isEnabled()); // nothing is ticked
    page->findChildren<QCheckBox*>()[2]->click();
    QVERIFY(set->isEnabled());
    {
        const Answers no(false);
        set->click();
        QCOMPARE(no.asked.size(), 1);
        QVERIFY(no.asked.front().contains(client.cameras.front().PUName));
        QVERIFY(page->canSet() && !page->hasFailed());
    }
    const Answers yes(true);
    set->click();
    QTRY_COMPARE(client.platform.received("SetDefaultSet").size(), 1U);
}

void DeviceWindowTest::whatIsMissingIsNoFailure()
{
    Window client;
    const std::vector<VideoRequest> devices = client.app.devices.GetVideoRequests(true);
    const auto plain = std::ranges::find_if(devices, [&client](const VideoRequest& device) {
        return camerasOf(client.app, device.PUID, {ChannelType::SubStream}).empty();
    });
    QVERIFY(plain != devices.end());
    client.window->OpenDevice(*plain);
    const auto* page = client.open<CNetworkSubStream>();
    QVERIFY(client.says(2051));
    QVERIFY(!page->hasFailed() && page->status().isEmpty());
}

void DeviceWindowTest::silenceIsNoRefusal()
{
    Window client;
    const QString silent =
        GetErrorText(quint32(KestriloResult::NoDeviceAnswer), client.app.edition().ErrorReport);
    client.platform.reply("GetEmailSet", {.cutAfter = 0}, 1);
    auto* page = client.open<CNetworkEmail>();
    QCOMPARE(page->findChild<QLabel*>({}, Qt::FindDirectChildrenOnly)->text(), silent);
    page->read();
    QTRY_VERIFY(page->canSet());
    client.platform.reply("GetEmailSet", {.cutAfter = 0}, 1);
    QVERIFY(page->save());
    QTRY_VERIFY(page->hasFailed());
    QVERIFY2(page->status().endsWith(silent), qPrintable(page->status()));
}

void DeviceWindowTest::motionIsDetectedByAnyNumberOfCameras()
{
    Window client;
    DEVICE_NODE camera = *client.app.devices.FindNodeById(client.cameras.front().GUID);
    constexpr int first = 16, last = 31; // with those that it has, more than other settings know
    for (int number = first; number <= last; ++number) {
        camera.device.GUID = camera.device.PUID.channel(QByteArray::number(number).prepend('0'));
        client.app.devices.AddNode(camera);
    }
    client.open<CAlarmMotion>();
    const QByteArray asked = client.platform.received("GetMotionSet").at(0).bytes;
    const int mask = asked.mid(asked.indexOf("ChannelMask=") + 12).split('&').front().toInt();
    QCOMPARE(quint32(mask) >> first, 0xffffU);
}

QTEST_MAIN(DeviceWindowTest)
#include "tst_device_window.moc"

#include <QLabel>
#include <QSignalSpy>

#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/live/picture_grid.h"
#include "program/playback/page_pic_playback.h"
#include "support/base/seam.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

class PicturesTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void aDayIsLeafedThrough();
    void guestsReadWhatTheyMayNotSee();
    void windowsShowTheNewestPicture();
    void plansChangeAllWindowsTogether();
    void theOldestDaysGo();
};

void PicturesTest::aDayIsLeafedThrough()
{
    Client client({.vehicles = 4, .alarmsADay = 0});
    CPagePicPlayback page(client.app);
    page.resize(1200, 800);
    page.show();
    page.left().calendar().SetSelectedDate(PlatformDay::today().addDays(-1));
    page.left().tree().select(client.cameras.front().GUID);
    page.left().OpenSelected();
    QTRY_VERIFY_WITH_TIMEOUT(page.strip().pages().count() > 1, 10'000);

    // The first pictures of all pages come before the others.
    const PictureDay& day = page.day();
    const auto isOpen = [&day, &page](int number) {
        return day.isReady(page.strip().pages().page(number).front());
    };
    QTRY_VERIFY_WITH_TIMEOUT(isOpen(page.strip().pages().count() - 1), 20'000);
    QTest::mouseClick(&page.strip(), Qt::LeftButton, {}, {78 + 60, 60});
    QCOMPARE(page.strip().pages().selected(), 0);
    const auto pictures = page.strip().pages().page(0);
    QTRY_VERIFY_WITH_TIMEOUT(
        std::ranges::all_of(pictures, [&day](const DayPicture& picture) { return day.isReady(picture); }),
        20'000);

    // What is kept is not fetched again.
    QTRY_VERIFY_WITH_TIMEOUT(
        std::ranges::all_of(day.pictures(),
                            [&day](const DayPicture& picture) { return day.isReady(picture); }),
        60'000);
    QSignalSpy arrived(&day, &PictureDay::arrived), listed(&day, &PictureDay::listed);
    page.left().OpenSelected();
    QTRY_COMPARE(listed.size(), 1);
    QTest::qWait(300);
    QCOMPARE(arrived.size(), 0);

    // With a vehicle selected, the search button looks once more for what is shown: where that is, though
    // another camera was looked at meanwhile, whose pictures lie elsewhere.
    const auto askedServer = [&client] {
        const QByteArray request = client.platform.received("VodFileListReq").back().bytes;
        const qsizetype begin = request.indexOf("&Source=");
        return request.sliced(begin, request.indexOf('&', begin + 1) - begin);
    };
    const QByteArray server = askedServer();
    client.platform.reply("VodServerQueryReq",
                          {.document =
                               "<Num>1</Num><VodServer><VodDomainID>d</VodDomainID><VodServerName>other"
                               "</VodServerName><VodServerIp>127.0.0.1</VodServerIp><VodServerID>other"
                               "</VodServerID><VodServerPort>1</VodServerPort></VodServer>"});
    page.left().tree().select(client.cameras[1].GUID);
    QTRY_COMPARE(page.left().place() ? page.left().place()->VodServerID : QString(), u"other"_s);
    page.left().tree().select(client.cameras.front().PUID.channel(DeviceId::Node));
    for (CPngButton* button : page.left().findChildren<CPngButton*>()) {
        if (button->text() == LoadText(260))
            button->click();
    }
    QTRY_COMPARE(listed.size(), 2);
    QCOMPARE(askedServer(), server);
}

void PicturesTest::guestsReadWhatTheyMayNotSee()
{
    Client client({.vehicles = 4, .alarmsADay = 0}, u"guest"_s);
    CPagePicPlayback page(client.app);
    page.show();
    QStringList said;
    const auto before = showMessage.provide([&said](const QString& text, const QString&, MessageKind) {
        said += text;
        return true;
    });
    page.left().tree().select(client.cameras.front().GUID);
    const auto isInPane = [&page] {
        return std::ranges::any_of(page.left().findChildren<QLabel*>(),
                                   [](const QLabel* label) { return label->text() == LoadText(2722); });
    };
    QTRY_VERIFY(isInPane());
    page.left().OpenSelected();
    QTRY_COMPARE(said, QStringList(LoadText(2722)));
    showMessage.provide(before);
}

void PicturesTest::windowsShowTheNewestPicture()
{
    Client client({.vehicles = 4, .alarmsADay = 0});
    CMngPicture grid(client.app);
    grid.resize(800, 600);
    grid.show();
    const VideoRequest& camera = client.cameras.front();
    CDlgPicture* window = grid.GetGridWindow(0);
    grid.OpenChannel(camera);
    QTRY_VERIFY_WITH_TIMEOUT(!window->shownTime().isEmpty(), 20'000);
    const QString before = window->shownTime();

    // Cameras of two vehicles have the same names.
    const auto strip = [window] { return window->grab({0, 0, 200, 14}).toImage(); };
    const QImage alone = strip();
    grid.GetGridWindow(1)->OpenChannel(client.cameras.back());
    QVERIFY(strip() != alone);
    grid.GetGridWindow(1)->CloseChannel();
    QCOMPARE(strip(), alone);

    const auto servers = VodServerQuery(client.app.library, camera);
    QVERIFY(servers && !servers->empty());
    QCOMPARE(RemoteRetCapPic(client.app.library, servers->front(), camera), KestriloResult::Ok);
    // Nothing is asked while the end of the answer before is on its way.
    QTRY_VERIFY_WITH_TIMEOUT((grid.Refresh(), window->shownTime() > before), 20'000);

    // A picture that comes too late does not appear under the next channel.
    window->RequestPicture();
    window->CloseChannel();
    QTest::qWait(300);
    QVERIFY(window->shownTime().isEmpty() && !window->isPlaying());

    // An alarm's end is missed, with the connection.
    grid.OpenChannel(camera);
    emit client.app.events.channelAlarmChanged(camera.GUID, true);
    QVERIFY(window->HasAlarm());
    emit client.app.events.connectionLost(client.app.devices.TakeOnlineNodes());
    QVERIFY(!window->HasAlarm());
}

void PicturesTest::plansChangeAllWindowsTogether()
{
    Client client({.vehicles = 4, .alarmsADay = 0});
    CMngPicture grid(client.app);
    grid.resize(800, 600);
    grid.show();
    const DeviceId first = client.cameras[0].GUID, second = client.cameras[1].GUID;
    grid.ApplyStep({.interval = 10s, .windows = 9, .channels = {first, {}, second}});
    QVERIFY(grid.GetGridWindow(0)->isPlaying() && !grid.GetGridWindow(1)->isPlaying());
    QCOMPARE(grid.GetGridWindow(2)->GetVideoRequest().GUID, second);
    QTRY_COMPARE_WITH_TIMEOUT(grid.pages(), 3, 10'000); // with the pictures, or after two seconds
    grid.ApplyStep({.windows = 4, .channels = {second}});
    QVERIFY(!grid.GetGridWindow(2)->isPlaying());
    grid.EndPlan();
    QVERIFY(!grid.HasOpenVideo());
}

void PicturesTest::theOldestDaysGo()
{
    const QTemporaryDir folder;
    const auto path = [&folder](const char* day) { return folder.filePath(QLatin1String(day)); };
    for (const char* day : {"1/2026-01-01", "2/2026-01-02", "1/2026-01-03"}) {
        QVERIFY(QDir().mkpath(path(day)));
        QVERIFY(writeFile(path(day) + "/08-00-00.1.jpeg"_L1, QByteArray(1000, 'x')));
    }
    LimitPictureCache(folder.path(), 2500, path("1/2026-01-01"));
    QVERIFY(QFile::exists(path("1/2026-01-01")) && !QFile::exists(path("2/2026-01-02")));
    QVERIFY(QFile::exists(path("1/2026-01-03")));
}

QTEST_MAIN(PicturesTest)
#include "tst_pictures.moc"

#include <csignal>

#include <QComboBox>
#include <QDirIterator>
#include <QLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QScreen>
#include <QSignalSpy>
#include <QTcpServer>
#include <QWindow>

#include "demo/demo_platform.h"
#include "mappage/gis_map_page.h"
#include "program/alarmlog/page_local_param.h"
#include "program/controls/file_dialog.h"
#include "program/controls/message_box.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "program/live/bottom_child_preview.h"
#include "program/live/page_preview.h"
#include "program/live/popup_video.h"
#include "program/playback/page_playback.h"
#include "program/shell/server_tip.h"
#include "program/shell/shutdown_signal.h"
#include "program/shell/single_instance.h"
#include "program/shell/window_sequence.h"
#include "program/state/helpers.h"
#include "support/base/bytes.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "tests/program/live/cameras.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"
#include "tests/testing/visible.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// The program as an operator has it before them, with a platform to sign in to.
struct Program
{
    explicit Program(const DemoOptions& options = {}) : platform(options)
    {
        RememberedUsers().remember(u"127.0.0.1"_s, platform.port(), u"operator"_s,
                                   QLatin1String(DemoPlatform::Password));
        app.emplace();
        windows.emplace(*app);
        QObject::connect(&*windows, &WindowSequence::ended, [this] { ended = true; });
    }

    void signIn() const
    {
        QTRY_VERIFY(visible<CLoginDlg>());
        visible<CLoginDlg>()->findChild<QPushButton*>()->click();
        QTRY_VERIFY_WITH_TIMEOUT(visible<CMainFrame>(), 20'000);
    }

    Home home;
    DemoPlatform platform;
    std::optional<CDunmarrowApp> app;
    std::optional<WindowSequence> windows;
    bool ended = false;
};

/// Answers the message boxes, and keeps what they said.
class Answers
{
public:
    explicit Answers(bool yes = true)
    {
        before = showMessage.provide([this, yes](const QString& text, const QString&, MessageKind) {
            asked.append(text);
            return yes;
        });
    }
    ~Answers() { showMessage.provide(before); }

    QStringList asked;

private:
    Seam<bool(const QString&, const QString&, MessageKind)>::Function before;
};

/// What the login window says at its foot.
QString status()
{
    const auto login = visible<CLoginDlg>();
    const auto labels = login ? login->findChildren<QLabel*>() : QList<QLabel*>();
    return labels.isEmpty() || !labels.last()->isVisible() ? QString() : labels.last()->text();
}

/// The company's own layers: a blue district over the whole town, a damaged photo, and many of a database.
void bringWorkspace(quint16 databasePort)
{
    ByteWriter file;
    const auto text = [&file](const QString& value) {
        file.write(uint16_t(2 * value.size() + 2));
        file.write(QByteArrayView(reinterpret_cast<const char*>(value.utf16()), 2 * value.size() + 2));
    };
    const auto layer = [&](int32_t type, const QString& source) {
        text(source);
        text(u"district"_s);
        file.write(type);
        file.write(int32_t(0));
        text(u"company"_s);
        file.write(QByteArray(4 * 4 + 40, 0));                        // scales, bound
        file.write("\1\1\1\1\1\1\0\1"_ba);                            // visible and so on
        file.write(QByteArray(2 * 4, 0));                             // density
        for (const uint32_t part : {8u, 0x100u, 0xff0000ffu, 4u, 0u}) // the ground's colour, and a plain name
            file.write(part);
        if (type == 0)
            file.write(QByteArray(2 + 2 + 3, 0)); // names, crossings
    };
    constexpr int many = 40;
    file.write(int32_t(2106));
    file.write(QByteArray(2 + 4 + 4, 0)); // symbols, coordinate system, ground
    file.write(int32_t(2 + many));
    layer(0, u"town.geojson"_s);
    layer(1, u"photo.jpg"_s);
    for (int i = 0; i < many; ++i)
        layer(0, u"NetData=PostGis;Server=127.0.0.1;Port=%1;Database=town;Uid=ann"_s.arg(databasePort));

    const QString folder = Folders::settings() + "/maps/"_L1;
    QVERIFY(QDir().mkpath(folder));
    QVERIFY(writeFile(folder + "company.wsp"_L1, file.bytes()));
    QVERIFY(writeFile(folder + "photo.jpg"_L1, "\xff\xd8\xff\xe0\0\x10JFIF, once"_ba));
    QVERIFY(writeFile(folder + "town.geojson"_L1, R"({"type": "Feature", "properties": {},
        "geometry": {"type": "Polygon", "coordinates": [[[113, 25], [114, 25], [114, 26], [113, 26], [113, 25]]]}})"));
}

/// Those of the pool come and go as they like.
int threadCount()
{
    int count = 0;
    for (const QString& thread : QDir(u"/proc/self/task"_s).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        count += !readFile(u"/proc/self/task/%1/comm"_s.arg(thread)).value_or("pool").contains("pool");
    return count;
}
} // namespace

class WindowsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }

    void tellsWhyALoginFailed_data();
    void tellsWhyALoginFailed();
    void asksForWhatIsMissing();
    void offersRememberedLogins();
    void takesASessionOver();
    void comesBackAfterThePlatformWasGone();
    void tellsWhyThePlatformEndedTheSession();
    void leavesNothingOfTheEarlierUser();
    void saysWhatTheEndCuts();
    void asksWhatBecomesOfChanges();
    void closesVideoOnceAPageIsChosen();
    void endsWithTheSystem();
    void closesWhileTheServerHangs();
    void leavesWhileADatabaseHangs();
    void raisesTheVisibleWindow();
    void labelsEveryWindowInTheNewLanguage();
    void leavesTheSplash();
    void keepsTheOrderOfTheStart();
    void staysWhenNoPageOpens();
    void endsWhileItAsks();
    void losesThePlatformWhileItAsks();
    void leavesWhileItStarts();
    void coversTheScreenWithAPage();
    void savesTheVehiclesFromEveryPage();
    void slidesANoteIntoTheScreen();
    void givesFailuresTheirTime();
    void tellsThatStationsChanged();
    void countsWhoWaitsToBeUnsealed();
};

void WindowsTest::tellsWhyALoginFailed_data()
{
    QTest::addColumn<QString>("user");
    QTest::addColumn<QString>("password");
    QTest::addColumn<LoginStatus>("verdict");
    const QString password = QLatin1String(DemoPlatform::Password);
    QTest::newRow("unknown user") << u"nobody"_s << password << LoginStatus::UnknownUser;
    QTest::newRow("wrong password") << u"operator"_s << u"wrong"_s << LoginStatus::WrongPassword;
    QTest::newRow("too many users") << u"crowded"_s << password << LoginStatus::UserLimit;
    QTest::newRow("no answer") << u"operator"_s << password << LoginStatus::NoAnswer;
    QTest::newRow("unreachable") << u"operator"_s << password << LoginStatus::NotConnected;
}

void WindowsTest::tellsWhyALoginFailed()
{
    QFETCH(QString, user);
    QFETCH(QString, password);
    QFETCH(LoginStatus, verdict);
    Program program;
    if (verdict == LoginStatus::NotConnected)
        program.platform.stop();
    if (verdict == LoginStatus::NoAnswer)
        program.platform.reply("CU_Login", {.cutAfter = 0});
    auto login = visible<CLoginDlg>();
    auto button = login->findChild<QPushButton*>();
    login->findChildren<QComboBox*>()[2]->setEditText(user);
    login->findChildren<QLineEdit*>().last()->setText(password);
    button->click();
    QVERIFY(!button->isEnabled());
    QTRY_VERIFY(button->isEnabled());
    const auto expected = [&] {
        return GetErrorText(quint32(verdict), program.app->edition().LoginReport) +
               (verdict == LoginStatus::UserLimit ? u"0"_s : QString());
    };
    QCOMPARE(status(), expected());
    program.app->LoadLanguage(1 - program.app->settings.languageIndex);
    QCOMPARE(status(), expected());
    QVERIFY(login->findChildren<QLineEdit*>().last()->hasSelectedText()); // the next password takes its place
}

void WindowsTest::asksForWhatIsMissing()
{
    const Program program;
    auto login = visible<CLoginDlg>();
    const auto fields = login->findChildren<QComboBox*>();
    fields[1]->clearEditText();
    fields[2]->clearEditText();
    login->findChild<QPushButton*>()->click();
    QCOMPARE(status(), LoadText(12));
    fields[2]->setEditText(u"operator"_s);
    login->findChild<QPushButton*>()->click();
    QCOMPARE(status(), LoadText(15));
    QVERIFY(program.platform.received("CU_Login").empty());
}

void WindowsTest::offersRememberedLogins()
{
    const Home home;
    RememberedUsers remembered;
    remembered.remember(u"10.0.0.10"_s, 9000, u"ann"_s, u"first"_s);
    remembered.remember(u"10.0.0.1"_s, 9000, u"bob"_s, u"second"_s);
    remembered.remember(u"10.0.0.1"_s, 9100, u"bob"_s, u"third"_s);
    remembered.remember(u"10.0.0.1"_s, 9000, u"ann"_s, u"fourth"_s);
    remembered.remember(u"10.0.0.1"_s, 9100, u"bob"_s, u"fifth"_s);
    CDunmarrowApp app;
    CLoginDlg login(app, {});
    const auto boxes = login.findChildren<QComboBox*>();
    const auto shown = [&] {
        QStringList texts{boxes[1]->currentText(), boxes[2]->currentText()};
        for (auto field : login.findChildren<QLineEdit*>()) {
            if (!qobject_cast<QComboBox*>(field->parent()))
                texts.append(field->text());
        }
        return texts.join(u' ');
    };
    const auto choose = [](QComboBox* box, int index) {
        box->setCurrentIndex(index);
        emit box->activated(index);
    };
    QCOMPARE(shown(), u"10.0.0.1 bob 9100 fifth"_s); // the last login
    choose(boxes[2], 0);
    QCOMPARE(shown(), u"10.0.0.1 ann 9000 fourth"_s);
    choose(boxes[1], 1);
    QCOMPARE(shown(), u"10.0.0.10 ann 9000 first"_s);

    const auto links = login.findChildren<QLabel*>();
    const auto press = [&](int number) { // of the links "Delete", server before user
        for (QLabel* label : links) {
            if (label->text().startsWith(u"<a"_s) && number-- == 0)
                emit label->linkActivated({});
        }
    };
    press(1);
    QCOMPARE(shown(), u"   "_s); // it was the only user of this server
    QCOMPARE(boxes[1]->count(), 1);
    choose(boxes[1], 0);
    press(0);
    QVERIFY(boxes[1]->count() == 0);
    QVERIFY(remembered.ReadUserFile());
    QVERIFY(remembered.entries().empty());

    // The last login is offered, also when the list has its server in another spelling.
    remembered.remember(u"Central"_s, 9000, u"ann"_s, u"first"_s);
    remembered.remember(u"central"_s, 9000, u"bob"_s, u"second"_s);
    const CLoginDlg next(app, {});
    QCOMPARE(next.findChildren<QComboBox*>()[2]->currentText(), u"bob"_s);
}

void WindowsTest::takesASessionOver()
{
    const Program program;
    const auto other = InitilLibInstance();
    QVERIFY(RequestLogin(*other, u"127.0.0.1"_s, program.platform.port(), u"operator"_s,
                         QLatin1String(DemoPlatform::Password))
                .signedIn);
    auto button = visible<CLoginDlg>()->findChild<QPushButton*>();
    {
        const Answers answers(false);
        button->click();
        QTRY_COMPARE(answers.asked, QStringList(LoadText(18) + u"127.0.0.1"_s));
        QTRY_VERIFY(button->isEnabled());
        QTRY_COMPARE(program.platform.signedIn(), 1);
    }
    const Answers answers(true);
    program.signIn();
    QTRY_VERIFY(!IsLoggedIn(*other));
}

void WindowsTest::comesBackAfterThePlatformWasGone()
{
    Program program;
    program.signIn();
    const auto onLine = [&] { return program.app->devices.GetVideoRequests(true).size(); };
    const size_t before = onLine();
    QVERIFY(before > 0);
    const auto saysText = [](const QString& text) {
        const auto labels = visible<CMainFrame>()->findChildren<QLabel*>();
        return std::ranges::any_of(
            labels, [&](QLabel* label) { return label->isVisible() && label->text() == text; });
    };
    const auto says = [&](quint32 text) { return saysText(LoadText(text)); };

    program.platform.stop();
    QTRY_VERIFY(says(1401));
    QCOMPARE(onLine(), size_t(0));

    // It is back, but doesn't tell its devices at first.
    QString refusal;
    connect(&program.app->deviceTree, &DeviceTree::failed, this, [&](KestriloResult result) {
        refusal = GetErrorText(quint32(result), program.app->edition().ErrorReport);
    });
    program.platform.reply("DeviceListReq", {.code = 1});
    program.platform.start();
    QTRY_VERIFY_WITH_TIMEOUT(!refusal.isEmpty() && saysText(refusal) && !says(1401), 10'000);
    program.platform.reply("DeviceListReq", {}, 0);
    QTRY_COMPARE_WITH_TIMEOUT(onLine(), before, 10'000);
    QTRY_VERIFY(!says(1401));
    QVERIFY(program.app->intake.isReady());
}

void WindowsTest::tellsWhyThePlatformEndedTheSession()
{
    Program program;
    program.signIn();
    const auto screenCentre = [] { return visible<CLoginDlg>()->screen()->availableGeometry().center(); };
    const int usualWidth = CLoginDlg(*program.app, {}).layout()->sizeHint().width();
    program.platform.endSessions(u"maintenance at noon "_s.repeated(1000));
    QTRY_COMPARE(status(), u"maintenance at noon "_s.repeated(1000).left(127));
    const auto login = visible<CLoginDlg>();
    const QLabel* reason = login->findChildren<QLabel*>().last();
    QVERIFY(reason->height() >= reason->heightForWidth(reason->width()));
    QCOMPARE(login->width(), usualWidth);
    QVERIFY((login->geometry().center() - screenCentre()).manhattanLength() <= 2);
    QVERIFY(!visible<CMainFrame>());
    program.signIn();

    // The client finds out by itself that the user expired while the connection was lost.
    program.platform.reply("CU_Login", {.code = 6}, 1);
    program.platform.stop();
    program.platform.start();
    const QString& report = program.app->edition().LoginReport;
    QTRY_COMPARE(status(), GetErrorText(quint32(LoginStatus::AccountExpired), report));
    program.signIn();
}

void WindowsTest::leavesNothingOfTheEarlierUser()
{
    Program program({.vehicles = 30, .lively = true});
    program.signIn();
    int threads = 0;
    for (int i = 0; i < 10; ++i) {
        program.platform.pushPositions();
        program.platform.raiseAlarm(i, AlarmKind::VehicleAlarm);
        program.app->SwitchUser();
        QTRY_VERIFY(visible<CLoginDlg>());
        QVERIFY(program.app->deviceTree.nodes().empty());
        QVERIFY(program.app->devices.GetVideoRequests().empty());
        QCOMPARE(program.app->fleet.waiting(), size_t(0));
        QCOMPARE(program.app->events.waiting(), size_t(0));
        QTRY_COMPARE(program.platform.signedIn(), 0);
        if (i == 1)
            threads = threadCount();
        program.signIn();
    }
    program.app->SwitchUser();
    QTRY_VERIFY(visible<CLoginDlg>());
    QTRY_VERIFY2(threadCount() <= threads, qPrintable(QString::number(threadCount())));
}

void WindowsTest::saysWhatTheEndCuts()
{
    Program program;
    program.signIn();
    const Answers no(false);
    const auto logOut = [] { visible<CToolBarDlg>()->button(CToolBarDlg::Logout)->click(); };
    logOut();
    const auto file = program.app->deliveries.begin(u"a file"_s, Deliveries::End::Program);
    logOut(); // which it outlasts
    std::vector<std::shared_ptr<void>> messages;
    for (int i = 0; i < 20'000; ++i)
        messages.push_back(program.app->deliveries.begin(QString(300, u'm')));
    logOut();
    messages.resize(1);
    visible<CMainFrame>()->close();
    const QString message = QString(200, u'm') + u"…\n"_s;
    const QString most = message.repeated(5) + fillText(LoadText(2740), {19'995}) + u'\n';
    const QString cut = LoadText(2741) + u'\n';
    QCOMPARE(no.asked, QStringList({LoadText(54), LoadText(54), cut + most + u'\n' + LoadText(54),
                                    cut + u"a file\n"_s + message + u'\n' + LoadText(26)}));

    // Nobody is asked when the platform ends the session: what failed stands on the login window.
    program.app->failures.tell(u"first"_s, u"refused"_s);
    program.platform.endSessions(u"maintenance"_s);
    QTRY_VERIFY(visible<CLoginDlg>());
    const auto isTold = [](const QString& words) {
        return std::ranges::any_of(visible<CLoginDlg>()->findChildren<QLabel*>(),
                                   [&](const QLabel* label) { return label->text().contains(words); });
    };
    QVERIFY(isTold(u"first: refused"_s));
    program.app->failures.tell(u"京A·31906"_s, u"what came later"_s);
    QVERIFY(isTold(u"京A·31906: what came later"_s));

    // An export outlasts the session, but not the program.
    messages.clear();
    visible<CLoginDlg>()->reject();
    QVERIFY(visible<CLoginDlg>());
    QCOMPARE(no.asked.last(), cut + u"a file\n\n"_s + LoadText(26));
    program.signIn();
    QVERIFY(program.app->failures.unread().empty());
}

void WindowsTest::asksWhatBecomesOfChanges()
{
    Program program;
    program.signIn();
    const Answers yes;
    Leaving answer = Leaving::Stay;
    std::function<void()> meanwhile = [] {};
    const auto before = askBeforeLeaving.provide([&](auto&&...) {
        meanwhile();
        return answer;
    });
    const auto chooseFolder = [](const QString& path) {
        visible<CToolBarDlg>()->button(CToolBarDlg::Settings)->click();
        visible<CPageLocalParam>()->shownPage()->findChild<QLineEdit*>()->setText(path);
    };
    const auto logOut = [] { visible<CToolBarDlg>()->button(CToolBarDlg::Logout)->click(); };
    const QString& folder = program.app->settings.Capture;
    const QString stored = folder;

    chooseFolder(u"/elsewhere"_s);
    logOut();
    visible<CMainFrame>()->close();
    QTest::qWait(100);
    QVERIFY(visible<CPageLocalParam>() && !program.ended);
    QCOMPARE(program.platform.signedIn(), 1);
    answer = Leaving::Drop;
    logOut();
    QTRY_VERIFY(visible<CLoginDlg>());
    QCOMPARE(folder, stored);

    // The platform ends the session while the question is open, which takes it away.
    answer = Leaving::Stay;
    program.signIn();
    chooseFolder(u"/elsewhere"_s);
    meanwhile = [&program] {
        program.platform.endSessions(u"maintenance"_s);
        QTRY_VERIFY(visible<CLoginDlg>());
    };
    logOut();
    QTest::qWait(100);
    QCOMPARE(status(), u"maintenance"_s);
    QVERIFY(!visible<CPageLocalParam>());

    program.signIn();
    chooseFolder(u"/elsewhere"_s);
    meanwhile = [] {};
    answer = Leaving::Keep;
    visible<CMainFrame>()->close();
    QTRY_VERIFY(program.ended);
    QCOMPARE(folder, u"/elsewhere"_s);
    askBeforeLeaving.provide(before);
}

void WindowsTest::closesVideoOnceAPageIsChosen()
{
    Program program;
    program.app->settings.AutoCloseVideo = true; // asks first
    program.signIn();
    QTRY_VERIFY(!camerasOnLine(*program.app).empty());
    const auto live = visible<CPagePreview>();
    live->middle().grid().OpenChannel(camerasOnLine(*program.app).front());
    QVERIFY(live->HasOpenVideo());
    const auto strikeInMenu = [](const QList<Qt::Key>& keys) {
        QTimer::singleShot(100, [keys] {
            for (const Qt::Key key : keys)
                QTest::keyClick(QApplication::activePopupWidget(), key);
        });
        visible<CToolBarDlg>()->button(CToolBarDlg::Playback)->click();
    };
    {
        const Answers no(false);
        strikeInMenu({Qt::Key_Escape});
        QVERIFY(live->HasOpenVideo() && no.asked.isEmpty());
        strikeInMenu({Qt::Key_Down, Qt::Key_Return});
        QVERIFY(live->HasOpenVideo() && live->isVisible());
    }
    const Answers yes;
    strikeInMenu({Qt::Key_Down, Qt::Key_Return});
    QCOMPARE(yes.asked, QStringList(LoadText(678)));
    QVERIFY(!live->HasOpenVideo() && visible<CPagePlayback>());
}

/// A question is open and the settings can't be written, but nobody is there to read it.
void WindowsTest::endsWithTheSystem()
{
    Program program;
    const ShutdownSignal shutdown;
    connect(&shutdown, &ShutdownSignal::received, &*program.windows, &WindowSequence::endAtOnce);
    program.signIn();
    QTRY_VERIFY(!camerasOnLine(*program.app).empty());
    const QDir folder(Folders::media() + "/recorded"_L1);
    program.app->settings.Record = folder.path();
    std::vector<VideoRequest> cameras = camerasOnLine(*program.app);
    std::erase_if(cameras, [](const VideoRequest& camera) { return camera.PuCategory != 1; });
    VideoRequest camera = cameras.front();
    camera.UserRight |= int(DeviceRight::Record);
    CChildPreview& middle = visible<CPagePreview>()->middle();
    middle.ShowWindows(); // hidden ones decode nothing
    CDlgPreview* window = middle.grid().GetGridWindow(0);
    window->StartVideo(camera);
    QTRY_VERIFY_WITH_TIMEOUT(VxPlayGetPlayPicSize(window->video()->player()).isValid(), 20'000);
    window->ToggleRecord();
    const auto files = [&folder](const QString& pattern) {
        QDirIterator found(folder.path(), {pattern}, QDir::Files, QDirIterator::Subdirectories);
        return found.hasNext() ? QFileInfo(found.next()).size() : -1;
    };
    QTRY_VERIFY(files(u"*.part"_s) > 0);

    const QString settings = Folders::settings() + "/SysConfig.xml"_L1;
    QFile::remove(settings);
    QVERIFY(QDir().mkpath(settings + "/folder"_L1));
    QTest::ignoreMessage(QtWarningMsg, QRegularExpression(u"^The settings are not saved"_s));
    const auto before = showMessage.provide(MyMessageBox);
    QTimer::singleShot(200, [] { raise(SIGTERM); });
    visible<CMainFrame>()->close();
    QTRY_VERIFY(program.ended);
    showMessage.provide(before);
    program.windows.reset();
    program.app.reset();
    QVERIFY(files(u"*.part"_s) < 0 && files(u"*"_s) > 0);
}

void WindowsTest::closesWhileTheServerHangs()
{
    const Answers answers;
    Program program;
    program.signIn();
    program.platform.hang(true);
    program.app->deviceTree.load();
    QTest::qWait(50);
    QElapsedTimer timer;
    timer.start();
    visible<CMainFrame>()->close();
    QTRY_VERIFY(program.ended);
    program.windows.reset();
    program.app.reset();
    QVERIFY2(timer.elapsed() < 2000, qPrintable(QString::number(timer.elapsed())));
}

/// One behind the company's own layers, that is; the others are there meanwhile.
void WindowsTest::leavesWhileADatabaseHangs()
{
    constexpr int longest = 4000; // half of it where nothing else runs
    const Answers answers;
    QTcpServer silent; // takes calls, and never says a word
    QVERIFY(silent.listen(QHostAddress::LocalHost));
    Program program;
    bringWorkspace(silent.serverPort());
    const auto isShown = [] {
        const auto page = visible<CGisMapPage>();
        if (!page)
            return false;
        GisSetMapScreenCenterAndLevel(page, {113.25, 25.35}, 16);
        const QImage picture = page->grab().toImage();
        int blue = 0;
        for (int x = 0; x < picture.width(); x += 10)
            blue += picture.pixel(x, picture.height() / 3) == 0xff0000ff;
        return blue > picture.width() / 10 / 2;
    };
    QElapsedTimer timer;
    program.signIn();
    QTRY_VERIFY_WITH_TIMEOUT(isShown(), 10'000);
    QVERIFY(silent.hasPendingConnections());
    QTRY_VERIFY(!program.app->deviceTree.nodes().empty());

    timer.start();
    program.app->SwitchUser();
    QTRY_VERIFY(visible<CLoginDlg>());
    QTRY_COMPARE(program.platform.signedIn(), 0);
    QVERIFY2(timer.elapsed() < longest, qPrintable(QString::number(timer.elapsed())));

    program.signIn();
    QTRY_VERIFY_WITH_TIMEOUT(isShown(), 10'000);
    timer.start();
    visible<CMainFrame>()->close();
    QTRY_VERIFY(program.ended);
    program.windows.reset();
    program.app.reset();
    QVERIFY2(timer.elapsed() < longest, qPrintable(QString::number(timer.elapsed())));
}

void WindowsTest::raisesTheVisibleWindow()
{
    Program program;
    SingleInstance first, second;
    QVERIFY(first.claim());
    QSignalSpy startedAgain(&first, &SingleInstance::startedAgain);
    QVERIFY(!second.claim());
    QTRY_VERIFY(!startedAgain.empty());
    const auto login = visible<CLoginDlg>();
    login->showMinimized();
    program.windows->raise();
    QVERIFY(!login->isMinimized());
    QTRY_VERIFY(login->isActiveWindow());
}

void WindowsTest::labelsEveryWindowInTheNewLanguage()
{
    Program program;
    program.signIn();
    program.app->SwitchUser();
    QTRY_VERIFY(visible<CLoginDlg>());
    auto language = visible<CLoginDlg>()->findChild<QComboBox*>();
    language->setCurrentIndex(1);
    emit language->activated(1);
    program.signIn();
    static const QRegularExpression chinese(u"[\\x{4e00}-\\x{9fff}]"_s);
    for (QWidget* widget : QApplication::allWidgets()) {
        for (const char* property : {"text", "title", "windowTitle", "toolTip"})
            QVERIFY2(!widget->property(property).toString().contains(chinese),
                     qPrintable(widget->property(property).toString()));
    }
}

void WindowsTest::leavesTheSplash()
{
    Program program;
    program.platform.reply("DeviceListReq", {.code = 1});
    visible<CLoginDlg>()->findChild<QPushButton*>()->click();
    QTRY_VERIFY(visible<CSplashDlg>());
    QTest::qWait(300);
    QTest::keyClick(visible<CSplashDlg>(), Qt::Key_Escape);
    QTRY_VERIFY(visible<CLoginDlg>());
    program.platform.reply("DeviceListReq", {}, 0);
    program.signIn();
}

void WindowsTest::keepsTheOrderOfTheStart()
{
    Program program;
    program.platform.reply("QueryMsuInfo", {.silent = true}, 2);
    visible<CLoginDlg>()->findChild<QPushButton*>()->click();
    const auto asked = [&program] { return program.platform.received("QueryMsuInfo").size(); };
    QTRY_COMPARE(asked(), size_t(1));
    QVERIFY(program.platform.received("QueryMduInfo").empty()); // storage first
    QSignalSpy loaded(&program.app->deviceTree, &DeviceTree::loaded);
    program.app->deviceTree.load(); // too early
    QTRY_COMPARE_WITH_TIMEOUT(loaded.size(), 1, 20'000);
    QVERIFY(!visible<CMainFrame>());
    Clock::advance(10s); // no answer comes any more
    QTRY_COMPARE_WITH_TIMEOUT(loaded.size(), 2, 20'000);
    QTRY_VERIFY_WITH_TIMEOUT(visible<CMainFrame>(), 20'000);

    // After a loss everything is asked for anew.
    program.app->SwitchUser();
    QTRY_VERIFY(visible<CLoginDlg>());
    visible<CLoginDlg>()->findChild<QPushButton*>()->click();
    QTRY_COMPARE(asked(), size_t(2));
    program.platform.stop();
    program.platform.start();
    QTRY_COMPARE_WITH_TIMEOUT(asked(), size_t(3), 10'000);
    QTRY_VERIFY(visible<CMainFrame>());
}

void WindowsTest::staysWhenNoPageOpens()
{
    Program program;
    program.platform.reply("QueryCMUVersion", {.document = "<Version>99.0.0</Version>"});
    const Answers answers;
    program.signIn();
    QCOMPARE(answers.asked, QStringList({LoadText(27), LoadText(1416) + u"http://127.0.0.1/cmu"_s}));
}

void WindowsTest::endsWhileItAsks()
{
    Program program;
    program.platform.reply("QueryCMUVersion", {.document = "<Version>99.0.0</Version>"});
    const auto before =
        showMessage.provide([&](const QString& text, const QString& caption, MessageKind kind) {
            program.platform.endSessions(u"maintenance"_s);
            return MyMessageBox(text, caption, kind);
        });
    visible<CLoginDlg>()->findChild<QPushButton*>()->click();
    QTRY_COMPARE(status(), u"maintenance"_s);
    showMessage.provide(before);
    QVERIFY(program.platform.received("QueryMsuInfo").empty());
}

void WindowsTest::losesThePlatformWhileItAsks()
{
    Program program;
    program.platform.reply("QueryCMUVersion", {.document = "<Version>99.0.0</Version>"}, 1);
    QSignalSpy loaded(&program.app->deviceTree, &DeviceTree::loaded);
    bool wasReady = true;
    const auto before = showMessage.provide([&](const QString&, const QString&, MessageKind) {
        program.platform.stop();
        program.platform.start();
        loaded.wait(10'000);
        wasReady = program.app->intake.isReady();
        return false;
    });
    program.signIn();
    showMessage.provide(before);
    QVERIFY(loaded.size() > 1);
    QVERIFY(!wasReady); // else alarms would have come up beside the splash
    QVERIFY(program.app->intake.isReady());
}

void WindowsTest::leavesWhileItStarts()
{
    Program program;
    const QString settings = Folders::settings() + "/SysConfig.xml"_L1; // which cannot be written
    QFile::remove(settings);
    QVERIFY(QDir().mkpath(settings + "/folder"_L1));
    program.platform.reply("QueryMsuInfo", {.delay = 2s});
    visible<CLoginDlg>()->findChild<QPushButton*>()->click();
    QTRY_VERIFY(!program.platform.received("QueryMsuInfo").empty());
    QString asked;
    bool answered = false, opened = true;
    const auto before = showMessage.provide([&](const QString& text, const QString&, MessageKind) {
        asked = text;
        // The platform answers meanwhile, and is asked the next question.
        answered =
            QTest::qWaitFor([&] { return !program.platform.received("QueryMduInfo").empty(); }, 20'000);
        opened = QTest::qWaitFor([] { return visible<CMainFrame>(); }, 1000);
        return true;
    });
    QTest::keyClick(visible<CSplashDlg>(), Qt::Key_Escape);
    showMessage.provide(before);
    QVERIFY(asked.startsWith(LoadText(1407)));
    QVERIFY(answered && !opened);
    QTRY_VERIFY(visible<CLoginDlg>());
    QVERIFY(!visible<CMainFrame>());
}

void WindowsTest::coversTheScreenWithAPage()
{
    Program program;
    program.signIn();
    const auto view = visible<CChildView>();
    const QRect place = view->geometry();
    emit view->shownPage()->toggleFullScreen();
    QVERIFY(view->isWindow() && view->isFullScreen());

    // The video of an alarm opens in front of it; a second start of the program leaves both there.
    QTRY_VERIFY(!program.app->devices.GetVideoRequests(true).empty());
    program.app->ShowPopupVideo(program.app->devices.GetVideoRequests(true).front().PUID, 1);
    const auto video = visible<CDlgPopupVideo>();
    QVERIFY(video);
    QCOMPARE(video->windowHandle()->transientParent(), view->windowHandle());
    program.windows->raise();
    QTRY_COMPARE(QApplication::activeWindow(), view);

    QTest::keyClick(view, Qt::Key_Escape);
    QVERIFY(!view->isWindow());
    QVERIFY(video->isVisible());
    QCOMPARE(video->windowHandle()->transientParent(), view->window()->windowHandle());
    QTRY_COMPARE(view->geometry(), place);

    emit view->shownPage()->toggleFullScreen();
    view->close(); // by the desktop's keys, struck twice
    view->close();
    QTRY_VERIFY(!view->isWindow() && view->isVisible());
}

void WindowsTest::savesTheVehiclesFromEveryPage()
{
    Program program;
    program.signIn();
    const auto view = visible<CChildView>();
    const auto list = view->findChild<CBottomChildPreview*>();
    QTRY_VERIFY_WITH_TIMEOUT(list->vehicleList().rowCount() > 0, 20'000);
    int asked = 0;
    QTimer answers;
    answers.callOnTimeout([&asked] {
        if (const auto dialog = visible<CFileDialogExtend>()) {
            ++asked;
            dialog->reject();
        }
    });
    answers.start(20ms);
    for (const CPage::Number page : {CPage::Live, CPage::RecordPlayback, CPage::PicturePlayback}) {
        view->ShowPage(page);
        view->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(view->window())); // no key counts without one
        const int before = asked;
        QTest::keyClick(view, Qt::Key_F2);
        QCOMPARE(asked, before + 1);
    }
}

void WindowsTest::slidesANoteIntoTheScreen()
{
    Program program;
    program.signIn();
    program.app->ShowNote(NoteKind::Alarm, u"first\nof\nfour\nlines"_s);
    const auto note = visible<CDlgInfo>();
    QVERIFY(note);
    const auto corner = [&] { return note->pos() + note->rect().bottomRight(); };
    const QPoint screenCorner = note->screen()->availableGeometry().bottomRight();
    QVERIFY(corner().y() > screenCorner.y());
    QTRY_COMPARE(corner(), screenCorner);
    program.app->ShowNote(NoteKind::Talk, u"second"_s);
    QTRY_COMPARE(corner(), screenCorner);
    program.app->SwitchUser();
    QVERIFY(!note->isVisible());
}

void WindowsTest::givesFailuresTheirTime()
{
    Program program;
    program.signIn();
    const auto says = [](const QString& words) {
        const auto note = visible<CDlgInfo>();
        return note && std::ranges::any_of(note->findChildren<QLabel*>(), [&](const QLabel* label) {
                   return label->text().contains(words);
               });
    };
    const auto close = [] { visible<CDlgInfo>()->findChild<CPngButton*>()->click(); };
    QCursor::setPos(visible<CMainFrame>()->screen()->availableGeometry().bottomRight() - QPoint(30, 30));
    for (int i = 1; i <= 7; ++i)
        program.app->failures.tell(u"vehicle %1"_s.arg(i), u"refused"_s);
    program.app->ShowNote(NoteKind::Alarm, u"an alarm"_s);
    program.app->ShowNote(NoteKind::Alarm, u"the next"_s); // takes its place
    QTRY_VERIFY(says(u"vehicle 5: refused"_s));
    QVERIFY(says(fillText(LoadText(2740), {2})));
    program.app->failures.tell(u"vehicle 8"_s, u"refused"_s); // behind the alarm, which waits for its turn
    QElapsedTimer timer;
    timer.start();
    QTRY_VERIFY(says(u"the next"_s));
    QVERIFY(timer.elapsed() > 4500);
    program.app->ShowNote(NoteKind::Talk, u"a talk"_s);
    close();
    QVERIFY(says(u"vehicle 8: refused"_s));
    close();
    QVERIFY(says(u"a talk"_s));
    QVERIFY(program.app->failures.unread().empty());
}

void WindowsTest::tellsThatStationsChanged()
{
    Program program;
    program.app->settings.clientMode = ClientMode::Locks;
    program.signIn();
    const auto countClosed = [&app = *program.app] {
        return std::ranges::count_if(
            app.stations.items(), [](const StationItem& item) { return item.node.station.FixedType != 0; });
    };
    QTRY_COMPARE_WITH_TIMEOUT(countClosed(), 1, 20'000);
    program.platform.changeStations();
    QTRY_VERIFY(visible<CDlgServerTip>());
    QTRY_COMPARE_WITH_TIMEOUT(countClosed(), 0, 20'000);
    QVERIFY(!visible<CDlgServerTip>());
}

void WindowsTest::countsWhoWaitsToBeUnsealed()
{
    Program program({.tankers = true});
    program.app->settings.clientMode = ClientMode::Locks;
    program.signIn();
    const auto count = visible<CMainFrame>()
                           ->findChild<CToolBarDlg*>()
                           ->button(CToolBarDlg::LockControl)
                           ->findChild<QLabel*>();
    QVERIFY(!count->isVisible());
    QTRY_VERIFY(program.app->intake.isReady());
    program.platform.raiseAlarm(1, AlarmKind::LockCardUsed);
    program.platform.raiseAlarm(2, AlarmKind::LockCardUsed);
    QTRY_COMPARE(count->text(), u"2"_s);
    QVERIFY(count->isVisible());
    program.app->SwitchUser();
    QTRY_VERIFY(visible<CLoginDlg>());
    QVERIFY(count->isHidden());
}

QTEST_MAIN(WindowsTest)
#include "tst_windows.moc"
